#pragma once
#include "railing/drawing/RailingCurveLoopData.h"

class GeomGenerator;
class RailingSweepPath;
class StairsSweepPath;

// A rail in plan: its path moved to both edges of its profile, to the right by the offsets. The curves get their ids
// from the generator; those of an `oldRailing` are known by the tags of the sweep information, and are never merged.
namespace StairsRailingGRepConstructionUtils {

// The outer loop of an open path also has the lines across both ends. 1, with the outputs untouched, when a side cannot
// be made.
Err makeInnerAndOuterLoops(GeomGenerator* generator, const RailingSweepPath& path, double outerOffset,
                           double innerOffset, Owner<RailingCurveLoopData>& outer, Owner<RailingCurveLoopData>& inner,
                           bool oldRailing);
// Flat curves with their heights.
Err makeInnerAndOuterLoopsV8X(GeomGenerator* generator, const StairsSweepPath& path, double outerOffset,
                              double innerOffset, Owner<RailingCurveLoopData>& outer,
                              Owner<RailingCurveLoopData>& inner, bool oldRailing);

// One side, 0 for the inner one; none when the path cannot be offset.
Owner<RailingCurveLoopData> makeOffsetRailLoop(GeomGenerator& generator, const RailingSweepPath& path, double offset,
                                               int side, bool oldRailing);
Owner<RailingCurveLoopData> makeOffsetRailLoopV8X(GeomGenerator& generator, const StairsSweepPath& path, double offset,
                                                  int side, bool oldRailing);

}  // namespace StairsRailingGRepConstructionUtils
