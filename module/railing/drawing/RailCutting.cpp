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
  int passage = 0;  // their number before it
  bool m_isBelow = true;
};
using RailCutLoops = std::vector<RailCutLoopInfo>;

// Draws both edges of one rail for one side of the cut.
struct CutRailPainter {
  GGroup& group;
  const PlanRail& rail;
  const RailingCutLevelParams& level;
  const OwnerArr<StairsRunCutLines>& marks;
  bool isOnComponents;
  std::optional<ElementId> belowStyle, aboveStyle;  // none: those pieces are left out

  // Answers what it drew. Above an older stairs a rail lies level, within the plan's range.
  Owner<GCurve> drawPart(GGroup& target, const GCurve& whole, const RailEdgeCuts::Part& part, CurveId id) const {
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

  // Answers what it drew of each piece of the rail.
  std::vector<RailCutLoops> drawCutRailEdge(const RailEdgeCuts& edge) const {
    std::vector<RailCutLoops> pieces(rail.pieces.size());
    int passage = 0;
    for (const RailEdgeCuts::Curve& curve : edge.getCurves()) {
      const GCurve& whole = *curve.source;
      RailCutLoops& loops = pieces[curve.piece];
      const std::vector<RailEdgeCuts::Part> parts = curve.getParts();
      Owner<GGroup> ofParts;
      if (parts.size() != 1 || parts[0].params.length() < curve.spatial->getEndParams().length()) {
        StairsRailingGRepConstructionUtils::addPlainCopyToGGroup(group, whole, true);
        ofParts = StairsRailingGRepConstructionUtils::makeGroupForPiecesOf(whole);
      }
      for (const RailEdgeCuts::Part& part : parts) {
        passage += (passage % 2 == 0) != part.isBelow;
        Owner<GCurve> drawn = drawPart(ofParts ? *ofParts : group, *curve.spatial, part,
                                       !ofParts       ? whole.getId()
                                       : part.isBelow ? 1
                                                      : 2);
        if (!drawn || drawn->isDegenerate()) continue;
        drawn->setId(whole.getId());
        if (loops.empty() || loops.back().passage != passage) loops.push_back({{}, passage, part.isBelow});
        loops.back().loop.append(std::move(drawn));
      }
      group.attachSubNode(std::move(ofParts));
    }
    return pieces;
  }

  // Those above first, so that those below lie on them.
  void addCutRailFaces(const RailCutLoops& a, const RailCutLoops& b, const PlanRail::Edges& edges,
                       bool forceFaces) const {
    if (a.empty() || b.empty()) return;
    for (const bool below : {false, true})
      for (const RailCutLoopInfo& first : a) {
        const auto second = std::ranges::find(b, first.passage, &RailCutLoopInfo::passage);
        if (first.m_isBelow != below || second == b.end()) continue;
        if (second->m_isBelow != below) warn("Unmatched value of m_isBelow?");
        StairsGRepUtils::addRailPlanFaces(*rail.generator, first.loop, second->loop, group, marks, rail.material,
                                          *(below ? belowStyle : aboveStyle),
                                          {&first == &a.front() && second == b.begin(),
                                           &first == &a.back() && second == b.end() - 1, !below, forceFaces});
      }
    // Where the mark passes an end of the rail aslant, only one edge has a piece there. Between the lines of a double
    // mark an edge stops before that end.
    const auto reachesEnd = [&](const RailCutLoops& drawn, int side, int end) {
      const CurveLoop& loop = (end ? drawn.back() : drawn.front()).loop;
      return coincideInPlan(StairsGRepUtils::getCurveLoopEndXYZ(loop, end),
                            StairsGRepUtils::getCurveLoopEndXYZ(*edges[side]->m_loop, end));
    };
    for (const int end : {0, 1}) {
      if (!reachesEnd(a, 0, end) || !reachesEnd(b, 1, end)) continue;
      const RailCutLoopInfo &first = end ? a.back() : a.front(), &second = end ? b.back() : b.front();
      const bool isBelow = (first.passage < second.passage) == (end == 0) ? first.m_isBelow : second.m_isBelow;
      if (const auto& style = isBelow ? belowStyle : aboveStyle; style && first.passage != second.passage)
        StairsGRepUtils::closeRailEnd(*rail.generator, first.loop, second.loop, end, group, *style);
    }
  }

  void draw(const RailEdgeCuts& a, const RailEdgeCuts& b, bool forceFaces) const {
    const std::vector<RailCutLoops> loopsOfA = drawCutRailEdge(a), loopsOfB = drawCutRailEdge(b);
    for (std::size_t i = 0; rail.generator && i < rail.pieces.size(); ++i)
      addCutRailFaces(loopsOfA[i], loopsOfB[i], rail.pieces[i], forceFaces);
  }
};

}  // namespace

Err cutRailCurvesWithCuttingParams(const StairsRailingHostHelper& host, GGroup* below, GGroup* above,
                                   const RailingCuttingParams& params, const PlanRail& rail) {
  if (!host.getHost()) return warnAnd("Cannot find host.");
  const bool isOnComponents = isComponentStairsHost(host);
  const OwnerArr<StairsRunCutLines> none;
  // A ramp has no steps at which it could break, and shows its rails whole.
  const OwnerArr<StairsRunCutLines>& marks =
      params.bottom && host.getRiserHeight() > almostZero ? params.bottom->cutLoops : none;
  const double cutHeight = params.bottom ? params.bottom->cutHeight : 1e30;
  RailEdgeCuts a(rail, 0, marks, cutHeight), b(rail, 1, marks, cutHeight);
  a.cutSquareTo(b);
  b.cutSquareTo(a);

  if (params.bottom && below) {
    CutRailPainter painter{*below, rail, *params.bottom, marks, isOnComponents, rail.belowStyle, {}};
    if (!params.top) painter.aboveStyle = rail.aboveStyle;
    painter.draw(a, b, false);
  }
  if (!params.top || !above) return ErrCode::ok;

  // The storey below shows through beyond the mark; of an older stairs it shows whole.
  CutRailPainter painter{*above, rail, *params.top, marks, isOnComponents, {}, {}};
  const bool isWhole = !isOnComponents || marks.empty();
  (isWhole ? painter.belowStyle : painter.aboveStyle) = rail.belowStyle;
  if (isWhole)
    painter.draw({rail, 0}, {rail, 1}, true);
  else
    painter.draw(a, b, true);
  return ErrCode::ok;
}

void boundGroupCurvesOfCategory(const ADocument& document, GGroup& group, double length) {
  const ElementId style =
      document.getStyleSettings().getCategoryTable().getGStyleId(TypeKinds::railing.category, GStyleKind::Projection);
  for (int i = 0; i < group.numSubNodes(); ++i)
    if (auto* curve = as<GCurve>(group.getSubNode(i)); curve && curve->getGStyleId() == style)
      curve->boundCurve(curve->getEndParam(0), curve->getEndParam(0) + length);
}
