/*
 * Decides how two sketched curves meet and at which parameters. stairsSketchCurvesJoin compares
 * curves on one carrier as parameter ranges and sends other pairs to intersectCurves, whose points
 * are merged and then classified. The two parameter lists run in parallel, so entry i of both
 * describes one meeting. checkRiserJoin turns a finished join of a riser and a boundary into ok or
 * a failure.
 */
#include "layout/SketchCurvesJoin.h"

#include "Orbisk/Relations.h"
#include "Tarvek/Vectors.h"
#include "curves/DrawnCurves.h"
#include "layout/SketchFailure.h"

using Result = StairsSketchCurvesJoinResult;

namespace {

bool isUsable(const GCurve& curve) { return curve.isBound() && !curve.isTooShort(); }

void addMeeting(SketchCurvesJoin& join, double onFirst, double onSecond) {
  join.paramsOnFirst.push_back(onFirst);
  join.paramsOnSecond.push_back(onSecond);
}

// A curve that ends on the other but for a hair meets it there and again beside its end.
void addUnlessFound(SketchCurvesJoin& join, const GCurve& first, const GCurve& second, double onFirst,
                    double onSecond) {
  const auto isSamePlace = [](const GCurve& on, double a, double b) {
    return std::abs(a - b) < getParamTolerance(on, a);
  };
  // A meeting is dropped when a found one is near it on both curves. Nearness on one curve alone
  // is not enough.
  for (std::size_t i = 0; i < join.paramsOnFirst.size(); ++i)
    if (isSamePlace(first, join.paramsOnFirst[i], onFirst) && isSamePlace(second, join.paramsOnSecond[i], onSecond))
      return;
  addMeeting(join, onFirst, onSecond);
}

Result classifyPoints(const SketchCurvesJoin& join, const GCurve& first, const GCurve& second) {
  if (join.paramsOnFirst.empty()) return Result::Disjoint;
  if (join.paramsOnFirst.size() > 1) return Result::MultiplePoints;
  const bool endOfFirst = endAtParam(first, join.paramsOnFirst[0]) >= 0;
  const bool endOfSecond = endAtParam(second, join.paramsOnSecond[0]) >= 0;
  if (endOfFirst) return endOfSecond ? Result::EndToEnd : Result::FirstEndOnSecond;
  return endOfSecond ? Result::SecondEndOnFirst : Result::Crossing;
}

// Both curves lie on one carrier but for a hair, so the second one is a range [low, high] of the first one's parameter,
// and on a circle that range repeats with every turn.
SketchCurvesJoin joinOnOneCarrier(const GCurve& first, const GCurve& second, bool extendFirst) {
  double period = 0;
  const bool isCyclic = first.isParamCyclic(&period);
  const auto [start, end] = first.getEndParams();
  const double length = second.getEndParam(1) - second.getEndParam(0);
  const double foot = first.invertPoint(second.getEnd(0), false);
  const bool sameSense = vecDot(first.unitTangent(foot), second.unitTangent(second.getEndParam(0))) > 0;
  // With a foot at 5 and a length of 3, the range is [5, 8] in the same sense and [2, 5] in the
  // opposite one. The length comes from the second curve's parameters, so both curves must be
  // scaled alike.
  const double low = sameSense ? foot : foot - length, high = low + length;
  const double paramAtLow = second.getEndParam(sameSense ? 0 : 1), paramAtHigh = second.getEndParam(sameSense ? 1 : 0);

  SketchCurvesJoin join;
  const double samePlace = getParamTolerance(first);
  double shared = 0;
  // The foot can fall in another turn. With a period of about 6.28, a second range of [6, 7]
  // shares nothing with a first one of [0, 1] until it is shifted back to [-0.28, 0.72].
  const int turns = isCyclic ? 2 : 0;
  for (int turn = -turns; turn <= turns; ++turn) {
    const double from = low + turn * period, to = high + turn * period;
    // Positive is an overlap, zero a touch, negative a gap. Against a first range of [0, 4], the
    // range [4, 6] gives 0 and meets at 4 with its low side, while [-2, 0] meets at 0 with its
    // high side.
    const double common = std::min(end, to) - std::max(start, from);
    if (common > samePlace)
      shared += common;
    else if (common >= -samePlace && std::abs(to - start) <= samePlace)
      addMeeting(join, start, paramAtHigh);
    else if (common >= -samePlace)
      addMeeting(join, end, paramAtLow);
  }
  // An overlap outweighs touches, so meetings found on the way are dropped.
  if (shared > 0) {
    const bool isWhole = std::abs(shared - length) <= samePlace && std::abs(shared - (end - start)) <= samePlace;
    return {isWhole ? Result::Identical : Result::Overlapping, {}, {}};
  }
  if (extendFirst && isCyclic) {
    // The extended circle meets both ends of the second curve.
    join = {};
    addMeeting(join, first.invertPoint(second.getEnd(0), false), second.getEndParam(0));
    addMeeting(join, first.invertPoint(second.getEnd(1), false), second.getEndParam(1));
  } else if (extendFirst && join.paramsOnFirst.empty()) {
    // An extended line meets the nearer end: for [0, 4] and a second range of [6, 9] that is 6,
    // which lies outside the first curve, so endAtParam gives -1 for it.
    if (low > end)
      addMeeting(join, low, paramAtLow);
    else
      addMeeting(join, high, paramAtHigh);
  }
  // Two arcs that make up a full circle touch at both ends and count as MultiplePoints.
  const std::size_t count = join.paramsOnFirst.size();
  join.result = count == 0 ? Result::Disjoint : count == 1 ? Result::EndToEnd : Result::MultiplePoints;
  return join;
}

}  // namespace

SketchCurvesJoin stairsSketchCurvesJoin(const GCurve* first, const GCurve* second, bool boundedFirst,
                                        bool boundedSecond) {
  if (!first || !second) return {};
  if (first == second) return {Result::Identical, {}, {}};
  if (!isUsable(*first) || !isUsable(*second)) return {Result::Invalid, {}, {}};

  // Ends of sketch lines that were joined may lie apart by this tolerance.
  if (lieOnOneDrawnCarrier(*first, *second, vertexTolerance)) {
    if (boundedSecond || !boundedFirst) return joinOnOneCarrier(*first, *second, !boundedFirst);
    // joinOnOneCarrier can extend its first argument alone, so the roles change when just the
    // second curve is unbounded.
    SketchCurvesJoin join = joinOnOneCarrier(*second, *first, true);
    // Swapping the parameters back is enough, because the results of joinOnOneCarrier read the
    // same from both sides.
    std::swap(join.paramsOnFirst, join.paramsOnSecond);
    return join;
  }

  CurveMeetings meetings = intersectCurves(*first, *second, boundedFirst, boundedSecond);
  if (meetings.relation == CurveRelation::Failure || meetings.paramsA.size() != meetings.paramsB.size())
    return {Result::Invalid, {}, {}};
  SketchCurvesJoin join;
  for (std::size_t i = 0; i < meetings.paramsA.size(); ++i)
    addUnlessFound(join, *first, *second, meetings.paramsA[i], meetings.paramsB[i]);
  join.result = classifyPoints(join, *first, *second);
  return join;
}

bool paramsAlmostEqual(double a, double b) { return std::abs(a - b) <= almostZero || doublesAlmostEqual(a, b); }

// On a range from 0 to 4, the parameter 4 gives 1 and 2 gives -1. If both ends match, the start
// wins.
int endAtParam(const GCurve& curve, double param) {
  for (int end : {0, 1})
    if (paramsAlmostEqual(curve.getEndParam(end), param)) return end;
  return -1;
}

Err checkRiserJoin(const SketchCurvesJoin& join, bool isSingleBoundary, FailureDefinitionId* failureId) {
  if (join.result == Result::Invalid)
    return sketchFailure(failureId, AscendraFailures::UnexpectedCurveIntersectionFailure,
                         "Unexpected error occurs when computing GCurve intersection.");
  if (join.result == Result::Overlapping)
    return sketchFailure(failureId, AscendraFailures::PartOfRiserLiesOnBoundaryFailure,
                         "Part of the riser lies on the boundary is not allowed.");
  if (join.result == Result::MultiplePoints && !isSingleBoundary)
    return sketchFailure(failureId, AscendraFailures::StairsOnlySingleBoundaryHasRiserWithBothEndsOnBoundaryFailure,
                         "Only single boundary case may have riser with its both ends on boundary.");
  // A join with MultiplePoints gets this far for a single boundary alone: two points pass, three
  // fail.
  if (join.paramsOnFirst.size() > 2)
    return sketchFailure(failureId, AscendraFailures::StairsOtherThan2IntsByRiserAndBoundaryFailure,
                         "More than 2 intersection points between riser segment and boundary encountered.");
  return ErrCode::ok;
}
