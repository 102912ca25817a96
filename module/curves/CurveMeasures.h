#pragma once

#include "Lumora/GCurve.h"

// How lines and arcs look from a point.
namespace StairsStringerRailUtil {

double getFarthestDistanceFromPoint(const GCurve& curve, const XYZ& point);

// Widen a range of angles in plan, in radians about the centre, until it covers the point or the curve.
void extendAngleRangeByPoint(const XYZ& centre, const XYZ& point, double& least, double& greatest);
void extendAngleRangeByCurve(const GCurve& curve, double& least, double& greatest, const XYZ& centre);

}  // namespace StairsStringerRailUtil
