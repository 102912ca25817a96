#pragma once
#include "curves/CurveLoopCutting.h"
#include "frame/StairsEnumerations.h"

class StairsCutMarkInfo;
class StairsRun;

// Where one curve of a rail crosses the cut lines of a run.
struct RailCurveCut {
  static constexpr int primary = 1, secondary = 2, both = 3;

  CutLinePair parts;         // before the primary line and behind the secondary one, upwards; either may be missing
  int mask = 0;              // the lines that it crosses; a single line counts as both
  bool reversed = false;     // the parts run against the rail
  bool inSecondHalf = true;  // of the cut line: on the left of the run
  std::array<CurveLoopPosition, 2> onLines;  // on the extended lines, as far as it crosses them

  // The end of the part at that line; null without it.
  const CurveLoopPair* getPart(int line) const { return (line ? parts.after : parts.before).get(); }
  CurveLoopPosition getCrossing(int line) const { return {*getPart(line)->second, 1 - line}; }
};

// The lines of the cut mark across one run, from its right to its left, carried on sideways as far as rails may lie.
// After a debug warning it may have none.
class StairsRunCutLines {
 public:
  StairsRunCutLines(const StairsRun& run, const StairsCutMarkInfo& mark, double maxRailOffset);
  // Where a boundary of the run crosses a line, and its direction upwards.
  struct SidePoint {
    XYZ point, upwards;
  };
  // Of an older stairs or ramp, which computes them itself. The side parts are its boundaries up to the cut.
  StairsRunCutLines(Owner<CurveLoop> fullCutLines, Owner<CurveLoop> runAndCutLines, Owner<CurveLoop> firstSidePart,
                    Owner<CurveLoop> secondSidePart, const std::array<SidePoint, 2>& sidePoints, double maxRailOffset,
                    double runBottom, double runTop);

  double getRunBottomElevation() const { return m_runBottom; }
  double getRunTopElevation() const { return m_runTop; }
  double getLowestCutElevation() const { return m_lowestCutElevation; }  // of a boundary at the primary line
  // On the left or the right; none after a warning.
  const std::optional<SidePoint>& getSidePoint(int side, int line) const { return m_lines[line].sidePoints[side]; }
  Interval getHeightsAtMark() const;  // of all these points; without end where one is missing
  bool isDouble() const { return m_lines[0].extended && m_lines[1].extended; }
  // Null for a line that it does not have. The first are trimmed to each other.
  const CurveLoop* getCutLines(int line = CutLine::Primary) const { return m_lines[line].trimmed.get(); }
  const CurveLoop* getExtendedCutLines(int line = CutLine::Primary) const { return m_lines[line].extended.get(); }
  // The left boundary down from the line, the right one up to it.
  const CurveLoop* getSidePart(int side, int line = CutLine::Primary) const {
    return m_lines[line].sideParts[side].get();
  }

  // The rail must not fall. A level one that runs down the stairs is turned round when the flag asks for it.
  std::optional<RailCurveCut> cutRailCurve(const CurveLoopPair& rail, bool checkDirection) const;

 private:
  struct Line {
    Owner<CurveLoop> trimmed, extended;
    std::array<Owner<CurveLoop>, 2> sideParts;
    std::array<std::optional<SidePoint>, 2> sidePoints = {};
  };
  Line extendCutLines(const CurveLoop& cutLine, const CurveLoop* drawn,
                      const std::array<const CurveLoopPair*, 2>& outerBoundaries) const;
  std::optional<RailCurveCut> cutRailAtCutLines(const CurveLoopPair& rail) const;

  double m_runBottom, m_runTop, m_lowestCutElevation, m_maxRailOffset;
  std::array<Line, 2> m_lines;
};
