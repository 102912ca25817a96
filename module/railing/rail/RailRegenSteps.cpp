// How a rail and its type take part in a regeneration.
#include "TolvaneDB/ADocument.h"
#include "Velkin/MultiSketchElemEditMgr.h"
#include "Velkin/Path3d.h"
#include "frame/AtomKinds.h"
#include "railing/element/BaseRailing.h"
#include "railing/element/RailingErrorHandling.h"
#include "railing/rail/ContinuousRailJoinInfo.h"
#include "railing/rail/RailPathProvider.h"
#include "railing/rail/RailStep.h"
#include "railing/rail/RailsOfRailing.h"
#include "railing/type/ContinuousRailType.h"
#include "stairs/element/StairsElement.h"

namespace {

// Drops the overrides of joins whose curves have left the path.
class CheckRailPathJoinOverridesRegenStep : public RailStep {
  RUNTIME_CLASS(CheckRailPathJoinOverridesRegenStep, RegenStep)
 public:
  explicit CheckRailPathJoinOverridesRegenStep(ElementId railId) : RailStep(RailAtom::joinCheck, railId) {}

 private:
  Err addParents(const ContinuousRail& rail, Arr<Atom>& parents) const override {
    if (rail.getPathProvider()) rail.getPathProvider()->getRailGeometryParentsForPath(parents);
    return ErrCode::ok;
  }
  Err work(ContinuousRail& rail) override {
    const Path3d* path = rail.getPath3d();
    if (auto* cell = ContinuousRailJoinInfoCell::getCellFW(&rail); cell && path)
      cell->removeJoinInfosIf([&](const ContinuousRailJoinInfo& join) {
        return !path->curveTagToElemId(join.m_curve1Idx).isValid() ||
               !path->curveTagToElemId(join.m_curve2Idx).isValid();
      });
    return ErrCode::ok;
  }
};

// Of a rail that its railing locks.
class ContinuousRailSystemGeneratedRegenStep : public RailStep {
  RUNTIME_CLASS(ContinuousRailSystemGeneratedRegenStep, RegenStep)
 public:
  explicit ContinuousRailSystemGeneratedRegenStep(ElementId railId) : RailStep(RailAtom::systemGenerated, railId) {}

 private:
  Err addParents(const ContinuousRail& rail, Arr<Atom>& parents) const override {
    parents.append(Atom(RailAtom::lock, rail.getId()));
    return ErrCode::ok;
  }
  Err work(ContinuousRail& rail) override {
    rail.reset();
    return ErrCode::ok;
  }
};

class OnSweepProfileChangeDoNothingStep : public RailStep {
  RUNTIME_CLASS(OnSweepProfileChangeDoNothingStep, RegenStep)
 public:
  explicit OnSweepProfileChangeDoNothingStep(ElementId railId) : RailStep(RailAtom::sweepProfile, railId) {}
  bool isDoNothingStep() const override { return true; }

 private:
  Err addParents(const ContinuousRail& rail, Arr<Atom>& parents) const override {
    for (ElementId id : {rail.getProfileData().profileFamSymId, rail.getProfileData().profileSketchId})
      if (id.isValid()) parents.append(Atom(AtomKind::element, id));
    const Arr<ElementId>& sketchIds = getMultiSketchElemEditMgr(rail.getDocument())->getSketchIds();
    if (rail.isBeingSketched() && sketchIds.count() == 1) parents.append(Atom(AtomKind::element, sketchIds.front()));
    return ErrCode::ok;
  }
  Err work(ContinuousRail&) override { return ErrCode::ok; }
};

// Tells the user that the edits of a rail no longer fit, and offers to reset it.
class ResetWarningStep : public RegenStep {
 public:
  using RegenStep::RegenStep;
  bool isAboutToDoNothing(const ControlledDocAccess& access) const final { return !findEditedRail(access); }
  Err execute(const ControlledDocAccess& access, Arr<Atom>* parents) final {
    if (parents) return ErrCode::ok;
    const ContinuousRail* rail = findEditedRail(access);
    if (rail)
      RailingErrorHandling::postFailureForElement(access, rail->getId(), RailingFailureKind::TypeChangeInconsistency);
    setDidNothing(!rail);
    return ErrCode::ok;
  }

 private:
  virtual const ContinuousRail* findRail(const ControlledDocAccess& access) const = 0;
  const ContinuousRail* findEditedRail(const ControlledDocAccess& access) const {
    const ContinuousRail* rail = findRail(access);
    return rail && !rail->getSystemGenerated() ? rail : nullptr;
  }
};

class ResetContinuousRailStep : public ResetWarningStep {
  RUNTIME_CLASS(ResetContinuousRailStep, RegenStep)
 public:
  explicit ResetContinuousRailStep(ElementId railId) : ResetWarningStep(Atom(RailAtom::resetRequest, railId)) {}

 private:
  const ContinuousRail* findRail(const ControlledDocAccess& access) const override {
    return as<ContinuousRail>(access.getElement(getAtom().id));
  }
};

// Of a type, for the rail of it that is being sketched.
class ContinuousRailsResetStep : public ResetWarningStep {
  RUNTIME_CLASS(ContinuousRailsResetStep, RegenStep)
 public:
  explicit ContinuousRailsResetStep(ElementId typeId) : ResetWarningStep(Atom(RailTypeAtom::railsReset, typeId)) {}

 private:
  const ContinuousRail* findRail(const ControlledDocAccess& access) const override {
    const auto* rail = as<ContinuousRail>(getMultiSketchElemEditMgr(access.getDocument())->getEditedElem());
    return rail && rail->getTypeId() == getAtom().id ? rail : nullptr;
  }
};

}  // namespace

RUNTIME_CLASS_TEST_ONLY(CheckRailPathJoinOverridesRegenStep)
RUNTIME_CLASS_TEST_ONLY(ContinuousRailSystemGeneratedRegenStep)
RUNTIME_CLASS_TEST_ONLY(OnSweepProfileChangeDoNothingStep)
RUNTIME_CLASS_TEST_ONLY(ResetContinuousRailStep)
RUNTIME_CLASS_TEST_ONLY(ContinuousRailsResetStep)

void ContinuousRailType::warnRailBeingSketched(RegenStepRepository& repository) const {
  if (as<ContinuousRail>(getMultiSketchElemEditMgr(getDocument())->getEditedElem()))
    repository.addStep(makeOwner<ContinuousRailsResetStep>(getId()), getDocAccess());
}

void ContinuousRail::getAllAtoms(Arr<Atom>& atoms) const {
  using namespace RailAtom;
  for (int kind :
       {path, systemGenerated, sweepProfile, joinInfos, supportOverrides, resetRequest, lock, joinCheck, pathRewritten})
    atoms.append(Atom(kind, getId()));
  for (ElementId support : getValidSupportIds()) atoms.append(Atom(supportOverride, getId(), support));
  Element::getAllAtoms(atoms);
}

void ContinuousRail::getDetermRegenSteps(OwnerArr<RegenStep>& steps) const {
  Element::getDetermRegenSteps(steps);
  if (m_oPathProvider) steps.append(makeUpdateRailPathRegenStep(getId()));
  steps.append(makeOwner<CheckRailPathJoinOverridesRegenStep>(getId()));
  if (const BaseRailing* railing = getRailing()) {
    if (railing->getLockedByRailing(getRailPos()))
      steps.append(makeOwner<ContinuousRailSystemGeneratedRegenStep>(getId()));
    for (std::int64_t phase : {ElementParameter::phaseCreated, ElementParameter::phaseDemolished})
      steps.append(makeOwner<RegenStepParameterMatchOtherElement>(getId(), m_railSystemId, ElementId(phase)));
  }
  steps.append(makeOwner<OnSweepProfileChangeDoNothingStep>(getId()));
}

void ContinuousRail::propagateStep(const Atom& fired, RegenStepRepository& repository, bool flag, int level) {
  Element::propagateStep(fired, repository, flag, level);
  if (!flag && fired.kind == AtomKind::editedByUser && isBeingSketched())
    repository.addStep(makeOwner<ResetContinuousRailStep>(getId()), getDocAccess());
}

Err ContinuousRail::finishOrGetParents(Arr<Atom>* parents) {
  if (!parents) {
    const Err err = regenInstances();
    return err ? err : Element::finishOrGetParents(nullptr);
  }
  for (ElementId support : getValidSupportIds()) parents->append(Atom(AtomKind::element, support));
  parents->append(Atom(AtomKind::element, m_symbolId));
  for (std::int64_t parameter : {RailTypeParameter::beginningTermination, RailTypeParameter::endTermination})
    parents->append(Atom(AtomKind::parameter, m_typeId, parameter));
  const BaseRailing* railing = getRailing();
  if (!railing) return warnAnd("Where is the hosting railing element?");
  if (const StairsElement* stairs = railing->getHostingStairsElement())  // it says how often the rail is repeated
    parents->append(Atom(AtomKind::element, stairs->getId()));
  return Element::finishOrGetParents(parents);
}
