#pragma once
#include <gtest/gtest.h>

#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Transaction.h"
#include "Velkin/Level.h"
#include "landing/StairsLanding.h"
#include "run/StairsRun.h"
#include "stairs/StairsEditScope.h"
#include "stairs/StairsElement.h"

// Flights of a stairs one after another, with a landing between each two.
struct FlightPlan {
  enum Turn { Straight, Left, Right, BackOnTheLeft, BackOnTheRight };

  const char* name = "";
  std::vector<Turn> turns;  // one before each further flight
  double ground = 0, height = 10;
  XYZ start = {};        // in plan
  double direction = 0;  // of the first flight, in radians
  DisplayUnitSystem units = DisplayUnitSystem::Imperial;
};

inline void PrintTo(const FlightPlan& plan, std::ostream* out) { *out << plan.name; }

// Two levels and a stairs between them, made as a caller from outside makes it and open in its edit mode.
class House {
 public:
  explicit House(const FlightPlan& plan);

  template <class Work>
  TransactionStatus edit(const Work& work) {
    Transaction transaction(&document, "edit");
    work();
    return transaction.commit();
  }
  StairsElement& stairs() const { return *document.get<StairsElement>(stairsId); }
  StairsRun& run(int i) const { return *document.get<StairsRun>(runs[i]); }
  StairsLanding& landing(int i) const { return *document.get<StairsLanding>(landings[i]); }
  Level& level(ElementId id) const;

  ADocument document;
  ElementId ground, upper, stairsId;
  Arr<ElementId> runs, landings;
  std::unique_ptr<StairsEditScope> scope;

 private:
  void build(const FlightPlan& plan);
};

// What is wrong in the document, a line for each: heights off the riser lines, joined ends apart, layouts that do not
// fit their run, things left behind by deleted ones, and steps that nobody would wake. Empty when all is well.
std::string findFaults(const ADocument& document);

// What a document stores, without the counter of its ids.
std::string storedForm(const ADocument& document);

// Elevations, paths, landings and riser counts as text, to compare stairs by.
std::string describe(const StairsElement& stairs);
