#include "Lumora/GRep.h"
#include "Orbisk/Cutter.h"
#include "Velkin/DBViewPlan.h"
#include "frame/Categories.h"
#include "frame/Warn.h"
#include "railing/drawing/PlanCurves.h"
#include "railing/drawing/RailCutting.h"
#include "railing/drawing/RailPlanFaces.h"
#include "railing/drawing/RailingCurveLoopData.h"
#include "railing/drawing/RailingCuttingParams.h"
#include "railing/element/BaseRailing.h"
#include "railing/element/RailingUtils.h"
#include "railing/host/StairsRailingHostHelper.h"
#include "railing/rail/ContinuousRail.h"
#include "railing/rail/RailPathQueries.h"
#include "railing/rail/symbol/ContinuousRailGSteps.h"
#include "railing/rail/symbol/ContinuousRailSymbol.h"
#include "railing/type/HandRailType.h"
#include "stairs/drawing/StairsCategories.h"
#include "stairs/drawing/StairsGRepUtils.h"
#include "stairs/multistory/MultistoryStairsMembership.h"
#include "sweep/SweepCurves.h"

// The side lines of a continuous rail in plan, and the faces between them: broken at the cut mark on stairs and ramps,
// else cut at the plane of the view.

namespace {

struct ContinuousRailPlan {
  const ContinuousRail& rail;
  const ContinuousRailSymbol& railSymbol;
  const BaseRailing& railing;
  const DBViewPlan& view;
  std::vector<PlanRail> pieces;  // of its path
  GRep& target;

  void place(Owner<GRep> graphics, double elevation, int tag) const {
    StairsRailingGRepConstructionUtils::addSymbolInstanceToGGroup(rail.getDocument(), target, std::move(graphics),
                                                                  elevation, rail.getSymbolId(), tag);
  }

  bool drawAtCutMark(const StairsRailingHostHelper& host) const {
    const BaseRailingSym* symbol = railing.getBaseRailingSym();
    if (!symbol) return warnAnd("Cannot get host railing symbol", false);
    const Owner<CurveLoop> profile = rail.getProfileLoop();
    const std::optional<Outline> box = profile ? profile->computeBBox() : std::nullopt;
    if (!box) return dbgWarnAnd(false, __FILE__, __LINE__, "Empty rail profile loop.", 5);
    const double width = box->getMax().x - box->getMin().x;
    if (width <= almostZero) return warnAnd("Invalid Rail width.", false);
    const double offset =
        computeContinuousRailOffset(railing, *symbol, *rail.getType(), !RailingUtils::isLeftRail(rail.getRailPos()));
    Owner<RailingCuttingParams> params;
    if (host.getCuttingParams(view, railing, std::abs(offset) + width / 2, params)) return false;
    if (!params) return warnAnd("Cannot get cut params.", false);

    const auto startSide = [&](const std::optional<RailingCutLevelParams>& side) {
      return side && railing.hasRailingSubelementByTag(side->instanceNumber) ? railSymbol.makePlanGRep() : nullptr;
    };
    Owner<GRep> below = startSide(params->bottom), above = startSide(params->top);
    if (!below && !above) return false;
    for (const PlanRail& piece : pieces) cutRailCurvesWithCuttingParams(host, below.get(), above.get(), *params, piece);
    const bool isOnLevels = MultistoryStairsMembership::isAMember(railing.getHostingStairsElement());
    const auto placeSide = [&](Owner<GRep> graphics, const RailingCutLevelParams& side) {
      place(std::move(graphics), side.elevationOffset, isOnLevels ? side.instanceNumber : 1);
    };
    if (below) placeSide(std::move(below), *params->bottom);
    if (above) placeSide(std::move(above), *params->top);
    return true;
  }

  // Answers the chains of what it drew. The edges of older railings lie flat, and are lifted first.
  OwnerArr<CurveLoop> drawCutEdge(GGroup& group, const RailingCurveLoopData& edge, const GenericCutterBase& cutter,
                                  ElementId style) const {
    using namespace StairsRailingGRepConstructionUtils;
    OwnerArr<GCurve> drawn;
    for (int i = 0; i < edge.m_loop->numCurves(); ++i) {
      const GCurve* stored = edge.m_loop->getCurve(i);
      if (!railing.is9XRailing() && edge.m_heights.count() < 2 * i + 2) {
        dbgWarn(__FILE__, __LINE__, "Invalid heights array in addContRailPlanGRepV8X.");
        break;
      }
      const Owner<GCurve> curve =
          !stored ? nullptr
          : railing.is9XRailing()
              ? stored->copy()
              : StairsStringerRailUtil::makeSlopedCurve(stored, edge.m_heights[2 * i], edge.m_heights[2 * i + 1]);
      if (!curve) {
        dbgWarn(__FILE__, __LINE__, "Couldn't copy curve information.");
        continue;
      }
      OwnerArr<GCurve> kept = cutter.cutGCurve(*curve);
      Owner<GGroup> split = kept.size() > 1 ? makeGroupForPiecesOf(*curve) : nullptr;
      for (CurveId number = 0; Owner<GCurve> & part : kept) {
        drawn.append(part->copy());
        if (split) part->setId(number++);
        addPlanCurveToGGroup(split ? *split : group, *part, {}, {style});
      }
      group.attachSubNode(std::move(split));
    }
    OwnerArr<CurveLoop> chains;
    if (!drawn.empty() && getCurveLoopsFromCurves(drawn, chains)) chains.clear();
    return chains;
  }

  bool drawAtCutPlane() const {
    const Owner<GenericCutterBase> cutter = BaseRailing::getPlanCutter(view, *railSymbol.getHostElement());
    if (!cutter) return warnAnd("Invalid cutter.", false);
    Owner<GRep> graphics = railSymbol.makePlanGRep();
    for (const PlanRail& piece : pieces) {
      const OwnerArr<CurveLoop> a = drawCutEdge(*graphics, piece.edgeA, *cutter, piece.belowStyle),
                                b = drawCutEdge(*graphics, piece.edgeB, *cutter, piece.belowStyle);
      for (std::size_t i = 0; i < std::min(a.size(), b.size()); ++i)
        StairsGRepUtils::addRailPlanFaces(*piece.generator, *a[i], *b[i], *graphics, {}, piece.material,
                                          piece.belowStyle, {i == 0, i + 1 == a.size()});
    }
    place(std::move(graphics), 0, 1);
    return true;
  }
};

}  // namespace

bool ContinuousRailSymbol::addContRailPlanGRep(GRep& target, const DBViewPlan& view) const {
  const OwnerArr<RailingCurveLoopData> edges = getGRepLoopWithoutCapCurves();
  if (edges.empty()) return false;
  if (!getHostElement()) return warnAnd("Cannot get rail.", false);
  const ContinuousRail& rail = *getHostElement();
  const ContinuousRailType* type = rail.getType();
  if (!type) return warnAnd("Cannot get rail type.", false);
  if (!getBaseGStep()) return warnAnd("Cannot find ContinuousRailGStep.", false);
  const BaseRailing* railing = rail.getRailing();
  if (!railing) return warnAnd("Empty host railing.", false);

  const CategoryPair lines = as<HandRailType>(type) ? RailingCategory::handRails : RailingCategory::topRails;
  const double height = rail.getHeightAboveRailingPath();
  ContinuousRailPlan plan{rail, *this, *railing, view, {}, target};
  const auto hasCurves = [&](std::size_t i) { return edges[i]->m_loop && !edges[i]->m_loop->isEmpty(); };
  for (std::size_t i = 1; i < edges.size(); i += 2)
    if (hasCurves(i - 1) && hasCurves(i))
      plan.pieces.push_back({*edges[i - 1], *edges[i], height, getStyleOfCategory(rail, lines.below),
                             getStyleOfCategory(rail, lines.above), type->getMaterialId(), getBaseGStep()});
  auto host = RailingHostHelper::create(railing);
  const StairsRailingHostHelper* stairs = StairsRailingHostHelper::from(host);
  return stairs ? plan.drawAtCutMark(*stairs) : plan.drawAtCutPlane();
}
