#include "TolvaneDB/ElementClosure.h"

#include "TolvaneDB/ADocument.h"

ElementIdSet findClosure(const ADocument& document, const ElementIdSet& ids, const ClosureStep& addMore) {
  ElementIdSet found;
  std::vector<ElementId> open(ids.begin(), ids.end());
  while (!open.empty()) {
    const ElementId id = open.back();
    open.pop_back();
    Element* element = document.getElement(id);
    if (!element || !found.insert(id).second) continue;
    ElementIdSet more;
    addMore(*element, found, more);
    open.insert(open.end(), more.begin(), more.end());
  }
  return found;
}
