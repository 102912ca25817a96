#pragma once
#include "Orbisk/CurveLoop.h"

// A curve of the sketch, offset for one rail, and the elevations of its ends.
struct RailPiece51 {
  Owner<GCurve> flat;
  double startHeight = 0, endHeight = 0;

  bool isLevel() const { return doublesAlmostEqual(startHeight, endHeight); }
  Owner<GCurve> makeRaised() const;
};

struct RailConnection51 {
  Owner<GCurve> transition;  // at its true heights; may be null
  bool isUpright = false;    // an upright piece joins the two
  bool needsNewSweep = false;
};

// Joins a level piece to a sloped one. `last` is the previous piece as it stands in the rail's path; it and the next
// piece are cut or lengthened. A transition is longer than `leastLength`. With `reachesBack`, pieces that meet in plan
// get a level transition all the same.
RailConnection51 joinRailCurves(RailPiece51& next, const RailPiece51& previous, GCurve& last, double leastLength,
                                bool reachesBack);
