#pragma once
#include <optional>

#include "curves/CurveLoopPair.h"

// Cuts boundaries, rails and paths of stairs, given as plan and 3D form, where a cut line crosses them in plan. Of
// several crossings the one nearest to the cut line's height counts. Cut lines lie level; all curves are in the stairs'
// model coordinates. In the parts the plan form lies at the cut line's height.

// The part before the (first) cut line and the part after the (second) one.
struct CutLinePair {
  Owner<CurveLoopPair> before, after;
};

// At the same place of both forms.
CutLinePair cutCurveLoopPair(const CurveLoopPosition& onPlanLoop, const CurveLoopPosition& on3DLoop);

// None when the cut line misses the curves.
std::optional<CutLinePair> cutCurveLoopByCutLine(const CurveLoop& cutLine, const CurveLoopPair& curves);
// With two lines what lies between them is left out; none when either misses.
std::optional<CutLinePair> cutCurveLoopByCutLines(const CurveLoop* primary, const CurveLoop* secondary,
                                                  const CurveLoopPair& curves);

struct RailCutLocation {
  int crossing = -1;  // ordinal of the crossing along the cut line
  double param = 0;   // of the cut, on the rail's curve in plan
};
struct RailCut {
  CutLinePair parts;
  CurveLoopPosition onCutLine;
  RailCutLocation onRail;
};
std::optional<RailCut> cutRailCurvesBySingleCutLine(const CurveLoop& cutLine, const CurveLoopPair& rail);
// Rails are cut only where they rise along their loop. When the cut line misses, the alternatives are tried; of two
// that hit, the one that leaves the higher end before the cut counts.
std::optional<RailCut> cutRailCurvesByCutLine(const CurveLoop& cutLine, const CurveLoopPair& rail,
                                              const CurveLoop* alternative1 = nullptr,
                                              const CurveLoop* alternative2 = nullptr);

// The path from its start to the first crossing and from the last one to its end, each ending at a distance from the
// cut. A part that is shorter than the distance is missing.
std::optional<CutLinePair> cutPathAtCutLine(const CurveLoop& straightCutLine, const CurveLoopPair& path, double offset);
