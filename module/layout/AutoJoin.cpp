/*
 * Closes small gaps between the ends of different curves by moving the ends, never by adding
 * curves. The ends of the usable curves are listed once, paired by distance and then joined
 * greedily from the closest pair on. The list holds raw pointers and the points as they were
 * before any move, so the curve array must stay as it is during the work. tryToAutoJoinCurves does
 * the geometry for one pair and can also be used alone.
 */
#include "layout/AutoJoin.h"

#include "Tarvek/Vectors.h"
#include "curves/DrawnCurves.h"
#include "frame/Warn.h"

namespace {

// An end of a curve that may be joined.
struct CandPnt {
  XYZ point;
  GCurve* curve;
  int end;
};

// The default comparison goes through the members in the order of declaration, so pairs sort by
// distance and then by their indices. Equal distances thus give the same order on every run;
// moving distanceSqr down would break the closest-first rule.
struct EndPair {
  double distanceSqr;
  std::size_t first, second;
  auto operator<=>(const EndPair&) const = default;
};

std::vector<CandPnt> collectCandPnts(OwnerArr<GCurve>& curves) {
  std::vector<CandPnt> ends;
  ends.reserve(2 * curves.size());
  for (Owner<GCurve>& curve : curves) {
    const char* fault = !curve                            ? "Null curve detected."
                        : !curve->isBound()               ? "Unbounded curve detected."
                        : curve->isDegenerate(almostZero) ? "Degenerate curve detected."
                                                          : nullptr;
    // A faulty curve only gives a debug warning and is left out; the other curves are still
    // joined.
    if (fault)
      warn(fault);
    else
      for (int end : {0, 1}) ends.push_back({curve->getEnd(end), curve.get(), end});
  }
  return ends;
}

// All pairs of ends of different curves within the tolerance, the closest first. The ends are swept along one axis, so
// that only neighbours are compared; an oblique one, because the ends of a sketch line up with the main axes.
std::vector<EndPair> findCloseEndPairs(const std::vector<CandPnt>& ends, double tolerance) {
  // The axis has length 1, since 4 + 9 + 36 = 49. Two projections therefore never differ by more
  // than the distance of their points, and the sweep may stop at the tolerance without losing a
  // pair. Two points 7 apart along x, for example, project 2 apart.
  constexpr XYZ sweepAxis{2. / 7, 3. / 7, 6. / 7};
  std::vector<std::pair<double, std::size_t>> sweep;
  sweep.reserve(ends.size());
  for (std::size_t i = 0; i < ends.size(); ++i) sweep.emplace_back(vecDot(ends[i].point, sweepAxis), i);
  std::ranges::sort(sweep);

  std::vector<EndPair> pairs;
  for (auto a = sweep.begin(); a != sweep.end(); ++a)
    for (auto b = a + 1; b != sweep.end() && b->first - a->first < tolerance; ++b) {
      const auto [first, second] = std::minmax(a->second, b->second);
      const double distanceSqr = vecDistSqr(ends[first].point, ends[second].point);
      // Close projections do not make close points, so the true distance decides. The two ends of
      // one curve are never paired, which keeps a short curve from being closed on itself.
      if (ends[first].curve != ends[second].curve && distanceSqr < tolerance * tolerance)
        pairs.push_back({distanceSqr, first, second});
    }
  std::ranges::sort(pairs);
  return pairs;
}

// Of a point on the carrier; on a circle the one of its turns that is nearest to the end.
double nearestParam(const GCurve& curve, int end, const XYZ& point) {
  double period = 0;
  const double param = curve.invertPoint(point, false);
  if (!curve.isParamCyclic(&period)) return param;
  // With a period of 6.28, an end at 6.2 and a raw parameter of 0.1, the quotient 0.97 rounds to
  // one turn and gives 6.38, just past the end. The raw 0.1 would have set the end almost a full
  // turn back.
  return param + period * std::round((curve.getEndParam(end) - param) / period);
}

bool moveEndTo(GCurve& curve, int end, double param) {
  // An end may not move past the middle of its curve. On a curve from 0 to 10, end 1 may go to 8
  // or 12, but 4 lies nearer the start and is refused.
  const bool nearerStart = std::abs(param - curve.getEndParam(0)) < std::abs(param - curve.getEndParam(1));
  if (nearerStart != (end == 0))
    return warnAnd("Unexpected errors occured when trying to auto join curves ends!", false);
  curve.setEndParam(end, param);
  return true;
}

}  // namespace

bool autoJoinCurveEnds(OwnerArr<GCurve>& curves, double tolerance) {
  const std::vector<CandPnt> ends = collectCandPnts(curves);
  std::vector<bool> isJoined(ends.size());
  for (const auto& [distanceSqr, i, j] : findCloseEndPairs(ends, tolerance)) {
    // An end that a closer pair has already used is skipped, so a later pair cannot pull it away
    // again.
    if (isJoined[i] || isJoined[j]) continue;
    if (!tryToAutoJoinCurves(ends[i].curve, ends[i].end, ends[j].curve, ends[j].end, tolerance)) return false;
    isJoined[i] = isJoined[j] = true;
  }
  return true;
}

bool tryToAutoJoinCurves(GCurve* first, int endOfFirst, GCurve* second, int endOfSecond, double tolerance) {
  if (!first || !second) return false;
  if (tolerance <= almostZero) return warnAnd("Unsuitable tolerance value given!", false);
  if (first->isTooShort() || second->isTooShort()) return warnAnd("The given curve is too short!", false);
  if (!first->isBound() || !second->isBound()) return warnAnd("The given curves must be bounded!", false);

  const XYZ p = first->getEnd(endOfFirst), q = second->getEnd(endOfSecond);
  // Ends that already meet, or that lie too far apart, leave both curves untouched and count as
  // success.
  if (vecAlmostEqual(p, q) || tolerance <= vecDist(p, q) + almostZero) return true;

  // On one carrier any place between the ends would do.
  const auto *line = as<GLine>(first), *otherLine = as<GLine>(second);
  if (line && otherLine ? findDrawnSense(*line, *otherLine) != 0 : curvesAreCoincident(*first, *second)) {
    // Coincident carriers have no single meeting point, so the first curve alone is brought to the
    // end of the second.
    first->setEndParam(endOfFirst, nearestParam(*first, endOfFirst, q));
    return true;
  }
  const CurveMeetings meetings = intersectCurves(*first, *second, false, false);
  if (meetings.relation == CurveRelation::Failure) return warnAnd("The given curves failed to intersect!", false);
  if (meetings.count() > 1) return warnAnd("Too many intersection of given curves!", false);
  if (meetings.count() == 0) return true;
  return moveEndTo(*first, endOfFirst, meetings.paramsA[0]) && moveEndTo(*second, endOfSecond, meetings.paramsB[0]);
}
