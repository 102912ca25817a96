// How a support finds its neighbours.
#include "Drumvel/CleanPairGStep.h"
#include "Tarvek/Checks.h"
#include "TolvaneDB/ADocument.h"
#include "frame/AtomKinds.h"
#include "frame/Warn.h"
#include "stairs/run/StairsRun.h"
#include "stairs/support/StairsSupport.h"
#include "stairs/support/StairsSupportGeomSteps.h"
#include "stairs/support/StairsSupportType.h"
#include "stairs/support/StairsSupportUtils.h"

using StairsSupportUtils::traceSupport;

namespace {

// Guards the two-element arrays below. They are indexed by end != 0, so without this check an end
// of 5 would quietly be taken for end 1.
bool isSupportEnd(int end) { return end == 0 || end == 1 || warnAnd("Invalid input.", false); }

// Keeps the id and not a pointer, because the support may be gone by the time the callback runs.
// In that case it does nothing and still reports ok.
class AddOrRemoveGStepCB : public AfterExecutionCallback {
 public:
  explicit AddOrRemoveGStepCB(ElementId support) : m_id(support) {}
  Err run(ADocument* document) override {
    if (auto* support = document->get<StairsSupport>(m_id)) support->updateJoinSteps();
    return ErrCode::ok;
  }

 private:
  ElementId m_id;
};

// Gives -1 for no join or an invalid end. A support of a run uses its own end, but two run
// supports that meet start to start or end to end are refused with a warning. A landing support
// uses the opposite of the run support's end, so a run joined at its end 0 gives 1; between two
// landing supports it is the opposite of its own end.
int chooseJoinIndex(const StairsSupport& support, int end, const JoinedSupport& joined) {
  if (!joined || (joined.end != 0 && joined.end != 1)) return -1;
  const bool joinsRun = !joined.support->isLandingSupport();
  if (support.isLandingSupport()) return 1 - (joinsRun ? joined.end : end);
  return joinsRun && end == joined.end ? warnAnd("Run start-start/end-end join.", -1) : end;
}

void traceStoredJoins(const StairsSupport& support) {
  traceSupport("Update end join for support %I64d\n", support.getId().asInteger64());
  for (const int end : {0, 1}) {
    const StairsSupport* joined = support.getJoinedSupportAtEndRegardlessOfShortness(end).support;
    if (!joined) {
      traceSupport("----previously no joined support at end %d\n", end);
      continue;
    }
    traceSupport(joined->getIsShort() ? "----previously has joined SHORT support %I64d at end %d\n"
                                      : "----previously has joined support %I64d at end %d\n",
                 joined->getId().asInteger64(), end);
    // The two differ when the direct neighbour is short and the walk goes on beyond it.
    if (const StairsSupport* real = support.getNonShortJoinedSupportAtEnd(end).support; real && real != joined)
      traceSupport("--------previously real joined non-short support is %I64d\n", real->getId().asInteger64());
  }
}

}  // namespace

// -- What is stored

int StairsSupport::getJoinIndex(int end) const { return isSupportEnd(end) ? m_joinIndices[end != 0] : -1; }
int StairsSupport::getJoinedSupportEnd(int end) const { return isSupportEnd(end) ? m_joinedSupportEnds[end != 0] : -1; }
StairsSupport::JoinType StairsSupport::getJoinTypeAtEnd(int end) const {
  return isSupportEnd(end) ? m_supportEndsJoinType[end != 0] : StairsSupportJoinType::NO_JOIN;
}

Err StairsSupport::setJoinIndex(int end, int index) {
  if (!isSupportEnd(end)) return ErrCode::badArgument;
  // Changed without naming an atom, as is the joined end below. The joined id is the one that is
  // set together with the joinedSupports atom.
  changeField(m_joinIndices[end != 0], index);
  return ErrCode::ok;
}

Err StairsSupport::setJoinedSupportEnd(int end, int joinedEnd) {
  if (!isSupportEnd(end)) return ErrCode::badArgument;
  changeField(m_joinedSupportEnds[end != 0], joinedEnd);
  return ErrCode::ok;
}

Err StairsSupport::setJoinedSupportId(int end, ElementId id) {
  if (!isSupportEnd(end)) return ErrCode::failed;
  setField(m_joinedSupportIds[end != 0], id, SupportAtom::joinedSupports);
  return ErrCode::ok;
}

// The neighbour is touched only when setField returns true. It is the first support beyond any
// short ones, so a short support in between is passed over.
Err StairsSupport::setSupportEndJoinType(int end, JoinType joinType) {
  checks(FUNCTION_ID).inEnum<StairsSupportJoinType>(joinType, "joinType");
  if (!isSupportEnd(end)) return ErrCode::failed;
  // Both supports of the joint are cut anew.
  if (setField(m_supportEndsJoinType[end != 0], joinType, SupportAtom::joinedSupports))
    if (const JoinedSupport joined = getNonShortJoinedSupportAtEnd(end))
      getDocument()->markAtomTouched(SupportAtom::joinedSupports, joined.support->getId());
  return ErrCode::ok;
}

void StairsSupport::setIsShort(bool isShort) { setField(m_isShort, isShort, SupportAtom::isShort); }

// -- Neighbours

JoinedSupport StairsSupport::getJoinedSupportAtEndRegardlessOfShortness(int end) const {
  if (!isSupportEnd(end)) return {};
  // This is the stored state, which updateSupportEndJoin brings up to date. The end is returned
  // even when the support can no longer be found, so test the result before using its support.
  return {getOther<StairsSupport>(m_joinedSupportIds[end != 0]), m_joinedSupportEnds[end != 0]};
}

// Asks the host component who the neighbour should be now, without looking at the stored ids. A
// missing host or reference curve, or an error from the host, counts as no neighbour.
JoinedSupport StairsSupport::getLogicJoinedSupportAtEnd(int end) const {
  const StairsRunAndLanding* host = getHostComponent();
  JoinedSupport joined;
  if (!isSupportEnd(end) || !host || !getSupportHostRefCrv() ||
      host->getLogicJoinedSupportCrvInfo(getHostRefCrvTag(), end, nullptr, nullptr, &joined.end, &joined.support))
    return {};
  return joined;
}

// A ring of supports ends where the walk has been.
JoinedSupport StairsSupport::walkOverShortSupports(int end, JoinedSupport (StairsSupport::*next)(int) const,
                                                   Arr<ElementId>* skipped) const {
  // The walk's own support is in the set from the start, so a ring that leads back to it ends
  // there too.
  ElementIdSet seen{getId()};
  // A support entered at one end is left by the other: if a short one is met at its end 0, the
  // walk goes on from its end 1. The member function passed as next decides whether stored or
  // logical neighbours are followed.
  for (JoinedSupport at = (this->*next)(end); at; at = (at.support->*next)(1 - at.end)) {
    // With any other value of the end, 1 - at.end would not name the far end, so the walk gives
    // up.
    if ((at.end != 0 && at.end != 1) || !seen.insert(at.support->getId()).second) break;
    if (!at.support->m_isShort) return at;
    // Collects the short supports in walking order. They stay in the list even if no longer
    // support is found after them.
    if (skipped) skipped->append(at.support->getId());
  }
  return {};
}

JoinedSupport StairsSupport::getNonShortJoinedSupportAtEnd(int end, Arr<ElementId>* skipped) const {
  return walkOverShortSupports(end, &StairsSupport::getJoinedSupportAtEndRegardlessOfShortness, skipped);
}

JoinedSupport StairsSupport::getNonShortLogicJoinedSupportAtEnd(int end, Arr<ElementId>* skipped) const {
  return walkOverShortSupports(end, &StairsSupport::getLogicJoinedSupportAtEnd, skipped);
}

int StairsSupport::getNonShortJoinedSupportEnd(int end, Arr<ElementId>* skipped) const {
  const JoinedSupport stored = getJoinedSupportAtEndRegardlessOfShortness(end);
  if (stored.end != 0 && stored.end != 1) return warnAnd("Invalid joined support end.", -1);
  // If end 1 meets a short support whose far side meets end 0 of a longer one, the result is 0,
  // the end of the longer one. Without a stored support the stored end is returned as it is.
  return stored ? getNonShortJoinedSupportAtEnd(end, skipped).end : stored.end;
}

const StairsSupportJoinEndGStep* StairsSupport::getSupportJoinEndGStep(int end) const {
  if (!isSupportEnd(end)) return nullptr;
  for (const Owner<GeomStep>& step : getGeomSteps().all())
    if (const auto* join = as<StairsSupportJoinEndGStep>(step.get()); join && join->getJoinEnd() == end) return join;
  return nullptr;
}

// -- Update

Err StairsSupport::updateSupportEndJoin(bool postCallbacks) {
  // Traced before anything is changed, so that the log shows the previous joins.
  if (DebugModes::Stairs_DumpSupportRegenInfo.isOn()) traceStoredJoins(*this);
  if (!getHostComponent()) return warnAnd("No host component.");
  for (const int end : {0, 1}) {
    // Compares what the host says now with what is stored, and goes on only if the id, the end or
    // the presence of the join step differs.
    const JoinedSupport joined = getLogicJoinedSupportAtEnd(end);
    if (joined && !joined.support->getHostComponent()) return warnAnd("No host component.");
    // A lost neighbour becomes the invalid id, so undoing a join takes the same path as making or
    // changing one.
    const ElementId joinedId = joined ? joined.support->getId() : invalidElementId;
    // A deletion clears the id before this runs, and leaves the step behind.
    if (joinedId == m_joinedSupportIds[end != 0] && joined.end == getJoinedSupportEnd(end) &&
        joinedId.isValid() == (getSupportJoinEndGStep(end) != nullptr))
      continue;
    traceSupport("Support %I64d end join updated at end %d\n", getId().asInteger64(), end);
    traceSupport("--------joined to support %I64d now\n", joinedId.asInteger64());
    setJoinedSupportId(end, joinedId);
    setJoinedSupportEnd(end, joined.end);
    setJoinIndex(end, chooseJoinIndex(*this, end, joined));

    // With callbacks, the steps are changed and the neighbour is touched only after the execution.
    // Without them both supports are updated on the spot.
    if (postCallbacks) {
      getDocument()->postAfterExecutionCallback(makeOwner<AddOrRemoveGStepCB>(getId()));
      if (joined)
        getDocument()->postAfterExecutionCallback(makeOwner<TouchAtomCallback>(SupportAtom::joinedSupports, joinedId));
      continue;
    }
    updateJoinSteps();
    // The neighbour checks its own ends and may call back to this support. That ends because the
    // fields and the step here are already written, so this end then compares as equal and is
    // skipped.
    if (joined && getOther<StairsSupport>(joinedId)->updateSupportEndJoin(false) != ErrCode::ok)
      warn("updateSupportEndJoin failed.");
  }
  return ErrCode::ok;
}

// One for each joined end. When the way is walked from the other side, the end that is joined now makes the faces that
// the other one made, and goes on with their ids.
void StairsSupport::updateJoinSteps() {
  // Surplus steps are only noted in the loop and removed after it, because the other end may still
  // have to copy the history of one.
  Arr<int> surplus;
  for (const int end : {0, 1}) {
    const StairsSupportJoinEndGStep *step = getSupportJoinEndGStep(end), *other = getSupportJoinEndGStep(1 - end);
    const bool isJoined = m_joinedSupportIds[end != 0].isValid();
    if (!isJoined && step) surplus.append(step->getNumber());
    if (!isJoined || step) continue;
    auto added = makeOwner<StairsSupportJoinEndGStep>(end);
    // History is taken over only if the other end has a step but is no longer joined. If the step
    // is at end 0 and only end 1 is joined now, end 0 is noted as surplus, end 1 gets a new step
    // with its history, and then the old one is removed. If both ends are joined, the new step
    // starts without history.
    if (other && !m_joinedSupportIds[end == 0].isValid()) added->copyHistory(*other);
    getGeomStepsForWrite().addGStep(std::move(added));
  }
  for (const int number : surplus) getGeomStepsForWrite().removeGStep(number);
  updateSupportCleanPairSteps();
}

// Brings the clean pair steps in line with the stored joins. A pair is wanted only if this support
// is not short and the neighbour is on a different run, so a support that becomes short loses its
// pairs. As a set, wanted holds a neighbour once even if it is joined at both ends.
void StairsSupport::updateSupportCleanPairSteps() {
  ElementIdSet wanted;
  for (const int end : {0, 1})
    if (const JoinedSupport joined = getJoinedSupportAtEndRegardlessOfShortness(end);
        joined && !m_isShort && StairsSupportUtils::areSupportsOnDifferentRuns(*this, *joined.support))
      wanted.insert(joined.support->getId());
  Arr<const CleanPairGStep*> steps;
  CleanPairGStep::getAllCleanPairSteps(this, steps);
  // The ids are copied out first, so that the removal does not depend on step pointers that it may
  // leave dangling.
  ElementIdSet present;
  for (const CleanPairGStep* step : steps) present.insert(step->getWithId());
  for (const ElementId id : present)
    if (!wanted.contains(id)) CleanPairGStep::removeCleanPairStep(this, id);
  // Called for each wanted id, including those that already have a step.
  for (const ElementId id : wanted) CleanPairGStep::addCleanPairStep(this, id);
}
