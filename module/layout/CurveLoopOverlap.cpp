/*
 * Finds the stretches where two curve loops run over each other and reports them separately for
 * each loop. Each pair of curves is compared, and stretches that touch are then merged, which
 * relies on the intervals being sorted by their start. Parameters are normalized, from 0 to 1 on
 * each curve. findAdjacentParams stands apart and works on the raw parameters of a single curve.
 */
#include "layout/CurveLoopOverlap.h"

#include "Orbisk/CurveLoop.h"
#include "Tarvek/Vectors.h"
#include "curves/DrawnCurves.h"
#include "frame/Warn.h"

namespace {

bool touch(const LoopInterval& before, const LoopInterval& after, bool joinAcrossCurves) {
  if (after.startCurve == before.endCurve) return std::abs(after.startParam - before.endParam) <= almostZero;
  // A stretch may run on into the next curve only if it reaches 1 there and the next begins at 0.
  // The last curve is not linked back to curve 0, so a stretch across the seam of a closed loop
  // stays in two parts.
  return joinAcrossCurves && after.startCurve == before.endCurve + 1 && std::abs(after.startParam) <= almostZero &&
         std::abs(before.endParam - 1) <= almostZero;
}

Err mergeTouchingIntervals(const CurveLoop& loop, double tolerance, bool joinAcrossCurves, LoopIntervals& intervals) {
  std::vector<LoopInterval> merged;
  for (const LoopInterval& interval : intervals) {
    if (merged.empty() || !touch(merged.back(), interval, joinAcrossCurves)) {
      merged.push_back(interval);
      continue;
    }
    LoopInterval& before = merged.back();
    const XYZ end = loop.getCurve(before.endCurve)->evaluate(before.endParam, true);
    const XYZ start = loop.getCurve(interval.startCurve)->evaluate(interval.startParam, true);
    // Parameters that touch must also meet in space; if they do not, the merging ends with an
    // error.
    if (vecDist(end, start) > tolerance) return warnAnd("findCurveOverlaps algorithm error.");
    before.endCurve = interval.endCurve;
    before.endParam = interval.endParam;
  }
  intervals.clear();
  for (const LoopInterval& interval : merged) intervals.insert(interval);
  return ErrCode::ok;
}

}  // namespace

bool LoopIntervalLess::operator()(const LoopInterval& a, const LoopInterval& b) const {
  // Starts within almostZero on the same curve compare as equal, whatever their ends.
  return a.startCurve != b.startCurve ? a.startCurve < b.startCurve : b.startParam - a.startParam > almostZero;
}

Err findCurveLoopsOverlap(const CurveLoop* a, const CurveLoop* b, double tolerance,
                          std::array<LoopIntervals, 2>& intervals, bool joinAcrossCurves) {
  for (LoopIntervals& found : intervals) found.clear();
  if (!a || !b || !a->isValid() || !b->isValid())
    return warnAnd("Invalid input for areCurveLoopsOverlap.", ErrCode::badArgument);

  for (int i = 0; i < a->numCurves(); ++i)
    for (int j = 0; j < b->numCurves(); ++j)
      for (const auto& [onA, onB] : findDrawnOverlaps(*a->getCurve(i), *b->getCurve(j), tolerance, true)) {
        intervals[0].insert({i, i, onA.start, onA.end});
        intervals[1].insert({j, j, onB.start, onB.end});
      }
  if (const Err err = mergeTouchingIntervals(*a, tolerance, joinAcrossCurves, intervals[0])) return err;
  return mergeTouchingIntervals(*b, tolerance, joinAcrossCurves, intervals[1]);
}

std::optional<Interval> findAdjacentParams(const GCurve* curve, double distance) {
  if (!curve || distance < almostZero) return {};
  const auto [start, end] = curve->getEndParams();
  const double length = curve->approxLength();
  // The distance is turned into a share of the parameter range, as if length grew evenly with the
  // parameter. For length 10 and range 0 to 1, distance 2 gives 0.2 and 0.8. Beyond half the
  // length the two cross: 7 gives 0.7 and 0.3. A distance above the length turns the ratio over,
  // so 20 gives 0.5 for both.
  const double step = (end - start) * std::min(distance, length) / std::max(distance, length);
  return Interval{start + step, end - step};
}
