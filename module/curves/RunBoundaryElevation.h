#pragma once
#include "Tarvek/Owner.h"

class CurveLoop;

namespace StairsRunAndLandingUtils {
// The level loop's lines and arcs as a loop that rises evenly along its length from the bottom to the top elevation;
// ids are kept, other curves left out. Empty, never missing, when there is nothing to lift or no rise.
Owner<CurveLoop> elevateRunBoundaryCurves(const CurveLoop* loop, double bottomElevation, double topElevation);
}  // namespace StairsRunAndLandingUtils
