#pragma once
#include <map>

#include "Orbisk/CurveLoop.h"
#include "sweep/HeightLine.h"

// The heights of a railing path over the curves of a flat sketch that follow it, as far as they do. Where the sketch
// ends on a curve of the path, they go on to the end of that curve.
using GuideHeights = std::map<const GCurve*, HeightLine>;

// One for each way in which the most of the sketch follows one of the paths, in one direction. There are several where
// a path lies over itself or another in plan; the one along the path comes first.
std::vector<GuideHeights> findPathsUnderSketch(const CurveLoop& sketch, const Arr<const CurveLoop*>& railingPaths);

// The curve, on to where the heights end.
Owner<GCurve> copyUnderHeights(const GCurve& curve, const HeightLine& heights);
