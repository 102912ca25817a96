#pragma once
#include "TolvaneDB/ADocument.h"

inline constexpr double metre = 1 / metresPerFoot;
inline constexpr double railRadius = 0.075, balusterRadius = 0.03;

// The edit of most benchmarks.
void deepenTreads(ADocument& document, ElementId stairs);

// A document with U-shaped stairs side by side: two flights and a landing, stringers, and two railings of round top
// rails on round balusters.
struct TwoFlights {
  explicit TwoFlights(int numStairs);

  // Each is one entry of undo.
  ElementId addStairs(int place);
  void copyFirstStairs(int place);
  void changeTreadDepth() { deepenTreads(document, firstStairs); }
  void deleteFirstStairs();
  void raiseUpperLevel();
  void raiseTopOf(ElementId stairs);  // by as much

  ADocument document{DisplayUnitSystem::Metric};
  ElementId ground, upper, firstStairs;
};
