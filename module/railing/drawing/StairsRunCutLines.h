#pragma once
#include <span>
#include <variant>

#include "curves/cut/PlaceAtCutLine.h"
#include "frame/StairsEnumerations.h"

class StairsCutMarkInfo;
class StairsRun;
class StairsRunAndLanding;

// The cut mark across one run.
struct StairsRunCutLines {
  struct Line {                        // from the right of the run to its left
    Owner<CurveLoop> drawn, extended;  // the second one as far sideways as rails may lie
    std::vector<SideAtCutLine> sides;  // left, right
  };
  StairsRunCutLines(const StairsRun& run, const StairsCutMarkInfo& mark, double maxRailOffset);
  explicit StairsRunCutLines(Line line) { lines.push_back(std::move(line)); }

  std::vector<Line> lines;  // two of a double mark; none after a debug warning
};

// A run or landing that the mark does not cross.
struct StairsPartBesideCut {
  StairsPartBesideCut(const StairsRunAndLanding& part, double cutHeight);

  std::vector<SideAtCutLine> sides;
  bool isBehind;
};

// What stands there does not stand between the heights of the stairs, or farther from it than its rails may lie.
struct FloorsBesideStairs {
  Interval stairsHeights;
  double cutHeight, maxRailOffset;
};

// To one of them each baluster and each place on a rail belongs.
using StairsCutPart = std::variant<StairsRunCutLines, StairsPartBesideCut, FloorsBesideStairs>;
using StairsCutParts = std::vector<StairsCutPart>;

std::span<const StairsRunCutLines::Line> getCutLines(const StairsCutPart& part);
bool isDoubleMark(const StairsCutParts& parts);
// The usual one keeps the point until another one is nearer; null without any.
const StairsCutPart* findCutPart(const StairsCutParts& parts, const XYZ& point, const StairsCutPart* usual = nullptr);
// Whether the way up passes that line of the mark before it comes to the point.
bool liesBehindCutLine(const StairsCutPart& part, const XYZ& point, int line);
bool liesOnCutLine(const StairsCutPart& part, const XYZ& point, int line);
// The share of a straight way at which it crosses that line, or 0 or 1 for the end beside which the line passes it.
double findShareAtCutLine(const StairsCutParts& parts, const XYZ& from, const XYZ& to, int line);

// How far beyond the sides of a run the lines must go on.
double correctRailOffset(double maxRailOffset);
