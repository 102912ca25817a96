#pragma once
#include "Orbisk/CurveLoop.h"

class BaseRailing;

// The curves of a railing's sketch along which a hair decides where its rails bend over the uneven nosings of a run: a
// nosing lies just within or just beyond the slack of a straight rail, or one of two is just farther off it. Any nosing
// may have moved along the curve by so many feet.
OwnerArr<GCurve> findOpenBends(const BaseRailing& railing, double moved);
