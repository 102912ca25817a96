// Stairs of older documents, and the reference curves that their runs and landings lack.
#include "frame/Warn.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsElementGroupHelper.h"
#include "stairs/element/StairsElementMembership.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/landing/StairsAutomaticLandingCell.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/multistory/MultistoryStairsDataCell.h"
#include "stairs/multistory/MultistoryStairsMembership.h"
#include "stairs/reference/StairsLandingRefGStep.h"
#include "stairs/reference/StairsRunLayoutGStep.h"
#include "stairs/run/StairsRun.h"
#include "stairs/support/StairsSupport.h"
#include "upgrade/Upgraders.h"

// Hands over the ids of the runs, landings and supports in one set and leaves both members empty.
// A second call therefore returns nothing, and the caller must record the ids elsewhere or the
// stairs loses track of its components. The element is touched first, before its members change.
ElementIdSet StairsElement::relinquishOlderComponentIds() {
  preTouchElement();
  ElementIdSet ids = std::exchange(m_runsAndLandings, {});
  for (ElementId id : std::exchange(m_supports, {})) ids.insert(id);
  return ids;
}

// Gives the cell that takes over the older multistory fields, or null when the stairs is not a
// member of a multistory stairs. The cell is added on the first request, so the two field upgrades
// below can come in either order and still write to the same cell.
MultistoryStairsDataCell* StairsElement::instancesForUpgrade() {
  if (!MultistoryStairsMembership::isAMember(this)) return nullptr;
  if (!getCell<MultistoryStairsDataCell>()) addCell(makeOwner<MultistoryStairsDataCell>());
  return getCellForWrite<MultistoryStairsDataCell>();
}

// Moves the older set of levels into the cell, one level at a time. For a stairs outside a
// multistory stairs there is no cell and the levels are not carried over.
void StairsElement::upgrade_m_levelsOfInstances_(const ElementIdSet& levels, const ClassUpgradeContext&) {
  if (MultistoryStairsDataCell* cell = instancesForUpgrade())
    for (ElementId level : levels) cell->addALevelOfInstance(level);
}

// As with the levels, the id is carried over only when the stairs belongs to a multistory stairs.
void StairsElement::upgrade_m_instancesUpToLevelId_(const ElementId& id, const ClassUpgradeContext&) {
  if (MultistoryStairsDataCell* cell = instancesForUpgrade()) cell->setInstancesUpToLevelId(id);
}

namespace {

// Removes runs, landings and supports whose stairs can no longer be found. The ids are gathered in
// two passes and deleted in one call at the end, so no element disappears while the document is
// being iterated.
class DeleteInvalidStairsComponentUpgrader : public WholeDocumentUpgrader {
  void upgrade(ADocument& document) override {
    ElementIdSet orphans;
    for (const StairsRunAndLanding* component : document.all<StairsRunAndLanding>())
      if (!component->getStairs()) orphans.insert(component->getId());
    for (const StairsSupport* support : document.all<StairsSupport>())
      if (!support->getHostStairs()) orphans.insert(support->getId());
    // Each id is reported before the deletion.
    for (ElementId id : orphans)
      FYI::fyiComment(
          AString::format("Deleted stair components %I64d, because the host stair is invalid", id.asInteger64()));
    document.deleteElementsAndChildren(orphans);
  }
};

// Moves the components of a stairs from its own older id sets into its group. Without a group
// helper it returns before the ids are relinquished, so the older sets stay intact.
class StairsElementGroupMembershipUpgrader : public UpgraderOfEach<StairsElement> {
  void upgradeOne(StairsElement& stairs) override {
    GroupHelper* group = stairs.getOrCreateGroupHelper();
    if (!group) return;
    ADocument* document = stairs.getDocument();
    // From here on the older sets are empty, and the loop works on the returned copy. Ids whose
    // element no longer exists are skipped and thereby forgotten.
    for (ElementId id : stairs.relinquishOlderComponentIds()) {
      const Element* component = document->getElement(id);
      if (!component) continue;
      ElementId owner;
      // A component is added when it has no membership, when its membership names another stairs,
      // or when the group does not list it. The membership test must stay first, because it fills
      // in the owner that the second test compares.
      if (!StairsElementMembership::isAMember(component, &owner) || owner != stairs.getId() || !group->isAMember(id)) {
        group->addMembers(document, {id});
        group->makeConsistent(document);
      }
      // This also runs for components that were members already, so every component that still
      // exists is announced to the group.
      group->onMembersAddition(document, {id});
    }
  }
};

// The call is made for its side effect: a stairs without a pattern helper gets one, and the
// returned helper is not needed.
class StairsElementPatternMembershipUpgrader : public UpgraderOfEach<StairsElement> {
  void upgradeOne(StairsElement& stairs) override { stairs.getOrCreatePatternHelper(); }
};

// Touches the atoms of the whole stairs rather than a single one. Its registration below names the
// group membership upgrade as a dependency.
class StairsMarkAllAtomsTouchedUpgrader : public UpgraderOfEach<StairsElement> {
  void upgradeOne(StairsElement& stairs) override {
    StairsUtils::markAllAtomsTouchedOfStairs(&stairs, stairs.getDocument());
  }
};

// Collects the ids of the stairs content first and then aligns the phases of one component after
// another with those of the stairs.
class SyncComponentPhaseIdsWithStairsUpgrader : public UpgraderOfEach<StairsElement> {
  void upgradeOne(StairsElement& stairs) override {
    ElementIdSet content;
    stairs.getStairsContentIds(&content);
    for (ElementId id : content) StairsUtils::syncStairsComponentPhaseIdsWithStairs(stairs.getDocAccess(), id, nullptr);
  }
};

// Adds the drag handle lines for the previous and next run to automatic landings. The landing must
// hold exactly one reference step: with none or with two it is reported and left without the new
// lines. A true result from the adding call means failure.
class AddPrevNextRunDragHandlesUpgrader : public UpgraderOfEach<StairsLanding> {
  void upgradeOne(StairsLanding& landing) override {
    if (!landing.isAutomaticLanding()) return;
    GeomStepList& steps = landing.getGeomStepsForWrite();
    const auto isRefStep = [](const auto& step) { return as<StairsLandingRefGStep>(step.get()) != nullptr; };
    if (std::ranges::count_if(steps.all(), isRefStep) != 1)
      warn("invalid landing ref gstep");
    else if (StairsLandingRefGStep::addPrevNextDragHandleLines(&landing, steps.find<StairsLandingRefGStep>()))
      warn("cannot upgrade the landing to add prev next drag handles");
  }
};

// Recomputes the exterior support curves from the layout step that the run already has. A run
// without such a step is only reported.
class AddRunSupportExterior2DReferenceCurvesUpgrader : public UpgraderOfEach<StairsRun> {
  void upgradeOne(StairsRun& run) override {
    if (auto* step = run.getGeomStepsForWrite().find<StairsRunLayoutGStep>())
      step->updateSupportExteriorRefCurves();
    else
      warn("Fail to get StairsRunLayoutGStep");
  }
};

// Adds both middle drag lines, index 0 and index 1, to U-shaped automatic landings. Landings
// without a cell or of another shape are skipped without a warning.
class AddInnerMiddleDragLineHandlerUpgrader : public UpgraderOfEach<StairsLanding> {
  void upgradeOne(StairsLanding& landing) override {
    const StairsAutomaticLandingCell* cell = landing.getAutomaticLandingCell();
    if (!cell || !cell->isUShape()) return;
    auto* step = landing.getGeomStepsForWrite().find<StairsLandingRefGStep>();
    if (!step)
      warn("Fail to get StairsLandingRefGStep");
    else if (StairsLandingRefGStep::addUShapeMiddleDragLine(&landing, 0, step) ||
             StairsLandingRefGStep::addUShapeMiddleDragLine(&landing, 1, step))
      warn("cannot upgrade the landing to middle drag line.");
  }
};

const NamedUpgrade<DeleteInvalidStairsComponentUpgrader> deleteInvalidComponents(
    {"DeleteInvalidStairsComponent", 16, "FD855B61-807F-4F4D-BE03-A5CB0E29AF28"});
const NamedUpgrade<StairsElementGroupMembershipUpgrader> groupMembership({"StairsElementGroupMembership", 5,
                                                                          "860B520C-4F3E-4EFE-A36E-AED2E84D27BE"});
const NamedUpgrade<StairsElementPatternMembershipUpgrader> patternMembership({"StairsElementPatternMembership", 6,
                                                                              "87FD463B-7E6F-49B1-966E-1D0E5D1D7411"});
// The last argument refers to the other upgrade by its registered name, so the two strings must
// stay identical.
const NamedUpgrade<StairsMarkAllAtomsTouchedUpgrader> markAllAtoms({"StairsMarkAllAtomsTouched", 6,
                                                                    "2B7D684F-CC5E-40F8-9547-0A1BAADCC77F"},
                                                                   {"StairsElementGroupMembership"});
const NamedUpgrade<SyncComponentPhaseIdsWithStairsUpgrader> syncPhases({"SyncComponentPhaseIdsWithStairs", 6,
                                                                        "D3D0674B-4500-4BAD-940F-192189C319DA"});
const NamedUpgrade<AddPrevNextRunDragHandlesUpgrader> runDragHandles({"AddPrevNextRunDragHandles", 6,
                                                                      "844295E8-416D-4676-A0BA-802654D615A8"});
const NamedUpgrade<AddRunSupportExterior2DReferenceCurvesUpgrader> supportExteriors(
    {"AddRunSupportExterior2DReferenceCurves", 6, "4EA94CA1-8878-4D9E-B4A7-844BD73EC37C"});
// The registered name has "UShape" in it while the class name does not; search for both when
// tracing this upgrade.
const NamedUpgrade<AddInnerMiddleDragLineHandlerUpgrader> middleDragLines({"AddUShapeInnerMiddleDragLineHandler", 6,
                                                                           "BF3FA1E6-97B8-490E-B680-DAE340C3A0D9"});

}  // namespace
