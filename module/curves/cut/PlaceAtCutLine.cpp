#include "curves/cut/PlaceAtCutLine.h"

#include "Tarvek/Vectors.h"
#include "curves/CurveLoopCrossings.h"
#include "curves/CurveLoopUtils.h"
#include "curves/DrawnCurves.h"
#include "curves/cut/SplitAtCutLine.h"

namespace {

// On a side of the run.
struct Foot : PlaceAtCutLine {
  XYZ point;
  double way = 0;  // along the plan of the side, from the mark
};

void findFootOnPart(const XYZ& point, const CurveLoopPair& part, int side, bool isBehind, Foot& nearest) {
  const XYZ mark = CurveLoopPosition(*part.second, !isBehind).getPoint();
  const int count = part.second->numCurves();
  double passed = 0;
  for (int k = 0; k < count; ++k) {
    const int i = isBehind ? k : count - 1 - k;
    const CurveNearest foot = findFootInPlan(part, i, point);
    const GCurve& curve = *part.second->getCurve(i);
    const double length = part.first->getCurve(i)->approxLength(), share = curve.normalisedParam(foot.param);
    const bool isToLeft = vecCross2d(curve.unitTangent(foot.param), point - foot.point) > 0;
    const Foot found{
        {mark, vecLength2d(foot.point - point), std::abs(foot.point.z - point.z), isBehind, isToLeft, side},
        foot.point,
        passed + length * (isBehind ? share : 1 - share)};
    if (found.isNearerThan(nearest)) nearest = found;
    passed += length;
  }
}

}  // namespace

bool PlaceAtCutLine::isNearerThan(const PlaceAtCutLine& other) const {
  if (std::abs(distance - other.distance) > drawingTolerance) return distance < other.distance;
  return climb < other.climb;
}

// On its own one goes from the mark along the side to the foot, and from there straight to the place. Where that way
// crosses the line, it comes back to the other part of the run.
PlaceAtCutLine findPlaceAtCutLine(const XYZ& point, std::span<const CutLinePair> sides, const CurveLoop& line) {
  Foot foot;
  for (int side = 0; side < std::ssize(sides); ++side)
    for (const bool isBehind : {false, true})
      if (const auto& part = isBehind ? sides[side].after : sides[side].before; part && part->isValid())
        findFootOnPart(point, *part, side, isBehind, foot);

  const double height = StairsGRepUtils::getCurveLoopHeight(line);
  CurveLoop across;
  across.append(makeOwner<GLine>(atHeight(foot.point, height), atHeight(point, height)));
  // More than half a turn away the line lies on another turn, under the foot or over it.
  const bool isOnTurnOfLine = foot.way <= pi / 2 * vecLength2d(foot.point - foot.mark) + vertexTolerance;
  if (!isOnTurnOfLine || foot.distance < vertexTolerance) return foot;
  if (foot.way < vertexTolerance)
    foot.isBehind = !liesBeforeCutLine(line, across).value_or(!foot.isBehind);
  else if (StairsGRepUtils::intersectCurveLoops(across, line, true, true, false).size() % 2 == 1)
    foot.isBehind = !foot.isBehind;
  return foot;
}
