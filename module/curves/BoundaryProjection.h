#pragma once
#include "Lumora/GCurve.h"

// Lines, arcs and helices round the plane's normal, each with its id. What cannot be projected is left out after a
// debug warning; the indexes are those of the others.
OwnerArr<GCurve> projectBoundaryCurvesToSketchPlane(const OwnerArr<GCurve>& curves, const Plane& plane,
                                                    Arr<int>* indexes = nullptr);
