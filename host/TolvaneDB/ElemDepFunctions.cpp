#include "TolvaneDB/ElemDepFunctions.h"

#include "Tarvek/Engine.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/DeletionArgs.h"
#include "TolvaneDB/Dependents.h"
#include "TolvaneDB/ElemRecAccess.h"

ElementIdSet ElemDepFunctions::getChildren(const ADocument& document, ElementId id) {
  ElementIdSet children;
  for (ElementId candidate : document.dependents().findCandidates(id)) {
    ElementIdSet strong;
    document.getElement(candidate)->addDeletionParents(DeletionParentsArgs(), &strong, nullptr, nullptr);
    if (candidate != id && strong.contains(id)) children.insert(candidate);
  }
  return children;
}

ElementIdSet ElemDepFunctions::updateAndGetElementDependencies(const ADocument& document, ElementId id) {
  ElementIdSet dependents;
  for (const auto& [other, element] : document.elements())
    readValues(*element, ElementId::s_GetARunTimeClass(), [&, other = other](const void* value) {
      if (other != id && *static_cast<const ElementId*>(value) == id) dependents.insert(other);
    });
  return dependents;
}

ElementIdSet ElemRecAccess::getChildren() const {
  const ADocument* document = m_element ? m_element->getDocument() : nullptr;
  return document ? ElemDepFunctions::getChildren(*document, m_element->getId()) : ElementIdSet();
}

bool visitModelInMemory(Element& element, const ARuntimeClass* valueClass, const std::function<bool(void*)>& change) {
  Owner<AObject> changed = cloneObject(element);
  if (!visitValues(*changed, valueClass, change)) return false;
  element.preTouchElement();
  takeFields(element, *changed);
  return true;
}
