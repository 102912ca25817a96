#pragma once
#include "Lumora/Pick.h"

// The same pick on each flight of an element whose instances are tagged from 1. False when it lies on none of them.
inline bool repeatPickOnFlights(const Pick& pick, int numFlights, OwnerArr<Pick>* picks) {
  if (const int picked = pick.first()->getTag(); picked < 1 || picked > numFlights) return false;
  for (int tag = 1; picks && tag <= numFlights; ++tag) {
    picks->append(pick.copy());
    picks->back()->substituteTagForEquivalentPick(0, 0, tag);
  }
  return true;
}
