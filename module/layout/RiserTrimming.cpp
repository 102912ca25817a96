#include "layout/RiserTrimming.h"

#include "Orbisk/Relations.h"
#include "Tarvek/Vectors.h"
#include "curves/DrawnCurves.h"
#include "layout/SketchCurvesJoin.h"
#include "layout/SketchFailure.h"

namespace {

// Where a riser meets a boundary: inside, where it must be cut, or at one of its own ends.
struct RiserCutPoint {
  ChainPosition at;
  bool isCut;
};

// What the boundaries do to a riser. A joint on a boundary ends the search.
struct RiserCuts {
  std::vector<RiserCutPoint> points;  // in the order of the riser
  int splitBefore = 0;                // the segment that starts on a boundary; 0 is none

  void add(const RiserCutPoint& point) {
    const auto at = std::ranges::find_if(
        points, [&](const RiserCutPoint& other) { return !lessByIndexThenParam(other.at, point.at); });
    if (at == points.end() || lessByIndexThenParam(point.at, at->at)) points.insert(at, point);
  }
};

// A copy that owns all its curves; none when one is missing.
std::optional<RiserChain> copyWithCurves(const ControlledDocAccess* doc, const RiserChain& riser) {
  RiserChain copy;
  copy.setIsLoop(riser.isLoop());
  for (const auto& [segment, data] : riser.curveElems) {
    const GCurve* curve = riser.findCurve(doc, segment, "Missing curves.");
    if (!curve) return {};
    copy.acquireToBack(curve->copy(), data.curveElemId(), data.auxIdx(), false, false);
  }
  return copy;
}

Err findCuts(const ControlledDocAccess* doc, const RiserChain& riser, const Arr<BoundaryChain>& boundaries,
             RiserCuts& cuts, FailureDefinitionId* failureId) {
  for (const BoundaryChain& boundary : boundaries)
    for (int segment = 0; segment < riser.numSegments(); ++segment)
      for (int boundarySegment = 0; boundarySegment < boundary.numSegments(); ++boundarySegment) {
        const GCurve* boundaryCurve = boundary.findCurve(doc, boundarySegment, "Missing curves.");
        if (!boundaryCurve) return ErrCode::failed;
        const GCurve& curve = *riser.getCurve(segment);
        const SketchCurvesJoin join = stairsSketchCurvesJoin(&curve, boundaryCurve);
        if (const Err err = checkRiserJoin(join, boundaries.size() == 1, failureId)) return err;
        for (double param : join.paramsOnFirst) {
          const int end = endAtParam(curve, param);
          const bool isOwnEnd = end == 0 ? riser.isFirstSegment(segment) : end == 1 && riser.isLastSegment(segment);
          if (end >= 0 && !isOwnEnd) {
            cuts.splitBefore = segment + end;
            return ErrCode::ok;
          }
          cuts.add({{segment, param}, end < 0});
        }
      }
  // Two risers that run to one point behind the boundary. They were joined there, however far behind, because they end
  // a hair apart on it.
  for (std::size_t i = 1; i < cuts.points.size(); ++i) {
    const ChainPosition &before = cuts.points[i - 1].at, &after = cuts.points[i].at;
    if (before.segId + 1 != after.segId) continue;
    const GCurve &arriving = *riser.getCurve(before.segId), &leaving = *riser.getCurve(after.segId);
    if (vecDot(arriving.unitTangent(1, true), leaving.unitTangent(0, true)) < 0 &&
        vecDist(arriving.evaluate(before.param), leaving.evaluate(after.param)) < drawingTolerance)
      cuts.splitBefore = after.segId;
  }
  return ErrCode::ok;
}

void splitRiser(RiserChain& riser, int splitBefore, Arr<RiserChain>& pieces) {
  RiserChain parts[2];
  for (const auto& [segment, data] : riser.curveElems)
    parts[segment >= splitBefore].acquireToBack(
        riser.curveElems.getCurveFactory().relinquishCurveByIdx(data.curveIdx()), data.curveElemId(), -1, false, false);
  for (RiserChain& part : parts) pieces.append(std::move(part));
}

// How far the curve must go on beyond its end to meet the boundary curve, in its own parameter. None when it does not,
// or when it ends there.
std::optional<double> findExtension(const GCurve& curve, int end, const GCurve* boundaryCurve) {
  double period = 0;
  const bool isCyclic = curve.isParamCyclic(&period);
  const auto [start, stop] = curve.getEndParams();
  std::optional<double> nearest;
  // By its parameter a wide riser also ends on a boundary that it misses by a hair.
  const auto meets = [&] { return !stairsSketchCurvesJoin(&curve, boundaryCurve).paramsOnFirst.empty(); };
  for (double param : stairsSketchCurvesJoin(&curve, boundaryCurve, false).paramsOnFirst) {
    if (endAtParam(curve, param) == end && meets()) return {};
    double beyond = end ? param - stop : start - param;
    if (isCyclic) {
      beyond = modDoubles(beyond, period);
      if (beyond >= period - (stop - start) - almostZero) continue;  // on the curve itself
    }
    if (beyond > 0 && (!nearest || beyond < *nearest)) nearest = beyond;
  }
  return nearest;
}

// The parameter at which the extended end meets the first boundary.
std::optional<double> findRiserEndExtension(const ControlledDocAccess* doc, const GCurve& curve, int end,
                                            const Arr<BoundaryChain>& boundaries) {
  std::optional<double> nearest;
  for (const BoundaryChain& boundary : boundaries)
    for (int segment = 0; segment < boundary.numSegments(); ++segment) {
      const auto found = findExtension(curve, end, boundary.findCurve(doc, segment));
      if (found && (!nearest || *found < *nearest)) nearest = found;
    }
  if (nearest) nearest = curve.getEndParam(end) + (end ? *nearest : -*nearest);
  return nearest;
}

// Adds the missing ends of a riser that meets a boundary once or not at all.
void extendRiserToBoundaries(const ControlledDocAccess* doc, RiserChain& riser, const Arr<BoundaryChain>& boundaries,
                             RiserCuts& cuts) {
  const int segments[2] = {0, riser.numSegments() - 1};
  std::optional<double> targets[2];
  for (int end : {0, 1}) {
    const GCurve& curve = *riser.getCurve(segments[end]);
    targets[end] = findRiserEndExtension(doc, curve, end, boundaries);
    // An end that met the boundary but for a hair has been found.
    if (targets[end] && std::ranges::any_of(cuts.points, [&](const RiserCutPoint& point) {
          return point.at.segId == segments[end] &&
                 coincideInPlan(curve.evaluate(point.at.param), curve.evaluate(*targets[end]));
        }))
      targets[end].reset();
  }

  if (cuts.points.size() == 1 && targets[0] && targets[1]) {
    // Only one end is missing: the nearer one.
    const GCurve &head = *riser.getCurve(segments[0]), &tail = *riser.getCurve(segments[1]);
    const bool isTailNearer = tail.exactLengthSlowlyComputed(tail.getEndParam(1), *targets[1]) <=
                              head.exactLengthSlowlyComputed(*targets[0], head.getEndParam(0));
    targets[isTailNearer ? 0 : 1].reset();
  }
  for (int end : {0, 1}) {
    if (!targets[end]) continue;
    GCurve& curve = *riser.getCurveFW(segments[end]);
    const ChainPosition oldEnd{segments[end], curve.getEndParam(end)};
    // A riser drawn beside the run ends on the first boundary that it meets: only its extension is a riser.
    for (RiserCutPoint& point : cuts.points)
      point.isCut = point.isCut || (!lessByIndexThenParam(point.at, oldEnd) && !lessByIndexThenParam(oldEnd, point.at));
    curve.setEndParam(end, *targets[end]);
    cuts.add({{segments[end], *targets[end]}, false});
  }
}

void trimRiserToTwoPoints(RiserChain& riser, const RiserCuts& cuts) {
  const RiserCutPoint &first = cuts.points[0], &last = cuts.points[1];
  Arr<int> dropped;
  if (first.isCut) {
    riser.getCurveFW(first.at.segId)->setEndParam(0, first.at.param);
    for (int segment = 0; segment < first.at.segId; ++segment) dropped.append(segment);
  }
  if (last.isCut) {
    riser.getCurveFW(last.at.segId)->setEndParam(1, last.at.param);
    for (int segment = last.at.segId + 1; segment < riser.numSegments(); ++segment) dropped.append(segment);
  }
  riser.give_up(dropped);
}

}  // namespace

Err trimRisersWithBoundaries(const ControlledDocAccess* doc, const Arr<BoundaryChain>& boundaries,
                             Arr<RiserChain>& risers, FailureDefinitionId* failureId) {
  if (failureId) *failureId = {};
  if (boundaries.empty() || boundaries.size() > 2) return warnAnd("1 or 2 boundaries wanted!", ErrCode::badArgument);
  if (risers.empty()) return warnAnd("At Least 1 riser wanted!", ErrCode::badArgument);

  Arr<RiserChain> waiting, trimmed;
  for (const RiserChain& riser : risers) {
    if (riser.numSegments() == 0) return warnAnd("Empty riser curve?");
    auto copy = copyWithCurves(doc, riser);
    if (!copy) return ErrCode::failed;
    waiting.append(std::move(*copy));
  }
  while (!waiting.empty()) {
    Arr<RiserChain> pieces;
    for (RiserChain& riser : waiting) {
      RiserCuts cuts;
      if (const Err err = findCuts(doc, riser, boundaries, cuts, failureId)) return err;
      if (cuts.splitBefore > 0) {
        splitRiser(riser, cuts.splitBefore, pieces);
        continue;
      }
      if (cuts.points.size() < 2) extendRiserToBoundaries(doc, riser, boundaries, cuts);
      if (cuts.points.size() != 2)
        return sketchFailure(failureId, AscendraFailures::StairsOtherThan2IntsByRiserAndBoundaryFailure,
                             "Such riser with other than 2 intersecting points with 2 boundary is not allowed.");
      trimRiserToTwoPoints(riser, cuts);
      trimmed.append(std::move(riser));
    }
    // The last piece made comes first.
    std::ranges::reverse(pieces);
    waiting = std::move(pieces);
  }
  risers = std::move(trimmed);
  return ErrCode::ok;
}

bool reachesBoundaries(const GCurve* head, const GCurve* tail, const Arr<BoundaryChain>& boundaries) {
  // The end of the riser that is nearest to the boundary; -1 when it meets none, however it is lengthened.
  const auto endTowards = [&](const BoundaryChain& boundary) {
    int nearest = -1;
    double distance = std::numeric_limits<double>::infinity();
    for (int i = 0; i < boundary.numSegments(); ++i)
      for (const int end : {0, 1}) {
        const GCurve *curve = boundary.getCurve(i), *outer = end ? tail : head;
        if (!curve || !outer) continue;
        const CurveMeetings meetings = intersectCurves(*outer, *curve, false, true);
        if (meetings.relation != CurveRelation::Points) continue;
        for (const XYZ& point : meetings.points)
          if (const double d = vecDist(point, outer->getEnd(end)); d < distance) distance = d, nearest = end;
      }
    return nearest;
  };
  // A line across a spiral meets both boundaries again on the far side, but there with one end.
  const int first = endTowards(boundaries[0]);
  return first >= 0 && (boundaries.size() == 1 || endTowards(boundaries[1]) == 1 - first);
}
