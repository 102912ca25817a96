#pragma once
#include "railing/drawing/StairsRunCutLines.h"

struct PlanRail;

// One edge of a rail in plan, and where it passes the cut marks of its stairs. These tell of both ends of each curve on
// which side of a mark they lie. A curve whose ends lie on two sides is cut there.
class RailEdgeCuts {
 public:
  struct RailCurveCutInfo {
    bool reversed;  // it passes the mark downwards
    std::array<Owner<CurveLoopPair>, 2>
        parts;  // upwards, before the first line and behind the last; either may be missing
    std::array<std::optional<XYZ>, 2> missed;  // where a line ends that does not cross the curve
  };
  struct Curve {
    const GCurve* source;             // as the edge stores it
    int piece;                        // of the rail
    CurveLoopPair pair;               // in plan and in space
    std::optional<bool> startsBelow;  // none between the lines of a double mark
    std::optional<RailCurveCutInfo> cut;
  };

  // All of it lies below. The rail outlives it.
  RailEdgeCuts(const PlanRail& rail, int side);
  // Without marks the height at which it starts decides.
  RailEdgeCuts(const PlanRail& rail, int side, const OwnerArr<StairsRunCutLines>& marks, double cutHeight);
  // Where a line misses this edge, it is cut beside the place where the line crosses the other one, else beside its
  // end.
  void cutWhereMissed(const RailEdgeCuts& other);

  const std::vector<Curve>& getCurves() const { return m_curves; }  // without upright ones
  bool isCut() const;
  bool startsBelow() const { return !m_curves.empty() && m_curves.front().startsBelow == true; }

 private:
  std::vector<Curve> m_curves;
};
