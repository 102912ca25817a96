#pragma once
#include "Lumora/GCurve.h"

class StairsRun;

// A riser that meets a boundary curve.
struct BoundaryRiserPoint {
  int riserNumber = 0;  // in walking order
  double param = 0;     // raw, on the boundary curve
  double height = 0;    // of the stairs at the riser
  XYZ point;            // on the curve, at that height
};

// The even rise along a boundary curve that passes two of its risers.
struct PitchLine {
  double param = 0, height = 0;  // at the first riser
  double slope = 0;              // by the curve's parameter

  // None for risers in one place.
  static std::optional<PitchLine> through(const BoundaryRiserPoint& first, const BoundaryRiserPoint& last);
  double heightAt(double at) const { return height + (at - param) * slope; }
};

// One curve of a side of a run, with its neighbours and the risers that meet it. The run owns the curves.
struct BoundaryCurveRiserInfo {
  const GCurve* boundaryCurve = nullptr;
  const GCurve* previousCurve = nullptr;
  const GCurve* nextCurve = nullptr;
  double riserHeight = 0;
  Arr<BoundaryRiserPoint> risers;  // in walking order
};

// One record a curve of the left (0) or right (1) boundary.
Err generateBoundaryCurveRiserInfos(const StairsRun& run, int side, Arr<BoundaryCurveRiserInfo>& records);
