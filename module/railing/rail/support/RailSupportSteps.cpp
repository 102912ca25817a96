#include "railing/rail/support/RailSupportSteps.h"

#include "Sorvik/FamilyInstance.h"
#include "Sorvik/FamilySymbol.h"
#include "TolvaneDB/ADocument.h"
#include "frame/AtomKinds.h"
#include "frame/PartSettings.h"
#include "railing/element/BaseRailing.h"
#include "railing/rail/RailPathProvider.h"
#include "railing/rail/RailRayHits.h"
#include "railing/rail/RailStep.h"
#include "railing/rail/support/RailSupportLayout.h"
#include "railing/rail/support/RailSupportPath.h"
#include "railing/rail/support/RailingSupportInstCell.h"
#include "railing/symbol/BaseRailingSym.h"
#include "railing/type/HandRailType.h"
#include "stairs/element/StairsElement.h"

namespace {

class UpdateOrCreateSupportCallback : public AfterExecutionCallback {
 public:
  UpdateOrCreateSupportCallback(ElementId railId, RailSupportTransforms transforms)
      : m_railId(railId), m_transforms(std::move(transforms)) {}

  Err run(ADocument* document) override {
    auto* rail = document ? document->get<ContinuousRail>(m_railId) : nullptr;
    return rail ? update(*rail) : warnAnd("Invalid Rail element.", ErrCode::badArgument);
  }

 private:
  Err update(ContinuousRail& rail) const {
    const auto* type = as<HandRailType>(rail.getType());
    if (!type) return warnAnd("Invalid Rail Type");
    const int count = type->hasSupport() ? m_transforms.count() : 0;
    for (int i = count; i < rail.getSupportIds().count(); ++i) deleteSupport(rail, i);
    if (rail.getSupportIds().count() != count) rail.getSupportIdsFW().resize(static_cast<std::size_t>(count));
    for (int i = 0; i < count; ++i) {
      const std::optional<ContinuousRailSupportOverride> own = rail.getRailSupportOverride(i);
      if (!m_transforms[i] || (own && own->m_bDeleted))
        deleteSupport(rail, i);
      else if (const Err err = updateSupport(rail, *type, i, *m_transforms[i]))
        return err;
    }
    return ErrCode::ok;
  }

  // The rail forgets it first, or it would take it for deleted by the user.
  static void deleteSupport(ContinuousRail& rail, int position) {
    if (!rail.getSupportIds()[position].isValid()) return;
    PartSettingsCell::keep(rail, position, rail.getSupportSettings(position));
    rail.getDocument()->deleteElementAndChildren(std::exchange(rail.getSupportIdsFW()[position], invalidElementId));
    rail.changeAppearance();
  }

  static Err createSupport(ContinuousRail& rail, ElementId typeId, int position, const Trf& place) {
    Owner<FamilyInstance> support = FamilyInstance::create(rail.getDocument(), place.origin, typeId, place.x);
    if (!support) return warnAnd("Cannot create the support instance.");
    support->setOwnerElemId(rail.getId());
    support->addCell(makeOwner<RailingSupportInstCell>());
    const ElementId id = rail.getDocument()->addElement(std::move(support));
    rail.getSupportIdsFW()[position] = id;
    if (const auto settings = PartSettingsCell::take(rail, position))
      settings->giveTo(*rail.getSupportAtSubelementKey(position));
    rail.changeAppearance();
    return ErrCode::ok;
  }

  static Err updateSupport(ContinuousRail& rail, const HandRailType& type, int position, const Trf& place) {
    if (!rail.getSupportIds()[position].isValid())
      if (const Err err = createSupport(rail, type.getSupportTypeId(), position, place)) return err;
    FamilyInstance* support = rail.getSupportAtSubelementKey(position);
    if (!support) return warnAnd("Cannot get the Rail support instance.");
    placeRailSupport(*support, place);
    const bool isLocked = rail.getSupportLockedByRail(position), isRepeated = rail.isRailVer9HostedOnMultistoryStairs();
    support->setLocked_(isLocked && !isRepeated);  // one that is repeated is edited through its rail
    support->setInvisible(isRepeated);
    return isLocked ? fitSupport(*support, rail, type) : ErrCode::ok;
  }

  // It reaches as far as the railing's path, or to a baluster that is in the way.
  static Err fitSupport(FamilyInstance& support, const ContinuousRail& rail, const HandRailType& type) {
    if (support.getTypeId() != type.getSupportTypeId()) support.changeTypeId(type.getSupportTypeId());
    const FamilySymbol* symbol = support.getAnyFamilySymbol();
    if (!symbol) return warnAnd("Invalid Symbol");
    if (!rail.getRailing()) return warnAnd("Cannot get Railing element.");
    XYZ minimum, maximum;
    symbol->getBBox(minimum, maximum);
    const Trf place = support.getTrf();
    const auto hit = StairsRailingGeometryUtils::computeSupportAttachPoint(place.origin, place.y, place.x,
                                                                           maximum.x - minimum.x, *rail.getRailing());
    const bool isInTheWay = hit && vecDist(place.origin, *hit) < std::abs(type.getOffset());
    support.setParameterValue(ElementId(RailPartParameter::supportReach),
                              DoubleParameterValue(isInTheWay ? vecDist(place.origin, *hit) : type.getOffset()));
    return ErrCode::ok;
  }

  ElementId m_railId;
  RailSupportTransforms m_transforms;
};

void appendSupportTypeParents(const ContinuousRail& rail, Arr<Atom>& parents) {
  using namespace RailTypeParameter;
  for (std::int64_t parameter : {supportType, supportJustification, supportLayout, supportNumber, supportSpacing})
    parents.append(Atom(AtomKind::parameter, rail.getTypeId(), parameter));
}

class SupportsPlacmentRegenStep : public RailStep {
  RUNTIME_CLASS(SupportsPlacmentRegenStep, RegenStep)
 public:
  explicit SupportsPlacmentRegenStep(ElementId railId) : RailStep(RailAtom::supportPlacement, railId) {}

 private:
  Err addParents(const ContinuousRail& rail, Arr<Atom>& parents) const override {
    addRailTypeParents(rail, parents);
    for (ElementId support : rail.getValidSupportIds()) {
      parents.append(Atom(RailAtom::supportOverride, rail.getId(), support));
      // One that is locked goes back to its place when it was moved.
      for (int kind : {RailSupportAtom::lock, RailSupportAtom::placement}) parents.append(Atom(kind, support));
    }
    for (int kind : {RailAtom::sweepProfile, RailAtom::joinInfos, RailAtom::supportOverrides})
      parents.append(Atom(kind, rail.getId()));
    appendSupportTypeParents(rail, parents);
    for (std::int64_t parameter : {RailingParameter::baseLevel, RailingParameter::baseOffset})
      parents.append(Atom(AtomKind::parameter, rail.getRailSystemId(), parameter));
    if (rail.getPathProvider()) rail.getPathProvider()->getRailGeometryParentsForPath(parents);
    // Supports stand at the posts, and reach to a baluster that is in the way.
    const BaseRailing* railing = rail.getRailing();
    if (const BaseRailingSym* symbol = railing ? railing->getBaseRailingSym() : nullptr)
      parents.append(symbol->getBaseGStepAtom());
    return ErrCode::ok;
  }
  Err work(ContinuousRail& rail) override {
    if (!rail.getPathProvider()) return warnAnd("not path provider", ErrCode::badArgument);
    const auto* type = as<HandRailType>(rail.getType());
    if (!type) return warnAnd("cannot get rail type for bend radius", ErrCode::ok);
    if (type->hasSupport() || !rail.getSupportIds().empty())
      rail.getDocument()->postAfterExecutionCallback(
          makeOwner<UpdateOrCreateSupportCallback>(rail.getId(), computeRailSupportTransforms(rail, *type, true)));
    return ErrCode::ok;
  }
};

// On multistory stairs all supports go back to their layout when it changes, and when the stairs were edited: in older
// documents each has an override, which holds it where it stood. The rail keeps its joins and extensions.
class SupportsResetStep : public RailStep {
 public:
  using RailStep::RailStep;

 private:
  Err work(ContinuousRail& rail) final {
    rail.clearRailSupportOverrides();
    return ErrCode::ok;
  }
};

class SupportsMultistoryHostedRegenStep : public SupportsResetStep {
  RUNTIME_CLASS(SupportsMultistoryHostedRegenStep, RegenStep)
 public:
  explicit SupportsMultistoryHostedRegenStep(ElementId railId)
      : SupportsResetStep(RailAtom::multistorySupports, railId) {}

 private:
  Err addParents(const ContinuousRail& rail, Arr<Atom>& parents) const override {
    appendSupportTypeParents(rail, parents);
    return ErrCode::ok;
  }
};

class SupportsMultistoryFinishStairsRegenStep : public SupportsResetStep {
  RUNTIME_CLASS(SupportsMultistoryFinishStairsRegenStep, RegenStep)
 public:
  explicit SupportsMultistoryFinishStairsRegenStep(ElementId railId)
      : SupportsResetStep(RailAtom::multistoryFinish, railId) {}

 private:
  Err addParents(const ContinuousRail& rail, Arr<Atom>& parents) const override {
    if (!rail.getRailing()) return warnAnd("Where is the hosting railing element?");
    const StairsElement* stairs = rail.getRailing()->getHostingStairsElement();
    if (!stairs) return warnAnd("Where is the stair element ?");
    parents.append(Atom(StairsAtom::editingFinished, stairs->getId()));
    return ErrCode::ok;
  }
};

}  // namespace

RUNTIME_CLASS_TEST_ONLY(SupportsPlacmentRegenStep)
RUNTIME_CLASS_TEST_ONLY(SupportsMultistoryHostedRegenStep)
RUNTIME_CLASS_TEST_ONLY(SupportsMultistoryFinishStairsRegenStep)

void appendRailSupportSteps(const ContinuousRail& rail, OwnerArr<RegenStep>& steps) {
  if (rail.isRailVer9HostedOnMultistoryStairs()) {
    steps.append(makeOwner<SupportsMultistoryHostedRegenStep>(rail.getId()));
    steps.append(makeOwner<SupportsMultistoryFinishStairsRegenStep>(rail.getId()));
  }
  steps.append(makeOwner<SupportsPlacmentRegenStep>(rail.getId()));
}
