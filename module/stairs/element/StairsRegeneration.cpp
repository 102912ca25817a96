// How a stairs takes part in regeneration and deletion.
#include "Lumora/Pick.h"
#include "Tarvek/Checks.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/DeletionArgs.h"
#include "frame/AtomKinds.h"
#include "frame/BuiltInParameters.h"
#include "frame/DLLAccess_AscendraDBImpl.h"
#include "stairs/component/StairsRunAndLanding.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsElementRegenSteps.h"
#include "stairs/element/StairsRailings.h"
#include "stairs/multistory/MultistoryStairs.h"
#include "stairs/multistory/MultistoryStairsMembership.h"
#include "stairs/solid/JoinedFloors.h"
#include "stairs/solid/JoinedGeometry.h"

// -- Atoms

void StairsElement::appendStairsElevationSpanAtomsWithoutLevelAtoms(Arr<Atom>* pParents) const {
  checks(FUNCTION_ID).notNull(pParents, "pParents");
  const auto parameter = [&](ElementId id, std::int64_t which) {
    pParents->append(Atom(AtomKind::parameter, id, which));
  };
  if (m_baseLevelId.isValid()) parameter(getId(), StairsParameter::baseLevelOffset);
  if (m_topLevelId.isValid()) parameter(getId(), StairsParameter::topLevelOffset);
  parameter(getTypeId(), StairsParameter::height);
  if (!m_topLevelId.isValid()) parameter(getId(), StairsParameter::height);
  parameter(getId(), StairsParameter::baseLevel);
  parameter(getId(), StairsParameter::topLevel);
}

// While a stairs is edited, no stairs follows the levels.
void StairsElement::appendStairsElevationSpanAtoms(Arr<Atom>* pParents) const {
  appendStairsElevationSpanAtomsWithoutLevelAtoms(pParents);
  if (getDocument() && getDocument()->inStairsEditMode()) return;
  for (ElementId level : {m_baseLevelId, m_topLevelId})
    if (level.isValid()) pParents->append(Atom(AtomKind::levelHeight, level));
}

void StairsElement::appendElevationSpanParents(Arr<Atom>& parents) const {
  appendStairsElevationSpanAtomsWithoutLevelAtoms(&parents);
  for (ElementId level : {m_baseLevelId, m_topLevelId})
    if (level.isValid()) parents.append(Atom(AtomKind::levelHeightForStairs, level));
}

void StairsElement::appendRiserElevationAtoms(Arr<Atom>& parents) const {
  for (std::int64_t parameter : {StairsParameter::baseLevel, StairsParameter::baseLevelOffset})
    parents.append(Atom(AtomKind::parameter, getId(), parameter));
  if (m_baseLevelId.isValid()) parents.append(Atom(AtomKind::levelHeight, m_baseLevelId));
  parents.append(Atom(AtomKind::parameter, getId(), StairsParameter::actualRiserHeight));
}

void StairsElement::getFinishParents(Arr<Atom>* parentAtoms) const {
  checks(FUNCTION_ID).notNull(parentAtoms, "parentAtoms");
  ElementIdSet content;
  getStairsContentIds(&content);
  for (ElementId id : content) parentAtoms->append(Atom(AtomKind::element, id));
}

// -- Steps

void StairsElement::getDetermRegenSteps(OwnerArr<RegenStep>& steps) const {
  const ElementId id = getId();
  const Atom riserHeight(AtomKind::parameter, id, StairsParameter::actualRiserHeight);
  const auto passOn = [&](const Atom& atom, Arr<Atom> parents) {
    steps.append(makeOwner<DoNothingStep>(atom, std::move(parents)));
  };

  Arr<Atom> span;
  appendElevationSpanParents(span);
  if (isInEditMode()) span.append(Atom(AtomKind::parameter, m_typeId, StairsParameter::maxRiserHeight));
  passOn(Atom(StairsAtom::elevationSpan, id), std::move(span));

  steps.append(createStairsElementActualNumberOfRisersRegenStep(id));
  if (m_topLevelId.isValid()) steps.append(createStairsElementStairsHeightRegenStep(id));
  steps.append(createStairsElementCheckCalcRuleRegenStep(id));
  steps.append(createStairsElementCheckIntegrityRegenStep(id));
  steps.append(createStairsHideSharedRegenGStep(id));

  Arr<Atom> elevations;
  appendRiserElevationAtoms(elevations);
  passOn(Atom(StairsAtom::riserElevations, id), std::move(elevations));
  passOn(Atom(AtomKind::parameter, id, StairsParameter::desiredNumberOfRisers), {riserHeight});

  Arr<Atom> fitted;
  for (const StairsRunAndLanding* component : runsAndLandings())
    fitted.append(Atom(component->getSketchId().isValid() ? StairsComponentAtom::sketch
                       : component->isRun()               ? StairsComponentAtom::runPath
                                                          : StairsComponentAtom::landingShape,
                       component->getId()));
  passOn(Atom(StairsAtom::fittedToTreadDepth, id), std::move(fitted));

  if (MultistoryStairsMembership::isAMember(this)) {
    steps.append(createUpdateMultistoryStairsWhenElevationChangedRegenStep(id));
    // A pinned member keeps its risers when a level moves: the storeys that change are unpinned first.
    Arr<Atom> ownSpan;
    if (getIsPinned()) appendStairsElevationSpanAtomsWithoutLevelAtoms(&ownSpan);
    passOn(Atom(StairsAtom::pinned, id), std::move(ownSpan));
  }
  Element::getDetermRegenSteps(steps);
}

void StairsElement::propagateStep(const Atom& fired, RegenStepRepository& repository, bool flag, int level) {
  Element::propagateStep(fired, repository, flag, level);
  if (flag) return;
  switch (fired.kind) {
    case StairsAtom::elevationSpan:
      if (getIsPinned() && !isInEditMode()) break;
      [[fallthrough]];
    case StairsAtom::pinned:
      repository.addStep(createStairsElementRiserHeightRegenStep(getId()), getDocAccess());
      break;
    case StairsAtom::riserElevations:
      offerElevationSteps(repository);
      break;
    case AtomKind::parameter:
      if (fired.third == StairsParameter::actualTreadDepth) offerTreadDepthSteps(repository);
      break;
  }
}

static void offerAll(OwnerArr<RegenStep>& steps, RegenStepRepository& repository, const ControlledDocAccess& access) {
  for (Owner<RegenStep>& step : steps) repository.addStep(std::move(step), access);
}

void StairsElement::offerElevationSteps(RegenStepRepository& repository) const {
  OwnerArr<RegenStep> steps;
  for (const StairsRunAndLanding* component : runsAndLandings()) component->appendElevationSteps(steps);
  offerAll(steps, repository, getDocAccess());
}

// From the lowest component along the joins, then from the lowest of those that were not reached.
void StairsElement::offerTreadDepthSteps(RegenStepRepository& repository) const {
  OwnerArr<RegenStep> steps;
  ElementIdSet remaining;
  for (const StairsRunAndLanding* component : runsAndLandings()) remaining.insert(component->getId());
  const auto heightOf = [&](ElementId id) { return getOther<StairsRunAndLanding>(id)->getMinHeight(); };
  while (!remaining.empty())
    appendStepsAlongJoins(*std::ranges::min_element(remaining, {}, heightOf), invalidElementId, remaining, steps);
  offerAll(steps, repository, getDocAccess());
}

void StairsElement::appendStepsAlongJoins(ElementId first, ElementId neighbourOfFirst, ElementIdSet& remaining,
                                          OwnerArr<RegenStep>& steps) const {
  // Each component with the neighbour from which it was reached, in ascending order.
  crs::Map<ElementId, ElementId> reached{{first, neighbourOfFirst}};
  remaining.erase(first);
  while (!reached.empty()) {
    crs::Map<ElementId, ElementId> next;
    for (const auto& [id, neighbour] : reached) {
      const auto* component = getOther<StairsRunAndLanding>(id);
      component->appendTreadDepthStep(neighbour, steps);
      for (const StairsLogicJoin& join : component->getLogicJoinInfo().getAllJoins())
        if (remaining.erase(join.getPeerElementId())) next[join.getPeerElementId()] = id;
    }
    reached = std::move(next);
  }
}

Err StairsElement::finishOrGetParents(Arr<Atom>* parents) {
  if (parents) {
    getFinishParents(parents);
    parents->append(Atom(AtomKind::element, m_typeId));  // whose cut mark gives the kept cut lines
    for (ElementId floor : getStairsCleanPairPartners(*this)) parents->append(Atom(AtomKind::element, floor));
    // It says how often the stairs is repeated.
    if (m_multistoryUpToLevelId.isValid()) parents->append(Atom(AtomKind::levelHeight, m_multistoryUpToLevelId));
  } else {
    createModelGRep();
    updateCannotExtendToFloorWarnings(this);
    if (getMultistoryStairs()) updateInstancesUpToLevel();
  }
  return Element::finishOrGetParents(parents);
}

// -- Deletion

void StairsElement::addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                                       ElementIdSet* weak) const {
  if (weak)
    for (ElementId railing : m_registeredRailings) weak->insert(railing);
  if (strong) strong->insert(m_baseLevelId);
  if (ElementIdSet* upperLevels = args.getForCopy() ? strong : weak)
    for (ElementId level : {m_topLevelId, m_multistoryUpToLevelId})
      if (level.isValid()) upperLevels->insert(level);
  Element::addDeletionParents(args, strong, sets, weak);
}

void StairsElement::updateForDeletion(UpdateForDeletionArgs* args, const ElementIdPredicate& isDeleted,
                                      ADocument* document) {
  if (isDeleted(m_topLevelId)) setTopLevelId_(invalidElementId);
  if (isDeleted(m_multistoryUpToLevelId)) setMultistoryUpToLevelId(invalidElementId);
  if (std::any_of(m_registeredRailings.begin(), m_registeredRailings.end(), isDeleted))
    std::erase_if(getRegisteredRailingsForWrite(), isDeleted);
  // A copy is asked before it has its id.
  const bool losesComponents = !args && std::ranges::any_of(getStairsRunsAndLandings(), isDeleted);
  Element::updateForDeletion(args, isDeleted, document);
  if (losesComponents) changeField(m_numberOfRisersAsked, 0);  // it was asked of all of them
}

// The others of a multistory stairs follow its standard stairs, as long as they stay.
static bool leadsOtherMembers(const StairsElement& stairs, const ElementIdPredicate& isDeleted) {
  const auto* multistory = stairs.getOther<MultistoryStairs>(stairs.getMultistoryStairsId());
  return multistory && multistory->getStandardStairsId() == stairs.getId() && !isDeleted(multistory->getId()) &&
         std::ranges::any_of(multistory->getAllStairsIds(),
                             [&](ElementId id) { return id != stairs.getId() && !isDeleted(id); });
}

bool DLLAccess_AscendraDBImpl::canDeleteStairs(const ADocument* document, ElementId stairsId) const {
  const auto* stairs = document ? document->get<StairsElement>(stairsId) : nullptr;
  return !stairs || !leadsOtherMembers(*stairs, [](ElementId) { return false; });
}

// The stairs under edit as a whole stays. Any member may go with its base level.
bool StairsElement::canDeletePick(const Pick& pick, const PickPredicate& deleted, const PickPredicate& picked,
                                  AString* message) const {
  if (isElemPick(pick) && isInEditMode()) return false;
  if (!deleted.isPicked(m_baseLevelId) &&
      leadsOtherMembers(*this, [&](ElementId id) { return deleted.isPicked(id); })) {
    if (message) message->loadString({"IDS_CANT_DELETE_STANDARD_STAIRS_IN_MS"});
    return false;
  }
  if (message && deleted.isPicked(m_baseLevelId) && getMultistoryStairsId().isValid() && getNumberOfInstances() > 0)
    message->loadString({"IDS_WARN_DELETE_MEMBER_STAIRS", 57287});
  return Element::canDeletePick(pick, deleted, picked, message);
}

void StairsElement::addCopyChildren(const CopyArgs& args, ElementIdSet& children) const {
  Element::addCopyChildren(args, children);
  for (ElementId railing : RailingUtils::getHostedRailings(*this)) children.insert(railing);
}

bool StairsElement::canRefViolateDesignOptionRules(const Element* referenced) const {
  return (referenced && std::ranges::count(m_registeredRailings, referenced->getId())) ||
         Element::canRefViolateDesignOptionRules(referenced);
}
