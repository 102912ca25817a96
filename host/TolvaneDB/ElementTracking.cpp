#include "TolvaneDB/ElementTracking.h"

#include "Tarvek/ADDTable.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/ElementType.h"

RUNTIME_CLASS_IMPL(ElementTracking, 1, makeADDEntry("m_categories", &Self::m_categories))

void ElementTracking::trackElementType(ElementId category, int) {
  if (m_categories.contains(category)) return;
  preTouchAppInfo();
  m_categories.insert(category);
}

std::optional<ElementIdSet> ElementTracking::getAllOpenedElemsOfType(ElementId category, int) const {
  if (!trackingElementType(category)) return std::nullopt;
  ElementIdSet ids;
  for (const ElementType* type : getDocument()->all<ElementType>())
    if (type->getCategoryId() == category) ids.insert(type->getId());
  return ids;
}
