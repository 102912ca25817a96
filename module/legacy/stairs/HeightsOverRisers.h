#pragma once
#include <optional>

#include "Tarvek/Arr.h"
#include "Tarvek/Err.h"

class GCurve;
class Stairs_Legacy;

// The heights of a flat curve that is laid over an older stairs or ramp.

using HeightPoint = std::pair<double, double>;  // a parameter of the curve and an elevation

// Of the line over the risers that the curve crosses; none on a ramp and beside the risers. Risers below the start
// height do not count, and a curve that is not flat rises from there.
std::optional<std::array<double, 2>> getCurveEndHeightsOverRisers(const Stairs_Legacy& stairs, const GCurve& curve,
                                                                  std::optional<double> startHeight, bool isFlat);

// The points are read as hints: the first one gives the start height, and a second of that height says "flat".
Err getHeightsAlongCurveOverStairs(const Stairs_Legacy& stairs, const GCurve& curve, Arr<HeightPoint>& points);
