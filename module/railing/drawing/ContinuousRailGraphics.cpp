/*
 * Decides whether a view shows a continuous rail and builds what it shows. A plan gets the lines
 * of the rail's symbol, together with the supports and terminations that are left after cutting.
 * Other views take the graphics of the element, which a 3D view paints see-through during editing.
 * Visibility is asked first, and the plan functions rely on it: they use the host railing without
 * testing it again.
 */
#include "Lumora/GInstance.h"
#include "Lumora/GRepCutVisitor.h"
#include "Lumora/GVisitor.h"
#include "Orbisk/Plane.h"
#include "Orbisk/ViewCutters.h"
#include "TolvaneDB/CommandHelpers.h"
#include "Velkin/DBViewPlan.h"
#include "Velkin/Path3d.h"
#include "frame/Warn.h"
#include "railing/drawing/RailingCutGraphics.h"
#include "railing/element/BaseRailing.h"
#include "railing/host/RailingHostHelper.h"
#include "railing/rail/ContinuousRail.h"
#include "railing/rail/RailPathEditModeMgr.h"
#include "railing/rail/symbol/ContinuousRailSymbol.h"
#include "stairs/drawing/StairsCutMarkInfoCache.h"
#include "stairs/drawing/StairsGRepUtils.h"
#include "stairs/element/StairsElement.h"

// What a view shows of a continuous rail.

namespace {

// While its path or profile is edited, one sees through a rail and cannot snap to it.
void paintXRay(GNode& node) {
  constexpr ElementId xRayStyle{-4000041};
  constexpr std::uint32_t visibilityAndReferences = 0x7E0;
  // The graphics of a symbol may serve several instances, so a copy is painted and embedded in
  // this instance alone.
  if (auto* instance = as<GInstance>(&node); instance && instance->getSymbolGRep()) {
    Owner<GRep> own = cloneAs(*instance->getSymbolGRep());
    paintXRay(*own);
    instance->embedViewSpecificSymbolGRep(std::move(own));
  }
  if (auto* face = as<Face>(&node)) face->setRenderStyleId(xRayStyle);
  if (node.getVisibleType() == VisibleType::Shown) node.setFlag(visibilityAndReferences, false);
  for (int i = 0; i < node.numSubNodes(); ++i) paintXRay(*node.getSubNode(i));
}

bool isPathOrProfileEdited(const ContinuousRail& rail) {
  const RailPathEditModeMgr* mode = getRailPathEditModeMgr(rail.getDocument());
  // The rail must have a path here, or else a mode without an edited element would match a rail
  // without a path, null being equal to null.
  return rail.isBeingSketched() || (mode && rail.getPath3d() && mode->getEditedElem() == rail.getPath3d());
}

// Down to where a plan looks into a rail on several storeys. None: all of it.
std::optional<double> findDepthOfView(const ContinuousRail& rail, const DBViewPlan& view) {
  constexpr double depthBelowCut = 4;  // feet
  const BaseRailing& railing = *rail.getRailing();
  const StairsElement* stairs = railing.getHostingStairsElement();
  const StairsCutMarkInfoCache* marks = stairs ? stairs->getOrCreateCachedCutMarkInfo(view) : nullptr;
  if (!marks) return {};
  double lowest = 1e30, lowestShown = 1e30;
  railing.forEachStairsInstance([&](int tag, const Trf& placement) {
    lowest = std::min(lowest, placement.origin.z);
    // The tags of the placements run one ahead of those in the marks: placement 3 is the cut
    // instance when the marks say 2.
    if (tag - 1 == marks->getCutInstanceTag() || tag - 1 == marks->getTagOfInstanceBeneath())
      lowestShown = std::min(lowestShown, placement.origin.z);
  });
  // The lowest storey is not among those shown, so the view ends at the foot of the lowest that
  // is. With stairs from 0, storeys placed at 0, 10 and 20, and the upper two shown, the depth is
  // 10.
  if (lowestShown > lowest + almostZero) return stairs->getStairsBottomElevation() + lowestShown;
  const double cutElevation = findRailingCutElevation(view, rail);
  bool isStacked = false;
  // The call fills isStacked, so it has to come before the test of it. A cut at 14 then gives a
  // depth of 10.
  return stairs->isCuttedAtCurtainHeight(cutElevation, &isStacked) && !isStacked
             ? std::optional(cutElevation - depthBelowCut)
             : std::nullopt;
}

// Its supports and terminations as far as they lie below the cut plane. The lines of the rail stand for its body.
Owner<GRep> cutAttachmentsForPlan(const ContinuousRail& rail, const DBViewPlan& view) {
  Owner<GRep> attachments = StairsGRepUtils::makeElementGraphics(rail.getLineStyleId());
  for (int i = 0; rail.getGRep() && i < rail.getGRep()->numSubNodes(); ++i) {
    const GNode* node = rail.getGRep()->getSubNode(i);
    const auto* instance = as<GInstance>(node);
    // Instances of the rail's own symbol are left out, as the plan lines replace them. The rest is
    // copied, since the rail keeps its own graphics.
    if (!instance || instance->getGSymbolGRepId().getSymbolId() != rail.getSymbolId())
      attachments->attachSubNode(node->copyObject());
  }
  const Owner<GenericCutterBase> cutter =
      attachments->numSubNodes() > 0 ? BaseRailing::getPlanCutter(view, rail) : nullptr;
  // Null is no failure to the caller: the plan is then drawn without attachments.
  if (!cutter) return nullptr;
  Owner<GRep> kept = GRepCutVisitor::cutGRep(*attachments, *cutter);
  const std::optional<double> depth = kept ? findDepthOfView(rail, view) : std::nullopt;
  // This cuts what the first cut left, so that only the part between the depth and the cut plane
  // stays.
  return depth ? GRepCutVisitor::cutGRep(*kept, GenericPlaneCutter(Plane({0, 0, *depth}, {0, 0, -1})))
               : std::move(kept);
}

Owner<GRep> generateRailPlanGRep(const ContinuousRail& rail, const DBViewPlan& view) {
  const auto* symbol = rail.getOther<ContinuousRailSymbol>(rail.getSymbolId());
  if (!symbol) return warnAnd("Invalid symbol.", nullptr);
  Owner<GRep> graphics = StairsGRepUtils::makeElementGraphics(rail.getLineStyleId());
  if (!symbol->addContRailPlanGRep(*graphics, view)) return nullptr;
  const Owner<GRep> attachments = cutAttachmentsForPlan(rail, view);
  for (int i = 0; attachments && i < attachments->numSubNodes(); ++i)
    graphics->attachSubNode(attachments->getSubNode(i)->copyObject());
  // Done last, so that the box takes in the attachments too.
  GOutliner::computeAndSetBBox(*graphics);
  return graphics;
}

}  // namespace

bool ContinuousRail::isVisibleInView(const DBView& view) const {
  const BaseRailing* railing = getRailing();
  if (!railing) return warnAnd("Empty host railing.", false);
  if (!view.isElementVisible(railing->getId()) || !railing->isVisibleInView(view)) return false;
  const Owner<CurveLoop> profile = getProfileLoop();
  // A rail without a profile has no body to show, even where its railing is visible.
  return profile && !profile->isEmpty();
}

Owner<GRep> ContinuousRail::generateGRep(const DBView& view, bool* shown) const {
  if (shown) *shown = false;
  if (!isVisibleInView(view)) return nullptr;
  if (const auto* plan = as<DBViewPlan>(&view)) {
    Owner<GRep> graphics = generateRailPlanGRep(*this, *plan);
    // In a plan the flag tells whether graphics were built. In other views it starts as true and
    // is passed on to the element's own method.
    if (shown) *shown = graphics != nullptr;
    return graphics;
  }
  if (shown) *shown = true;
  Owner<GRep> graphics = Element::generateGRep(view, shown);
  if (view.getKind() != DBViewKind::ThreeD || !isPathOrProfileEdited(*this) || (!graphics && !getGRep()))
    return graphics;
  // Null from the element leaves the stored graphics to be shown. They are cloned, so that the
  // paint does not stay on the rail after editing.
  if (!graphics) graphics = cloneAs(*getGRep());
  paintXRay(*graphics);
  return graphics;
}
