#pragma once
#include <map>

#include "Orbisk/CurveLoop.h"
#include "sweep/HeightLine.h"

// What a curve of a flat sketch shares with a railing path. Where the sketch ends on a curve of the path, the heights
// go on to the end of that curve.
struct PathUnderCurve {
  HeightLine heights;
  XYZ aside;  // from the sketch to the path, by less than the length of a short curve
};
using FollowedPath = std::map<const GCurve*, PathUnderCurve>;  // for the curves that follow it

// One for each way in which the most of the sketch follows one of the paths, in one direction. There are several where
// a path lies over itself or another in plan; those that climb come first, as the railings of a stairs do.
std::vector<FollowedPath> findPathsUnderSketch(const CurveLoop& sketch, const Arr<const CurveLoop*>& railingPaths);

// A curve of the sketch as it would lie on the path, on to where the heights end. The same where it follows none.
Owner<GCurve> copyOntoPath(const GCurve& curve, const FollowedPath& path);
