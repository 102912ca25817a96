/*
 * Finds the pairs of elements whose boxes meet after a round of regeneration and hands them to the
 * match makers. Boxes are kept per factory from round to round, so only those of changed elements
 * are computed anew. All boxes are renewed before the first search, so that a pair is judged by
 * the current state of both.
 */
#include "Quarlo/MatchMaker.h"

#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Element.h"
#include "TolvaneDB/Islands.h"

REGISTERED_LIST(MatchMakerFactoryBase)

void MatchMaking::run(const ADocument& document, const ElementIdSet& finished) {
  m_changed.insert(m_changed.end(), finished.begin(), finished.end());
  const std::vector<ElementId> changed = std::exchange(m_changed, {});
  for (const MatchMakerFactoryBase* factory : MatchMakerFactoryBase::all()) {
    Owner<MatchMaker> maker = factory->createMatchMaker();
    const ARuntimeClass* elementClass = maker->getElementClass();
    const auto get = [&](ElementId id) -> Element* {
      Element* element = document.getElement(id);
      return element && element->isKindOf(elementClass) && !element->isMoribund() ? element : nullptr;
    };
    // A factory met for the first time has no boxes yet, so it takes in all elements of its class
    // instead of the changed ones.
    const auto [at, isNew] = m_boxes.try_emplace(factory);
    Boxes& boxes = at->second;
    for (ElementId id : isNew ? document.idsOf(elementClass) : changed) {
      const Islands::Pause pause(document);
      const Element* element = get(id);
      boxes.set(id, element ? maker->getBox(*element) : Outline());
    }
    for (ElementId id : finished) {
      Element* element = get(id);
      if (!element) continue;
      for (ElementId otherId : boxes.findMeeting(id)) {
        // Of two that were both finished, the first one brings the pair.
        const bool hadItsTurn = otherId < id && finished.contains(otherId);
        // If 5 and 8 are both finished, 5 brings the pair and 8 skips it.
        if (!hadItsTurn) maker->processMatch(*element, *document.getElement(otherId));
      }
    }
    maker->makeMatches();
  }
}

static double widthOf(const Outline& box) { return box.getMax().x - box.getMin().x; }

void MatchMaking::Boxes::set(ElementId id, const Outline& box) {
  if (const auto old = m_boxes.find(id); old != m_boxes.end()) {
    m_byLeftSide.erase({old->second.getMin().x, id});
    // Erased by iterator, since erasing by value would remove every box of equal width.
    m_widths.erase(m_widths.find(widthOf(old->second)));
    m_boxes.erase(old);
  }
  if (box.isEmpty()) return;
  m_boxes.emplace(id, box);
  m_byLeftSide.emplace(box.getMin().x, id);
  m_widths.insert(widthOf(box));
}

std::vector<ElementId> MatchMaking::Boxes::findMeeting(ElementId id) const {
  std::vector<ElementId> found;
  const auto own = m_boxes.find(id);
  if (own == m_boxes.end()) return found;
  const Outline& box = own->second;
  // With a widest box of 4, a box from 10 to 12 can only meet those that begin between 6 and 12.
  const double leftmost = box.getMin().x - *m_widths.rbegin() - almostZero;
  for (auto at = m_byLeftSide.lower_bound({leftmost, ElementId()});
       at != m_byLeftSide.end() && at->first <= box.getMax().x; ++at)
    if (at->second != id && m_boxes.at(at->second).intersects(box, 0)) found.push_back(at->second);
  std::ranges::sort(found);
  return found;
}
