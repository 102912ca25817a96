#pragma once
#include "Tarvek/Arr.h"
#include "Tarvek/ElementId.h"

class ADocument;
class StairsRunAndLanding;

// The runs and landings that are joined to a component below and above, and still exist.
struct ComponentNeighbours {
  explicit ComponentNeighbours(const StairsRunAndLanding& component);
  Arr<const StairsRunAndLanding*> all() const;  // the previous ones first

  Arr<const StairsRunAndLanding*> previous, next;
};

// Where two runs meet, exactly one of them has the riser. True for what is no run.
bool checkAdjacentRunTreadEnds(const ADocument* document, ElementId componentId);
