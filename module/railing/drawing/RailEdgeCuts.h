#pragma once
#include "railing/drawing/StairsRunCutLines.h"

struct PlanRail;

// One edge of a rail in plan, and where it passes the cut marks of its stairs.
class RailEdgeCuts {
 public:
  struct Part {
    Interval params;
    bool isBelow;
  };
  struct Passage {
    bool startsBehind = false, endsBehind = false;  // a line of the mark
    double param = 0;                               // where it changes sides
    bool isOnLine = false;                          // else the line ends beside it
  };
  struct Curve {
    const GCurve* source;  // as the edge stores it
    int piece;             // of the rail
    Owner<GCurve> spatial;
    std::array<Passage, 2> passages = {};

    std::vector<Part> getParts() const;  // without what lies between the lines of a double mark
  };

  // All of it lies below. The rail outlives it.
  RailEdgeCuts(const PlanRail& rail, int side);
  // Without marks the height at which it starts decides.
  RailEdgeCuts(const PlanRail& rail, int side, const OwnerArr<StairsRunCutLines>& marks, double cutHeight);
  // Where a line ends between the edges, this one is cut square to the place where the line crosses the other one.
  void cutSquareTo(const RailEdgeCuts& other);

  const std::vector<Curve>& getCurves() const { return m_curves; }  // without upright ones

 private:
  std::vector<Curve> m_curves;
};
