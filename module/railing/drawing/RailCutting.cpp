#include "railing/drawing/RailCutting.h"

#include "Lumora/CurveTools.h"
#include "Lumora/GRep.h"
#include "Orbisk/Plane.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/StyleSettings.h"
#include "curves/CurveLoopUtils.h"
#include "curves/DrawnCurves.h"
#include "frame/TypeKind.h"
#include "frame/Warn.h"
#include "railing/drawing/PlanCurves.h"
#include "railing/drawing/RailEdgeCuts.h"
#include "railing/drawing/RailPlanFaces.h"
#include "railing/drawing/RailingCurveLoopData.h"
#include "railing/drawing/RailingCuttingParams.h"
#include "railing/host/StairsRailingHostHelper.h"

namespace {

// What is drawn of an edge between two passages of a mark.
struct RailCutLoopInfo {
  CurveLoop loop;
  int passage = 0;  // their number before it, which is even for what lies below
};

// Draws both edges of one rail for one side of the cut.
struct CutRailPainter {
  GGroup& group;
  const PlanRail& rail;
  const RailingCutLevelParams& level;
  const StairsCutParts& marks;
  bool isOnComponents;
  std::optional<ElementId> belowStyle, aboveStyle;  // none: those pieces are left out

  // Answers what it drew. Above an older stairs a rail lies level, within the plan's range.
  Owner<GCurve> drawPart(GGroup& target, const GCurve& whole, const RailEdgeCurve::Part& part, CurveId id) const {
    const std::optional<ElementId>& style = part.isBelow ? belowStyle : aboveStyle;
    if (!style) return nullptr;
    const bool isLevelled = !part.isBelow && !isOnComponents;
    Owner<GCurve> curve = whole.copy();
    curve->boundCurve(part.params.start, part.params.end);
    const double top = std::max(curve->getEnd(0).z, curve->getEnd(1).z);
    if (isLevelled) curve = projectCurveOnToPlane(*curve, Plane());
    if (!curve) return nullptr;
    curve->setId(id);
    return StairsRailingGRepConstructionUtils::addPlanCurveToGGroup(
        target, *curve, isLevelled ? std::optional(std::array{top, top}) : std::nullopt,
        {*style, {level.baseElevation, level.cutHeight + rail.height}});
  }

  std::vector<RailCutLoopInfo> drawCutRailEdge(const std::vector<RailEdgeCurve>& edge) const {
    std::vector<RailCutLoopInfo> loops;
    int passage = 0;
    for (const RailEdgeCurve& curve : edge) {
      const GCurve& whole = *curve.source;
      const std::vector<RailEdgeCurve::Part> parts = curve.getParts();
      Owner<GGroup> ofParts;
      if (parts.size() != 1 || parts[0].params.length() < curve.spatial->getEndParams().length()) {
        StairsRailingGRepConstructionUtils::addPlainCopyToGGroup(group, whole, true);
        ofParts = StairsRailingGRepConstructionUtils::makeGroupForPiecesOf(whole);
      }
      for (const RailEdgeCurve::Part& part : parts) {
        passage += (passage % 2 == 0) != part.isBelow;
        Owner<GCurve> drawn = drawPart(ofParts ? *ofParts : group, *curve.spatial, part,
                                       !ofParts       ? whole.getId()
                                       : part.isBelow ? 1
                                                      : 2);
        if (!drawn || drawn->isDegenerate()) continue;
        drawn->setId(whole.getId());
        if (loops.empty() || loops.back().passage != passage) loops.push_back({{}, passage});
        loops.back().loop.append(std::move(drawn));
      }
      group.attachSubNode(std::move(ofParts));
    }
    return loops;
  }

  // Those above first, so that those below lie on them. A single line of a mark is drawn from below only.
  void draw(const RailEdges& edges, bool forceFaces) const {
    const std::vector<RailCutLoopInfo> a = drawCutRailEdge(edges[0]), b = drawCutRailEdge(edges[1]);
    for (const bool below : {false, true})
      for (const auto& [loop, passage] : a) {
        const auto other = std::ranges::find(b, passage, &RailCutLoopInfo::passage);
        if (!rail.generator || (passage % 2 == 0) != below || other == b.end()) continue;
        const ElementId style = *(below ? belowStyle : aboveStyle);
        if (below || forceFaces)
          StairsGRepUtils::addRailPlanFaces(*rail.generator, loop, other->loop, group, rail.material, style);
        if (below || isDoubleMark(marks)) StairsGRepUtils::closeRailAtCut(loop, other->loop, group, marks, style);
      }
  }
};

}  // namespace

Err cutRailCurvesWithCuttingParams(const StairsRailingHostHelper& host, GGroup* below, GGroup* above,
                                   const RailingCuttingParams& params, const PlanRail& rail) {
  if (!host.getHost()) return warnAnd("Cannot find host.");
  const bool isOnComponents = isComponentStairsHost(host);
  const StairsCutParts none;
  // A ramp has no steps at which it could break, and shows its rails whole.
  const StairsCutParts& marks = params.bottom && host.getRiserHeight() > almostZero ? params.bottom->cutLoops : none;
  std::vector<RailEdges> pieces;
  for (const PlanRail::Edges& piece : rail.pieces) pieces.push_back(cutRailEdges(rail, piece, marks));

  if (params.bottom && below) {
    CutRailPainter painter{*below, rail, *params.bottom, marks, isOnComponents, rail.belowStyle, {}};
    if (!params.top) painter.aboveStyle = rail.aboveStyle;
    for (const RailEdges& edges : pieces) painter.draw(edges, false);
  }
  if (!params.top || !above) return ErrCode::ok;

  // The storey below shows through beyond the mark; of an older stairs it shows whole.
  CutRailPainter painter{*above, rail, *params.top, marks, isOnComponents, {}, {}};
  const bool isWhole = !isOnComponents || marks.empty();
  (isWhole ? painter.belowStyle : painter.aboveStyle) = rail.belowStyle;
  for (std::size_t i = 0; i < pieces.size(); ++i)
    if (isWhole)
      painter.draw(liftRailEdges(rail.pieces[i], rail.height), true);
    else
      painter.draw(pieces[i], true);
  return ErrCode::ok;
}

void boundGroupCurvesOfCategory(const ADocument& document, GGroup& group, double length) {
  const ElementId style =
      document.getStyleSettings().getCategoryTable().getGStyleId(TypeKinds::railing.category, GStyleKind::Projection);
  for (int i = 0; i < group.numSubNodes(); ++i)
    if (auto* curve = as<GCurve>(group.getSubNode(i)); curve && curve->getGStyleId() == style)
      curve->boundCurve(curve->getEndParam(0), curve->getEndParam(0) + length);
}
