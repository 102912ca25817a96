#pragma once
#include "Orbisk/Geometry.h"
#include "sweep/StairsSweepInfo.h"

class StairsRailsWarningsTable;

// Sweeps a given profile along edges of a tread: nosings, risers, slants. Owns nothing.
class NosingSweepInfo : public StairsSweepInfo {
 public:
  // An open path ends on the surfaces, either of which may be missing.
  NosingSweepInfo(const Surface* startSurface, const Surface* endSurface, const CurveLoop& profile, int firstCurveId,
                  Geometry& target, ElementId materialId, bool isClosed);

  Owner<StairsSweepInfo> clone() const override;
  ProfileBounds getProfileBnds() const override { return m_bounds; }
  Owner<CurveLoop> getProfileLoop(int loopIndex, Geometry* target) const override;
  Owner<Surface> getProperStartEndTrimPlane(const SweepLoopEnd& at) override;
  // What is added to a body bends wherever its edges do, however slightly. A straight one would miss it by a hair.
  bool canConnectSegments(const Segment&, const Segment&) const override { return false; }
  ElementId getMaterialId() const override { return m_materialId; }
  bool isClosed() const override { return m_isClosed; }
  Geometry* getTargetGeometry() const override { return &m_target; }
  // A part of which a piece is missing is of no use.
  bool reportSweepFailure(int, int, Err) override { return false; }
  int getCurveIdsPerSegment() const { return m_profile.numCurves(); }

 private:
  Geometry& m_target;
  std::array<const Surface*, 2> m_surfaces;
  const CurveLoop& m_profile;
  ProfileBounds m_bounds;
  int m_firstCurveId;
  ElementId m_materialId;
  bool m_isClosed;
};

// What is swept along the edges of a tread. The x of the profile points to the right of the path.
struct NosingSweep {
  const CurveLoop& profile;
  const Surface *startSurface = nullptr, *endSurface = nullptr;
  ElementId materialId;
};

// Adds the solid to the target, whose generator names its faces, beside what is there. The path is level; its corners
// are mitred.
Err sweepNosingProfile(const CurveLoop& path, const NosingSweep& sweep, Geometry& target);

namespace StairsRailingGRepConstructionUtils {
// Gives the path the ids of (curveType, own id, curveIndex), moves it to the elevation, sweeps, and combines the solid
// with the target. The target is never lost: a solid that cannot be united stands beside it, and any other failure
// sets the warning, if there is a table. Answers whether the solid reached the target.
bool sweepAndTrySafelyAddGeom(GeomGenerator* generator, CurveLoop& path, int curveType, unsigned curveIndex,
                              double elevation, const NosingSweep& sweep, BooleanKind kind, int warningIndex,
                              StairsRailsWarningsTable* warnings, Geometry& target);
}  // namespace StairsRailingGRepConstructionUtils
