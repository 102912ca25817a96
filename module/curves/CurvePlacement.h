#pragma once
#include "Lumora/GCurve.h"

// Vertically, so that its start lies at the elevation.
void moveCurveToElevation(GCurve& curve, double elevation);

// Makes a curve start at the point in plan, and moves the point on to its end. Answers whether the curve was flipped.
// With `reverseElevation` a line that meets the point in plan but not in height gets its end elevations exchanged. With
// `testOnly` nothing changes, and the answer is whether an end lies on the point.
bool orientCurveFromPoint(GCurve& curve, XYZ& point, bool reverseElevation, bool testOnly);
