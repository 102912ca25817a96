#pragma once
#include <set>

#include "Tarvek/ElementId.h"
#include "Tarvek/Outline.h"
#include "Tarvek/Owner.h"
#include "Tarvek/Registered.h"
#include "Tarvek/Set.h"

class ADocument;
class ARuntimeClass;
class Element;

// Joins elements of one class that come to lie against each other. After each round of a regeneration the host offers
// every element that was finished in it together with every other one of the document whose box meets its own, and then
// lets the maker act. One maker serves one round.
class MatchMaker {
 public:
  virtual ~MatchMaker() = default;
  virtual ARuntimeClass* getElementClass() const = 0;
  // Where the element may touch another one. Rests on nothing but the element's own fields; empty when it cannot match.
  virtual Outline getBox(const Element& element) const = 0;
  // Only notes the pair when it matches. A pair comes once, in either order.
  virtual void processMatch(Element& first, Element& second) = 0;
  virtual void makeMatches() = 0;
};

// A static object beside the match maker of a module.
class MatchMakerFactoryBase : public Registered<MatchMakerFactoryBase> {
 public:
  virtual ~MatchMakerFactoryBase() = default;
  virtual Owner<MatchMaker> createMatchMaker() const = 0;
};

// Runs the match makers of a document and keeps the boxes of their elements.
class MatchMaking {
 public:
  void onChanged(ElementId id) {
    if (m_changed.empty() || m_changed.back() != id) m_changed.push_back(id);
  }
  // What follows from the elements that were finished in a round.
  void run(const ADocument& document, const ElementIdSet& finished);

 private:
  // The boxes by their left sides. Those that meet another box begin no further from it than the widest one is wide.
  class Boxes {
   public:
    void set(ElementId id, const Outline& box);
    std::vector<ElementId> findMeeting(ElementId id) const;  // in ascending order, without the element itself

   private:
    std::map<ElementId, Outline> m_boxes;
    std::set<std::pair<double, ElementId>> m_byLeftSide;
    std::multiset<double> m_widths;
  };

  std::map<const MatchMakerFactoryBase*, Boxes> m_boxes;
  std::vector<ElementId> m_changed;  // since the last round
};
