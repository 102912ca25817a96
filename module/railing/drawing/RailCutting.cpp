#include "railing/drawing/RailCutting.h"

#include "Lumora/GRep.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/StyleSettings.h"
#include "frame/TypeKind.h"
#include "frame/Warn.h"
#include "railing/drawing/PlanCurves.h"
#include "railing/drawing/RailEdgeCuts.h"
#include "railing/drawing/RailPlanFaces.h"
#include "railing/drawing/RailingCurveLoopData.h"
#include "railing/drawing/RailingCuttingParams.h"
#include "railing/drawing/RailingSymbolPlan.h"
#include "railing/host/StairsRailingHostHelper.h"

namespace {

// What is drawn of an edge from one crossing to the next.
struct RailCutLoopInfo {
  CurveLoop loop;
  std::pair<int, bool> begin{std::numeric_limits<int>::min(),
                             false};  // the mark and its half; none at the edge's start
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

  double getCutHeight() const { return level.cutHeight + rail.height; }

  bool startsBelow(const RailEdgeCuts& edge) const {
    if (!edge.getCuts().empty()) return !edge.getCuts().begin()->second.reversed;
    for (const auto& curve : edge.getCurves()) {
      if (!curve) continue;
      const GCurve& rising = *curve->pair.second->first();
      if (rising.getEnd(1).z > getCutHeight() + almostZero) return false;
      if (rising.getEnd(curve->reversed).z < getCutHeight() - almostZero || curve->flat) break;
    }
    return true;
  }

  // Answers what it drew, in the direction of the edge. Above an older stairs a rail lies level, within the plan's
  // range.
  Owner<GCurve> drawPiece(GGroup& target, const CurveLoopPair* piece, bool reversed, bool isBelow, CurveId id) const {
    const std::optional<ElementId>& style = isBelow ? belowStyle : aboveStyle;
    if (!piece || !style) return nullptr;
    const bool isLevelled = !isBelow && !isOnComponents;
    Owner<GCurve> curve = (isLevelled ? piece->first : piece->second)->first()->copy();
    if (reversed) curve->flip();
    curve->setId(id);
    const double top = piece->second->first()->getEnd(1).z;
    return StairsRailingGRepConstructionUtils::addPlanCurveToGGroup(
        target, *curve, isLevelled ? std::optional(std::array{top, top}) : std::nullopt,
        {*style, {level.baseElevation, getCutHeight()}});
  }

  RailCutLoops drawCutRailEdge(const RailEdgeCuts& edge) const {
    RailCutLoops loops(1);
    loops.back().m_isBelow = startsBelow(edge);
    for (int i = 0; i < std::ssize(edge.getCurves()); ++i) {
      const auto& curve = edge.getCurves()[i];
      if (!curve) continue;
      const GCurve& whole = *edge.getEdge().m_loop->getCurve(i);
      const auto keep = [&](Owner<GCurve> drawn) {
        if (!drawn || drawn->isDegenerate()) return;
        drawn->setId(whole.getId());
        loops.back().loop.append(std::move(drawn));
      };
      const auto found = edge.getCuts().find(i);
      if (found == edge.getCuts().end()) {
        if (!edge.isCurveBetweenCutCurves(i))
          keep(drawPiece(group, &curve->pair, curve->reversed, loops.back().m_isBelow, whole.getId()));
        continue;
      }

      StairsRailingGRepConstructionUtils::addPlainCopyToGGroup(group, whole, true);
      const RailEdgeCuts::RailCurveCutInfo& cut = found->second;
      Owner<GGroup> pieces = StairsRailingGRepConstructionUtils::makeGroupForPiecesOf(whole);
      std::array drawn{drawPiece(*pieces, cut.getPart(0), cut.reversed, true, 1),
                       drawPiece(*pieces, cut.getPart(1), cut.reversed, false, 2)};
      group.attachSubNode(std::move(pieces));
      const bool wasBelow = loops.back().m_isBelow;
      keep(std::move(drawn[!wasBelow]));
      // The second line of a double mark belongs to the same crossing.
      if (const std::pair crossing{cut.cutMarkIndex, cut.inSecondHalf}; crossing != loops.back().begin) {
        loops.push_back({{}, crossing, !wasBelow});
        keep(std::move(drawn[wasBelow]));
      }
    }
    std::erase_if(loops, [](const RailCutLoopInfo& info) { return info.loop.isEmpty(); });
    return loops;
  }

  // Those above first, so that those below lie on them.
  void addCutRailFaces(const RailCutLoops& a, const RailCutLoops& b, bool forceFaces) const {
    for (const bool below : {false, true})
      for (const RailCutLoopInfo& first : a) {
        const auto second = std::ranges::find(b, first.begin, &RailCutLoopInfo::begin);
        if (first.m_isBelow != below || second == b.end()) continue;
        if (second->m_isBelow != below) dbgWarn(__FILE__, __LINE__, "Unmatched value of m_isBelow?");
        StairsGRepUtils::addRailPlanFaces(*rail.generator, first.loop, second->loop, group, marks, rail.material,
                                          *(below ? belowStyle : aboveStyle),
                                          {&first == &a.front(), &first == &a.back(), !below, forceFaces});
      }
  }

  void addRailImitationFaces() const {
    Arr<const CurveLoop*> cutLines;
    for (const Owner<StairsRunCutLines>& run : marks)
      for (const int line : {0, 1})
        if (const CurveLoop* loop = run->getCutLines(line)) cutLines.append(loop);
    addFacesToImitateRails(*rail.railingSymbol, group, cutLines, rail.belowStyle);
  }

  void draw(const RailEdgeCuts& a, const RailEdgeCuts& b, bool forceFaces) const {
    const RailCutLoops loopsOfA = drawCutRailEdge(a), loopsOfB = drawCutRailEdge(b);
    if (rail.railingSymbol)
      addRailImitationFaces();
    else if (rail.generator)
      addCutRailFaces(loopsOfA, loopsOfB, forceFaces);
  }
};

}  // namespace

Err cutRailCurvesWithCuttingParams(const StairsRailingHostHelper& host, GGroup* below, GGroup* above,
                                   const RailingCuttingParams& params, const PlanRail& rail) {
  if (!host.getHost()) return warnAnd("Cannot find host.");
  const bool isOnComponents = isComponentStairsHost(host);
  const OwnerArr<StairsRunCutLines> none;
  const OwnerArr<StairsRunCutLines>& marks = params.bottom ? params.bottom->cutLoops : none;
  RailEdgeCuts a(rail.edgeA, rail.height), b(rail.edgeB, rail.height);
  for (RailEdgeCuts* edge : {&a, &b})
    edge->collectRailCurveCuts(marks, host.getRiserHeight(),
                               params.cutPlaneHeight - params.elevationOffset + rail.height);
  b.addMissingEdgeCuts(a, marks);
  a.addMissingEdgeCuts(b, marks);

  if (params.bottom && below) {
    CutRailPainter painter{*below, rail, *params.bottom, marks, isOnComponents, rail.belowStyle, {}};
    if (!params.top) painter.aboveStyle = rail.aboveStyle;
    painter.draw(a, b, false);
  }
  if (!params.top || !above) return ErrCode::ok;

  // The storey below shows through beyond the mark; of an older stairs it shows whole.
  CutRailPainter painter{*above, rail, *params.top, marks, isOnComponents, {}, {}};
  const bool isCut = isOnComponents && !(a.getCuts().empty() && b.getCuts().empty());
  (isCut ? painter.aboveStyle : painter.belowStyle) = rail.belowStyle;
  if (isCut)
    painter.draw(a, b, true);
  else
    painter.draw({rail.edgeA, rail.height}, {rail.edgeB, rail.height}, true);
  return ErrCode::ok;
}

void boundGroupCurvesOfCategory(const ADocument& document, GGroup& group, double length) {
  const ElementId style =
      document.getStyleSettings().getCategoryTable().getGStyleId(TypeKinds::railing.category, GStyleKind::Projection);
  for (int i = 0; i < group.numSubNodes(); ++i)
    if (auto* curve = as<GCurve>(group.getSubNode(i)); curve && curve->getGStyleId() == style)
      curve->boundCurve(curve->getEndParam(0), curve->getEndParam(0) + length);
}
