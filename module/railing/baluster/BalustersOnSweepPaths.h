#pragma once
#include "railing/baluster/BalusterMaker.h"
#include "railing/path/RailingSweepPath.h"

// The paths of one non-continuous rail at the bottom and at the top of its profile; none for a rail that failed.
struct RailPathPair {
  Owner<RailingSweepPath> underside, topSide;
};

// The balusters of railings from version 9, whose ends lie where a plane across the path cuts the path on the host, the
// path of the top rail, or those of a rail.
class BalustersOnSweepPaths : public BalusterMaker {
 public:
  // The two paths have the same segments in plan. The depth is that of the top rail's profile below its path.
  BalustersOnSweepPaths(BaseRailingSym& symbol, const RailingSweepPath& bottom, const RailingSweepPath& upper,
                        const std::vector<RailPathPair>& rails, double topRailDepth)
      : BalusterMaker(symbol), m_bottom(bottom), m_upper(upper), m_rails(rails), m_topRailDepth(topRailDepth) {}

 private:
  struct End {
    XYZ point, direction;
  };
  Err findStanding(const BalusterPlace& place, const Family& family, Standing& standing) override;
  void moveOntoRail(End& end, int referenceId, bool underside, const RailingSweepSegment& upper,
                    const Plane& plane) const;

  const RailingSweepPath &m_bottom, &m_upper;
  const std::vector<RailPathPair>& m_rails;
  double m_topRailDepth;
};
