#pragma once
#include "curves/cut/PlaceAtCutLine.h"
#include "frame/StairsEnumerations.h"

class StairsCutMarkInfo;
class StairsRun;

class StairsRunCutLines;

// Where a point lies beside a run.
struct PlaceOnRun {
  const StairsRunCutLines* run = nullptr;
  PlaceAtCutLine place;                // against the first line
  std::array<bool, 2> isBehindLine{};  // on the way up the run
  std::array<XYZ, 2> markOnSide;       // where that side crosses the lines
};

// The lines of the cut mark across one run, from its right to its left, carried on sideways as far as rails may lie.
// After a debug warning it may have none.
class StairsRunCutLines {
 public:
  StairsRunCutLines(const StairsRun& run, const StairsCutMarkInfo& mark, double maxRailOffset);
  // Of an older stairs or ramp, which computes them itself. The sides are its boundaries before and behind the cut.
  StairsRunCutLines(Owner<CurveLoop> fullCutLines, Owner<CurveLoop> runAndCutLines, Owner<CurveLoop> mark,
                    std::array<CutLinePair, 2> sides, double maxRailOffset, double runBottom, double runTop);

  double getLowestCutElevation() const { return m_lowestCutElevation; }  // of a boundary at the primary line
  bool isDouble() const { return m_lines[0].extended && m_lines[1].extended; }
  // Null for a line that it does not have. The first are trimmed to each other.
  const CurveLoop* getCutLines(int line = CutLine::Primary) const { return m_lines[line].trimmed.get(); }
  const CurveLoop* getExtendedCutLines(int line = CutLine::Primary) const { return m_lines[line].extended.get(); }
  // On the nearest run.
  static PlaceOnRun findPlace(const OwnerArr<StairsRunCutLines>& runs, const XYZ& point);
  // Before the first line and behind the last one; missing where that misses the rail. This must not fall.
  std::array<Owner<CurveLoopPair>, 2> cutRailCurve(const CurveLoopPair& rail) const;

 private:
  struct Line {
    Owner<CurveLoop> trimmed, extended;
    Owner<CurveLoop> mark;             // only as far as it is drawn
    std::array<CutLinePair, 2> sides;  // the left and the right boundary, before and behind it
  };
  Line extendCutLines(const CurveLoop& cutLine, const CurveLoop* drawn,
                      const std::array<const CurveLoopPair*, 2>& outerBoundaries) const;
  const Line& getLine(int line) const { return m_lines[isDouble() ? line : 0]; }

  bool liesBehind(const XYZ& point, const PlaceAtCutLine& place) const;

  double m_runBottom, m_runTop, m_lowestCutElevation, m_maxRailOffset;
  std::array<Line, 2> m_lines;
};
