#pragma once
#include "Tarvek/Owner.h"
#include "Tarvek/Registered.h"
#include "Tarvek/Set.h"

class ADocument;
class ARuntimeClass;
class Element;

// Joins elements of one class that come to lie against each other. After each round of a regeneration the host offers
// every element that was finished in it together with every other one of the document, and then lets the maker act. One
// maker serves one round.
class MatchMaker {
 public:
  virtual ~MatchMaker() = default;
  virtual ARuntimeClass* getElementClass() const = 0;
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

// What follows from the elements that were finished in a round.
void runMatchMakers(const ADocument& document, const ElementIdSet& finished);
