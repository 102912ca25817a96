#pragma once
#include "Orbisk/CurveLoop.h"

class ADocument;
class GGroup;
class GRep;

// How the outlines of rails and stringers go into plan graphics.
struct PlanCurveStyle {
  ElementId style;
  Interval limits{-1e30, 1e30};  // for a curve that is placed level
  bool keepVisibility = true;    // else it is hidden, and only there to be picked
  bool addPlainCopy = false;
};

namespace StairsRailingGRepConstructionUtils {
// Adds a copy, between the heights of its ends if there are any, unless it is degenerate. Answers another such copy.
Owner<GCurve> addPlanCurveToGGroup(GGroup& group, const GCurve& curve,
                                   const std::optional<std::array<double, 2>>& heights, const PlanCurveStyle& how);
// Shown only with its highlighted element. Dimensions hold on to a whole curve by it, wherever a cut lies.
void addPlainCopyToGGroup(GGroup& group, const GCurve& curve, bool referenceable);
// Its tag is -2 - the id of the curve.
Owner<GGroup> makeGroupForPiecesOf(const GCurve& curve);
// With a height, each curve starts there, or that far above its own start. Answers a copy of the last one.
Owner<GCurve> addCurveLoopToGGroup(GGroup& group, const CurveLoop& loop, std::optional<double> height,
                                   const PlanCurveStyle& how, bool relativeHeight = false);
// An instance of the symbol that draws these graphics in place of the symbol's own.
void addSymbolInstanceToGGroup(ADocument* document, GGroup& group, Owner<GRep> symbolGraphics, const Trf& placement,
                               ElementId symbolId, int tag);
void addSymbolInstanceToGGroup(ADocument* document, GGroup& group, Owner<GRep> symbolGraphics, double elevation,
                               ElementId symbolId, int tag);
}  // namespace StairsRailingGRepConstructionUtils
