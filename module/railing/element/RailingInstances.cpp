#include "Lumora/Annotations.h"
#include "Lumora/GInstance.h"
#include "Lumora/GVisitor.h"
#include "Orbisk/Geometry.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/StyleSettings.h"
#include "TolvaneDB/SubelementHelper.h"
#include "frame/Categories.h"
#include "frame/Warn.h"
#include "railing/element/BaseRailing.h"
#include "railing/host/StairsRailingHostHelper.h"
#include "railing/rail/ContinuousRail.h"
#include "railing/symbol/BaseRailingSym.h"

// The base representation of a railing: instances of its symbol and of its rails.

namespace {

void addRailingFlipControl(const BaseRailing& railing, GGroup& group, const Outline& box,
                           const double* cutPlaneHeight) {
  if (box.isEmpty()) return;
  constexpr int flipCommand = 38798;
  constexpr double sizeInPixels = 16;
  const XYZ aside = railing.getBaseRailingSym()->getYDir();
  XYZ position = (box.getMin() + box.getMax()) / 2 + aside;
  if (cutPlaneHeight && isStairsOrRampHost(*RailingHostHelper::create(&railing))) position.z = *cutPlaneHeight;
  const ElementId style = railing.getDocument()->getStyleSettings().getCategoryTable().getGStyleId(
      SketchCategory::arrowControls, GStyleKind::Projection);
  auto control = makeOwner<GBiFlipControl>(position, asUnitOrZero(aside), style, flipCommand, sizeInPixels);
  control->setVisibleType(VisibleType(2));
  control->setTag(std::numeric_limits<int>::max());
  group.attachSubNode(std::move(control));
}

}  // namespace

Owner<GInstance> makeInstanceOf(const Element& owner, ElementId drawn, const Trf& placement, int tag) {
  auto instance = makeOwner<GInstance>(InstanceInfo{owner.getDocument(), placement, drawn});
  instance->setTag(tag);
  return instance;
}

// Without a placement the rails draw themselves, and their instances only show with the highlighted railing.
void addContinuousRailInstances(const BaseRailing& railing, GGroup& group, int tag, const Trf* placement) {
  const auto add = [&](ElementId drawn) {
    Owner<GInstance> instance = makeInstanceOf(railing, drawn, placement ? *placement : Trf(), ++tag);
    instance->setVisibleType(VisibleType::WhileHighlighted);
    group.attachSubNode(std::move(instance));
  };
  for (const ContinuousRail* rail : railing.getContinuousRails()) {
    add(placement ? rail->getSymbolId() : rail->getId());
    for (ElementId support : rail->getSupportIds())
      if (support.isValid()) add(support);
    if (placement) rail->addTerminationsForSubelement(group, tag, *placement);
  }
}

Err BaseRailing::forEachStairsInstance(const std::function<void(int, const Trf&)>& visit) const {
  auto host = RailingHostHelper::create(this);
  const StairsRailingHostHelper* stairs = StairsRailingHostHelper::from(host);
  int numFlights = 1, numInstances = 0;
  if (stairs && (stairs->getNumFlights(numFlights) || stairs->getNumInstances(numInstances)))
    return warnAnd("Cannot get the instances number");
  if (numFlights + numInstances < 2) {
    visit(1, Trf());
  } else if (stairs->getHostHeight() > almostZero) {
    crs::Map<int, Trf> placements = stairs->getInstanceTransforms();
    placements.emplace(1, stairs->getFlightTransform(0));
    for (const auto& [tag, placement] : placements)
      if (hasRailingSubelementByTag(tag)) visit(tag, placement);
  }
  return ErrCode::ok;
}

Err BaseRailing::regenBaseRailingGInsts() {
  GRep& graphics = *getOrCreateAndAddBaseGRep();
  graphics.deleteSubNodes();
  graphics.setObjectType(3);
  graphics.setGStyleId(
      getDocument()->getStyleSettings().getCategoryTable().getGStyleId(getCategoryId(), GStyleKind::Projection));
  graphics.attachSubNode(makeOwner<Geometry>());

  const bool inGroups = is9XRailing() && isStairsOrRampHost(*RailingHostHelper::create(this));
  const bool hasSubelements = SubelementHelper::createHelper(this)->getSubelementKeys().count() >= 2;
  const BaseRailingSym* symbol = getBaseRailingSym();
  int lastTag = 1;
  const Err err = forEachStairsInstance([&](int tag, const Trf& placement) {
    lastTag = tag;
    Owner<GInstance> instance = makeInstanceOf(*this, m_baseRailingSymbolId, placement, tag);
    if (!inGroups) return graphics.attachSubNode(std::move(instance));
    auto group = makeOwner<GGroup>();
    group->setTag(tag);
    group->setFlag(subelementNodeFlag, hasSubelements);
    if (symbol && symbol->hasNonEmptyGeometry()) group->attachSubNode(std::move(instance));
    addContinuousRailInstances(*this, *group, tag, &placement);
    graphics.attachSubNode(std::move(group));
  });
  if (!err && !inGroups) addContinuousRailInstances(*this, graphics, lastTag + 1);
  GOutliner::computeAndSetBBox(graphics);
  return err;
}

Outline BaseRailing::getOutline(bool withContinuousRails) const {
  const BaseRailingSym* symbol = getBaseRailingSym();
  if (!symbol) return warnAnd("Invalid railing symbol.", Outline());
  Outline outline = symbol->getGRep() ? symbol->getGRep()->getBBox() : Outline();
  if (withContinuousRails)
    for (const ContinuousRail* rail : getContinuousRails())
      if (rail->getGRep()) outline.grow(rail->getGRep()->getBBox());
  return outline;
}

void BaseRailing::addFlipControl(GGroup& group, const double* cutPlaneHeight, bool centred) const {
  if (!hasValidRailingSym()) return;
  const Outline box = centred ? getOutline(true) : GOutliner::computeOutline(group).value_or(Outline());
  addRailingFlipControl(*this, group, box, cutPlaneHeight);
}

// On component stairs the pieces below and above the cut have their controls at one place.
void BaseRailing::addFlipControlPlan(GRep& piece, const double* cutPlaneHeight) const {
  const BaseRailingSym* symbol = getBaseRailingSym();
  if (!symbol) return warn("Invalid railing sym.");
  const auto host = RailingHostHelper::create(this);
  Outline box = GOutliner::computeOutline(piece).value_or(Outline());
  if ((box.isEmpty() || (isStairsOrRampHost(*host) && !isOldStairsOrRampHost(*host))) && symbol->getGRep())
    box = symbol->getGRep()->getBBox();
  addRailingFlipControl(*this, piece, box.isEmpty() ? getOutline(true) : box, cutPlaneHeight);
}
