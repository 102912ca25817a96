#include "railing/rail/support/RailingSupportInstCell.h"

#include "Sorvik/FamilyInstance.h"
#include "Tarvek/ADDTable.h"
#include "frame/AtomKinds.h"
#include "frame/BuiltInParameters.h"
#include "frame/DLLAccess_AscendraDBImpl.h"
#include "railing/element/BaseRailing.h"
#include "railing/host/RailingHostHelper.h"
#include "railing/rail/RailStep.h"
#include "railing/rail/support/RailSupportPath.h"

namespace {

ContinuousRail* getRailOfSupport(const Element* support) {
  return as<FamilyInstance>(support) ? support->getOther<ContinuousRail>(support->getOwnerElemId()) : nullptr;
}

std::optional<int> findSupportPosition(const ContinuousRail& rail, ElementId supportId) {
  const auto found = std::ranges::find(rail.getSupportIds(), supportId);
  return found == rail.getSupportIds().end() ? std::nullopt
                                             : std::optional(static_cast<int>(found - rail.getSupportIds().begin()));
}

class AdjustSupportPostionRegenStep : public RegenStep {
  RUNTIME_CLASS(AdjustSupportPostionRegenStep, RegenStep)
 public:
  explicit AdjustSupportPostionRegenStep(ElementId supportId)
      : RegenStep(Atom(RailSupportAtom::placement, supportId)) {}
  // A support that was dragged along its rail needs no adjusting, but has a new place all the same.
  bool usePretouchAsStepDidNothingCriterion() const override { return false; }
  Err execute(const ControlledDocAccess& access, Arr<Atom>* parents) override {
    auto* support = as<FamilyInstance>(access.getElement(getAtom().id));
    if (const ContinuousRail* rail = getRailOfSupport(support); rail && !parents)
      setDidNothing(!computeSupportPositionOnRail(*support, *rail));
    return ErrCode::ok;
  }
};

// A support without an override is left to the layout.
class ContinuousRailSupportOverrideRegenStep : public RailStep {
  RUNTIME_CLASS(ContinuousRailSupportOverrideRegenStep, RegenStep)
 public:
  ContinuousRailSupportOverrideRegenStep(ElementId railId, ElementId supportId)
      : RailStep(RailAtom::supportOverride, railId, supportId), m_supportId(supportId) {}

 private:
  Err addParents(const ContinuousRail&, Arr<Atom>& parents) const override {
    for (int kind : {RailSupportAtom::lock, RailSupportAtom::placement}) parents.append(Atom(kind, m_supportId));
    return ErrCode::ok;
  }
  Err work(ContinuousRail& rail) override {
    const std::optional<int> position = findSupportPosition(rail, m_supportId);
    if (position && rail.hasRailSupportOverride(*position))
      rail.unlockSupportWhereItStands(*position);
    else
      setDidNothing(true);
    return ErrCode::ok;
  }

  ElementId m_supportId;
};

}  // namespace

RUNTIME_CLASS_TEST_ONLY(AdjustSupportPostionRegenStep)
RUNTIME_CLASS_TEST_ONLY(ContinuousRailSupportOverrideRegenStep)
RUNTIME_CLASS_IMPL(RailingSupportInstCell, 1)

void RailingSupportInstCell::getAllAtoms(Arr<Atom>& atoms) const {
  if (const Element* support = getElement())
    for (int kind : {RailSupportAtom::placement, RailSupportAtom::lock}) atoms.append(Atom(kind, support->getId()));
}

void RailingSupportInstCell::propagateStep(Element& support, const Atom& fired, RegenStepRepository& repository,
                                           bool flag, int) {
  if (flag || fired.id != support.getId()) return;
  if (fired.kind == AtomKind::instanceMovedByUser)
    repository.addStep(makeOwner<AdjustSupportPostionRegenStep>(support.getId()), support.getDocAccess());
  if ((fired.kind == RailSupportAtom::lock || fired.kind == RailSupportAtom::placement) && getRailOfSupport(&support))
    repository.addStep(makeOwner<ContinuousRailSupportOverrideRegenStep>(support.getOwnerElemId(), support.getId()),
                       support.getDocAccess());
}

void RailingSupportInstCell::addFinishParents(Arr<Atom>& parents) const {
  const ContinuousRail* rail = getRailOfSupport(getElement());
  const BaseRailing* railing = rail ? rail->getRailing() : nullptr;
  if (!railing) return;
  parents.append(Atom(AtomKind::type, railing->getId()));  // to be asked again when it gets another host
  if (isStairsOrRampHost(*RailingHostHelper::create(railing)))
    parents.append(Atom(AtomKind::parameter, railing->getHostId(), StairsParameter::multistoryUpToLevel));
}

int RailingSupportInstCell::isParameterModifiable_(ElementId id) const {
  using namespace RailPartParameter;
  constexpr int noOpinion = -1;
  const auto* support = as<FamilyInstance>(getElement());
  if (!support) return noOpinion;
  const bool hasOwner = support->getOwnerElemId().isValid();
  if (id == ElementId(supportReach) || id == ElementId(supportHeight)) return !hasOwner || !support->isLocked();
  if (hasOwner && std::ranges::count(placement, id.asInteger64())) return false;
  return noOpinion;
}

void DLLAccess_AscendraDBImpl::setRailSupportLockedByRail(const ControlledDocAccess& access, ElementId supportId,
                                                          bool locked) {
  Element* support = access.getElement(supportId);
  ContinuousRail* rail = getRailOfSupport(support);
  if (const std::optional<int> position = rail ? findSupportPosition(*rail, supportId) : std::nullopt) {
    rail->setSupportLockedByRail(*position, locked);
    support->markAtomTouched(RailSupportAtom::lock);
  }
}
