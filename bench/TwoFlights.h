#pragma once
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Transaction.h"

inline constexpr double metre = 1 / metresPerFoot;
inline constexpr double railRadius = 0.075, balusterRadius = 0.03;

// In one transaction. A refused edit would be measured as a quick one, so it throws.
template <class Work>
void edit(ADocument& document, const char* name, const Work& work) {
  Transaction transaction(&document, name);
  work();
  if (transaction.commit() != TransactionStatus::Committed) throw std::runtime_error(std::string("Refused: ") + name);
}

// The edit of most benchmarks.
void deepenTreads(ADocument& document, ElementId stairs);

// Of new railings: round top rails on round balusters, some four inches apart.
void addDefaultRailingType(ADocument& document);

// A document with U-shaped stairs side by side: two flights and a landing, stringers, and two railings of the
// default type.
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
