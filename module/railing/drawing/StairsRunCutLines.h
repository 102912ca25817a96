#pragma once
#include "curves/cut/PlaceAtCutLine.h"
#include "frame/StairsEnumerations.h"

class StairsCutMarkInfo;
class StairsRun;
class StairsRunAndLanding;

// The lines of the cut mark across one run, from its right to its left, carried on sideways as far as rails may lie. A
// run or landing that the mark does not cross, and one after a debug warning, has none.
class StairsRunCutLines {
 public:
  StairsRunCutLines(const StairsRun& run, const StairsCutMarkInfo& mark, double maxRailOffset);
  StairsRunCutLines(const StairsRunAndLanding& whole, double cutHeight);
  // Of an older stairs or ramp, which computes them itself.
  StairsRunCutLines(Owner<CurveLoop> fullCutLines, Owner<CurveLoop> runAndCutLines, Owner<CurveLoop> mark,
                    std::vector<SideAtCutLine> sides);
  // Of what stands on a floor: not between the heights of the stairs, or farther from it than its rails may lie.
  StairsRunCutLines(const Interval& stairsHeights, double cutHeight, double maxRailOffset);

  bool isDouble() const { return m_lines[0].extended && m_lines[1].extended; }
  // Null for a line that it does not have. The first are trimmed to each other.
  const CurveLoop* getCutLines(int line = CutLine::Primary) const { return m_lines[line].trimmed.get(); }
  const CurveLoop* getExtendedCutLines(int line = CutLine::Primary) const { return m_lines[line].extended.get(); }

  // The run, landing or floor to which the point belongs. The usual one keeps it until another one is nearer; null
  // without any.
  static const StairsRunCutLines* findPart(const OwnerArr<StairsRunCutLines>& parts, const XYZ& point,
                                           const StairsRunCutLines* usual = nullptr);
  // Whether the way up passes that line before it comes to the point.
  bool hasBehind(const XYZ& point, int line) const;
  bool hasOnLine(const XYZ& point, int line) const;

 private:
  struct Floors {
    Interval between;
    double cutHeight, distance;
  };
  struct Line {
    Owner<CurveLoop> trimmed, extended;
    Owner<CurveLoop> mark = makeOwner<CurveLoop>();  // only as far as it is drawn
    std::vector<SideAtCutLine> sides;                // left, right
  };
  static Line extendCutLines(const CurveLoop& cutLine, const CurveLoop* drawn,
                             const std::array<const CurveLoopPair*, 2>& outerBoundaries, double maxRailOffset);
  const Line& getLine(int line) const { return m_lines[isDouble() ? line : 0]; }
  PlaceAtCutLine findPlace(const XYZ& point, int line) const;

  std::array<Line, 2> m_lines;
  std::optional<bool> m_isBehind;  // as a whole
  std::optional<Floors> m_floors;
};

// How far beyond the sides of a run the lines must go on.
double correctRailOffset(double maxRailOffset);

bool isDoubleMark(const OwnerArr<StairsRunCutLines>& parts);
