#include "stairs/multistory/StoreyKeepsakes.h"

#include "Tarvek/ADDTable.h"
#include "stairs/element/StairsElement.h"
#include "stairs/multistory/MultistoryStairs.h"
#include "stairs/multistory/MultistoryStairsDataCell.h"

RUNTIME_CLASS_IMPL(StoreyKeepsake, 1, makeADDEntry("m_askedRiserHeight", &Self::m_askedRiserHeight),
                   makeADDEntry("m_baseLevelOffset", &Self::m_baseLevelOffset),
                   makeADDEntry("m_topLevelOffset", &Self::m_topLevelOffset))
RUNTIME_CLASS_IMPL(StoreyKeepsakesCell, 1, makeADDEntry("m_keepsakes", &Self::m_keepsakes))

StoreyKeepsake::StoreyKeepsake(const StairsElement& stairs)
    : m_baseLevelOffset(stairs.getBaseLevelOffset()), m_topLevelOffset(stairs.getTopLevelOffset()) {
  if (const auto* cell = stairs.getCell<MultistoryStairsDataCell>()) m_askedRiserHeight = cell->getAskedRiserHeight();
}

void StoreyKeepsakesCell::giveTo(StairsElement& stairs, MultistoryStairs& multistory) {
  const auto keepsake = take(multistory, {stairs.getBaseLevelId(), stairs.getTopLevelId()});
  if (!keepsake) return;
  if (auto* cell = stairs.getCellForWrite<MultistoryStairsDataCell>())
    cell->setAskedRiserHeight(keepsake->m_askedRiserHeight);
  // The lower part was made like the standard stairs, but may have got another one since.
  const auto* standard = stairs.getOther<StairsElement>(multistory.getStandardStairsId());
  if (standard && doublesAlmostEqual(stairs.getBaseLevelOffset(), standard->getBaseLevelOffset()))
    stairs.setBaseLevelOffset_(keepsake->m_baseLevelOffset);
  stairs.setTopLevelOffset_(keepsake->m_topLevelOffset);
}

void StoreyKeepsakesCell::updateForDeletion(UpdateForDeletionArgs*, const ElementIdPredicate& isDeleted, ADocument*) {
  const auto isOver = [&](const auto& entry) { return isDeleted(entry.first.first) || isDeleted(entry.first.second); };
  if (std::ranges::none_of(m_keepsakes, isOver)) return;
  preTouchElement();
  std::erase_if(m_keepsakes, isOver);
}
