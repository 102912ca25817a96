/*
 * Keeps the derived data of runs and landings up to date: layout and tread information, the check
 * of joins, supports and phases. For most steps addParents lists the atoms whose change calls for
 * the step, and work then does it on the component, so whatever work reads has to be covered by
 * addParents or the result goes stale. Creating supports and releasing joins is not done during a
 * step but posted as a callback for after the execution. At the end the component lists its steps
 * and atoms, and the two lists have to agree on what a transient component leaves out.
 */
#include "stairs/component/ComponentRegenSteps.h"

#include "Tarvek/DebugModes.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/GeomStep.h"
#include "TolvaneDB/UndoStack.h"
#include "Velkin/Sketch.h"
#include "frame/AscendraFailures.h"
#include "frame/AtomKinds.h"
#include "frame/BuiltInParameters.h"
#include "frame/Warn.h"
#include "stairs/component/ComponentMatching.h"
#include "stairs/component/StairJoinUtils.h"
#include "stairs/component/StairsRunAndLanding.h"
#include "stairs/component/UnJoinStairsRunAndLanding.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsType.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/landing/StairsLandingType.h"
#include "stairs/run/StairsRun.h"
#include "stairs/run/StairsRunType.h"
#include "stairs/support/StairsSupport.h"

RUNTIME_CLASS_TEST_ONLY(StairsComponentIntAndBdryInfoRegenStep)
RUNTIME_CLASS_TEST_ONLY(StairsComponentTreadRunInfoRegenStep)
RUNTIME_CLASS_TEST_ONLY(CheckStairsRunAndLandingJoinInfoRegenStep)
RUNTIME_CLASS_TEST_ONLY(DetectOrphanedSupportRegenStep)
RUNTIME_CLASS_TEST_ONLY(StairsRunAndLandingAutoSupportRegenStep)
RUNTIME_CLASS_TEST_ONLY(SyncStairsComponentPhaseIdsWithStairsRegenStep)

namespace {
// All parameters go to the one element given, so parameters of the stairs, the type and the
// component take a call each.
void addParameters(Arr<Atom>& atoms, ElementId id, std::initializer_list<std::int64_t> parameters) {
  for (std::int64_t parameter : parameters) atoms.append(Atom(AtomKind::parameter, id, parameter));
}

// Only landings are converted to sketched ones; for a run this is false.
bool isBeingConverted(const StairsRunAndLanding& component) {
  const auto* landing = as<StairsLanding>(&component);
  return landing && landing->isBeingConvertedToSketched();
}

// Ties a support step to the geometry step that makes the support paths. A component without such
// a step adds nothing.
void addSupportPathStep(const StairsRunAndLanding& component, Arr<Atom>& parents) {
  if (const GeomStep* paths = component.getSupportPathGStep())
    parents.append(Atom(AtomKind::geomStep, component.getId(), paths->getNumber()));
}

void addSupportStyles(const StairsRunAndLanding& component, Arr<Atom>& parents) {
  // The stairs may be given another type, or the present type may be edited. The first is covered
  // by this atom, the second by the parameters below, and either can change which supports are
  // wanted.
  parents.append(Atom(AtomKind::type, component.getStairsId()));
  if (const StairsType* type = component.getStairsType())
    addParameters(parents, type->getId(),
                  {StairsTypeParameter::leftSupportStyle, StairsTypeParameter::rightSupportStyle,
                   StairsTypeParameter::leftSupportType, StairsTypeParameter::rightSupportType});
}

// Creates the automatic supports once the execution is over. It keeps the id rather than a
// pointer, because the component may be deleted before the callback runs.
class StairsRunAndLandingAutoSupportsCB : public AfterExecutionCallback {
 public:
  explicit StairsRunAndLandingAutoSupportsCB(ElementId component) : m_id(component) {}
  Err run(ADocument* document) override {
    // A component that is gone by now needs no supports, which is no failure.
    if (!document || !document->get<StairsRunAndLanding>(m_id)) return ErrCode::ok;
    const Err err = StairsRunAndLanding::createAutoSupports(document, m_id, nullptr);
    // That supports do not apply is a normal answer and stays silent. Other failures are warned of
    // but not returned, so the caller of the callback sees success either way.
    if (err != ErrCode::ok && err != ErrCode::notApplicable) warn("StairsRunAndLanding::createAutoSupports failed.", 5);
    return ErrCode::ok;
  }

 private:
  ElementId m_id;
};
}  // namespace

// -- Interior and boundary information

StairsComponentIntAndBdryInfoRegenStep::StairsComponentIntAndBdryInfoRegenStep(ElementId component)
    : ComponentStepOf(Atom(StairsComponentAtom::layoutInfo, component),
                      {ErrCode::ok, "failed to get stairs component"}) {}

void StairsComponentIntAndBdryInfoRegenStep::addParents(const StairsRunAndLanding& component,
                                                        Arr<Atom>& parents) const {
  // A run takes its boundaries from its layout, so the layout has to be done first. A sketch
  // counts for both kinds, if there is one.
  if (component.isRun()) parents.append(Atom(StairsComponentAtom::runLayout, component.getId()));
  if (const auto* sketch = component.getOther<Sketch>(component.getSketchId())) parents.append(sketch->getAtom());
}

void StairsComponentIntAndBdryInfoRegenStep::work(StairsRunAndLanding& component) {
  // While the sketch is being edited its curves may be incomplete, so the information from before
  // is kept.
  if (component.isSketchBeingEdited()) return;
  FailureDefinitionId failureId;
  ElementIdSet failing;
  if (component.generateIntAndBdryInfo(&failureId, &failing) == ErrCode::ok) return;
  warn("failed to generate sketch infos");
  // A failure id still at its default means that no particular reason was given; then the warning
  // is all there is, and no message reaches the user.
  if (failureId != FailureDefinitionId())
    component.getDocument()->postFailure(makeOwner<FailureMessage>(failureId, std::move(failing)));
}

// -- Tread and run information

StairsComponentTreadRunInfoRegenStep::StairsComponentTreadRunInfoRegenStep(ElementId component)
    : ComponentStepOf(Atom(StairsComponentAtom::treadRunInfo, component),
                      {ErrCode::ok, "failed to get stairs component"}) {}

void StairsComponentTreadRunInfoRegenStep::addParents(const StairsRunAndLanding& component, Arr<Atom>& parents) const {
  const ElementId id = component.getId(), typeId = component.getTypeId();
  const StairsType* stairsType = component.getStairsType();
  // Without a type of the stairs nothing is listed, not even the component's own parameters.
  if (!stairsType) return;
  // Which run and landing types the stairs use matters to a landing too, as it may take its treads
  // from the run type.
  addParameters(parents, stairsType->getId(), {StairsTypeParameter::landingType, StairsTypeParameter::runType});
  parents.append(Atom(AtomKind::type, component.getStairsId()));
  if (const auto* sketch = component.getOther<Sketch>(component.getSketchId())) parents.append(sketch->getAtom());
  if (component.isRun()) {
    // The treads of a sketched run stay, but are even or odd ones by those of the stairs.
    addParameters(parents, component.getStairsId(),
                  {StairsParameter::actualTreadDepth, StairsParameter::actualRiserHeight});
    addParameters(parents, id,
                  {RunParameter::bottomElevation, RunParameter::extendBelowRiserBase,
                   RunParameter::extendBelowTreadBase, RunParameter::beginWithRiser, RunParameter::endWithRiser});
    parents.append(Atom(StairsComponentAtom::runLayout, id));
    // Puts this step after StairsComponentIntAndBdryInfoRegenStep, which produces that atom.
    parents.append(Atom(StairsComponentAtom::layoutInfo, id));
    addParameters(parents, typeId,
                  {RunTypeParameter::hasRiser, RunTypeParameter::structuralDepth, TreadParameter::treadThickness,
                   TreadParameter::hasTread});
  } else if (component.isLanding()) {
    addParameters(parents, id, {LandingParameter::baseElevation});
    addParameters(
        parents, typeId,
        {LandingTypeParameter::thickness, TreadParameter::treadThickness, LandingTypeParameter::sameTreadAsRun});
    // The same choice as in treadTypes: the parameters have to be those of the type that answers
    // for the treads. Since sameTreadAsRun is itself a parent, switching it leads to a new choice.
    const auto* type = component.getOther<StairsLandingType>(typeId);
    if (type && type->getUseSameTriserAsRun())
      addParameters(parents, component.getRunTypeIdFromStairsType(),
                    {TreadParameter::treadThickness, TreadParameter::hasTread});
    else
      addParameters(parents, typeId, {TreadParameter::hasTread});
  }
}

void StairsComponentTreadRunInfoRegenStep::work(StairsRunAndLanding& component) {
  // Returns both when there is nothing to do yet and when all went well; only a real failure gets
  // to the message below.
  if (component.isSketchBeingEdited() || component.generateTreadRunInfo() == ErrCode::ok) return;
  warn("failed to generate sketch infos", 5);
  component.getDocument()->postFailure(makeOwner<FailureMessage>(AscendraFailures::CannotDrawStairsError));
}

// -- Check of joins

CheckStairsRunAndLandingJoinInfoRegenStep::CheckStairsRunAndLandingJoinInfoRegenStep(ElementId component)
    : ComponentStepOf(Atom(StairsComponentAtom::joinCheck, component), {ErrCode::ok, "run or landing expected"}) {}

void CheckStairsRunAndLandingJoinInfoRegenStep::addParents(const StairsRunAndLanding& component,
                                                           Arr<Atom>& parents) const {
  // The check does nothing in this mode either, so it needs no parents.
  if (DebugModes::Stairs_DontSnapStairsComponent.isOn()) return;
  // A join can only be judged on finished shapes, so both the last geometry step and the solids of
  // a component are waited for.
  const auto addShape = [&](const StairsRunAndLanding& shaped) {
    parents.append(Atom(AtomKind::geomStep, shaped.getId(), shaped.getGeomSteps().lastBRepGStep()));
    parents.append(Atom(AtomKind::solidsDone2, shaped.getId()));
  };
  addShape(component);
  for (const StairsLogicJoin& join : component.getLogicJoinInfo().getAllJoins()) {
    // The same filter as in work: the joins whose peers are waited for here must be the ones
    // checked there.
    if (!join.leadsUp()) continue;
    const auto* peer = component.getOther<StairsRunAndLanding>(join.getPeerElementId());
    if (!peer) return warn("run or landing expected");
    addShape(*peer);
    // A level landing is also shaped by its automatic layout, so the check must not come before
    // that.
    if (const auto* landing = as<StairsLanding>(peer); landing && landing->isLevelLanding())
      parents.append(Atom(StairsComponentAtom::automaticLanding, peer->getId()));
  }
}

namespace {
// Puts the release off until after the execution, so that the joins do not change while the check
// goes through them.
class ReleaseJoinCallback : public AfterExecutionCallback {
 public:
  explicit ReleaseJoinCallback(const StairsLogicJoin& join) : m_release(join) {}
  Err run(ADocument* document) override { return m_release.execute(document); }

 private:
  UnJoinStairsRunAndLanding m_release;
};

// A landing that stood already has met the run by the way, and nobody asked for it.
bool wasMadeByTheWay(const StairsRunAndLanding& a, const StairsRunAndLanding& b) {
  const auto& landing = a.isLanding() ? a : b;
  const auto* before = as<StairsLanding>(a.getDocument()->undoStack().asBeforeTransaction(landing));
  // True only if the landing existed before the transaction and was not joined to this run then. A
  // new landing has no earlier state and gives false, as does a join that is older; in both cases
  // the user is told of the failure.
  return before && !before->getLogicJoinInfo().findPeer(a.isLanding() ? b.getId() : a.getId());
}
}  // namespace

void CheckStairsRunAndLandingJoinInfoRegenStep::work(StairsRunAndLanding& component) {
  if (DebugModes::Stairs_DontSnapStairsComponent.isOn()) return;
  for (const StairsLogicJoin& join : component.getLogicJoinInfo().getAllJoins()) {
    if (!join.leadsUp()) continue;
    const auto* peer = component.getOther<StairsRunAndLanding>(join.getPeerElementId());
    FailureDefinitionId failureId;
    if (!peer) {
      warn("Expect a valid pointer.");
    } else if (isBeingConverted(component) || isBeingConverted(*peer)) {
      continue;  // the landing gets its shape after this round
    } else if (!isValidLogicJoin(&component, join.getThisJoinEndType(), peer, join.getPeerJoinEndType(), &failureId)) {
      // A join that only came about in passing is dropped without a word; one the user had before
      // or asked for becomes an error.
      if (wasMadeByTheWay(component, *peer)) {
        component.getDocument()->postAfterExecutionCallback(makeOwner<ReleaseJoinCallback>(join));
        continue;
      }
      // The error names both components and carries the release of the join as its resolution, so
      // the user can choose to part them.
      auto failure = makeOwner<FailureMessage>(failureId, ElementIdSet{component.getId(), peer->getId()});
      failure->addResolution(FailureResolutionType::UnJoinRunAndLanding, makeOwner<UnJoinStairsRunAndLanding>(join));
      component.getDocument()->postError(std::move(failure));
    }
  }
}

// -- Supports

DetectOrphanedSupportRegenStep::DetectOrphanedSupportRegenStep(ElementId component)
    : ComponentStepOf(Atom(StairsComponentAtom::orphanedSupports, component), {ErrCode::ok, "No component found."}) {}

void DetectOrphanedSupportRegenStep::addParents(const StairsRunAndLanding& component, Arr<Atom>& parents) const {
  const ElementId id = component.getId();
  addSupportStyles(component, parents);
  // The sketch, the joins and the run's layout decide which edges can carry a support, and with
  // them whether an existing one still has its place.
  parents.append(Atom(StairsComponentAtom::sketch, id));
  parents.append(Atom(StairsComponentAtom::joins, id));
  if (component.isRun()) parents.append(Atom(StairsComponentAtom::runLayout, id));
  if (const auto* landing = as<StairsLanding>(&component); landing && landing->getIsAutomatic())
    parents.append(Atom(StairsComponentAtom::automaticLanding, id));
  // Without it a support whose path goes, with an edge of a landing that gets a run or a corner of a winder that gets
  // shorter, would count as deleted by the user.
  addSupportPathStep(component, parents);
  // The check asks each support whether its type is overridden, so a change of that has to bring
  // it back here.
  for (const ElementId support : component.getStringerArr())
    parents.append(Atom(AtomKind::parameter, support, SupportParameter::typeOverridden));
}

void DetectOrphanedSupportRegenStep::work(StairsRunAndLanding& component) {
  bool changed = false;
  // Goes through a copy, because setSupportExistenceStatusMap changes the component's own map
  // inside the loop.
  for (const auto& [tag, status] : StairsRunAndLanding::ExistenceMap(component.getSupportExistenceStatusMap())) {
    if (tag < 0) return warn("Invalid support ref curve tag.", 5);
    // Other states, such as a support waiting to be created, are left as they are.
    if (status != StairsSupportExistenceType::Existing) continue;
    // One with a type of its own also stays on a side without supports.
    const StairsSupport* support = component.getSupportFromTag(tag);
    const bool hasType = component.hasSupportTypeForTag(tag) || (support && support->getIsTypeOverridden());
    // To stay, a support needs both a path curve and a type. With a path and an overridden type it
    // stays though its side has none; once the path is gone it is reset, overridden or not.
    if (component.getSupportPathCurveFromTag(tag) && hasType) continue;
    // Back to automatic creation rather than deleted, so that the support can return when its edge
    // does.
    component.setSupportExistenceStatusMap(tag, StairsSupportExistenceType::AutoCreating);
    changed = true;
  }
  // Reports a run without changes, so that nothing needs to follow from it.
  setDidNothing(!changed);
}

StairsRunAndLandingAutoSupportRegenStep::StairsRunAndLandingAutoSupportRegenStep(ElementId component)
    : ComponentStepOf(Atom(StairsComponentAtom::automaticSupports, component),
                      {ErrCode::ok, "Invalid stairs component."}) {}

void StairsRunAndLandingAutoSupportRegenStep::addParents(const StairsRunAndLanding& component,
                                                         Arr<Atom>& parents) const {
  // Matches the condition in work, which posts nothing for a landing under conversion.
  if (isBeingConverted(component)) return;
  addSupportPathStep(component, parents);
  addSupportStyles(component, parents);
}

void StairsRunAndLandingAutoSupportRegenStep::work(StairsRunAndLanding& component) {
  // Transient components and those being turned into components get no supports from here. For the
  // rest only the callback is posted; making elements in the middle of the step would change the
  // document it is working through.
  if (!isBeingConverted(component) && !component.getIsComponentizing() && !component.isTransient())
    component.getDocument()->postAfterExecutionCallback(
        makeOwner<StairsRunAndLandingAutoSupportsCB>(component.getId()));
}

// -- Phases

SyncStairsComponentPhaseIdsWithStairsRegenStep::SyncStairsComponentPhaseIdsWithStairsRegenStep(ElementId element)
    : RegenStep(Atom(StairsComponentAtom::phases, element)) {}

// Built on RegenStep directly: one call both lists the parents and does the work, for the element
// whose id is in the step's own atom.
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
  // Transient components take no part in phases. getAllAtoms has the same condition, as an atom
  // without its step would have nothing to produce it.
  if (!isTransient()) steps.append(makeOwner<SyncStairsComponentPhaseIdsWithStairsRegenStep>(id));
  Element::getDetermRegenSteps(steps);
}

void StairsRunAndLanding::getAllAtoms(Arr<Atom>& atoms) const {
  using namespace StairsComponentAtom;
  // Has to be kept in line with the steps above. The atom for joins has no step there, but
  // DetectOrphanedSupportRegenStep depends on it, so it is listed too.
  for (const int kind : {orphanedSupports, treadRunInfo, joinCheck, automaticSupports, joins})
    atoms.append(Atom(kind, getId()));
  if (!isTransient()) atoms.append(Atom(phases, getId()));
  Element::getAllAtoms(atoms);
}
