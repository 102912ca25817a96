// Steps that set the elevations of runs.
#include "stairs/run/StairsRunRegenSteps.h"

#include "Tarvek/DebugModes.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/FailureMessage.h"
#include "frame/AscendraFailures.h"
#include "frame/AtomKinds.h"
#include "frame/BuiltInParameters.h"
#include "frame/PostFailure.h"
#include "frame/Warn.h"
#include "stairs/component/ComponentStep.h"
#include "stairs/element/StairsElement.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/run/StairsCommonRunCell.h"
#include "stairs/run/StairsRun.h"

using EndTypes = StairsComponentLogicJoinEndType;

namespace {

// The resolution type registered here is the one that AdjustBaseElevationByJoiningLandingStep
// attaches to its message, so the two are to be changed together.
const FailureRegistration intermediateLandingHigherThanTopRun =
    FailureDefinition::createFailureDefinition(
        AscendraFailures::IntermediateLandingHigherThanTopRunFailure, FailureSeverity::Error,
        {"String_Ascendra_IntermediateLandingHigherThanTopRunFailure", 6290}, {__FILE__, __LINE__})
        .addResolutionType(FailureResolutionType::DeleteElements, {"IDS_DELETE_ELEMENTS", 38857},
                           DeleteElements::s_GetARunTimeClass());

// Each step below is built on one of these two atoms. Several steps may therefore set the same
// elevation of a run, for different reasons, and bottomOf also serves as a parent of a top step.
Atom bottomOf(ElementId run) { return Atom(AtomKind::parameter, run, RunParameter::bottomElevation); }
Atom topOf(ElementId run) { return Atom(AtomKind::parameter, run, RunParameter::topElevation); }

// -- The riser lines of the stairs have moved: the run keeps its indexes

class AdjustRunBottomElevationByStairsElevationsStep : public RunStep {
  RUNTIME_CLASS(AdjustRunBottomElevationByStairsElevationsStep, RegenStep)
 public:
  explicit AdjustRunBottomElevationByStairsElevationsStep(ElementId run) : RunStep(bottomOf(run)) {}

  // The atom keeps only the id of the run, so the run is looked up again here. A run outside
  // multistory stairs adds nothing; otherwise the member elevations are named for the order alone,
  // apart from the parents of addParents().
  void getOrderOnlyParents(const ControlledDocAccess& access, Arr<Atom>& parents) const override {
    const auto* run = as<StairsRun>(access.getElement(getAtom().id));
    if (!run) return warn("Failed to get run.");
    const StairsElement* stairs = run->getStairs();
    if (!stairs) return warn("Failed to get stairs.");
    const ElementId multistory = stairs->getMultistoryStairsId();
    if (multistory.isValid()) parents.append(Atom(MultistoryStairsAtom::memberElevations, multistory));
  }

 protected:
  // The height that work() reads belongs to a riser line of the stairs, so the stairs itself lists
  // the atoms behind those lines.
  void addParents(const StairsRun& run, Arr<Atom>& parents) const override {
    const StairsElement* stairs = run.getStairs();
    if (!stairs) return warn("failed get stairs");
    stairs->appendRiserElevationAtoms(parents);
  }
  // The index stays and only its height is read anew. If the base riser index is 3 and that riser
  // line has risen from 1.5 to 1.75, the bottom becomes 1.75.
  void work(StairsRun& run) override {
    traced(run, [&] { run.setBottomElevation(run.getElevationOfRiserLine(run.getBaseRiserIndex())); });
  }
};
RUNTIME_CLASS_TEST_ONLY(AdjustRunBottomElevationByStairsElevationsStep)

class AdjustRunTopElevationByStairsElevationsStep : public RunStep {
  RUNTIME_CLASS(AdjustRunTopElevationByStairsElevationsStep, RegenStep)
 public:
  explicit AdjustRunTopElevationByStairsElevationsStep(ElementId run) : RunStep(topOf(run)) {}

 protected:
  void addParents(const StairsRun& run, Arr<Atom>& parents) const override {
    // With the bottom as a parent, the top is set after it, so a run whose two ends both move gets
    // its bottom first.
    parents.append(bottomOf(run.getId()));
    parents.append(Atom(AtomKind::parameter, run.getStairsId(), StairsParameter::actualRiserHeight));
  }
  // The top comes from its own riser line and not from adding risers to the bottom, so it depends
  // on the top riser index being right.
  void work(StairsRun& run) override { run.setTopElevation(run.getElevationOfRiserLine(run.getTopRiserIndex())); }
};
RUNTIME_CLASS_TEST_ONLY(AdjustRunTopElevationByStairsElevationsStep)

// -- A joined landing has moved upwards or downwards

const StairsLanding* landingAt(const StairsRun& run, StairsRun::EndType end) {
  // Only a join at the asked end of this run whose peer end is a landing counts; joins with other
  // runs at that end are passed over.
  for (const StairsLogicJoin& join : run.getLogicJoinInfo().getAllJoins()) {
    if (join.getThisJoinEndType() != end || join.getPeerJoinEndType() != EndTypes::ET_Landing) continue;
    const auto* landing = run.getOther<StairsLanding>(join.getPeerElementId());
    if (landing) return landing;
    // The first matching join decides. If its element can't be had as a landing, the search ends
    // in the warning below instead of trying another join.
    break;
  }
  // A run without a matching join ends here too. Both callers take null as a reason to leave the
  // elevation as it is.
  return warnAnd<const StairsLanding*>("failed to get the joining landing", nullptr);
}

class AdjustBaseElevationByJoiningLandingStep : public RunStep {
  RUNTIME_CLASS(AdjustBaseElevationByJoiningLandingStep, RegenStep)
 public:
  explicit AdjustBaseElevationByJoiningLandingStep(ElementId run) : RunStep(bottomOf(run)) {}

 protected:
  // There are three outcomes: the bottom already agrees with the landing and nothing is written,
  // the bottom moves to the landing, or a failure is posted and the old bottom stays.
  void work(StairsRun& run) override {
    const StairsLanding* landing = landingAt(run, EndTypes::ET_RunStart);
    if (!landing) return;
    const double elevation = landing->getMinHeight();
    // Both may have followed the riser lines of the stairs already, and the top not yet.
    if (doublesAlmostEqual(elevation, run.getBottomElevation())) return;
    // The new bottom must lie at least almostZero below the top, so that the run keeps some
    // height. With the top at 10, a landing at 8 is accepted and one at 10 is refused.
    if (elevation <= run.getTopElevation() - almostZero) return traced(run, [&] { run.setBottomElevation(elevation); });
    warn("run's bottom elevation is higher than top.");
    auto failure = makeOwner<FailureMessage>(AscendraFailures::IntermediateLandingHigherThanTopRunFailure, run.getId());
    // The resolution deletes the run, not the landing. The message owns the resolution and is
    // itself handed over in the next statement, so nothing may be added to it after that.
    failure->addResolution(FailureResolutionType::DeleteElements, makeOwner<DeleteElements>(run.getId()));
    run.getDocument()->postFailure(std::move(failure));
  }
};
RUNTIME_CLASS_TEST_ONLY(AdjustBaseElevationByJoiningLandingStep)

class AdjustTopElevationByJoiningLandingStep : public RunStep {
  RUNTIME_CLASS(AdjustTopElevationByJoiningLandingStep, RegenStep)
 public:
  explicit AdjustTopElevationByJoiningLandingStep(ElementId run) : RunStep(topOf(run)) {}

 protected:
  // Mirrors the step for the bottom: the landing at the end of the run gives the top, and the
  // bottom is the limit.
  void work(StairsRun& run) override {
    const StairsLanding* landing = landingAt(run, EndTypes::ET_RunEnd);
    if (!landing) return;
    const double elevation = landing->getMinHeight();
    if (doublesAlmostEqual(elevation, run.getTopElevation())) return;
    // With the bottom at 4, a landing at 6 becomes the new top, while one at 4 or lower leads to
    // the failure and leaves the top alone.
    if (run.getBottomElevation() + almostZero <= elevation) return traced(run, [&] { run.setTopElevation(elevation); });
    postFailure(run, AscendraFailures::RunTopLowerThanBottomFailure);
  }
};
RUNTIME_CLASS_TEST_ONLY(AdjustTopElevationByJoiningLandingStep)

// -- The run below got or lost its first or last riser

class AdjustRunBottomElevationByBeginEndWithRiser : public RiserShiftStepOf<StairsRun> {
  RUNTIME_CLASS(AdjustRunBottomElevationByBeginEndWithRiser, RegenStep)
 public:
  using RiserShiftStepOf::RiserShiftStepOf;

 protected:
  void work(StairsRun& run) override {
    // The index comes from the base riser index and the shift that the step was created with, so
    // the run moves by risers and not to a height read from a landing.
    traced(run, [&] { run.shiftBottom(getShiftedIndex()); });
  }
};
RUNTIME_CLASS_TEST_ONLY(AdjustRunBottomElevationByBeginEndWithRiser)

class AdjustRunTopElevationByBeginEndWithRiser : public RiserShiftStepOf<StairsRun> {
  RUNTIME_CLASS(AdjustRunTopElevationByBeginEndWithRiser, RegenStep)
 public:
  using RiserShiftStepOf::RiserShiftStepOf;

 protected:
  void work(StairsRun& run) override {
    // Works as the bottom step does, but from the top riser index.
    traced(run, [&] { run.shiftTop(getShiftedIndex()); });
  }
};
RUNTIME_CLASS_TEST_ONLY(AdjustRunTopElevationByBeginEndWithRiser)

}  // namespace

Owner<RegenStep> createAdjustRunBottomElevationByStairsElevationsStep(ElementId run) {
  return makeOwner<AdjustRunBottomElevationByStairsElevationsStep>(run);
}
Owner<RegenStep> createAdjustRunTopElevationByStairsElevationsStep(ElementId run) {
  return makeOwner<AdjustRunTopElevationByStairsElevationsStep>(run);
}
Owner<RegenStep> createAdjustBaseElevationByJoiningLandingStep(ElementId run) {
  return makeOwner<AdjustBaseElevationByJoiningLandingStep>(run);
}
Owner<RegenStep> createAdjustTopElevationByJoiningLandingStep(ElementId run) {
  return makeOwner<AdjustTopElevationByJoiningLandingStep>(run);
}
void appendAdjustRunByBeginEndWithRiserSteps(const StairsRun& run, const RiserShift& shift,
                                             OwnerArr<RegenStep>& steps) {
  const ElementId id = run.getId();
  // The riser index is read from the run now, when the step is created, and not when it works.
  // Steps must therefore be created while the run still has the indexes from before the shift.
  steps.append(makeOwner<AdjustRunBottomElevationByBeginEndWithRiser>(bottomOf(id), run.getBaseRiserIndex(), shift));
  steps.append(createAdjustRunTopByBeginEndWithRiserStep(run, shift));
}
// Separate from the pair above so that a caller can shift the top and leave the bottom in place.
// The same rule holds: the top riser index is taken at creation.
Owner<RegenStep> createAdjustRunTopByBeginEndWithRiserStep(const StairsRun& run, const RiserShift& shift) {
  return makeOwner<AdjustRunTopElevationByBeginEndWithRiser>(topOf(run.getId()), run.getTopRiserIndex(), shift);
}
