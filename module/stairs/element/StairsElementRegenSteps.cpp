#include "stairs/element/StairsElementRegenSteps.h"

#include "TolvaneDB/ADocument.h"
#include "frame/AscendraFailures.h"
#include "frame/AtomKinds.h"
#include "frame/BuiltInParameters.h"
#include "frame/PostFailure.h"
#include "frame/Warn.h"
#include "stairs/component/AscendraBasicWarning.h"
#include "stairs/component/StairsRunAndLanding.h"
#include "stairs/element/RiserCount.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsType.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/multistory/FixRunAndLandingElevationCB.h"
#include "stairs/multistory/MultistoryStairsMembership.h"
#include "stairs/run/StairsRun.h"

namespace {

Atom parameterOf(ElementId id, std::int64_t parameter) { return Atom(AtomKind::parameter, id, parameter); }

// Whatever changes in a run or landing, and which of them there are.
void addComponents(const StairsElement& stairs, Arr<Atom>& parents) {
  parents.append(Atom(AtomKind::groupMembers, stairs.getId()));
  for (ElementId id : stairs.getStairsRunsAndLandings())
    if (stairs.getOther<StairsRunAndLanding>(id)) parents.append(Atom(AtomKind::element, id));
}

void keepWarning(const StairsElement& stairs, ElementId id, AscendraBasicWarning::Type type, bool condition) {
  AscendraBasicWarning(id, type).updateWarning(stairs.getDocAccess(), condition);
}

// What the steps of a stairs share: they look it up by the id in their atom.
class StairsElementRegenStep : public RegenStep {
  RUNTIME_CLASS(StairsElementRegenStep, RegenStep)
 public:
  using RegenStep::RegenStep;
  Err execute(const ControlledDocAccess& access, Arr<Atom>* parents) final {
    auto* stairs = as<StairsElement>(access.getElement(getAtom().id));
    if (!stairs) return answerWithoutStairs();
    if (!parents) return run(*stairs);
    addParents(*stairs, *parents);
    return ErrCode::ok;
  }

 protected:
  virtual void addParents(const StairsElement& stairs, Arr<Atom>& parents) const = 0;
  virtual Err run(StairsElement& stairs) const = 0;
  virtual Err answerWithoutStairs() const { return warnAnd("Where is the stairs?"); }
};

class StairsElementStairsHeightRegenStep : public StairsElementRegenStep {
  RUNTIME_CLASS(StairsElementStairsHeightRegenStep, StairsElementRegenStep)
 public:
  using StairsElementRegenStep::StairsElementRegenStep;

 protected:
  void addParents(const StairsElement& stairs, Arr<Atom>& parents) const override {
    const ElementId id = stairs.getId();
    if (stairs.getBaseLevelId().isValid()) {
      parents.append(parameterOf(id, StairsParameter::baseLevel));
      parents.append(parameterOf(id, StairsParameter::baseLevelOffset));
      parents.append(Atom(AtomKind::levelHeight, stairs.getBaseLevelId()));
    }
    parents.append(parameterOf(id, StairsParameter::topLevel));
    parents.append(parameterOf(id, StairsParameter::topLevelOffset));
    parents.append(Atom(AtomKind::levelHeight, stairs.getTopLevelId()));
  }

  Err run(StairsElement& stairs) const override {
    if (!stairs.getTopLevelId().isValid()) return ErrCode::ok;
    const double height = stairs.getStairsTopElevation() - stairs.getStairsBottomElevation();
    if (height < RiserCount::leastRiserHeight)
      postFailure(stairs, AscendraFailures::StairsTopLowerThanBaseFailure);
    else
      stairs.setStairsHeight_(height);
    return ErrCode::ok;
  }
};

class StairsElementRiserHeightRegenStep : public StairsElementRegenStep {
  RUNTIME_CLASS(StairsElementRiserHeightRegenStep, StairsElementRegenStep)
 public:
  using StairsElementRegenStep::StairsElementRegenStep;

  // Its multistory stairs asks first for which height a member was made.
  void getOrderOnlyParents(const ControlledDocAccess& access, Arr<Atom>& atoms) const override {
    const auto* stairs = as<StairsElement>(access.getElement(getAtom().id));
    const ElementId multistoryStairs = stairs ? stairs->getMultistoryStairsId() : invalidElementId;
    if (multistoryStairs.isValid()) atoms.append(Atom(MultistoryStairsAtom::memberElevations, multistoryStairs));
  }

 protected:
  void addParents(const StairsElement& stairs, Arr<Atom>& parents) const override {
    parents.append(Atom(AtomKind::type, stairs.getId()));
    if (stairs.isInEditMode()) parents.append(parameterOf(stairs.getTypeId(), StairsParameter::maxRiserHeight));
    if (stairs.getIsPinned())
      stairs.appendStairsElevationSpanAtomsWithoutLevelAtoms(&parents);
    else
      stairs.appendElevationSpanParents(parents);
    parents.append(Atom(StairsAtom::pinned, stairs.getId()));
  }

  Err run(StairsElement& stairs) const override {
    const StairsType* type = stairs.getStairsType();
    if (!type) return ErrCode::failed;
    if (type->getMaxRiserHeight() <= almostZero) return warnAnd("Max riser height is invalid.", ErrCode::ok);
    if (stairs.getStairsHeight() < almostZero) return ErrCode::ok;

    if (stairs.getUserChangedRiserHeight()) {
      stairs.setUserChangedRiserHeight(false);
      // Without components the riser height that the user gave stays this once.
      if (!MultistoryStairsMembership::isAMember(&stairs) && stairs.getStairsRunsAndLandings().empty())
        return ErrCode::ok;
    }
    // What only moved keeps its risers, though a new stairs of that height might have others.
    if (!stairs.hasRisersOfItsHeight() || stairs.isInEditMode()) stairs.followHeight();
    return ErrCode::ok;
  }
};

class StairsElementActualNumberOfRisersRegenStep : public StairsElementRegenStep {
  RUNTIME_CLASS(StairsElementActualNumberOfRisersRegenStep, StairsElementRegenStep)
 public:
  using StairsElementRegenStep::StairsElementRegenStep;

 protected:
  void addParents(const StairsElement& stairs, Arr<Atom>& parents) const override { addComponents(stairs, parents); }

  Err run(StairsElement& stairs) const override {
    // While levels pass each other a stairs may end below its base. What its components span then is no number of
    // risers.
    if (stairs.getStairsTopElevation() < stairs.getStairsBottomElevation()) return ErrCode::ok;
    stairs.setActualNumberOfRisers(stairs.countRisersSpanned());
    return ErrCode::ok;
  }
};

class StairsElementCheckCalcRuleRegenStep : public StairsElementRegenStep {
  RUNTIME_CLASS(StairsElementCheckCalcRuleRegenStep, StairsElementRegenStep)
 public:
  using StairsElementRegenStep::StairsElementRegenStep;

 protected:
  void addParents(const StairsElement& stairs, Arr<Atom>& parents) const override {
    const ElementId id = stairs.getId();
    parents.append(Atom(AtomKind::type, id));
    for (std::int64_t limit :
         {StairsParameter::maxRiserHeight, StairsParameter::minTreadDepth, StairsParameter::minRunWidth})
      parents.append(parameterOf(stairs.getTypeId(), limit));
    parents.append(parameterOf(id, StairsParameter::actualRiserHeight));
    parents.append(parameterOf(id, StairsParameter::actualTreadDepth));
    parents.append(Atom(AtomKind::groupMembers, id));  // the first run and the last one
    for (ElementId run : stairs.getStairsRuns())
      if (!stairs.getOther<StairsRun>(run)->isSketchedRun())
        parents.append(parameterOf(run, RunParameter::actualRunWidth));
  }

  Err run(StairsElement& stairs) const override {
    const StairsType* type = stairs.getStairsType();
    if (!type) return ErrCode::failed;
    keepWarning(stairs, stairs.getId(), AscendraBasicWarning::ActualRiserHeightGreaterThanMaximum,
                RiserCount::isHigher(stairs.getActualRiserHeight(), type->getMaxRiserHeight()));
    for (ElementId id : stairs.getStairsRuns()) {
      const auto* run = stairs.getOther<StairsRun>(id);
      keepWarning(stairs, id, AscendraBasicWarning::ActualRunWidthLessThanMinimum,
                  !run->isSketchedRun() && type->isRunTooNarrow(run->getActualRunWidth()));
    }
    keepWarning(stairs, stairs.getId(), AscendraBasicWarning::ActualTreadDepthLessThanMinimum,
                StairsUtils::hasComponentRun(&stairs) && type->isTreadTooShallow(stairs.getActualTreadDepth()));
    return ErrCode::ok;
  }
};

// Sleeps while the stairs is edited: nobody wants to hear then that it is unfinished.
class StairsElementCheckIntegrityRegenStep : public StairsElementRegenStep {
  RUNTIME_CLASS(StairsElementCheckIntegrityRegenStep, StairsElementRegenStep)
 public:
  using StairsElementRegenStep::StairsElementRegenStep;

 protected:
  void addParents(const StairsElement& stairs, Arr<Atom>& parents) const override {
    if (stairs.isInEditMode()) return;
    const ElementId id = stairs.getId();
    stairs.appendElevationSpanParents(parents);
    for (std::int64_t parameter : {StairsParameter::actualNumberOfRisers, StairsParameter::desiredNumberOfRisers,
                                   StairsParameter::actualRiserHeight})
      parents.append(parameterOf(id, parameter));
    parents.append(Atom(StairsAtom::editingFinished, id));
    // Joins may come and go while the number of risers stays.
    parents.append(Atom(AtomKind::groupMembers, id));
    for (ElementId component : stairs.getStairsRunsAndLandings())
      parents.append(Atom(StairsComponentAtom::joins, component));
    if (MultistoryStairsMembership::isAMember(&stairs)) parents.append(Atom(StairsAtom::memberElevations, id));
  }

  Err run(StairsElement& stairs) const override {
    if (stairs.isInEditMode()) return ErrCode::ok;
    double top = 0, bottom = 0;
    stairs.getTopAndBottomComponents(nullptr, nullptr, &top, &bottom);
    keepWarning(stairs, stairs.getId(), AscendraBasicWarning::TopEndExceedsOrNotReach,
                !doublesAlmostEqual(top, stairs.getStairsTopElevation()));
    keepWarning(stairs, stairs.getId(), AscendraBasicWarning::BottomEndExceedsOrNotReach,
                !doublesAlmostEqual(bottom, stairs.getStairsBottomElevation()));
    keepWarning(stairs, stairs.getId(), AscendraBasicWarning::SubElementsNotConnected, !stairs.allComponentsJoined());
    return ErrCode::ok;
  }
};

class UpdateMultistoryStairsWhenElevationChangedRegenStep : public StairsElementRegenStep {
  RUNTIME_CLASS(UpdateMultistoryStairsWhenElevationChangedRegenStep, StairsElementRegenStep)
 public:
  using StairsElementRegenStep::StairsElementRegenStep;

  void getOrderOnlyParents(const ControlledDocAccess& access, Arr<Atom>& atoms) const override {
    const auto* stairs = as<StairsElement>(access.getElement(getAtom().id));
    if (!stairs) return;
    atoms.append(parameterOf(stairs->getId(), StairsParameter::actualRiserHeight));
    const ElementId multistoryStairs = stairs->getMultistoryStairsId();
    if (multistoryStairs.isValid()) atoms.append(Atom(MultistoryStairsAtom::memberElevations, multistoryStairs));
  }

 protected:
  Err answerWithoutStairs() const override { return warnAnd("fail to get stairs.", ErrCode::ok); }
  static bool isAsleep(const StairsElement& stairs) {
    return stairs.isInEditMode() || !MultistoryStairsMembership::isAMember(&stairs);
  }

  void addParents(const StairsElement& stairs, Arr<Atom>& parents) const override {
    if (isAsleep(stairs)) return;
    const ElementId id = stairs.getId();
    if (!stairs.getIsPinned()) {
      parents.append(Atom(StairsAtom::riserElevations, id));
      parents.append(Atom(AtomKind::levelHeight, stairs.getBaseLevelId()));
      parents.append(Atom(AtomKind::levelHeight, stairs.getTopLevelId()));
    }
    parents.append(Atom(StairsAtom::pinned, id));
    parents.append(parameterOf(id, StairsParameter::actualRiserHeight));
    parents.append(parameterOf(id, StairsParameter::topLevel));
    if (stairs.getBaseLevelId().isValid()) parents.append(parameterOf(id, StairsParameter::baseLevelOffset));
    if (stairs.getTopLevelId().isValid()) parents.append(parameterOf(id, StairsParameter::topLevelOffset));
    parents.append(Atom(StairsAtom::editingFinished, id));
    for (ElementId run : stairs.getStairsRuns()) {
      parents.append(parameterOf(run, RunParameter::beginWithRiser));
      parents.append(parameterOf(run, RunParameter::endWithRiser));
    }
  }

  Err run(StairsElement& stairs) const override {
    if (isAsleep(stairs) || stairs.areComponentsExpandedBetweenElevationRange()) return ErrCode::ok;
    // One that lost its top level gets another first, and with it other risers.
    if (!stairs.getTopLevelId().isValid()) return ErrCode::ok;
    stairs.setIsToBeFitted(true);
    stairs.getDocument()->postAfterExecutionCallback(makeOwner<FixRunAndLandingElevationCB>(stairs.getId()));
    return ErrCode::ok;
  }
};

RUNTIME_CLASS_TEST_ONLY(StairsElementRegenStep)
RUNTIME_CLASS_TEST_ONLY(StairsElementStairsHeightRegenStep)
RUNTIME_CLASS_TEST_ONLY(StairsElementRiserHeightRegenStep)
RUNTIME_CLASS_TEST_ONLY(StairsElementActualNumberOfRisersRegenStep)
RUNTIME_CLASS_TEST_ONLY(StairsElementCheckCalcRuleRegenStep)
RUNTIME_CLASS_TEST_ONLY(StairsElementCheckIntegrityRegenStep)
RUNTIME_CLASS_TEST_ONLY(UpdateMultistoryStairsWhenElevationChangedRegenStep)

}  // namespace

Owner<RegenStep> createStairsElementStairsHeightRegenStep(ElementId stairs) {
  return makeOwner<StairsElementStairsHeightRegenStep>(parameterOf(stairs, StairsParameter::height));
}
Owner<RegenStep> createStairsElementRiserHeightRegenStep(ElementId stairs) {
  return makeOwner<StairsElementRiserHeightRegenStep>(parameterOf(stairs, StairsParameter::actualRiserHeight));
}
Owner<RegenStep> createStairsElementActualNumberOfRisersRegenStep(ElementId stairs) {
  return makeOwner<StairsElementActualNumberOfRisersRegenStep>(
      parameterOf(stairs, StairsParameter::actualNumberOfRisers));
}
Owner<RegenStep> createStairsElementCheckCalcRuleRegenStep(ElementId stairs) {
  return makeOwner<StairsElementCheckCalcRuleRegenStep>(Atom(StairsAtom::typeLimits, stairs));
}
Owner<RegenStep> createStairsElementCheckIntegrityRegenStep(ElementId stairs) {
  return makeOwner<StairsElementCheckIntegrityRegenStep>(Atom(StairsAtom::integrity, stairs));
}
Owner<RegenStep> createUpdateMultistoryStairsWhenElevationChangedRegenStep(ElementId stairs) {
  return makeOwner<UpdateMultistoryStairsWhenElevationChangedRegenStep>(Atom(StairsAtom::memberElevations, stairs));
}
