#pragma once
#include "Lumora/GCurve.h"

class CurveLoop;

// Small geometric helpers of sketched stairs, used by the whole module.

// Strictly, whichever of the outer two is the larger.
constexpr bool isStrictlyBetween(double a, double b, double c) { return (b > a && c > b) || (a > b && b > c); }

// Vertically, so that its start lies at the elevation.
void moveCurveToElevation(GCurve& curve, double elevation);

// Makes a curve start at the point in plan, and moves the point on to its end. Answers whether the curve was flipped.
// With `reverseElevation` a line that meets the point in plan but not in height gets its end elevations exchanged. With
// `testOnly` nothing changes, and the answer is whether an end lies on the point.
bool orientCurveFromPoint(GCurve& curve, XYZ& point, bool reverseElevation, bool testOnly);

// The size and the extremes of the loop's box. All 0 and false for a loop without a box; every output may be null.
bool getCurveLoopBBoxDimensions(const CurveLoop& loop, double* width, double* depth, double* maxX = nullptr,
                                double* maxY = nullptr, double* minX = nullptr, double* minY = nullptr);
