#include "Quarlo/MatchMaker.h"

#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Element.h"

REGISTERED_LIST(MatchMakerFactoryBase)

void runMatchMakers(const ADocument& document, const ElementIdSet& finished) {
  for (const MatchMakerFactoryBase* factory : MatchMakerFactoryBase::all()) {
    Owner<MatchMaker> maker = factory->createMatchMaker();
    const ARuntimeClass* elementClass = maker->getElementClass();
    const auto get = [&](ElementId id) -> Element* {
      Element* element = document.getElement(id);
      return element && element->isKindOf(elementClass) && !element->isMoribund() ? element : nullptr;
    };
    if (std::ranges::none_of(finished, get)) continue;

    std::vector<Element*> candidates;
    for (const auto& entry : document.elements())
      if (Element* element = get(entry.first)) candidates.push_back(element);
    for (ElementId id : finished) {
      Element* element = get(id);
      if (!element) continue;
      for (Element* other : candidates) {
        // Of two that were both finished, the first one brings the pair.
        const bool hadItsTurn = other->getId() <= id && finished.contains(other->getId());
        if (!hadItsTurn) maker->processMatch(*element, *other);
      }
    }
    maker->makeMatches();
  }
}
