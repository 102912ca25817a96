#pragma once
#include "railing/drawing/PlanCurves.h"

// How the plans of older stairs, ramps and their railings break their curves. Each crossing of a cut line changes from
// below the cut to above it, or back.
struct CutLineDrawing {
  const ADocument* document = nullptr;
  const GGroup* cutGroup = nullptr;  // holds the cut lines; without it all is drawn whole
  // Lines count that have this style, or those that have not; never those in the style of railings.
  ElementId cutStyle;
  bool wantCutStyle = false;
  Interval band{-1e30, 1e30};  // the heights in which curves are cut

  PlanCurveStyle below;  // what lies above differs in its style alone
  ElementId aboveStyle;
  bool applyHeights = true, drawBelow = true, drawAbove = true;
};

// Which curves of a group are cut lines.
struct CutLineFilter {
  ElementId styleA, styleB;
  bool wantStyleA = false, allNodes = false, excludeStyleB = false;
  bool retryUnbounded = false;  // with all nodes: one that misses is tried beyond its ends
};

namespace StairsRailingGRepConstructionUtils {
// The parameter of one end, those of the crossings as they are found, and that of the other end.
std::vector<double> getCutlineSplitParams(const GGroup* cutGroup, const GCurve& curve, bool fromEnd,
                                          const CutLineFilter& filter);
// Whether it was split. What lies above is drawn level, at the height of its end.
bool addCurveToGGroupWithCutline(GGroup& target, const GCurve& curve, const std::array<double, 2>& heights,
                                 const CutLineDrawing& how, bool& isAbove);
// With two heights for each curve, lifted by the offset; without, at the lower limit.
void addCurveCopyToGGroup(GGroup& target, const OwnerArr<GCurve>& curves, const Arr<double>* heights,
                          double heightOffset, const CutLineDrawing& how, bool startAbove);
// A level loop. Whether any curve was split; of a loop that is not crossed, whether it lies above the band.
bool addCurveLoopsToGGroupWithCutline(GGroup& target, const CurveLoop& loop, double height, const CutLineDrawing& how,
                                      bool startAbove, bool startBelow);
}  // namespace StairsRailingGRepConstructionUtils
