#pragma once
#include "Orbisk/CurveLoop.h"

class BaseRailing;
class StairsRun;

// The curves of a railing's sketch along which a hair decides where its rails bend over the uneven nosings of a run: a
// nosing lies just within or just beyond the slack of a straight rail, or one of two is just farther off it. Any nosing
// may have moved along the curve by so many feet.
OwnerArr<GCurve> findOpenBends(const BaseRailing& railing, double moved);

// Where a hair decides how the supports along the sides of a winder bend: the curves of their paths, in plan, that are
// others as soon as a riser moves by so many feet, and those next to a support that is just long enough.
OwnerArr<GCurve> findOpenSupportPaths(const StairsRun& winder, double moved);

// The curves of the sides of a sketched run, in plan, whose supports rise otherwise as soon as they lie so many feet
// beside the risers: a corner lies as far from a riser as it may to be met by it.
OwnerArr<GCurve> findOpenSides(const StairsRun& sketchedRun, double moved);
