/*
 * Keeps the set of tracked categories and, for a tracked one, collects the type ids from the
 * document at each request.
 */
#include "TolvaneDB/ElementTracking.h"

#include "Tarvek/ADDTable.h"
#include "TolvaneDB/ADocument.h"

RUNTIME_CLASS_IMPL(ElementTracking, 1, makeADDEntry("m_categories", &Self::m_categories))

void ElementTracking::trackElementType(ElementId category, int) {
  if (m_categories.contains(category)) return;
  // Has to come before the set changes; the early return spares it for a category already tracked.
  preTouchAppInfo();
  m_categories.insert(category);
}

std::optional<ElementIdSet> ElementTracking::getAllOpenedElemsOfType(ElementId category, int) const {
  if (!trackingElementType(category)) return std::nullopt;
  ElementIdSet ids;
  for (ElementId id : getDocument()->typeIdsOf(category)) ids.insert(id);
  return ids;
}
