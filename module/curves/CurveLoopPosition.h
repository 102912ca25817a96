#pragma once
#include "Tarvek/XYZ.h"

class CurveLoop;
class GCurve;

// A place on a curve loop: the index of a curve and that curve's own (raw) parameter, which may lie past the curve's
// bounds. It points to the loop and must not outlive it.
struct CurveLoopPosition {
  const CurveLoop* loop = nullptr;
  int curveIndex = -1;
  double param = 0;

  CurveLoopPosition() = default;
  CurveLoopPosition(const CurveLoop* onLoop, int index, double rawParam)
      : loop(onLoop), curveIndex(index), param(rawParam) {}
  // The start (end 0) or the end (end 1) of the loop.
  CurveLoopPosition(const CurveLoop& onLoop, int end);

  bool isOnLoop() const;
  const GCurve* getCurve() const;
  XYZ getPoint() const;
  XYZ getTangent() const;  // not normalised

  // Order along one loop. The end of a curve and the start of the next one are the same place. For positions on
  // different loops every comparison answers false, != too.
  bool isBefore(const CurveLoopPosition& other) const;
  bool isAtOrBefore(const CurveLoopPosition& other) const;
  bool isAtOrAfter(const CurveLoopPosition& other) const;
  bool operator==(const CurveLoopPosition& other) const;
  bool operator!=(const CurveLoopPosition& other) const;
};

// Two positions in order: of a crossing the one on either loop, of a span its start and its end.
struct CurveLoopPositionPair {
  CurveLoopPosition first, second;

  static CurveLoopPositionPair fromLoopEnds(const CurveLoop& loop) { return {{loop, 0}, {loop, 1}}; }
};
