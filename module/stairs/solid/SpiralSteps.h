#pragma once
#include "Orbisk/WoundParts.h"

class StairsRun;
class StairsRunAndLanding;
class StairsRunInfo;

// Whether the treads of the record wind as a helix does, about an axis that lies beside them. Between straight sides
// treads that taper do not turn by equal angles.
bool isHelix(const StairsRunInfo& record, const StairsRun& run, double tolerance);

// A body that winds along a spiral run, or a drawn one, in the parts that are cheap to cut to its filler. None for
// other components and short spirals.
std::optional<WoundParts> splitAtSpiralSteps(const Geometry& wound, const StairsRunAndLanding& component);
