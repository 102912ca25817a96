#pragma once
#include "TolvaneDB/DocAccess.h"
#include "railing/railpath/RailJoint.h"
#include "sweep/StairsSweepInfo.h"

class ContinuousRail;

// Answers the sweep of one continuous rail: its profile, its look, and how the loops of its path are cut to each other.
// Made for one sweep.
class ContinuousRailSweepInfo : public StairsSweepInfo {
 public:
  ContinuousRailSweepInfo(const ControlledDocAccess& access, ElementId railId, bool closed);
  Owner<StairsSweepInfo> clone() const override;

  ProfileBounds getProfileBnds() const override { return m_profile.bounds; }
  Owner<CurveLoop> getProfileLoop(int loopIndex, Geometry* target) const override;
  Trf getProfileCoordinateSystem(const CurveLoop& path) const override;
  bool flagSlot56() const override { return false; }
  ElementId getGraphicsStyleId() const override;
  ElementId getMaterialId() const override;
  bool isClosed() const override { return m_isClosed; }
  Owner<Surface> getProperStartEndTrimPlane(const SweepLoopEnd& at) override;
  void onSweepCreated(int warningType, int loopIndex, bool on) override;
  bool reportSweepFailure(int kind, int loopIndex, Err err) override;

  struct Profile {
    ProfileBounds bounds;
    bool isCircular = false, isSquare = false;
  };

 private:
  const ContinuousRail* getRail() const;

  ElementId m_railId;
  ControlledDocAccess m_access;
  bool m_isClosed;
  Profile m_profile;
  std::map<int, RailJoint> m_joints;  // by the loop before them, as they were before any cut
};

namespace StairsRailingGeometryUtils {
// Upside down for a loop that begins with an extension which has turned back towards the path.
Trf computeContinuousRailSweepBasis(const ContinuousRail& rail, const CurveLoop& loop);
}  // namespace StairsRailingGeometryUtils
