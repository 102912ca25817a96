#pragma once
#include "Orbisk/CurveLoop.h"

class ContinuousRail;

// The loops that a railing computes for one of its rails. Those of an older railing each have a flag that says whether
// the loop is sloped.
struct RailPathLoops {
  OwnerArr<CurveLoop> loops;
  std::optional<Arr<bool>> slopedLoopFlags;
};

// Makes them the rail's path: upwards on stairs, with transitions and extensions. What was done before a failure stays.
Err updateContinuousRailPath(ContinuousRail& rail, RailPathLoops path);
