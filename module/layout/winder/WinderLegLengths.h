#pragma once
#include <optional>

#include "Tarvek/Arr.h"

// How long the legs of a new winder with square corners are on its centre line, so that they hold so many treads.

// Each corner has a tread astride its diagonal, and the legs share the straight treads evenly. Empty when the treads
// are too few, or deeper than the run is wide.
Arr<double> computeEvenLegLengths(int numTreads, double treadDepth, double runWidth, bool isLShape);

struct UShapeLegs {
  Arr<double> lengths;
  int numOuterTreads = 0;  // straight ones, of both outer legs; negative when the treads are too few
};
// With so many straight treads on the middle leg. None when a tread is deeper than the run is wide.
std::optional<UShapeLegs> computeUShapeLegLengths(int numTreads, int numMiddleTreads, double treadDepth,
                                                  double runWidth);
