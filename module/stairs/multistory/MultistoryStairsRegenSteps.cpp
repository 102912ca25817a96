// How a multistory stairs follows its levels and its members. Steps only look; their callbacks change the members.
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Command.h"
#include "TolvaneDB/CopyElements.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/FailureResolution.h"
#include "TolvaneDB/RegenStep.h"
#include "Velkin/Level.h"
#include "frame/AscendraFailures.h"
#include "frame/AtomKinds.h"
#include "frame/Warn.h"
#include "stairs/component/AscendraBasicWarning.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/multistory/FixRunAndLandingElevationCB.h"
#include "stairs/multistory/Members.h"
#include "stairs/multistory/MultistoryStairs.h"
#include "stairs/multistory/MultistoryStairsEditModeMgrs.h"
#include "stairs/multistory/Storeys.h"

namespace {

class UpdateTreadDepthCB : public AfterExecutionCallback {
 public:
  explicit UpdateTreadDepthCB(ElementId multistoryId) : m_multistoryId(multistoryId) {}
  Err run(ADocument* document) override {
    const auto* multistory = document->get<MultistoryStairs>(m_multistoryId);
    if (!multistory) return warnAnd("Where is the MultistoryStairs?");
    const Arr<StairsElement*> members = multistory->getAllStairs();
    // Those that took risers at their foot keep another riser in its place, and are aligned again. What the user moved
    // aside stays there.
    Arr<const StairsElement*> aligned;
    for (const StairsElement* stairs : members)
      if (const auto way = multistory->getAlignWithFirstRiser() ? findWayToFirstRiser(*stairs) : std::nullopt;
          way && vecLength(*way) < vertexTolerance)
        aligned.append(stairs);
    for (StairsElement* stairs : members) stairs->setActualTreadDepth(multistory->getActualTreadDepth());
    for (const StairsElement* stairs : aligned)
      stairs->getDocAccess().addStepIfConsistent(createAlignWithFirstRiserRegenStep(stairs->getId()));
    return ErrCode::ok;
  }

 private:
  ElementId m_multistoryId;
};

// Each of the levels gets a stairs of its own up to the next level; one that has no level above it any more goes. So
// does a level that was the highest and has another above it now. The dividing levels and the members are those that
// the step saw: some levels are forgotten at their finish.
class UnPinStairsCallBack : public AfterExecutionCallback {
 public:
  UnPinStairsCallBack(const MultistoryStairs& multistory, ElementIdSet levels, ElementIdSet dividingLevels)
      : m_multistoryId(multistory.getId()),
        m_levels(std::move(levels)),
        m_dividingLevels(std::move(dividingLevels)),
        m_emptyLevels(multistory.getExcludedBaseLevelIds()),
        m_members(multistory) {}

  Err run(ADocument* document) override {
    auto* multistory = document->get<MultistoryStairs>(m_multistoryId);
    if (!multistory) return warnAnd("Where is the MultistoryStairs?");
    ElementIdSet updated;
    for (ElementId level : m_levels) {
      const StairsElement* member = multistory->getStairsOnLevel(level);
      if (!member) continue;
      ElementId holder;
      StairsElement* stairs = multistory->unpinInternal(level, &holder, nullptr, &m_dividingLevels);
      if (!stairs) return ErrCode::failed;
      m_members.addSplit(stairs->getId(), holder);
      stairs->setTopLevelId_(Storeys::findLevelAbove(*document, m_dividingLevels, level));
      if (stairs->getTopLevelId().isValid()) {
        updated.insert(stairs->getId());
        continue;
      }
      // It goes, so it does not matter that its top is not above its base any more.
      withdrawFailure(*document, FailureMessage(AscendraFailures::StairsTopLowerThanBaseFailure, stairs->getId()));
      if (stairs->getId() == multistory->getStandardStairsId()) {
        document->deleteElementDeferred(m_multistoryId);
        return ErrCode::ok;
      }
      leavePathsInFloorPlans(*stairs);
      m_members.addSplit(stairs->getId(), m_multistoryId);
      document->deleteElementDeferred(stairs->getId());
    }
    if (!updated.empty())
      document->postError(makeOwner<FailureMessage>(AscendraFailures::StairsAreUpdatedDueToLevelHeightChange, updated));
    if (const Err err = fillNewStoreys(*document)) return err;
    m_members.sharePaths(*document);
    return ErrCode::ok;
  }

 private:
  Err fillNewStoreys(ADocument& document) const {
    const auto* multistory = document.get<MultistoryStairs>(m_multistoryId);
    const Arr<ElementId> levels = Storeys::sorted(document, m_dividingLevels);
    ElementIdSet served = m_emptyLevels;
    for (ElementId level : levels)
      if (multistory->findStairsOnLevel(level)) served.insert(level);
    const auto isServed = [&](const auto& storey) { return served.contains(storey.first); };
    if (std::ranges::all_of(Storeys::between(document, levels), isServed)) return ErrCode::ok;
    // The new stairs are copies, so the members must have settled.
    if (const Err err = document.regenerate("UnPinStairsCallBack")) return err;
    auto* settled = document.get<MultistoryStairs>(m_multistoryId);
    return settled ? settled->alignStairsToLevelsWithInstances(levels, served) : ErrCode::ok;
  }

  ElementId m_multistoryId;
  ElementIdSet m_levels, m_dividingLevels, m_emptyLevels;
  ChangingMembers m_members;
};

class MultistoryStairsRegenStep : public RegenStep {
  RUNTIME_CLASS(MultistoryStairsRegenStep, RegenStep)
 public:
  using RegenStep::RegenStep;

  Err execute(const ControlledDocAccess& access, Arr<Atom>* parents) final {
    const auto* multistory = as<MultistoryStairs>(access.getElement(getAtom().id));
    if (!multistory) return warnAnd("Where is the MultistoryStairs?");
    if (!parents) return run(*multistory, *access.getDocument());
    addParents(*multistory, *parents);
    return ErrCode::ok;
  }

 protected:
  virtual void addParents(const MultistoryStairs&, Arr<Atom>&) const {}
  virtual Err run(const MultistoryStairs& multistory, ADocument& document) const = 0;
};

class UpdateTreadDepthForMultistoryStairsRegenStep : public MultistoryStairsRegenStep {
  RUNTIME_CLASS(UpdateTreadDepthForMultistoryStairsRegenStep, MultistoryStairsRegenStep)
 public:
  explicit UpdateTreadDepthForMultistoryStairsRegenStep(ElementId id)
      : MultistoryStairsRegenStep(Atom(AtomKind::parameter, id, MultistoryStairsParameter::actualTreadDepth)) {}

 protected:
  Err run(const MultistoryStairs& multistory, ADocument& document) const override {
    document.postAfterExecutionCallback(makeOwner<UpdateTreadDepthCB>(multistory.getId()));
    return ErrCode::ok;
  }
};

class MultistoryStairsCheckIntegrityRegenStep : public MultistoryStairsRegenStep {
  RUNTIME_CLASS(MultistoryStairsCheckIntegrityRegenStep, MultistoryStairsRegenStep)
 public:
  explicit MultistoryStairsCheckIntegrityRegenStep(ElementId id)
      : MultistoryStairsRegenStep(Atom(MultistoryStairsAtom::integrity, id)) {}

  // By then the components lie where their levels want them.
  void getOrderOnlyParents(const ControlledDocAccess& access, Arr<Atom>& atoms) const override {
    if (const auto* multistory = as<MultistoryStairs>(access.getElement(getAtom().id)))
      atoms.append(Atom(StairsAtom::integrity, multistory->getStandardStairsId()));
  }

 protected:
  Err run(const MultistoryStairs& multistory, ADocument& document) const override {
    const ElementId id = multistory.getId();
    if (isMultistoryStairsInEditing(&document, id)) return ErrCode::ok;
    const auto* standard = document.get<StairsElement>(multistory.getStandardStairsId());
    if (!standard) return warnAnd("Where is the standard stair?");
    double top = 0, bottom = 0;
    standard->getTopAndBottomComponents(nullptr, nullptr, &top, &bottom);
    AscendraBasicWarning(id, AscendraBasicWarning::MultistoryStandardStairTopEndExceedsOrNotReach)
        .updateWarning(&document, !doublesAlmostEqual(top, standard->getStairsTopElevation()));
    AscendraBasicWarning(id, AscendraBasicWarning::MultistoryStandardStairBottomEndExceedsOrNotReach)
        .updateWarning(&document, !doublesAlmostEqual(bottom, standard->getStairsBottomElevation()));
    return ErrCode::ok;
  }
};

// Runs before the risers of the members follow their levels, so these still tell for what height they were made.
class MultistoryStairsUnpinStairsOnLevelElevationChangeRegenStep : public MultistoryStairsRegenStep {
  RUNTIME_CLASS(MultistoryStairsUnpinStairsOnLevelElevationChangeRegenStep, MultistoryStairsRegenStep)
 public:
  explicit MultistoryStairsUnpinStairsOnLevelElevationChangeRegenStep(ElementId id)
      : MultistoryStairsRegenStep(Atom(MultistoryStairsAtom::memberElevations, id)) {}

 protected:
  static ElementIdSet levelsOf(const MultistoryStairs& multistory) {
    ElementIdSet candidates = multistory.getConnectedAndExcludedLevels(), levels;
    // A member that has just lost its last instance still knows where that ended.
    for (const StairsElement* stairs : multistory.getAllStairs()) candidates.insert(stairs->getInstancesUpToLevelId());
    for (ElementId level : candidates)
      if (level.isValid() && !ElementCutting::isDummyParent(multistory.getDocument(), level)) levels.insert(level);
    return levels;
  }

  void addParents(const MultistoryStairs& multistory, Arr<Atom>& parents) const override {
    for (ElementId level : levelsOf(multistory)) parents.append(Atom(AtomKind::levelHeight, level));
  }

  Err run(const MultistoryStairs& multistory, ADocument& document) const override {
    const ElementIdSet levels = levelsOf(multistory);
    const auto storeys = Storeys::between(document, Storeys::sorted(document, levels));
    ElementIdSet changed;
    for (const StairsElement* stairs : multistory.getAllStairs()) {
      // Outside the edit mode a sketch is open only for a moment, while a landing turns into a sketched one.
      if (stairs->isInEditMode() && StairsUtils::isStairsInSketchEditMode(&document, stairs->getId())) {
        document.postError(makeOwner<FailureMessage>(AscendraFailures::CannotProcessInStairsSketchEditMode));
        return ErrCode::ok;
      }
      // Without runs it fits any storey that has a level above.
      if (stairs->getStairsRunsAndLandings().empty() && stairs->getTopLevelId().isValid()) continue;
      const double built = stairs->getHeightOfRisers() - stairs->getTopLevelOffset() + stairs->getBaseLevelOffset();
      for (ElementId level : Members::placementLevels(*stairs))
        if (const Storeys::Storey* storey = storeys.lookup(level);
            !storey || !doublesAlmostEqual(storey->height, built) ||
            (level == stairs->getBaseLevelId() && storey->top != stairs->getTopLevelId()))
          changed.insert(level);
    }
    if (!changed.empty())
      document.postAfterExecutionCallback(makeOwner<UnPinStairsCallBack>(multistory, changed, levels));
    return ErrCode::ok;
  }
};

RUNTIME_CLASS_TEST_ONLY(MultistoryStairsRegenStep)
RUNTIME_CLASS_TEST_ONLY(UpdateTreadDepthForMultistoryStairsRegenStep)
RUNTIME_CLASS_TEST_ONLY(MultistoryStairsCheckIntegrityRegenStep)
RUNTIME_CLASS_TEST_ONLY(MultistoryStairsUnpinStairsOnLevelElevationChangeRegenStep)

}  // namespace

void MultistoryStairs::getAllAtoms(Arr<Atom>& atoms) const {
  atoms.append(Atom(MultistoryStairsAtom::integrity, getId()));
  atoms.append(Atom(MultistoryStairsAtom::memberElevations, getId()));
  Element::getAllAtoms(atoms);
}

void MultistoryStairs::getDetermRegenSteps(OwnerArr<RegenStep>& steps) const {
  steps.append(makeOwner<UpdateTreadDepthForMultistoryStairsRegenStep>(getId()));
  steps.append(makeOwner<MultistoryStairsCheckIntegrityRegenStep>(getId()));
  steps.append(makeOwner<MultistoryStairsUnpinStairsOnLevelElevationChangeRegenStep>(getId()));
  Element::getDetermRegenSteps(steps);
}

// -- Finish

Err MultistoryStairs::finishOrGetParents(Arr<Atom>* parents) {
  if (parents) {
    for (ElementId id : getAllMemberIds()) parents->append(Atom(AtomKind::element, id));
    return Element::finishOrGetParents(parents);
  }
  if (getMember(m_standardStairsId)) {
    updateDataOnFinish();
    createModelGRep();
  } else {
    getDocument()->deleteElementDeferred(getId());
  }
  postOverlappingMembers();
  return Element::finishOrGetParents(parents);
}

// No level is excluded that has a stairs or lies above the highest member, and of several in a row only the lowest.
void MultistoryStairs::updateDataOnFinish() {
  if (m_excludedBaseLevelIds.empty()) return;
  double highest = std::numeric_limits<double>::lowest();
  for (const StairsElement* stairs : getAllStairs())
    for (ElementId id : Members::placementLevels(*stairs))
      if (const auto* level = getOther<Level>(id); level && !level->isDummy())
        highest = std::max(highest, level->getElevation());

  ElementIdSet remaining;
  bool isAboveExcluded = false;
  for (ElementId id : Storeys::sorted(*getDocument(), getConnectedAndExcludedLevels())) {
    const bool isExcluded = m_excludedBaseLevelIds.contains(id) && !findStairsOnLevel(id);
    const auto* level = getOther<Level>(id);
    if (isExcluded && !isAboveExcluded && !(level && level->getElevation() > highest)) remaining.insert(id);
    isAboveExcluded = isExcluded;
  }
  changeField(m_excludedBaseLevelIds, remaining);
}

void MultistoryStairs::postOverlappingMembers() const {
  ElementIdSet taken, failing;
  for (const StairsElement* stairs : getAllStairs())
    for (ElementId level : Members::placementLevels(*stairs))
      if (!taken.insert(level).second) failing.insert(stairs->getId());
  if (failing.empty()) return;
  auto failure = makeOwner<FailureMessage>(AscendraFailures::StairsAlreadyAttachedToCurrentLevel, failing);
  failure->addResolution(FailureResolutionType::DeleteElements, makeOwner<DeleteElements>(failing));
  getDocument()->postFailure(std::move(failure));
}

// -- Deletion

void MultistoryStairs::addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                                          ElementIdSet* weak) const {
  Element::addDeletionParents(args, strong, sets, weak);
  if (strong) strong->insert(m_refLevelId);
  if (!weak) return;
  for (ElementId level : m_excludedBaseLevelIds) weak->insert(level);
  for (ElementId stairs : getAllStairsIds()) weak->insert(stairs);
}

// On the next of the levels that stay.
bool MultistoryStairs::hasStairsBelow(ElementId level, const ElementIdPredicate& isDeleted) const {
  Arr<ElementId> levels = Storeys::sorted(*getDocument(), getConnectedAndExcludedLevels());
  levels.erase(std::ranges::find(levels, level), levels.end());
  std::erase_if(levels, isDeleted);
  const StairsElement* below = levels.empty() ? nullptr : getStairsOnLevel(levels.back());
  return below && !isDeleted(below->getId());
}

// The levels of a deleted member stay empty.
void MultistoryStairs::updateForDeletion(UpdateForDeletionArgs* args, const ElementIdPredicate& isDeleted,
                                         ADocument* document) {
  // The standard stairs may only go with its type, and the others have another one.
  const StairsElement* standard = getMember(m_standardStairsId);
  bool needsStandard = standard && isDeleted(standard->getId()) && isDeleted(standard->getTypeId());
  ElementIdSet orphans, occupied, excluded;
  for (const StairsElement* stairs : args ? Arr<StairsElement*>() : getAllStairs()) {
    const bool dies = isDeleted(stairs->getId());
    if (!dies && std::exchange(needsStandard, false)) setStandardStairsId(stairs->getId());
    for (ElementId level : Members::placementLevels(*stairs)) (dies ? orphans : occupied).insert(level);
    if (!dies || !isDeleted(stairs->getBaseLevelId())) continue;
    markAtomTouched(MultistoryStairsAtom::memberElevations);
    // The storey below grows up to this one, which may be connected by nothing else, and is shown in its plans.
    if (stairs->getTopLevelId().isValid()) orphans.insert(stairs->getTopLevelId());
    if (hasStairsBelow(stairs->getBaseLevelId(), isDeleted)) leavePathsInFloorPlans(*stairs, isDeleted);
  }
  for (ElementId level : orphans)
    if (!occupied.contains(level) && !isDeleted(level)) excluded.insert(level);
  for (ElementId level : m_excludedBaseLevelIds)
    if (!isDeleted(level)) excluded.insert(level);
  changeField(m_excludedBaseLevelIds, excluded);
  Element::updateForDeletion(args, isDeleted, document);
}
