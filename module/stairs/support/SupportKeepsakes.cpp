#include "stairs/support/SupportKeepsakes.h"

#include "Tarvek/ADDTable.h"
#include "stairs/component/StairsRunAndLanding.h"
#include "stairs/support/StairsSupport.h"

RUNTIME_CLASS_IMPL(SupportKeepsake, 1, makeADDEntry("m_typeId", &Self::m_typeId),
                   makeADDEntry("m_horizontalOffset", &Self::m_horizontalOffset),
                   makeADDEntry("m_verticalOffset", &Self::m_verticalOffset),
                   makeADDEntry("m_lowerEndCut", &Self::m_lowerEndCut),
                   makeADDEntry("m_upperEndCut", &Self::m_upperEndCut),
                   makeADDEntry("m_trimSupportAtUpper", &Self::m_trimSupportAtUpper),
                   makeADDEntry("m_landingSupportType", &Self::m_landingSupportType))
RUNTIME_CLASS_IMPL(SupportKeepsakesCell, 1, makeADDEntry("m_keepsakes", &Self::m_keepsakes))

SupportKeepsake::SupportKeepsake(const StairsSupport& support)
    : m_verticalOffset(support.getVerticalOffset()),
      m_lowerEndCut(support.getLowerEndCut()),
      m_upperEndCut(support.getUpperEndCut()),
      m_trimSupportAtUpper(support.getTrimSupportAtUpper()),
      m_landingSupportType(support.getLandingSupportType()) {
  if (!support.getIsTypeOverridden()) return;
  m_typeId = support.getTypeId();
  m_horizontalOffset = support.getHorizontalOffset();
}

void SupportKeepsake::giveTo(StairsSupport& support) const {
  support.setVerticalOffset(m_verticalOffset);
  support.setLowerEndCut(m_lowerEndCut);
  support.setUpperEndCut(m_upperEndCut);
  support.setTrimSupportAtUpper(m_trimSupportAtUpper);
  support.setLandingSupportType(m_landingSupportType);
  if (!m_typeId.isValid()) return;
  support.setIsTypeOverridden(true);
  support.setTypeId(m_typeId);
  support.setHorizontalOffset(m_horizontalOffset);
}

void SupportKeepsakesCell::keep(StairsRunAndLanding& host, const StairsSupport& support) {
  const SupportKeepsake keepsake(support);
  if (keepsake == SupportKeepsake()) return;
  if (!host.getCell<SupportKeepsakesCell>()) host.addCell(makeOwner<SupportKeepsakesCell>());
  host.getCellForWrite<SupportKeepsakesCell>()->m_keepsakes[support.getHostRefCrvTag()] = keepsake;
}

void SupportKeepsakesCell::giveBack(StairsRunAndLanding& host, StairsSupport& support) {
  const auto* cell = host.getCell<SupportKeepsakesCell>();
  const SupportKeepsake* found = cell ? cell->m_keepsakes.lookup(support.getHostRefCrvTag()) : nullptr;
  if (!found) return;
  found->giveTo(support);
  auto& keepsakes = host.getCellForWrite<SupportKeepsakesCell>()->m_keepsakes;
  keepsakes.erase(support.getHostRefCrvTag());
  if (keepsakes.empty()) host.removeCell(s_GetARunTimeClass());
}

void SupportKeepsakesCell::addDeletionParents(const DeletionParentsArgs&, ElementIdSet*, DependencySets*,
                                              ElementIdSet* weak) const {
  for (const auto& [tag, keepsake] : m_keepsakes)
    if (weak && keepsake.m_typeId.isValid()) weak->insert(keepsake.m_typeId);
}

void SupportKeepsakesCell::updateForDeletion(UpdateForDeletionArgs*, const ElementIdPredicate& isDeleted, ADocument*) {
  for (auto& [tag, keepsake] : m_keepsakes)
    if (keepsake.m_typeId.isValid() && isDeleted(keepsake.m_typeId)) changeField(keepsake.m_typeId, invalidElementId);
}
