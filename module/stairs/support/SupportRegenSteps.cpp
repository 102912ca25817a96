// The steps by which a support goes with its curve and finds its neighbours.
#include "TolvaneDB/ADocument.h"
#include "frame/AtomKinds.h"
#include "frame/BuiltInParameters.h"
#include "frame/Warn.h"
#include "stairs/component/ComponentRegenSteps.h"
#include "stairs/element/StairsElement.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/landing/StairsLandingGeomSteps.h"
#include "stairs/support/StairsSupport.h"
#include "stairs/support/StairsSupportGeomSteps.h"
#include "stairs/support/StairsSupportUtils.h"
#include "stairs/support/SupportParents.h"
#include "stairs/support/SupportShortness.h"

namespace {

class SupportRegenStep : public ComponentStepOf<StairsSupport> {
 protected:
  SupportRegenStep(int kind, ElementId support) : ComponentStepOf(Atom(kind, support), {ErrCode::ok, "No support."}) {}
  bool serves(const StairsSupport& support) const override { return support.getHostComponent(); }
};

class RemoveOrphanedSupportRegenStep : public SupportRegenStep {
  RUNTIME_CLASS(RemoveOrphanedSupportRegenStep, RegenStep)
 public:
  explicit RemoveOrphanedSupportRegenStep(ElementId support) : SupportRegenStep(SupportAtom::orphanRemoval, support) {}

 private:
  void addParents(const StairsSupport& support, Arr<Atom>& parents) const override {
    parents.append(Atom(StairsComponentAtom::orphanedSupports, support.getHostCompId()));
    // Its own type may be all that keeps it on a side without supports.
    parents.append(Atom(AtomKind::parameter, support.getId(), SupportParameter::typeOverridden));
  }

  void work(StairsSupport& support) override {
    const StairsRunAndLanding& host = *support.getHostComponent();
    const bool stays = !host.getStairsType() || support.isMiddleSupport() || support.isMoribund() ||
                       (support.getSupportHostRefCrv() && support.supportIsDefinedOnThisSide());
    setDidNothing(stays);
    if (stays) return;
    const auto* status = host.getSupportExistenceStatusMap().lookup(support.getHostRefCrvTag());
    // One whose curve has gone into another one of its leg has no status either.
    if (status ? *status != StairsSupportExistenceType::AutoCreating : support.getSupportHostRefCrv() != nullptr)
      warn(
          AString::format("We are deleting the support for ref curve tag %d, The DetectOrphanedSupportRegenStep "
                          "must have missing any parent that RemoveOrphanedSupportRegenStep has.",
                          support.getHostRefCrvTag()));
    support.setMoribund();
  }
};

class UpdateSupportEndJoinRegenStep : public SupportRegenStep {
  RUNTIME_CLASS(UpdateSupportEndJoinRegenStep, RegenStep)
 public:
  explicit UpdateSupportEndJoinRegenStep(ElementId support) : SupportRegenStep(SupportAtom::endJoins, support) {}

 private:
  void addParents(const StairsSupport& support, Arr<Atom>& atoms) const override {
    using namespace StairsComponentAtom;
    SupportParents parents(atoms);
    const auto addPlaceOf = [&](const StairsSupport& placed) {
      parents.parameters(placed.getId(), {SupportParameter::horizontalOffset, SupportParameter::verticalOffset});
      if (const StairsRunAndLanding* host = placed.getHostComponent()) parents.step(host->getSupportPathGStep());
    };
    const ElementId hostId = support.getHostCompId();
    parents.kinds(hostId, {joins, automaticSupports})
        .kinds(support.getId(), {SupportAtom::orphanRemoval, SupportAtom::joinedSupports, SupportAtom::onLanding});
    addPlaceOf(support);
    if (const auto* landing = as<StairsLanding>(support.getHostComponent()))
      parents.kinds(hostId, {landing->getIsAutomatic() ? automaticLanding : sketch})
          .step(landing->getLandingRiserRecognitionGStep());
    else
      parents.kinds(hostId, {runLayout});
    // Where the path goes on is known only when the components beside the host have theirs. Round an inner corner of a
    // landing it goes on in the next run.
    const auto addPathsBeside = [&](const StairsRunAndLanding& component, const auto& add) {
      for (const StairsLogicJoin& join : component.getLogicJoinInfo().getAllJoins())
        if (const auto* peer = support.getOther<StairsRunAndLanding>(join.getPeerElementId())) add(*peer);
    };
    addPathsBeside(*support.getHostComponent(), [&](const StairsRunAndLanding& peer) {
      parents.step(peer.getSupportPathGStep());
      const auto* landing = as<StairsLanding>(&peer);
      if (!landing) return;
      parents.step(landing->getLandingRiserRecognitionGStep());
      addPathsBeside(peer, [&](const StairsRunAndLanding& next) { parents.step(next.getSupportPathGStep()); });
    });
    for (const int end : {0, 1})
      if (const JoinedSupport joined = support.getJoinedSupportAtEndRegardlessOfShortness(end))
        addPlaceOf(*joined.support);
  }

  void work(StairsSupport& support) override {
    StairsSupportUtils::traceSupport("Update end join in UpdateSupportEndJoinRegenStep for support %I64d\n",
                                     support.getId().asInteger64());
    if (support.updateSupportEndJoin(true) != ErrCode::ok) warn("Update support end join failed.");
  }
};

// It also settles the supports that are judged with its own one: their own steps may have run before the last of the
// paths was there.
class DetermineSupportShortnessRegenStep : public SupportRegenStep {
  RUNTIME_CLASS(DetermineSupportShortnessRegenStep, RegenStep)
 public:
  explicit DetermineSupportShortnessRegenStep(ElementId support) : SupportRegenStep(SupportAtom::shortness, support) {}

 private:
  void addParents(const StairsSupport& support, Arr<Atom>& atoms) const override {
    using namespace SupportAtom;
    if (!support.supportIsDefinedOnThisSide() || !support.getStairsSupportType()) return;
    SupportParents parents(atoms);
    parents.kinds(support.getId(), {orphanRemoval, joinedSupports, endJoins})
        .step(support.getSupportPathCurveLoopGStep());
    const auto addNeighbour = [&](const StairsSupport& neighbour) {
      parents.kinds(neighbour.getId(), {endJoins, isShort}).step(neighbour.getSupportPathCurveLoopGStep());
    };
    for (const int end : {0, 1}) {
      Arr<ElementId> skipped;
      const JoinedSupport joined = support.getNonShortLogicJoinedSupportAtEnd(end, &skipped);
      for (const ElementId id : skipped) addNeighbour(*support.getOther<StairsSupport>(id));
      if (joined) addNeighbour(*joined.support);
    }
    parents.parameters(support.getTypeId(),
                       {SupportTypeParameter::structuralDepthOnRun, SupportTypeParameter::structuralDepthOnLanding});
  }

  void work(StairsSupport& support) override {
    using StairsSupportUtils::traceSupport;
    if (support.isMoribund() || !support.getStairsSupportType()) return;
    traceSupport("Determining shortness of support %I64d\n", support.getId().asInteger64());
    ADocument& document = *support.getDocument();
    for (const auto& [id, isShort] : judgeSupportsBeside(support)) {
      auto& judged = *document.get<StairsSupport>(id);
      if (judged.isMoribund() || isShort == judged.getIsShort()) continue;
      traceSupport("Support shortness changed: %I64d\n", id.asInteger64());
      traceSupport("---------previous shortness=%d, now shortness=%d\n", !isShort, isShort);
      judged.setIsShort(isShort);
      // For the neighbours that were cut before it in this round.
      document.postAfterExecutionCallback(makeOwner<TouchAtomCallback>(SupportAtom::isShort, id));
    }
  }
};

}  // namespace

RUNTIME_CLASS_TEST_ONLY(RemoveOrphanedSupportRegenStep)
RUNTIME_CLASS_TEST_ONLY(UpdateSupportEndJoinRegenStep)
RUNTIME_CLASS_TEST_ONLY(DetermineSupportShortnessRegenStep)

void StairsSupport::getDetermRegenSteps(OwnerArr<RegenStep>& steps) const {
  const ElementId id = getId();
  const StairsElement* stairs = getHostStairs();
  if (const int side = getSideIdxFromUserPerspective(); !m_isTypeOverridden && stairs && (side == 0 || side == 1))
    steps.append(makeOwner<DoNothingStep>(
        Atom(AtomKind::parameter, id, SupportParameter::horizontalOffset),
        Arr<Atom>{Atom(AtomKind::type, stairs->getId()),
                  Atom(AtomKind::parameter, stairs->getTypeId(),
                       side ? StairsTypeParameter::rightLateralOffset : StairsTypeParameter::leftLateralOffset)}));
  steps.append(makeOwner<RemoveOrphanedSupportRegenStep>(id));
  steps.append(makeOwner<UpdateSupportEndJoinRegenStep>(id));
  steps.append(makeOwner<DetermineSupportShortnessRegenStep>(id));
  if (!isTransient() && !isDummy()) steps.append(makeOwner<SyncStairsComponentPhaseIdsWithStairsRegenStep>(id));
  Element::getDetermRegenSteps(steps);
}

void StairsSupport::getAllAtoms(Arr<Atom>& atoms) const {
  using namespace SupportAtom;
  SupportParents all(atoms);
  all.kinds(getId(), {AtomKind::type, endJoins, joinedSupports, shortness, isShort, orphanRemoval})
      .parameters(getId(), {SupportParameter::horizontalOffset, SupportParameter::verticalOffset});
  if (isLandingSupport()) all.kinds(getId(), {onLanding});
  if (!isTransient() && !isDummy()) all.kinds(getId(), {StairsComponentAtom::phases});
  Element::getAllAtoms(atoms);
}
