/*
 * Draws a continuous rail in plan from the edge loops that its symbol keeps, two for each piece.
 * The symbol's method checks the rail, its type and its railing, then gathers styles and pieces,
 * in their order along the rail, for a plan object that lives for this one call. On a host with a
 * stairs helper that object draws the sides below and above the cut mark; otherwise it cuts the
 * edges at the plane of the view. Both ways add their graphics to the target as instances of the
 * symbol, and answer false when they have added none.
 */
#include "Lumora/GRep.h"
#include "Orbisk/ViewCutters.h"
#include "Tarvek/Vectors.h"
#include "Velkin/DBViewPlan.h"
#include "curves/CurveLoopUtils.h"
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
#include "railing/symbol/BaseRailingSym.h"
#include "railing/type/HandRailType.h"
#include "stairs/drawing/StairsCategories.h"
#include "stairs/drawing/StairsGRepUtils.h"
#include "stairs/element/StairsElement.h"
#include "stairs/multistory/MultistoryStairsMembership.h"
#include "sweep/SweepCurves.h"

// The side lines of a continuous rail in plan, and the faces between them: broken at the cut mark on stairs and ramps,
// else cut at the plane of the view.

namespace {

// Apart from the look it holds references only, so the rail, the symbol, the view and the target
// must outlive it.
struct ContinuousRailPlan {
  const ContinuousRail& rail;
  const ContinuousRailSymbol& railSymbol;
  const BaseRailing& railing;
  const DBViewPlan& view;
  PlanRail look;
  GRep& target;

  void place(Owner<GRep> graphics, double elevation, int tag) const {
    StairsRailingGRepConstructionUtils::addSymbolInstanceToGGroup(rail.getDocument(), target, std::move(graphics),
                                                                  elevation, rail.getSymbolId(), tag);
  }

  bool drawAtCutMark(const StairsRailingHostHelper& host) const {
    if (!railing.getBaseRailingSym()) return warnAnd("Cannot get host railing symbol", false);
    const Owner<CurveLoop> profile = rail.getProfileLoop();
    const std::optional<Outline> box = profile ? profile->computeBBox() : std::nullopt;
    if (!box) return warnAnd("Empty rail profile loop.", false, 5);
    const double width = box->getMax().x - box->getMin().x;
    if (width <= almostZero) return warnAnd("Invalid Rail width.", false);
    Owner<RailingCuttingParams> params;
    // The width asked for reaches from the railing's path to the far side of the rail, whichever
    // side it is on: an offset of -0.25 and a profile 0.2 wide give 0.35. A true answer is a
    // failure.
    if (host.getCuttingParams(view, railing, std::abs(look.offset) + width / 2, params)) return false;
    if (!params) return warnAnd("Cannot get cut params.", false);

    const auto startSide = [&](const std::optional<RailingCutLevelParams>& side) {
      // A side stays null when the cut does not give it, or when the railing has no subelement for
      // that instance. One side is enough to go on.
      return side && railing.hasRailingSubelementByTag(side->instanceNumber) ? railSymbol.makePlanGRep() : nullptr;
    };
    Owner<GRep> below = startSide(params->bottom), above = startSide(params->top);
    if (!below && !above) return false;
    cutRailCurvesWithCuttingParams(host, below.get(), above.get(), *params, look);
    const bool isOnLevels = MultistoryStairsMembership::isAMember(railing.getHostingStairsElement());
    const auto placeSide = [&](Owner<GRep> graphics, const RailingCutLevelParams& side) {
      // Away from stairs on several levels there is a single instance, with the tag 1 that the cut
      // at the plane uses too.
      place(std::move(graphics), side.elevationOffset, isOnLevels ? side.instanceNumber : 1);
    };
    // A side was started only where its parameters exist, so they can be read here without a test.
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
      // Older railings keep two heights for each curve: curve 2 reads entries 4 and 5 and so needs
      // 6. When they run out the loop ends, but the curves already drawn remain.
      if (!railing.is9XRailing() && edge.m_heights.count() < 2 * i + 2) {
        warn("Invalid heights array in addContRailPlanGRepV8X.");
        break;
      }
      const Owner<GCurve> curve =
          !stored ? nullptr
          : railing.is9XRailing()
              ? stored->copy()
              : StairsStringerRailUtil::makeSlopedCurve(stored, edge.m_heights[2 * i], edge.m_heights[2 * i + 1]);
      if (!curve) {
        warn("Couldn't copy curve information.");
        continue;
      }
      // A curve may come back whole, in several pieces or not at all. Several pieces go into a
      // group of their own, numbered from 0; a single one goes straight into the group given.
      OwnerArr<GCurve> kept = cutter.cutGCurve(*curve);
      Owner<GGroup> split = kept.size() > 1 ? makeGroupForPiecesOf(*curve) : nullptr;
      for (CurveId number = 0; Owner<GCurve> & part : kept) {
        // Copied before the number is set, so the chains are built from pieces with the ids that
        // the cut gave them.
        drawn.append(part->copy());
        if (split) part->setId(number++);
        addPlanCurveToGGroup(split ? *split : group, *part, {}, {style});
      }
      group.attachSubNode(std::move(split));
    }
    OwnerArr<CurveLoop> chains;
    // A true answer is a failure. Chains made up to then are dropped, so the edge keeps its lines
    // but gets no faces.
    if (!drawn.empty() && getCurveLoopsFromCurves(drawn, chains)) chains.clear();
    return chains;
  }

  bool drawAtCutPlane() const {
    const Owner<GenericCutterBase> cutter = BaseRailing::getPlanCutter(view, *railSymbol.getHostElement());
    if (!cutter) return warnAnd("Invalid cutter.", false);
    Owner<GRep> graphics = railSymbol.makePlanGRep();
    for (const auto& [edgeA, edgeB] : look.pieces) {
      const OwnerArr<CurveLoop> a = drawCutEdge(*graphics, *edgeA, *cutter, look.belowStyle),
                                b = drawCutEdge(*graphics, *edgeB, *cutter, look.belowStyle);
      // The chains of the two sides are matched by their order. If one side has 2 and the other 1,
      // the second keeps its lines without faces.
      for (std::size_t i = 0; i < std::min(a.size(), b.size()); ++i) {
        StairsGRepUtils::addRailPlanFaces(*look.generator, *a[i], *b[i], *graphics, look.material, look.belowStyle);
        StairsGRepUtils::closeRailAtCut(*a[i], *b[i], *graphics, {}, look.belowStyle);
      }
    }
    place(std::move(graphics), 0, 1);
    return true;
  }
};

// The symbol keeps an extension that folds back after the part of the path that it extends, at whichever end.
void placeAlongRail(std::vector<PlanRail::Edges>& pieces, const PlanRail::Edges& piece) {
  const auto endOf = [](const PlanRail::Edges& edges, int end) {
    // The first edge stands for the whole piece.
    const RailingCurveLoopData& edge = *edges[0];
    const XYZ point = StairsGRepUtils::getCurveLoopEndXYZ(*edge.m_loop, end);
    // Edges with heights lie flat, so the height of the end is put back; otherwise two ends above
    // each other would seem to be one place.
    return edge.hasNoHeights() ? point : atHeight(point, end ? edge.m_heights.back() : edge.m_heights.front());
  };
  const auto distanceTo = [&](const XYZ& place) {
    // The nearer end counts, so it does not matter which way the piece runs.
    return std::min(vecDist(endOf(piece, 0), place), vecDist(endOf(piece, 1), place));
  };
  // For pieces from 0 to 10, one from 0 to -1 is 0 away from the start and 10 from the end, and
  // goes first. One from 10 to 12 goes last, as does one equally far from both.
  const bool isFirst = !pieces.empty() && distanceTo(endOf(pieces.front(), 0)) < distanceTo(endOf(pieces.back(), 1));
  pieces.insert(isFirst ? pieces.begin() : pieces.end(), piece);
}

}  // namespace

bool ContinuousRailSymbol::addContRailPlanGRep(GRep& target, const DBViewPlan& view) const {
  const OwnerArr<RailingCurveLoopData>& edges = m_GRepLoops;
  // A symbol without edges is no error, so there is no warning.
  if (edges.empty()) return false;
  if (!getHostElement()) return warnAnd("Cannot get rail.", false);
  const ContinuousRail& rail = *getHostElement();
  const ContinuousRailType* type = rail.getType();
  if (!type) return warnAnd("Cannot get rail type.", false);
  if (!getBaseGStep()) return warnAnd("Cannot find ContinuousRailGStep.", false);
  const BaseRailing* railing = rail.getRailing();
  if (!railing) return warnAnd("Empty host railing.", false);

  // Whatever is not a handrail type is drawn in the categories of top rails.
  const CategoryPair lines = as<HandRailType>(type) ? RailingCategory::handRails : RailingCategory::topRails;
  PlanRail look{{},
                rail.getHeightAboveRailingPath(),
                getStyleOfCategory(rail, lines.below),
                getStyleOfCategory(rail, lines.above),
                type->getMaterialId(),
                getBaseGStep()};
  // Without this symbol the path and the offset keep their defaults. The cut at the plane uses
  // neither, and the drawing at the cut mark refuses such a railing.
  if (const BaseRailingSym* symbol = railing->getBaseRailingSym()) {
    look.path = symbol->getRailingSweepPath();
    look.offset = computeContinuousRailOffset(*railing, *symbol, *type, !RailingUtils::isLeftRail(rail.getRailPos()));
  }
  const auto hasCurves = [&](std::size_t i) { return edges[i]->m_loop && !edges[i]->m_loop->isEmpty(); };
  // Edges 0 and 1 are the sides of one piece, 2 and 3 those of the next. A pair with an empty side
  // is left out, as faces need both, and so is an odd edge at the end.
  for (std::size_t i = 1; i < edges.size(); i += 2)
    if (hasCurves(i - 1) && hasCurves(i)) placeAlongRail(look.pieces, {edges[i - 1].get(), edges[i].get()});
  // The stairs helper is obtained from this host, which therefore has to live until the drawing is
  // done.
  auto host = RailingHostHelper::create(railing);
  const StairsRailingHostHelper* stairs = StairsRailingHostHelper::from(host);
  const ContinuousRailPlan plan{rail, *this, *railing, view, std::move(look), target};
  return stairs ? plan.drawAtCutMark(*stairs) : plan.drawAtCutPlane();
}
