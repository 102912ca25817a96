/*
 * Decides what a view shows of a railing and hands the drawing on. Plans go one of three ways: the
 * older drawing, the two sides of a cut mark when the host gives cutting parameters, or a cut at
 * one plane when it gives none. Other views cut the railing with the view's cutter, if there is
 * one. The graphics and the shown flag have to be read together: outside plans, no graphics with
 * the flag set leave the regular representation in use, while a cleared flag means that nothing is
 * shown.
 */
#include "Lumora/GRep.h"
#include "Orbisk/ViewCutters.h"
#include "TolvaneDB/ElemRecAccess.h"
#include "Velkin/DBViewPlan.h"
#include "Velkin/DBViewSection.h"
#include "curves/CurveLoopUtils.h"
#include "curves/cut/SplitAtCutLine.h"
#include "frame/Categories.h"
#include "frame/Warn.h"
#include "railing/drawing/PlanCurves.h"
#include "railing/drawing/RailEdgeCuts.h"
#include "railing/drawing/RailingCutGraphics.h"
#include "railing/drawing/RailingCuttingParams.h"
#include "railing/drawing/RailingSymbolPlan.h"
#include "railing/element/BaseRailing.h"
#include "railing/element/RailingSwitches.h"
#include "railing/host/StairsRailingHostHelper.h"
#include "railing/symbol/BaseRailingSym.h"
#include "railing/symbol/OlderRailingGenerators.h"
#include "railing/type/BaseRailingAttr.h"
#include "stairs/drawing/StairsCategories.h"
#include "stairs/drawing/StairsGRepUtils.h"

// What a view shows of a railing.

namespace {

// Both sides of the cut mark of its stairs, each an instance of the symbol with graphics of its own.
bool drawAtCutMark(const BaseRailing& railing, const RailingHostHelper& host, const RailingCuttingParams& params,
                   const RailingCutGraphics& cutter, GRep& root) {
  const BaseRailingAttr* type = railing.getBaseRailingAttr();
  if (!type) return warnAnd("Cannot get BaseRailingAttr.", false);
  if (!params.bottom && !params.top) return warnAnd("Cannot get bottom or top cut params.", false);
  const BaseRailingSym& symbol = *railing.getBaseRailingSym();
  const bool isOnComponents = isComponentStairsHost(host);
  // Feet count up to the height of the top rail at the head of the stairs: base 0, height 10 and a
  // top rail at 3 give 13.
  const double top = host.getHostBaseElevation() + host.getHostHeight() + type->getTopRailHeight();

  const double offset = symbol.getBalusterOffset();
  // Reads params.bottom, so it may run only where that side is given; both uses below see to that.
  // The foot is first moved to the path, which tells the part of the stairs whose cut lines count,
  // and is then compared at the path's height.
  const auto standsBehind = [&](int line, const XYZ& foot) {
    const XYZ onPath = moveToRailingPath(symbol.getRailingSweepPath(), offset, foot);
    return liesBehindCutLine(*findCutPart(params.bottom->cutLoops, onPath), atHeight(foot, onPath.z), line);
  };
  const auto standsOn = [&](const std::optional<RailingCutLevelParams>& side) {
    return side && railing.hasRailingSubelementByTag(side->instanceNumber);
  };
  Owner<GRep> below, above;
  if (standsOn(params.bottom))
    below = cutter.makeCutRailingsGRep([&](const XYZ& foot) {
      // Without cut lines the height alone decides: with a railHeight of 5, a foot at 4 belongs to
      // this side and one at 6 does not.
      return params.bottom->cutLoops.empty() ? foot.z < params.bottom->railHeight + vertexTolerance
                                             : !standsBehind(0, foot);
    });
  if (standsOn(params.top)) {
    // Between the lines of a double mark there are none.
    const bool isDouble = isOnComponents && params.bottom && isDoubleMark(params.bottom->cutLoops);
    // With a double mark its second line is the limit. Otherwise the balusters stay up to top,
    // also those that the lower side shows.
    above = cutter.makeCutRailingsGRep(
        [&](const XYZ& foot) { return isDouble ? standsBehind(1, foot) : foot.z < top + vertexTolerance; });
  }
  if (!below && !above) return false;

  const ElementId belowStyle = getStyleOfCategory(railing, RailingCategory::rails.below),
                  aboveStyle = getStyleOfCategory(railing, RailingCategory::rails.above);
  // The rails join the balusters in the same graphics, so this has to come before place moves
  // these into the root. A side that is not drawn is passed as null.
  cutCurvesAndAddToGRep(symbol, below.get(), above.get(), params, belowStyle, aboveStyle);

  const auto place = [&](Owner<GRep> piece, const RailingCutLevelParams& side) {
    railing.addFlipControlPlan(*piece, &params.cutPlaneHeight);
    Owner<GGroup> group =
        railing.is9XRailing() ? StairsGRepUtils::makeGroup(side.instanceNumber, root.getGStyleId()) : nullptr;
    StairsRailingGRepConstructionUtils::addSymbolInstanceToGGroup(railing.getDocument(), group ? *group : root,
                                                                  std::move(piece), side.elevationOffset,
                                                                  symbol.getId(), side.instanceNumber);
    root.attachSubNode(std::move(group));
  };
  if (below) place(std::move(below), *params.bottom);
  if (above) place(std::move(above), *params.top);
  return true;
}

Owner<GRep> generatePlanGRep(const BaseRailing& railing, const BaseRailingSym& symbol, const DBViewPlan& view,
                             bool& shown) {
  const auto host = RailingHostHelper::create(&railing);
  if (symbol.shouldUse51code() || !symbol.displayBalustersInGRep() ||
      (isStairsOrRampHost(*host) && !host->supportsCutMark()))
    return generatePlanGRep51(symbol, view, shown);
  Owner<RailingCuttingParams> params;
  // A true result is a failure and draws nothing. Success may still leave params empty, and then
  // the railing is cut at a plane instead of at a mark.
  if (host->getCuttingParams(view, railing, symbol.getMaxOffset(), params)) return nullptr;
  const RailingCutGraphics cutter(railing, symbol, view);
  Owner<GRep> root = cutter.makeRoot();
  shown = params ? drawAtCutMark(railing, *host, *params, cutter, *root) : cutter.cutAtPlanPlane(*root);
  if (!shown) return nullptr;
  addContinuousRailInstances(railing, *root, 1);
  return root;
}

}  // namespace

bool BaseRailing::isVisibleInView(const DBView& view) const {
  if (view.getKind() == DBViewKind::CeilingPlan) return false;
  // This comes before the tests on sketch and host, so a section shows the railing even where
  // those would hide it.
  if (view.getKind() == DBViewKind::Section) return true;
  return (RailingCreationOptions::displayRailingSystemOnCreation() ||
          ElemRecAccess(getDocument(), m_sketchId).neverClippedElemNotVisible()) &&
         RailingHostHelper::create(this)->isRailingVisible();
}

bool BaseRailing::hideElementsBelow() const {
  return m_version >= 6 || (getBaseRailingAttr() && getBaseRailingAttr()->getAttrVersion() >= 5);
}

Owner<GRep> BaseRailing::generateGRep(const DBView& view, bool* shown) const {
  bool ignored = false;
  bool& isShown = shown ? *shown : ignored;
  isShown = false;
  const BaseRailingSym* symbol = getBaseRailingSym();
  if (!symbol || !isVisibleInView(view)) return nullptr;
  if (const auto* plan = as<DBViewPlan>(&view)) return generatePlanGRep(*this, *symbol, *plan, isShown);

  // Without a type nothing is shown. With one the flag starts as set, and a view without a cutter
  // leaves it so.
  isShown = getBaseRailingAttr();
  const auto* section = as<DBViewSection>(&view);
  const bool isDetail = section && section->getSectionViewType_() == 1;
  const Owner<GenericCutterBase> cutter = isShown && !isDetail ? view.getCutter() : nullptr;
  return cutter ? RailingCutGraphics(*this, *symbol, view).generateCutGrep(*cutter, isShown) : nullptr;
}
