#pragma once
#include "Orbisk/WoundParts.h"

class StairsRunAndLanding;

// A body that winds along a spiral run, in the parts that are cheap to cut to its filler. None for other components
// and short spirals.
std::optional<WoundParts> splitAtSpiralSteps(const Geometry& wound, const StairsRunAndLanding& component);
