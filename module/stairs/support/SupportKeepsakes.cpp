/*
 * Carries a support's settings over the time in which the support itself does not exist. The
 * constructor reads them from the old support, and giveTo writes them to the new one. The type and
 * the horizontal offset are carried only for a support with an overridden type, and an invalid
 * type id marks their absence. The tables register the fields of the records and of the cells that
 * hold them.
 */
#include "stairs/support/SupportKeepsakes.h"

#include "Tarvek/ADDTable.h"
#include "stairs/support/StairsSupport.h"

// A field added to the record takes part in operator== at once, but in this table only when it
// gets an entry.
RUNTIME_CLASS_IMPL(SupportKeepsake, 2, makeADDEntry("m_typeId", &Self::m_typeId),
                   makeADDEntry("m_horizontalOffset", &Self::m_horizontalOffset),
                   makeADDEntry("m_verticalOffset", &Self::m_verticalOffset),
                   makeADDEntry("m_lowerEndCut", &Self::m_lowerEndCut),
                   makeADDEntry("m_upperEndCut", &Self::m_upperEndCut),
                   makeADDEntry("m_trimSupportAtUpper", &Self::m_trimSupportAtUpper),
                   makeADDEntry("m_landingSupportType", &Self::m_landingSupportType),
                   makeADDEntry("m_values", &Self::m_values))
RUNTIME_CLASS_IMPL(SupportLineKeepsake, 1, makeADDEntry("m_slopeType", &Self::m_slopeType),
                   makeADDEntry("m_height", &Self::m_height))
RUNTIME_CLASS_IMPL(SupportTagsKeepsake, 1, makeADDEntry("m_tags", &Self::m_tags))
RUNTIME_CLASS_IMPL(SupportKeepsakesCell, 1, makeADDEntry("m_keepsakes", &Self::m_keepsakes))
RUNTIME_CLASS_IMPL(SupportLineKeepsakesCell, 1, makeADDEntry("m_keepsakes", &Self::m_keepsakes))
RUNTIME_CLASS_IMPL(SupportTagsCell, 1, makeADDEntry("m_keepsakes", &Self::m_keepsakes))

bool SupportTagsCell::isWaiting(ElementId tag) const {
  // Looks through the tags of all entries, whatever curve they are kept under.
  return std::ranges::any_of(m_keepsakes,
                             [&](const auto& entry) { return std::ranges::count(entry.second.m_tags, tag); });
}

SupportKeepsake::SupportKeepsake(const StairsSupport& support)
    : m_verticalOffset(support.getVerticalOffset()),
      m_lowerEndCut(support.getLowerEndCut()),
      m_upperEndCut(support.getUpperEndCut()),
      m_trimSupportAtUpper(support.getTrimSupportAtUpper()),
      m_landingSupportType(support.getLandingSupportType()),
      m_values(collectEnteredValues(support)) {
  // Both fields keep their defaults here, so a support that has an offset of 0.5 but no overridden
  // type is stored with 0, and its offset alone does not make the keepsake non-empty.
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
  enterValues(m_values, support);
  // Without a stored type the new support keeps its own type and horizontal offset; the stored 0
  // is not written over them.
  if (!m_typeId.isValid()) return;
  support.setIsTypeOverridden(true);
  support.setTypeId(m_typeId);
  support.setHorizontalOffset(m_horizontalOffset);
}
