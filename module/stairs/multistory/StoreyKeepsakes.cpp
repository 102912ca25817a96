#include "stairs/multistory/StoreyKeepsakes.h"

#include "Tarvek/ADDTable.h"
#include "stairs/element/StairsElement.h"
#include "stairs/multistory/MultistoryStairs.h"

RUNTIME_CLASS_IMPL(StoreyKeepsake, 1, makeADDEntry("m_risers", &Self::m_risers),
                   makeADDEntry("m_baseLevelOffset", &Self::m_baseLevelOffset),
                   makeADDEntry("m_topLevelOffset", &Self::m_topLevelOffset))
RUNTIME_CLASS_IMPL(StoreyKeepsakesCell, 1, makeADDEntry("m_keepsakes", &Self::m_keepsakes))

StoreyKeepsake::StoreyKeepsake(const StairsElement& stairs)
    : m_risers(stairs.getRiserHistory()),
      m_baseLevelOffset(stairs.getBaseLevelOffset()),
      m_topLevelOffset(stairs.getTopLevelOffset()) {}

bool StoreyKeepsakesCell::giveTo(StairsElement& stairs, MultistoryStairs& multistory) {
  const auto keepsake = take(multistory, {stairs.getBaseLevelId(), stairs.getTopLevelId()});
  if (!keepsake) return false;
  stairs.followHeightsBy(keepsake->m_risers);
  // The lower part was made like the standard stairs, but may have got another one since.
  const auto* standard = stairs.getOther<StairsElement>(multistory.getStandardStairsId());
  if (standard && doublesAlmostEqual(stairs.getBaseLevelOffset(), standard->getBaseLevelOffset()))
    stairs.setBaseLevelOffset_(keepsake->m_baseLevelOffset);
  stairs.setTopLevelOffset_(keepsake->m_topLevelOffset);
  return true;
}

void StoreyKeepsakesCell::updateForDeletion(UpdateForDeletionArgs*, const ElementIdPredicate& isDeleted, ADocument*) {
  const auto isOver = [&](const auto& entry) { return isDeleted(entry.first.first) || isDeleted(entry.first.second); };
  if (std::ranges::none_of(m_keepsakes, isOver)) return;
  preTouchElement();
  std::erase_if(m_keepsakes, isOver);
}
