#pragma once
#include <array>

#include "Orbisk/CurveLoop.h"
#include "curves/CurveComparison.h"
#include "curves/CurveLoopPosition.h"

namespace StairsGRepUtils {
// End 0 is the start of the first curve, end 1 the end of the last one.
const GCurve* getCurveLoopEndCurve(const CurveLoop& loop, int end);
double getCurveLoopEndParam(const CurveLoop& loop, int end);
XYZ getCurveLoopEndXYZ(const CurveLoop& loop, int end);
inline std::array<XYZ, 2> getCurveLoopEndXYZs(const CurveLoop& loop) {
  return {getCurveLoopEndXYZ(loop, 0), getCurveLoopEndXYZ(loop, 1)};
}
// The z of the start point: the elevation of a level loop.
inline double getCurveLoopHeight(const CurveLoop& loop) { return getCurveLoopEndXYZ(loop, 0).z; }
// Of the first curve; none without one.
CurveId getCurveId(const CurveLoop& loop);

using StairsRailingGeometryUtils::moveCurveLoopToElevation;
Owner<CurveLoop> copyCurveLoopAtElevation(const CurveLoop& loop, double elevation);

// Side and sign as of GCurve::offset. None when a curve cannot be offset.
Owner<CurveLoop> offsetCurveLoop(const CurveLoop& loop, double distance, const XYZ& referenceDirection);
// Turns the loop counter-clockwise about the axis. False, and unchanged, when it encloses no area.
bool makeCounterClockwise(CurveLoop& loop, const XYZ& axis = {0, 0, 1});

// Appends copies, ids kept. Missing loops and curves are passed over.
void appendCurveLoop(CurveLoop* target, const CurveLoop* source);
// The same, with a line without id before them where they do not start at the target's end.
void appendCurveLoopClosingGap(CurveLoop* target, const CurveLoop* source);
// The outline along front, right, back and left side, each of which may be missing; gaps are closed by lines. The sides
// run one after the other. A closed outline is counter-clockwise.
Owner<CurveLoop> makeOutlineLoop(const CurveLoop* left, const CurveLoop* right, const CurveLoop* front,
                                 const CurveLoop* back);
// The same of two sides that run alongside, from the front to the back; those two may run either way.
Owner<CurveLoop> makeOutlineBetweenSides(const CurveLoop* left, const CurveLoop* right, const CurveLoop* front,
                                         const CurveLoop* back);
// Gives the curves rising ids and answers the next one.
CurveId numberCurves(CurveLoop& loop, CurveId first = 0);

const GCurve* findNearestCurveByPoint(const CurveLoop& loop, const XYZ& point);
// The first curve on which the point lies in plan. Where a mark passes a rail is known to some 1e-8 feet only.
std::optional<CurveLoopPosition> findCurveIndexContainingPoint(const XYZ& point, const CurveLoop& loop);
}  // namespace StairsGRepUtils

// The size and the extremes of the loop's box. All 0 and false for a loop without a box; every output may be null.
bool getCurveLoopBBoxDimensions(const CurveLoop& loop, double* width, double* depth, double* maxX = nullptr,
                                double* maxY = nullptr, double* minX = nullptr, double* minY = nullptr);

// The largest plan distance from the point to samples of the loop's curves, or the given one when that is larger.
double getMaxDistanceFromPointToCurveLoop(const CurveLoop& loop, const XYZ& point, double maximumSoFar = 0);

namespace StairsRailingGRepConstructionUtils {
// Of the common points of the line and the loop the one with the smallest x or y, or the initial point when that is
// smaller. The first common point only has to lie below the limit.
void findRiserIntersectionsWithLoop(const CurveLoop& loop, const XYZ& lineStart, const XYZ& lineEnd,
                                    const XYZ& initialPoint, const XYZ& limitPoint, XYZ& result, bool compareX);
}  // namespace StairsRailingGRepConstructionUtils
