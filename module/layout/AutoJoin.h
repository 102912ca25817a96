#pragma once
#include "Lumora/GCurve.h"

// Moves the given ends of two curves to the meeting of their carriers when they lie apart, but less than the
// tolerance. False when they cannot be joined; to have nothing to do is success. The first curve may have moved then.
bool tryToAutoJoinCurves(GCurve* first, int endOfFirst, GCurve* second, int endOfSecond, double tolerance);

// Closes the small gaps and overshoots between the ends of different curves, the closest pair first. Every end is
// joined once at most. The first pair that cannot be joined ends the work with false.
bool autoJoinCurveEnds(OwnerArr<GCurve>& curves, double tolerance);
