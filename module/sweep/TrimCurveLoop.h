#pragma once
#include "Orbisk/CurveLoop.h"
#include "curves/CurveLoopPosition.h"

// Whether a direction leads from a place on a loop, counter-clockwise about the normal, into it or along its outline.
bool isDirInOrCNC3D(const CurveLoopPosition& place, const XYZ& direction, const XYZ& normal);

namespace StairsStringerRailUtil {
// Splits the region of a counter-clockwise loop along another one, open or closed, in the same plane; both consist of
// lines and arcs. `left` gets the closed parts to the left of the knife (inside it, when it runs counter-clockwise),
// `right` the others; either may be null. Loops that do not cross give no parts, and no error; an open loop that is
// crossed at most once stays whole. After an error the outputs are as before.
Err trimCurveLoopByCurveLoop(const CurveLoop& loop, const CurveLoop& knife, const XYZ& normal,
                             OwnerArr<CurveLoop>* left, OwnerArr<CurveLoop>* right = nullptr);
}  // namespace StairsStringerRailUtil
