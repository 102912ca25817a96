#pragma once
#include <functional>

#include "Orbisk/CurveLoop.h"

// The height of what one stands on, and its slope in radians.
struct SurfaceHeight {
  double elevation = 0, angle = 0;
  bool isWithin(const Interval& bounds) const {
    return elevation > bounds.start - almostZero && elevation < bounds.end + almostZero;
  }
};

// The outline of one tread in plan, and for each of its curves the riser line that it lies on, else -1.
struct TreadOutline {
  Owner<CurveLoop> loop;
  std::vector<int> risers;
};

// The treads and heights of a run, a landing or a sketched stairs, for those who lift flat curves onto it. Tread i lies
// between the riser lines i and i + 1. It reads its element and must not outlive it.
class StairsElevationData {
 public:
  virtual ~StairsElevationData() = default;
  virtual bool isForOldStairs() const { return false; }
  // One entry for each tread; one that cannot be outlined has no loop.
  virtual Err computeTreadOutlines(std::vector<TreadOutline>& treads) const = 0;

  int getNumberOfCurves() const { return m_riserElevations.count(); }
  // A part of a flight, over which the nosing line climbs. False for a landing, and where that is not known.
  virtual bool isStep(int /*tread*/) const { return false; }
  // Only a landing within a flight is much deeper than its usual treads.
  static bool isDepthOfStep(double depth, double usualDepth);
  double getRiserElevation(int riser) const;
  bool isRealRiser(int riser) const;

  // What a ramp adds: its treads slope.
  struct RampData {
    int version = 0;
    std::function<SurfaceHeight(const XYZ& point, int tread)> getProjectedPointHeight;
  };
  std::optional<RampData> m_ramp;
  bool m_isTopLanding = false;  // a landing at which no run starts
  double m_riserHeight = 0, m_minHeight = 0;
  Arr<double> m_riserElevations;
  Arr<bool> m_realRiserFlags;
};
