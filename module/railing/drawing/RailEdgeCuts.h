#pragma once
#include "railing/drawing/RailCutting.h"
#include "railing/drawing/StairsRunCutLines.h"

// A curve of one edge of a rail in plan, and where it passes the cut marks of its stairs.
struct RailEdgeCurve {
  struct Part {
    Interval params;
    bool isBelow;
  };
  struct Passage {
    bool startsBehind = false, endsBehind = false;  // a line of the mark
    double param = 0;                               // where it changes sides
    bool isOnLine = false;                          // else the line ends beside it

    bool changesSides() const { return startsBehind != endsBehind; }
  };

  std::vector<Part> getParts() const;  // without what lies between the lines of a double mark

  const GCurve* source;  // as the edge stores it
  Owner<GCurve> spatial;
  std::array<Passage, 2> passages = {};
};
using RailEdges = std::array<std::vector<RailEdgeCurve>, 2>;  // without upright curves

// All of a piece of a rail lies below. It outlives its edges.
RailEdges liftRailEdges(const PlanRail::Edges& piece, double railHeight);
RailEdges cutRailEdges(const PlanRail& rail, const PlanRail::Edges& piece, const StairsCutParts& marks);

// From what stands so far to the right of the path of a railing, square to it and to its height there. What stands over
// the next flight belongs to that of its path. Without a path the place stays.
XYZ moveToRailingPath(const RailingSweepPath* path, double offset, const XYZ& place);
