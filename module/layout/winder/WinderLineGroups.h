#pragma once
#include "Lumora/GCurve.h"

class StairsRunLayoutInfo;

// A line across a winder from its left boundary to its right one, through which the underside passes at one height.
// What it has twice is for the left side and for the right one.
struct WinderLineInfo {
  GLine line;
  GLine drawn;  // before its ends made room for those of others
  double height = 0;
  int corner = -1;  // the side that has one there, when the line is no riser
  std::array<double, 2> slopes{};
  std::array<XYZ, 2> tangents;  // of the boundaries, in plan, up the run
  std::array<int, 2> segments{};
  // From equal steps along the line to those of the riser, as many for each line; empty for a straight one.
  std::vector<XYZ> bend;

  static constexpr double overshoot = 1. / 1024;  // of its length, lest a face of the underside end on the boundary

  double getWinderLineEndParam(int side) const { return line.rawParam(side == 0 ? -overshoot : 1 + overshoot); }
  XYZ evaluateWinderLineEnd(int side) const { return line.evaluate(getWinderLineEndParam(side)); }
  // From one of these ends to the other. Where they moved by a hair, the way between them stays on the drawn line:
  // steps of the body end there, and faces that nearly fall together cannot be cut.
  XYZ evaluateAcross(double share) const;
  // For the same reason the steps of one that bends lie on the riser itself.
  XYZ evaluateStep(int i) const;
  const GLine& getLineBetweenEnds() const;
  // From left to right, at that end of the riser.
  XYZ getDirectionAtEnd(int side) const;
  // Lets it pass through the point there; the other such end stays.
  void moveWinderLineEnd(int side, const XYZ& point);
};

// Two or more lines that one piece of the underside follows. Neighbouring groups share a line.
struct WinderLineInfoGroup {
  Arr<WinderLineInfo> lines;
  std::array<std::vector<XYZ>, 2> points;  // on each line or its extension: where the edges of the piece pass
};

// In walking order, from that height at the first riser on. Without `risersOnly` the corners of the boundaries give
// lines too.
Err findWinderLines(const StairsRunLayoutInfo& layout, double firstHeight, double riserHeight, bool risersOnly,
                    Arr<WinderLineInfo>& lines);
// Of the same lines. With `risersOnly` each tread is a group; else a group goes on while its edges can cross the lines
// squarely outside the run.
Err buildWinderLineGroups(const StairsRunLayoutInfo& layout, double firstHeight, double riserHeight, bool risersOnly,
                          Arr<WinderLineInfoGroup>& groups);

// Rise over the mean length of the two boundaries; 0 without them.
double computeMeanSlope(const StairsRunLayoutInfo& layout, double riserHeight);
