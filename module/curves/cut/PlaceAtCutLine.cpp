#include "curves/cut/PlaceAtCutLine.h"

#include "Tarvek/Vectors.h"
#include "curves/CurveLoopCrossings.h"
#include "curves/CurveLoopUtils.h"
#include "curves/DrawnCurves.h"

namespace {

// On a side of the run.
struct Foot : PlaceAtCutLine {
  XYZ point;
  double way = 0;   // along the plan of the side, from the mark
  XYZ onwards;      // on that way, level; leans into the run, for the line may go on beside it
  int pastEnd = 0;  // -1 below the bottom of the side, 1 past its top
};

void findFootOnPart(const XYZ& point, const CutLinePair& parts, int side, bool isBehind, Foot& nearest) {
  const CurveLoopPair& part = *(isBehind ? parts.after : parts.before);
  const XYZ mark = CurveLoopPosition(*part.second, !isBehind).getPoint();
  const int count = part.second->numCurves();
  constexpr double lean = 0.1;
  const bool isWhole = !(isBehind ? parts.before : parts.after) || !(isBehind ? parts.before : parts.after)->isValid();
  double passed = 0;
  for (int k = 0; k < count; ++k) {
    const int i = isBehind ? k : count - 1 - k;
    const GCurve& curve = *part.second->getCurve(i);
    const double length = part.first->getCurve(i)->approxLength();
    // The side reaches from the foot up to that height.
    const auto consider = [&](const XYZ& foot, double param, double top) {
      const double share = curve.normalisedParam(param);
      const XYZ upwards = asUnitOrZero(atHeight(curve.unitTangent(param), 0));
      const XYZ away = point - foot, inwards = vecCross(upwards, zAxis) * (side ? -1 : 1);
      const bool isOutside = vecDot(inwards, away) < 0 || vecDot(upwards, away) > vertexTolerance;
      const double ahead = vecDot(upwards, away);
      const auto isAtEnd = [&](int end) { return vecLength2d(curve.getEnd(end) - foot) < vertexTolerance; };
      const bool isBottom = i == 0 && isAtEnd(0) && (!isBehind || isWhole),
                 isTop = i == count - 1 && isAtEnd(1) && (isBehind || isWhole);
      const int pastEnd = isBottom && ahead < vertexTolerance ? -1 : isTop && ahead > -vertexTolerance ? 1 : 0;
      const double climb = std::max({std::min(foot.z, top) - point.z, point.z - std::max(foot.z, top), 0.});
      const Foot found{{mark, vecLength2d(foot - point), climb, isBehind, isOutside},
                       foot,
                       passed + length * (isBehind ? share : 1 - share),
                       (isBehind ? upwards : -upwards) + inwards * lean,
                       pastEnd};
      if (found.isNearerThan(nearest)) nearest = found;
    };
    // About a post it climbs several steps at one place; one at the mark counts as before it.
    const GCurve* next = i + 1 < count                                        ? part.second->getCurve(i + 1)
                         : !isBehind && parts.after && parts.after->isValid() ? parts.after->second->first()
                                                                              : nullptr;
    const XYZ end = curve.getEnd(1);
    if (next && std::abs(next->getEnd(0).z - end.z) > vertexTolerance)
      consider(end, curve.getEndParam(1), next->getEnd(0).z);
    const CurveNearest foot = findFootInPlan(part, i, point);
    consider(foot.point, foot.param, foot.point.z);
    passed += length;
  }
}

// A way that leads past a corner crosses either both of its curves or none, and one that leads through it crosses one.
bool crossesOddly(const XYZ& from, const XYZ& to, const CurveLoop& line) {
  const auto isToLeft = [](const XYZ& a, const XYZ& b, const XYZ& point) { return vecCross2d(b - a, point - a) > 0; };
  bool isOdd = false;
  for (const Owner<GCurve>& curve : line.getCurveArray()) {
    const std::vector<double> params = curve->tessellate(shortCurveTolerance);
    for (std::size_t i = 1; i < params.size(); ++i) {
      const XYZ a = curve->evaluate(params[i - 1]), b = curve->evaluate(params[i]);
      isOdd ^= isToLeft(from, to, a) != isToLeft(from, to, b) && isToLeft(a, b, from) != isToLeft(a, b, to);
    }
  }
  return isOdd;
}

}  // namespace

bool PlaceAtCutLine::isNearerThan(const PlaceAtCutLine& other) const {
  const auto measure = [](const PlaceAtCutLine& place) {
    return place.distance + std::max(0., place.climb - riseBeforeCorner);
  };
  if (std::abs(measure(*this) - measure(other)) > drawingTolerance) return measure(*this) < measure(other);
  return climb < other.climb;
}

// On its own one goes from the mark along the side to the foot, and from there straight to the place. Where that way
// crosses the line, it comes back to the other part of the run.
PlaceAtCutLine findPlaceAtCutLine(const XYZ& point, std::span<const CutLinePair> sides, const CurveLoop& line) {
  Foot foot;
  for (int side = 0; side < std::ssize(sides); ++side)
    for (const bool isBehind : {false, true})
      if (const auto& part = isBehind ? sides[side].after : sides[side].before; part && part->isValid())
        findFootOnPart(point, sides[side], side, isBehind, foot);

  if (foot.pastEnd) {
    foot.isBehind = foot.pastEnd > 0;
    return foot;
  }
  // More than half a turn away the line lies on another turn, under the foot or over it.
  const bool isOnTurnOfLine = foot.way <= pi / 2 * vecLength2d(foot.point - foot.mark) + vertexTolerance;
  if (!isOnTurnOfLine || foot.distance < vertexTolerance || measureToCutLine(point, line) < vertexTolerance)
    return foot;
  // At the mark itself the way would begin on the line.
  const XYZ start = foot.point + foot.onwards * std::max(drawingTolerance - foot.way, 0.);
  if (crossesOddly(start, point, line)) foot.isBehind = !foot.isBehind;
  return foot;
}

double measureToCutLine(const XYZ& point, const CurveLoop& line) {
  const XYZ place = atHeight(point, StairsGRepUtils::getCurveLoopHeight(line));
  return StairsGRepUtils::findNearestCurveByPoint(line, place)->closestPoint(place, false).distance;
}
