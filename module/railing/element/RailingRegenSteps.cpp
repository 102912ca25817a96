#include "railing/element/RailingRegenSteps.h"

#include "Orbisk/CurveLoop.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/ElemTrfRegenStep.h"
#include "curves/CurveArrays.h"
#include "frame/AtomKinds.h"
#include "frame/Warn.h"
#include "railing/element/RailingUtils.h"
#include "railing/host/KBZ_StairsRailingHostHelper.h"
#include "railing/rail/RailsOfRailing.h"
#include "railing/symbol/BaseRailingSym.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsRailings.h"

namespace {

// A step whose atom names a railing.
template <class Base = RegenStep>
class RailingStep : public Base {
 public:
  RailingStep(int atomKind, ElementId railingId) : Base(Atom(atomKind, railingId)) {}
  Err execute(const ControlledDocAccess& access, Arr<Atom>* parents) final {
    BaseRailing* railing = getRailing(access);
    if (!railing) return warnAnd("Lack of Railing element.", ErrCode::ok);
    parents ? addParents(*railing, *parents) : work(*railing);
    return ErrCode::ok;
  }

 protected:
  BaseRailing* getRailing(const ControlledDocAccess& access) const {
    return as<BaseRailing>(access.getElement(this->getAtom().id));
  }
  virtual void addParents(const BaseRailing&, Arr<Atom>&) const {}
  virtual void work(BaseRailing& railing) = 0;
};

// Changes nothing: wakes the sketch when it no longer follows the stairs.
class RailingSketchStep : public RailingStep<> {
  RUNTIME_CLASS(RailingSketchStep, RegenStep)
 public:
  explicit RailingSketchStep(ElementId railingId) : RailingStep(RailingAtom::sketch, railingId) {}
  bool usePretouchAsStepDidNothingCriterion() const override { return false; }

 private:
  void addParents(const BaseRailing& railing, Arr<Atom>& parents) const override {
    RailingHostHelper::create(&railing)->addHostParents(parents, railing);
  }
  void work(BaseRailing& railing) override {
    const auto host = RailingHostHelper::create(&railing);
    setDidNothing(!isStairsOrRampHost(*host) || !railing.getSketch() || railing.isSketchBeingEdited() ||
                  host->isHostInEditMode() || railing.isSketchUpToDate());
  }
};

// Finds another face of the host when the railing's own is gone.
class OnHostPositionRegenStep : public RailingStep<> {
  RUNTIME_CLASS(OnHostPositionRegenStep, RegenStep)
 public:
  explicit OnHostPositionRegenStep(ElementId railingId) : RailingStep(RailingAtom::onHostPosition, railingId) {}
  bool isAboutToDoNothing(const ControlledDocAccess& access) const override {
    const BaseRailing* railing = getRailing(access);
    return railing && railing->isOnHostPositionUpToDate();
  }

 private:
  void addParents(const BaseRailing& railing, Arr<Atom>& parents) const override {
    parents.append(Atom(AtomKind::element, railing.getHostId()));
  }
  void work(BaseRailing& railing) override {
    if (!railing.isOnHostPositionUpToDate()) railing.resetOnHostPosition();
  }
};

class TransformRailingRegenStep : public RailingStep<ElemTrfRegenStep> {
  RUNTIME_CLASS(TransformRailingRegenStep, RegenStep)
 public:
  explicit TransformRailingRegenStep(ElementId railingId) : RailingStep(RailingAtom::transform, railingId) {}
  void getOrderOnlyParents(const ControlledDocAccess&, Arr<Atom>& parents) const override {
    parents.append(Atom(RailingAtom::onHostPosition, getAtom().id));
  }

 private:
  void addParents(const BaseRailing& railing, Arr<Atom>& parents) const override {
    railing.addDriverMoveParents(&parents);
  }
  void work(BaseRailing& railing) override {
    const std::optional<ElementPosition> desired = getDesiredPosition(railing.getDocument());
    railing.regenDriverAndTransformRailing(desired ? &*desired : nullptr);
  }
};

// After a mirror: registers the railing at the path of its stairs along which it now runs.
class UpdateRailingRegistedLocationRegenStep : public RailingStep<> {
  RUNTIME_CLASS(UpdateRailingRegistedLocationRegenStep, RegenStep)
 public:
  explicit UpdateRailingRegistedLocationRegenStep(ElementId railingId)
      : RailingStep(RailingAtom::locationUpdate, railingId) {}
  void getOrderOnlyParents(const ControlledDocAccess& access, Arr<Atom>& parents) const override {
    if (const BaseRailing* railing = getRailing(access))
      RailingHostHelper::create(railing)->addHostParents(parents, *railing);
  }
  bool isAboutToDoNothing(const ControlledDocAccess& access) const override {
    const BaseRailing* railing = getRailing(access);
    return !railing || railing->isTransient() || !applies(*railing);
  }

 private:
  static bool applies(const BaseRailing& railing) {
    const auto host = RailingHostHelper::create(&railing);
    return isComponentStairsHost(*host) && !host->isHostInEditMode() && railing.isRegisteredRailing() &&
           railing.getRegisteredLocation() < host->getNumRegisterLocations();
  }
  void work(BaseRailing& railing) override {
    const Owner<CurveLoop> path = applies(railing) ? railing.getPathLoop(true, true) : nullptr;
    if (!path) return;
    const Arr<const GCurve*> curves = pointersTo(path->getCurveArray());
    const int old = railing.getRegisteredLocation();
    const StairsElement& stairs = *railing.getHostingStairsElement();
    const int found = KBZ_StairsRailingHostHelper(stairs).findRailingPathIndex(curves, nullptr, old);
    if (found < 0) return warn("Invalid railing registered location.", 5);
    railing.makeRegistered(found);
    // Where both paths have the stairs on the same side, the flip of the mirror is taken back.
    const OwnerArr<CurveLoop>& paths = stairs.getStairsRailingPaths();
    if (runsAgainstPath(railing, paths, found) == runsAgainstPath(railing, paths, old))
      railing.getDocument()->postAfterExecutionCallback(makeOwner<FlipRailingCallback>(railing.getId()));
  }
};

}  // namespace

RUNTIME_CLASS_TEST_ONLY(RailingSketchStep)
RUNTIME_CLASS_TEST_ONLY(OnHostPositionRegenStep)
RUNTIME_CLASS_TEST_ONLY(TransformRailingRegenStep)
RUNTIME_CLASS_TEST_ONLY(UpdateRailingRegistedLocationRegenStep)

bool runsAgainstPath(const BaseRailing& railing, const OwnerArr<CurveLoop>& paths, int location) {
  return paths.isValidIndex(location) && RailingUtils::getRailingPathLocation(paths, location, !railing.is9XRailing());
}

void BaseRailing::getDetermRegenSteps(OwnerArr<RegenStep>& steps) const {
  steps.append(makeOwner<RailingSketchStep>(getId()));
  if (m_oPointOnFaceDriver) steps.append(makeOwner<OnHostPositionRegenStep>(getId()));
  if (m_oPointOnFaceDriver || isOnSite()) steps.append(makeOwner<TransformRailingRegenStep>(getId()));
  if (canHaveContinuousRails()) steps.append(makeAddOrUpdateRailingContinuousRailsRegenStep(getId()));
  Element::getDetermRegenSteps(steps);
}

void BaseRailing::propagateStep(const Atom& fired, RegenStepRepository& repository, bool flag, int level) {
  Element::propagateStep(fired, repository, flag, level);
  if (!flag && fired == Atom(RailingAtom::locationInDoubt, getId()))
    repository.addStep(makeOwner<UpdateRailingRegistedLocationRegenStep>(getId()), getDocAccess());
}

Err TransformRailingCallback::run(ADocument* document) {
  if (auto* railing = document->get<BaseRailing>(m_railingId))
    MoveHelper::genericTrfOneElem(*railing, TrfInfo(m_trf), nullptr);
  else
    warn("Railing not found.");
  return ErrCode::ok;
}

Err FlipRailingCallback::run(ADocument* document) {
  const auto* railing = document->get<BaseRailing>(m_railingId);
  if (BaseRailingSym* symbol = railing ? railing->getBaseRailingSym() : nullptr)
    symbol->flipOrientation();
  else
    warn(railing ? "Invalid Railing Symbol" : "Invalid Railing");
  return ErrCode::ok;
}

Err UpdateSketchBeginingCallback::run(ADocument* document) {
  if (auto* railing = document->get<BaseRailing>(m_railingId)) railing->setSketchBegining(m_beginning);
  return ErrCode::ok;
}
