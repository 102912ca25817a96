#pragma once
#include "Orbisk/CurveLoop.h"
#include "curves/HeightProfile.h"

// The path that a rail without offset takes, by which the balusters of a 5.1 railing find their heights.
class HostCurvePairs {
 public:
  // Of a winding loop only the chord counts. `planHeight` is that of the sketch.
  void add(const CurveLoop& loop, bool isHelical, double planHeight);

  std::optional<double> getHeightAtCurveParam(const GCurve& curve, double param, int firstPair = 0) const;
  // With a point wherever the rail bends. `firstPair` moves on to where the next curve starts its search.
  std::optional<HeightProfile> buildHeightProfileOnCurve(const GCurve& curve, int& firstPair) const;

 private:
  struct Pair {
    Owner<GCurve> raised, flat;  // no flat one for an upright line
    double getHeight(double flatParam) const { return raised->evaluate(flat->normalisedParam(flatParam), true).z; }
  };
  std::vector<Pair> m_pairs;
};

// A level line takes the slope of the line that continues it, when that starts high enough above it.
void alignFlatLineProfilesWithNextSlope(const CurveLoop& curves, Arr<HeightProfile>& profiles, double distance);
