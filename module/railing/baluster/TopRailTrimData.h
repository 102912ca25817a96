#pragma once
#include "railing/symbol/TopRailShape.h"
#include "sweep/StairsElevationData.h"
#include "sweep/StairsSweepSegment.h"

class FamilySymbol;

// Finds the top rail above the balusters of an older railing. The shape must outlive it.
class TopRailTrimData {
 public:
  // None without a profile, or with a path curve that is not bound.
  static std::optional<TopRailTrimData> create(const TopRailShape& rail);

  const CurveLoop* getProfile() const { return m_rail->profile.get(); }
  // Above the segment at a normalised parameter.
  std::optional<SurfaceHeight> getRailHeightAtBaluster(const StairsSweepSegment& segment, const FamilySymbol& family,
                                                       double param, double railingHeight) const;
  // How near an upright piece of the rail may come to a baluster before it is in the way.
  double getBalusterReach(const FamilySymbol& family) const;

 private:
  explicit TopRailTrimData(const TopRailShape& rail) : m_rail(&rail), m_bounds(ProfileBounds::of(rail.profile.get())) {}
  std::vector<const GCurve*> collectCurvesForSegment(const StairsSweepSegment& segment) const;

  const TopRailShape* m_rail;
  ProfileBounds m_bounds;
  std::vector<Outline> m_boxes;  // of the curves in order
};

// Of its body; none after a debug warning.
std::optional<Outline> getBalusterBox(const FamilySymbol& family);
