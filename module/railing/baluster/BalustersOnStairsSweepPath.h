#pragma once
#include "railing/baluster/BalusterMaker.h"
#include "railing/baluster/TopRailTrimData.h"
#include "sweep/StairsSweepPath.h"

// The balusters of railings before version 9. Their ends start at the heights that their type gives above the path, and
// are then trimmed at the host, the rails and the top rail. Heights here are measured from the path.
class BalustersOnStairsSweepPath : public BalusterMaker {
 public:
  // The baseline is the path as the host gives it. The bounds are those of the profiles of all rails, by their index.
  BalustersOnStairsSweepPath(BaseRailingSym& symbol, const StairsSweepPath& path, const StairsSweepPath& baseline,
                             std::vector<ProfileBounds> railBounds);

 private:
  // The segment on which a baluster stands, and the normalised parameter there.
  struct Spot {
    std::size_t index;
    const StairsSweepSegment& segment;
    double param;
  };

  Err findStanding(const BalusterPlace& place, const Family& family, Standing& standing) override;
  XYZ getWayFromEnd(const Spot& spot, const XYZ& along) const;
  double getHeightShiftForBalusterBottom(const Spot& spot) const;
  std::optional<SurfaceHeight> trimAtRail(const Family& family, const Spot& spot, bool topEnd, double height) const;
  std::optional<SurfaceHeight> trimAtTopRail(const Family& family, const BalusterInfo& baluster,
                                             const Spot& spot) const;

  const StairsSweepPath &m_path, &m_baseline;
  std::vector<ProfileBounds> m_railBounds;
  std::optional<TopRailShape> m_topRail;
  std::optional<TopRailTrimData> m_topRailTrim;
  Owner<CurveLoop> m_profileOfTopRailType;
};
