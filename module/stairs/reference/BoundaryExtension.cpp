#include "stairs/reference/BoundaryExtension.h"

#include "Orbisk/CurveLoop.h"
#include "curves/CurveComparison.h"
#include "curves/DrawnCurves.h"
#include "frame/Warn.h"
#include "layout/CurveChain.h"

namespace {
// The curves of the boundary from its start to the only point where the line crosses one of them, or its end but for a
// hair.
Owner<CurveLoop> cutBoundaryAtLine(const CurveLoop& boundary, const GCurve& line, bool firstCurveOnly) {
  auto part = makeOwner<CurveLoop>();
  const int searched = firstCurveOnly ? 1 : boundary.numCurves();
  for (int j = 0; j < searched; ++j) {
    const GCurve* curve = boundary.getCurve(j);
    if (!curve) continue;
    part->appendCopy(*curve);
    const CurveMeetings meetings = findDrawnMeetings(line, *curve, false, true);
    if (meetings.relation != CurveRelation::Points || meetings.count() != 1) continue;
    part->last()->setEndParam(1, meetings.paramsB.front());
    return part;
  }
  return makeOwner<CurveLoop>();
}
}  // namespace

BoundaryExtensions extendBoundariesToMovedRiser(const CurveChain& riser, const CurveLoop* left, const CurveLoop* right,
                                                double offset, bool firstCurveOnly) {
  BoundaryExtensions extensions;
  if (offset < almostZero) return extensions;
  for (const bool isLeft : {true, false}) {
    const CurveLoop* side = isLeft ? left : right;
    if (!side || side->isEmpty()) continue;
    const GCurve* riserCurve = riser.getCurve(isLeft ? 0 : riser.numSegments() - 1);
    if (!riserCurve) {
      warn("No riser curve.");
      break;
    }
    // Risers run from the left to the right boundary, so that up the run is to their left.
    const Owner<GCurve> moved = riserCurve->offset(-offset);
    Owner<CurveLoop> boundary = side->copy();
    if (isLeft) boundary->flip();
    if (moved) StairsRailingGeometryUtils::moveCurveLoopToElevation(boundary.get(), moved->getEnd(0).z);
    Owner<CurveLoop> extension = moved ? cutBoundaryAtLine(*boundary, *moved, firstCurveOnly) : makeOwner<CurveLoop>();
    if (isLeft) extension->flip();
    (isLeft ? extensions.left : extensions.right) = std::move(extension);
  }
  return extensions;
}
