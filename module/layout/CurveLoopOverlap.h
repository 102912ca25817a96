#pragma once
#include "Lumora/GCurve.h"
#include "Orbisk/TessEpsCntrl.h"
#include "Tarvek/Set.h"

class CurveLoop;

// A stretch of a curve loop, with normalised parameters on its first and its last curve.
struct LoopInterval {
  int startCurve = -1, endCurve = -1;
  double startParam = 0, endParam = 0;
};
struct LoopIntervalLess {
  bool operator()(const LoopInterval& a, const LoopInterval& b) const;
};
using LoopIntervals = crs::Set<LoopInterval, LoopIntervalLess>;

// The stretches where two loops run along each other within the tolerance, as intervals of the first and of the second
// one. Intervals that touch on one curve are one; with `joinAcrossCurves` also those that touch where one curve follows
// the other.
Err findCurveLoopsOverlap(const CurveLoop* a, const CurveLoop* b, double tolerance,
                          std::array<LoopIntervals, 2>& intervals, bool joinAcrossCurves);
inline Err findCurveLoopsOverlap(const CurveLoop* a, const CurveLoop* b, const TessEpsCntrl& control,
                                 std::array<LoopIntervals, 2>& intervals, bool joinAcrossCurves) {
  return findCurveLoopsOverlap(a, b, control.tolerance(), intervals, joinAcrossCurves);
}

// The raw parameters at a distance inside both ends of a curve. Never outside a short curve.
std::optional<Interval> findAdjacentParams(const GCurve* curve, double distance);
