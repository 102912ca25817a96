/*
 * Cuts a railing's symbol for one view and wraps the result as placed instances of that symbol.
 * Plans and other views share one chain: balusters and rail bodies are tested and cut against the
 * cutter, the nodes are copied into symbol graphics, and these are placed in the target. Outside
 * plans the cutter is first carried back to where the symbol is modelled. Balusters are judged one
 * by one in their own coordinates, so the cutter is carried back once more for them. For the sides
 * of a cut mark no cutter is used; a caller's test on the feet picks the balusters instead.
 */
#include "railing/drawing/RailingCutGraphics.h"

#include "Lumora/GInstance.h"
#include "Lumora/GVisitor.h"
#include "Lumora/InstanceQueries.h"
#include "Orbisk/Plane.h"
#include "Orbisk/ViewCutters.h"
#include "TolvaneDB/SubelementHelper.h"
#include "Velkin/DBViewPlan.h"
#include "frame/Categories.h"
#include "railing/drawing/PlanCurves.h"
#include "railing/element/BaseRailing.h"
#include "railing/host/RailingHostHelper.h"
#include "railing/rail/ContinuousRail.h"
#include "railing/symbol/BaseRailingSym.h"
#include "railing/type/BaseRailingAttr.h"
#include "stairs/drawing/PlanCut.h"
#include "stairs/drawing/StairsCategories.h"
#include "stairs/drawing/StairsGRepUtils.h"
#include "stairs/element/StairsElement.h"

namespace {

// It cuts what is placed so where that is modelled.
Owner<GenericCutterBase> carryCutterBack(const GenericCutterBase& cutter, Trf placement) {
  Owner<GenericCutterBase> carried = cutter.clone();
  // A symbol placed 10 higher and a cut at 14 give a cut at 4 in the symbol's own coordinates. If
  // the placement cannot be inverted, the clone stays where it was.
  if (placement.invert()) carried->transform(placement);
  return carried;
}

// Those that draw anything.
Arr<const GInstance*> getBalusterInstancesOf(const BaseRailingSym& symbol) {
  Arr<const GInstance*> instances;
  for (int i = 0; symbol.getGRep() && i < symbol.getGRep()->numSubNodes(); ++i)
    if (const auto* instance = as<GInstance>(symbol.getGRep()->getSubNode(i));
        instance && instance->getSymbolGRep() && !instance->getSymbolGRep()->getBBox().isEmpty())
      instances.append(instance);
  return instances;
}

Owner<GInstance> copyAsBaluster(const GInstance& instance, const DBView& view) {
  Owner<GInstance> copy = instance.copy();
  copy->setGStyleId(getStyleOfCategory(view, TypeKinds::baluster.category));
  return copy;
}

}  // namespace

// On a stairs it is cut with the stairs, also where a plan region ends between the two.
double findRailingCutElevation(const DBViewPlan& plan, const Element& element) {
  const auto* rail = as<ContinuousRail>(&element);
  const BaseRailing* railing = rail ? rail->getRailing() : as<BaseRailing>(&element);
  const Element* stairs = railing ? railing->getHostingStairsElement() : nullptr;
  // For an old stairs or ramp the host itself sets the cut when no hosting stairs element was
  // found.
  if (!stairs && railing && isOldStairsOrRampHost(*RailingHostHelper::create(railing))) stairs = railing->getHost();
  if (stairs) return findPlanCut(plan, *stairs).cutElevation;
  Arr<PlanCut> regions;
  plan.getViewCondition(element, &regions);
  return regions.size() == 1 ? regions[0].cutElevation : plan.getCutPlaneElev_();
}

Owner<GenericCutterBase> BaseRailing::getPlanCutter(const DBView& view, const Element& element) {
  Owner<GenericCutterBase> cutter = view.getCutter();
  if (const auto* plan = as<DBViewPlan>(&view)) {
    Trf lift;
    // The view's cutter stands at the plan's own cut plane, so just the difference is added: a
    // plan cut at 4 and a stairs cut at 6 lift it by 2.
    lift.setToTranslation(zAxis * (findRailingCutElevation(*plan, element) - plan->getCutPlaneElev_()));
    cutter->transform(lift);
  }
  return cutter;
}

Owner<GRep> RailingCutGraphics::makeRoot() const {
  return StairsGRepUtils::makeElementGraphics(getStyleOfCategory(m_railing, m_railing.getCategoryId()));
}

Owner<GRep> RailingCutGraphics::generateCutGrep(const GenericCutterBase& cutter, bool& shown) const {
  const GRep* regular = m_railing.getGRep();
  // A negative position is wholly cut away, 0 is crossed and a positive one is untouched. Empty
  // graphics count as untouched, so nothing is cut and the railing stays shown.
  const int position =
      regular && !regular->getBBox().isEmpty() ? cutter.bboxPositionWithRespectToCutter(regular->getBBox()) : 1;
  shown = position >= 0;
  if (position != 0) return nullptr;

  // Upright planes cut all storeys alike.
  const bool cutsAlike = std::ranges::all_of(
      cutter.getCuttingPlanes(), [](const Plane& plane) { return std::abs(plane.getNorm().z) <= almostZero; });
  Owner<GRep> root = makeRoot();
  std::optional<OwnerArr<GNode>> nodes;
  m_railing.forEachStairsInstance([&](int tag, const Trf& placement) {
    // With upright planes the nodes of the first instance serve for the others too, which holds as
    // long as the placements differ in height alone. Otherwise each instance is cut anew, with the
    // cutter carried back by its own placement.
    if (!nodes || !cutsAlike) nodes = cutGRep(*carryCutterBack(cutter, placement), false);
    if (!nodes->empty()) createViewSpecificGRep(*root, makeSymbolGraphics(*nodes), tag, placement);
  });
  // Instances without nodes were not added, so an empty root means that nothing is left. It is
  // returned all the same, and the caller has to look at shown.
  shown = root->numSubNodes() > 0;
  return root;
}

bool RailingCutGraphics::cutAtPlanPlane(GGroup& target) const {
  // A railing with an empty outline has nothing to cut and counts as done, with nothing added to
  // the target.
  if (m_railing.getOutline(true).isEmpty()) return true;
  const Owner<GenericCutterBase> cutter = BaseRailing::getPlanCutter(m_view, m_railing);
  const OwnerArr<GNode> nodes = cutter ? cutGRep(*cutter, true) : OwnerArr<GNode>();
  if (nodes.empty()) return false;
  Owner<GRep> graphics = makeSymbolGraphics(nodes);
  m_railing.addFlipControl(*graphics, nullptr, false);
  createViewSpecificGRep(target, std::move(graphics), 1, Trf());
  return true;
}

Owner<GRep> RailingCutGraphics::makeCutRailingsGRep(const std::function<bool(const XYZ& foot)>& isWanted) const {
  Owner<GRep> graphics = makeSymbolGraphics({});
  // The feet are given in the coordinates of the symbol, not in those of one placed instance.
  for (const GInstance* instance : getBalusterInstancesOf(m_symbol))
    if (isWanted(instance->getTrf().origin)) graphics->attachSubNode(copyAsBaluster(*instance, m_view));
  return graphics;
}

// The continuous rails draw themselves. In a plan they stand in for a railing that has nothing else; in other views
// they light up with it, as in its regular graphics.
OwnerArr<GNode> RailingCutGraphics::cutGRep(const GenericCutterBase& cutter, bool isPlan) const {
  const BaseRailingAttr* type = m_railing.getBaseRailingAttr();
  const Outline outline = m_railing.getOutline(true);
  if (!type || outline.isEmpty() || cutter.bboxPositionWithRespectToCutter(outline) < 0) return {};
  OwnerArr<GNode> nodes = type->getAttrVersion() > 0 ? cutSymbolGInstances(cutter, isPlan) : OwnerArr<GNode>();
  const auto addBodyOf = [&](const Element* element, VisibleType visibility) {
    Owner<Geometry> left = cutSymbolGeom(element ? element->getGeometry() : nullptr, cutter, false);
    if (!left) return;
    left->setVisibleType(visibility);
    nodes.append(std::move(left));
  };
  addBodyOf(&m_symbol, VisibleType::Shown);
  if (!isPlan || (type->getNumRails() < 1 && getBalusterInstancesOf(m_symbol).empty()))
    for (const ContinuousRail* rail : m_railing.getContinuousRails())
      addBodyOf(rail->getOtherElement(rail->getSymbolId()),
                isPlan ? VisibleType::Shown : VisibleType::WhileHighlighted);
  return nodes;
}

OwnerArr<GNode> RailingCutGraphics::cutSymbolGInstances(const GenericCutterBase& cutter, bool keepCrossingWhole) const {
  OwnerArr<GNode> kept;
  for (const GInstance* instance : getBalusterInstancesOf(m_symbol)) {
    // The box below is that of the baluster's symbol, so the cutter has to come into the same
    // coordinates before the two are compared.
    const Owner<GenericCutterBase> local = carryCutterBack(cutter, instance->getTrf());
    const int position = local->bboxPositionWithRespectToCutter(instance->getSymbolGRep()->getBBox());
    if (position < 0) continue;
    Owner<GInstance> copy = copyAsBaluster(*instance, m_view);
    if (position == 0 && !keepCrossingWhole) {
      auto pieces = makeOwner<GRep>();
      pieces->makeItGSymbol();
      pieces->setElementId(instance->getGSymbolGRepId().getSymbolId());
      for (const PlacedGeometry& part : collectGeometries(*instance->getSymbolGRep())) {
        // Style and placement go on a copy, as the graphics of the symbol must not change. The
        // transform has to come before the cut, because it brings the body into the coordinates of
        // the local cutter.
        Owner<Geometry> body = part.geometry->copy();
        body->setGStyleId(copy->getGStyleId());
        if (!part.placement.isIdentity()) body->transform(part.placement);
        pieces->attachSubNode(cutSymbolGeom(body.get(), *local, true));
      }
      // A box that is crossed can still leave no body, and then the baluster is dropped.
      if (pieces->numSubNodes() == 0) continue;
      GOutliner::computeAndSetBBox(*pieces);
      copy->embedViewSpecificSymbolGRep(std::move(pieces));
    }
    kept.append(std::move(copy));
  }
  return kept;
}

// None when nothing is left. A body on which the cut fails stays whole.
Owner<Geometry> RailingCutGraphics::cutSymbolGeom(const Geometry* geometry, const GenericCutterBase& cutter,
                                                  bool ofBaluster) const {
  if (!geometry || geometry->geomIsEmpty()) return nullptr;
  std::optional<CutGeometry> cut = cutter.cutGeometry(*geometry);
  if (!cut || cut->allKept) return geometry->copy();
  for (Face* face : cut->newFaces) {
    StairsGRepUtils::applyCutStyleToFace(
        m_view, *cut->geometry, *face, ofBaluster ? TypeKinds::baluster.category : RailingCategory::rails.below, true);
    // This follows the cut style so that it has the last word on the pattern: railings below
    // version 3 get the invalid id.
    if (m_railing.getBaseRailingVersion() < 3) face->applyFillPattern(invalidElementId);
  }
  return std::move(cut->geometry);
}

Owner<GRep> RailingCutGraphics::makeSymbolGraphics(const OwnerArr<GNode>& nodes) const {
  Owner<GRep> graphics = makeRoot();
  graphics->makeItGSymbol();
  graphics->setElementId(m_symbol.getId());
  for (const Owner<GNode>& node : nodes) {
    // The nodes are copied because generateCutGrep can pass the same ones for several instances.
    Owner<GNode> copy = node->copyObject();
    if (m_railing.isTransient()) copy->setVisibleType(VisibleType::Hidden);
    graphics->attachSubNode(std::move(copy));
  }
  return graphics;
}

void RailingCutGraphics::createViewSpecificGRep(GGroup& target, Owner<GRep> graphics, int tag,
                                                const Trf& placement) const {
  // Just a 9X railing on a stairs or ramp gets a group with the tag around its instance. In other
  // cases the instance goes straight into the target.
  const bool inGroup = m_railing.is9XRailing() && isStairsOrRampHost(*RailingHostHelper::create(&m_railing));
  Owner<GGroup> group = inGroup ? StairsGRepUtils::makeGroup(tag) : nullptr;
  StairsRailingGRepConstructionUtils::addSymbolInstanceToGGroup(m_railing.getDocument(), group ? *group : target,
                                                                std::move(graphics), placement, m_symbol.getId(), tag);
  if (!group) return;
  // The flag depends on the whole railing, not on this instance: it is set once there is more than
  // one subelement.
  group->setFlag(
      GNodeFlag::instanceGroup,
      SubelementHelper::createHelper(m_railing.getOtherElement(m_railing.getId()))->getSubelementKeys().count() > 1);
  target.attachSubNode(std::move(group));
}
