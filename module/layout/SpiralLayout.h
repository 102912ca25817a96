#pragma once
#include "Lumora/GCurve.h"

class StairsRunLayoutInfo;

// The widest arc of a spiral run, just under 315 degrees.
constexpr double getMaxHelixAngle_() { return 5.497787143782133; }

// The treads of each arc into which a spiral of that angle is split; at least one tread. Empty when a tread is too wide
// for an arc, or when there are absurdly many.
Arr<int> splitSpiralIntoArcs(double angle, double anglePerTread);

// Lays a run out over those angles of the level circle, which may make more than one turn. A failure leaves the layout
// as it was.
Err generateSpiralLayout(const GArc& centreLine, const Interval& angles, double anglePerTread, double width,
                         StairsRunLayoutInfo& layout);
