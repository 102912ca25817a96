#include "stairs/component/ComponentRegenSteps.h"

#include "Tarvek/DebugLog.h"
#include "Tarvek/DebugModes.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/GeomStep.h"
#include "Velkin/Sketch.h"
#include "frame/AscendraFailures.h"
#include "frame/TypeParameters.h"
#include "stairs/component/ComponentAtoms.h"
#include "stairs/component/ComponentMatching.h"
#include "stairs/component/StairJoinUtils.h"
#include "stairs/component/StairsRunAndLanding.h"
#include "stairs/component/UnJoinStairsRunAndLanding.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsType.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/landing/LandingAtoms.h"
#include "stairs/landing/StairsLandingType.h"
#include "stairs/run/RunParameter.h"
#include "stairs/run/StairsRunType.h"

RUNTIME_CLASS_TEST_ONLY(StairsComponentIntAndBdryInfoRegenStep)
RUNTIME_CLASS_TEST_ONLY(StairsComponentTreadRunInfoRegenStep)
RUNTIME_CLASS_TEST_ONLY(CheckStairsRunAndLandingJoinInfoRegenStep)
RUNTIME_CLASS_TEST_ONLY(DetectOrphanedSupportRegenStep)
RUNTIME_CLASS_TEST_ONLY(StairsRunAndLandingAutoSupportRegenStep)
RUNTIME_CLASS_TEST_ONLY(SyncStairsComponentPhaseIdsWithStairsRegenStep)

namespace {
void addParameters(Arr<Atom>& atoms, ElementId id, std::initializer_list<std::int64_t> parameters) {
  for (std::int64_t parameter : parameters) atoms.append(Atom(AtomKind::parameter, id, parameter));
}

// While a sketch is edited the component keeps its old shape.
bool isSketchBeingEdited(const StairsRunAndLanding& component) {
  const auto* sketch = component.getOther<Sketch>(component.getSketchId());
  return sketch && sketch->isBeingEdited();
}

void addSupportStyles(const StairsRunAndLanding& component, Arr<Atom>& parents) {
  parents.append(Atom(AtomKind::type, component.getStairsId()));
  if (const StairsType* type = component.getStairsType())
    addParameters(parents, type->getId(),
                  {StairsTypeParameter::leftSupportStyle, StairsTypeParameter::rightSupportStyle});
}

class StairsRunAndLandingAutoSupportsCB : public AfterExecutionCallback {
 public:
  explicit StairsRunAndLandingAutoSupportsCB(ElementId component) : m_id(component) {}
  Err run(ADocument* document) override {
    if (document && document->get<StairsRunAndLanding>(m_id))
      StairsRunAndLanding::createAutoSupports(document, m_id, nullptr);
    return ErrCode::ok;
  }

 private:
  ElementId m_id;
};
}  // namespace

Err ComponentStep::execute(const ControlledDocAccess& access, Arr<Atom>* parents) {
  auto* component = as<StairsRunAndLanding>(access.getElement(getAtom().id));
  if (!component) return dbgWarnAnd(ErrCode::ok, __FILE__, __LINE__, "run or landing expected");
  if (!parents) return work(*component);
  addParents(*component, *parents);
  return ErrCode::ok;
}

// -- Interior and boundary information

StairsComponentIntAndBdryInfoRegenStep::StairsComponentIntAndBdryInfoRegenStep(ElementId component)
    : ComponentStep(StairsComponentAtom::layoutInfo, component) {}

void StairsComponentIntAndBdryInfoRegenStep::addParents(const StairsRunAndLanding& component,
                                                        Arr<Atom>& parents) const {
  if (component.isRun()) parents.append(Atom(StairsComponentAtom::runLayout, component.getId()));
  if (const auto* sketch = component.getOther<Sketch>(component.getSketchId())) parents.append(sketch->getAtom());
}

Err StairsComponentIntAndBdryInfoRegenStep::work(StairsRunAndLanding& component) {
  if (isSketchBeingEdited(component)) return ErrCode::ok;
  FailureDefinitionId failureId;
  ElementIdSet failing;
  if (component.generateIntAndBdryInfo(&failureId, &failing) == ErrCode::ok) return ErrCode::ok;
  dbgWarn(__FILE__, __LINE__, "failed to generate sketch infos");
  if (failureId != FailureDefinitionId())
    component.getDocument()->postFailure(makeOwner<FailureMessage>(failureId, std::move(failing)));
  return ErrCode::ok;
}

// -- Tread and run information

StairsComponentTreadRunInfoRegenStep::StairsComponentTreadRunInfoRegenStep(ElementId component)
    : ComponentStep(StairsComponentAtom::treadRunInfo, component) {}

void StairsComponentTreadRunInfoRegenStep::addParents(const StairsRunAndLanding& component, Arr<Atom>& parents) const {
  const ElementId id = component.getId(), typeId = component.getTypeId();
  const StairsType* stairsType = component.getStairsType();
  if (!stairsType) return;
  addParameters(parents, stairsType->getId(), {StairsTypeParameter::landingType});
  parents.append(Atom(AtomKind::type, component.getStairsId()));
  if (component.isRun()) {
    addParameters(parents, id,
                  {RunParameter::bottomElevation, RunParameter::extendBelowRiserBase,
                   RunParameter::extendBelowTreadBase, StairsParameter::beginWithRiser, StairsParameter::endWithRiser});
    parents.append(Atom(StairsComponentAtom::runLayout, id));
    parents.append(Atom(StairsComponentAtom::layoutInfo, id));
    if (component.isSketchedRun())
      addParameters(parents, typeId,
                    {RunTypeParameter::hasRiser, RunTypeParameter::structuralDepth, TreadParameter::treadThickness,
                     TreadParameter::hasTread});
  } else if (component.isLanding()) {
    addParameters(parents, id, {LandingParameter::baseElevation});
    addParameters(
        parents, typeId,
        {LandingTypeParameter::thickness, TreadParameter::treadThickness, LandingTypeParameter::sameTreadAsRun});
    const auto* type = component.getOther<StairsLandingType>(typeId);
    if (type && type->getUseSameTriserAsRun())
      addParameters(parents, component.getRunTypeIdFromStairsType(),
                    {TreadParameter::treadThickness, TreadParameter::hasTread});
    else
      addParameters(parents, typeId, {TreadParameter::hasTread});
  }
}

Err StairsComponentTreadRunInfoRegenStep::work(StairsRunAndLanding& component) {
  if (isSketchBeingEdited(component) || component.generateTreadRunInfo() == ErrCode::ok) return ErrCode::ok;
  dbgWarn(__FILE__, __LINE__, "failed to generate sketch infos", 5);
  component.getDocument()->postFailure(makeOwner<FailureMessage>(AscendraFailures::CannotDrawStairsError));
  return ErrCode::ok;
}

// -- Check of joins

CheckStairsRunAndLandingJoinInfoRegenStep::CheckStairsRunAndLandingJoinInfoRegenStep(ElementId component)
    : ComponentStep(StairsComponentAtom::joinCheck, component) {}

void CheckStairsRunAndLandingJoinInfoRegenStep::addParents(const StairsRunAndLanding& component,
                                                           Arr<Atom>& parents) const {
  if (DebugModes::Stairs_DontSnapStairsComponent.isOn()) return;
  const auto addShape = [&](const StairsRunAndLanding& shaped) {
    parents.append(Atom(AtomKind::geomStep, shaped.getId(), shaped.getGeomSteps().lastBRepGStep()));
    parents.append(Atom(AtomKind::solidsDone2, shaped.getId()));
  };
  addShape(component);
  for (const StairsLogicJoin& join : component.getLogicJoinInfo().getAllJoins()) {
    if (!join.leadsUp()) continue;
    const auto* peer = component.getOther<StairsRunAndLanding>(join.getPeerElementId());
    if (!peer) return dbgWarn(__FILE__, __LINE__, "run or landing expected");
    addShape(*peer);
    if (peer->isLevelLanding()) parents.append(Atom(StairsComponentAtom::automaticLanding, peer->getId()));
  }
}

Err CheckStairsRunAndLandingJoinInfoRegenStep::work(StairsRunAndLanding& component) {
  if (DebugModes::Stairs_DontSnapStairsComponent.isOn()) return ErrCode::ok;
  for (const StairsLogicJoin& join : component.getLogicJoinInfo().getAllJoins()) {
    if (!join.leadsUp()) continue;
    const auto* peer = component.getOther<StairsRunAndLanding>(join.getPeerElementId());
    FailureDefinitionId failureId;
    if (!peer) {
      dbgWarn(__FILE__, __LINE__, "Expect a valid pointer.");
    } else if (component.isBeingConvertedToSketched() || peer->isBeingConvertedToSketched()) {
      continue;  // the landing gets its shape after this round
    } else if (!isValidLogicJoin(&component, join.getThisJoinEndType(), peer, join.getPeerJoinEndType(), &failureId)) {
      auto failure = makeOwner<FailureMessage>(failureId, ElementIdSet{component.getId(), peer->getId()});
      failure->addResolution(FailureResolutionType::UnJoinRunAndLanding, makeOwner<UnJoinStairsRunAndLanding>(join));
      component.getDocument()->postError(std::move(failure));
    }
  }
  return ErrCode::ok;
}

// -- Supports

DetectOrphanedSupportRegenStep::DetectOrphanedSupportRegenStep(ElementId component)
    : ComponentStep(StairsComponentAtom::orphanedSupports, component) {}

void DetectOrphanedSupportRegenStep::addParents(const StairsRunAndLanding& component, Arr<Atom>& parents) const {
  const ElementId id = component.getId();
  addSupportStyles(component, parents);
  parents.append(Atom(StairsComponentAtom::sketch, id));
  parents.append(Atom(StairsComponentAtom::joins, id));
  if (component.isRun()) parents.append(Atom(StairsComponentAtom::runLayout, id));
  if (component.getIsAutomatic()) parents.append(Atom(StairsComponentAtom::automaticLanding, id));
}

Err DetectOrphanedSupportRegenStep::work(StairsRunAndLanding& component) {
  bool changed = false;
  for (const auto& [tag, status] : StairsRunAndLanding::ExistenceMap(component.getSupportExistenceStatusMap())) {
    if (tag < 0) return dbgWarnAnd(ErrCode::ok, __FILE__, __LINE__, "Invalid support ref curve tag.", 5);
    if (status != StairsSupportExistenceType::Existing ||
        (component.getSupportPathCurveFromTag(tag) && component.hasSupportTypeForTag(tag)))
      continue;
    component.setSupportExistenceStatusMap(tag, StairsSupportExistenceType::AutoCreating);
    changed = true;
  }
  setDidNothing(!changed);
  return ErrCode::ok;
}

StairsRunAndLandingAutoSupportRegenStep::StairsRunAndLandingAutoSupportRegenStep(ElementId component)
    : ComponentStep(StairsComponentAtom::automaticSupports, component) {}

void StairsRunAndLandingAutoSupportRegenStep::addParents(const StairsRunAndLanding& component,
                                                         Arr<Atom>& parents) const {
  if (component.isBeingConvertedToSketched()) return;
  if (const GeomStep* paths = component.getSupportPathGStep())
    parents.append(Atom(AtomKind::geomStep, component.getId(), paths->getNumber()));
  addSupportStyles(component, parents);
}

Err StairsRunAndLandingAutoSupportRegenStep::work(StairsRunAndLanding& component) {
  if (!component.isBeingConvertedToSketched() && !component.getIsComponentizing() && !component.isTransient())
    component.getDocument()->postAfterExecutionCallback(
        makeOwner<StairsRunAndLandingAutoSupportsCB>(component.getId()));
  return ErrCode::ok;
}

// -- Phases

SyncStairsComponentPhaseIdsWithStairsRegenStep::SyncStairsComponentPhaseIdsWithStairsRegenStep(ElementId element)
    : RegenStep(Atom(StairsComponentAtom::phases, element)) {}

Err SyncStairsComponentPhaseIdsWithStairsRegenStep::execute(const ControlledDocAccess& access, Arr<Atom>* parents) {
  return StairsUtils::syncStairsComponentPhaseIdsWithStairs(access, getAtom().id, parents);
}

// -- What a component lists

void StairsRunAndLanding::getDetermRegenSteps(OwnerArr<RegenStep>& steps) const {
  const ElementId id = getId();
  steps.append(makeOwner<DetectOrphanedSupportRegenStep>(id));
  steps.append(makeOwner<StairsComponentTreadRunInfoRegenStep>(id));
  steps.append(makeOwner<CheckStairsRunAndLandingJoinInfoRegenStep>(id));
  steps.append(makeOwner<StairsRunAndLandingAutoSupportRegenStep>(id));
  if (!isTransient()) steps.append(makeOwner<SyncStairsComponentPhaseIdsWithStairsRegenStep>(id));
  Element::getDetermRegenSteps(steps);
}
