/*
 * Puts copies of curves and symbol instances into the groups of a plan, and leaves the curves
 * passed in unchanged. A curve is first placed at its heights, then copied again; the copy gets
 * style, flags and tag and goes to the group, while the placed one returns to the caller. Loops go
 * through the same path curve by curve.
 */
#include "railing/drawing/PlanCurves.h"

#include "Lumora/GInstance.h"
#include "Lumora/GVisitor.h"
#include "curves/CurvePlacement.h"
#include "frame/Warn.h"
#include "stairs/drawing/StairsGRepUtils.h"
#include "stairs/reference/ReferenceGeometry.h"
#include "sweep/SweepCurves.h"

namespace StairsRailingGRepConstructionUtils {

Owner<GCurve> addPlanCurveToGGroup(GGroup& group, const GCurve& curve,
                                   const std::optional<std::array<double, 2>>& heights, const PlanCurveStyle& how) {
  Owner<GCurve> placed = curve.copy();
  if (heights) {
    // Only a level curve is clamped: with limits 0 to 3, a height of 5 becomes 3. A sloped one
    // keeps its heights.
    const auto [start, end] = *heights;
    if (doublesAlmostEqual(start, end))
      moveCurveToElevation(*placed, std::min(std::max(start, how.limits.start), how.limits.end));
    else
      placed = StairsStringerRailUtil::makeSlopedCurve(&curve, start, end);
  }
  // Nothing has been added here, so callers must check the answer for null and for a degenerate
  // curve.
  if (!placed || placed->isDegenerate()) return placed;

  Owner<GCurve> drawn = placed->copy();
  // Made before the style and flags are set, so that it takes on neither.
  if (how.addPlainCopy) addPlainCopyToGGroup(group, *drawn, false);
  if (!how.keepVisibility) drawn->setVisibleType(VisibleType::Hidden);
  drawn->setFlag(ReferenceFlag::reference | GNodeFlag::viewSpecific, true);
  drawn->setGStyleId(how.style);
  // The tag comes from the id, so a caller that numbers its pieces must set their ids beforehand.
  drawn->setTag(static_cast<int>(drawn->getId()));
  group.attachSubNode(std::move(drawn));
  return placed;
}

void addPlainCopyToGGroup(GGroup& group, const GCurve& curve, bool referenceable) {
  Owner<GCurve> copy = curve.copy();
  copy->setVisibleType(VisibleType::WhileHighlighted);
  copy->setTag(static_cast<int>(copy->getId()));
  if (referenceable) copy->setFlag(ReferenceFlag::reference, true);
  group.attachSubNode(std::move(copy));
}

// Curve 5 gives tag -7. For ids from 0 up the tags are -2 and below, apart from those of the
// curves themselves.
Owner<GGroup> makeGroupForPiecesOf(const GCurve& curve) {
  return StairsGRepUtils::makeGroup(static_cast<int>(CurveId(-2) - curve.getId()));
}

Owner<GCurve> addCurveLoopToGGroup(GGroup& group, const CurveLoop& loop, std::optional<double> height,
                                   const PlanCurveStyle& how, bool relativeHeight) {
  Owner<GCurve> last;
  for (const Owner<GCurve>& curve : loop.getCurveArray()) {
    if (!curve) continue;
    // Both ends get this one height, so each curve lies level: a height of 3 over a start at 1
    // gives 4. Without a height, relativeHeight has no effect.
    const double start = height.value_or(0) + (relativeHeight ? curve->getEnd(0).z : 0);
    last = addPlanCurveToGGroup(group, *curve, height ? std::optional(std::array{start, start}) : std::nullopt, how);
  }
  return last;
}

void addSymbolInstanceToGGroup(ADocument* document, GGroup& group, Owner<GRep> symbolGraphics, const Trf& placement,
                               ElementId symbolId, int tag) {
  if (!symbolGraphics || !symbolId.isValid()) return warn("Invalid arguments.");
  // The box must be computed before the graphics are moved into the instance.
  GOutliner::computeAndSetBBox(*symbolGraphics);
  auto instance = makeOwner<GInstance>(InstanceInfo{document, placement, symbolId});
  instance->embedViewSpecificSymbolGRep(std::move(symbolGraphics));
  instance->setTag(tag);
  group.attachSubNode(std::move(instance));
}

void addSymbolInstanceToGGroup(ADocument* document, GGroup& group, Owner<GRep> symbolGraphics, double elevation,
                               ElementId symbolId, int tag) {
  Trf placement;
  placement.setToTranslation({0, 0, elevation});
  addSymbolInstanceToGGroup(document, group, std::move(symbolGraphics), placement, symbolId, tag);
}

}  // namespace StairsRailingGRepConstructionUtils
