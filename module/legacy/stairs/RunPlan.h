#pragma once

#include "Lumora/GCurve.h"

class RunBoundaryInfo;
class Stairs_Legacy;

// A point beside a run, which keeps its place whatever length and width the run has.
struct PlaceBesideRun {
  double share = 0, treads = 0;  // so many treads behind the start (0), the middle (0.5) or the end (1) of the run line
  double side = 0, aside = 0;    // so far to the left of the run line (0), its left side (1) or its right one (-1)
  XYZ atRest{};                  // where that was when it was noted
};

// A run as it is now, and the points beside it.
struct RunPlan {
  PlaceBesideRun locate(const XYZ& point, double share, double side) const {
    return {share, findTread(point) - share * treads, side, findAside(point) - side * width / 2, point};
  }
  XYZ evaluate(const PlaceBesideRun& place) const {
    const double share = place.share + place.treads / treads;
    return line.evaluate(share, true) + toLeft(share) * (place.side * width / 2 + place.aside);
  }
  double findTread(const XYZ& point) const { return line.invertPoint(point) * treads; }
  double findAside(const XYZ& point) const {
    const double share = line.invertPoint(point);
    return vecDot(point - line.evaluate(share, true), toLeft(share));
  }
  XYZ toLeft(double share) const { return vecCross(zAxis, line.unitTangent(share, true)); }

  const GCurve& line;
  int treads;
  double width;
};

RunPlan planRun(const Stairs_Legacy& stairs, const RunBoundaryInfo& run, const GCurve& line);

// Whether the riser lies in that place. Its boundaries may cut it a hair shorter or longer.
bool isRiserAt(const GCurve& riser, const GLine& place);
