// How landings come into being, and how a sketched one gets another shape.
#include "Tarvek/Checks.h"
#include "Tarvek/DebugLog.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/GroupHelper.h"
#include "TolvaneDB/Transaction.h"
#include "Velkin/CurveElem.h"
#include "Velkin/Level.h"
#include "Velkin/Sketch.h"
#include "component/ComponentAtoms.h"
#include "component/StairJoinUtils.h"
#include "landing/StairsAutomaticLandingCell.h"
#include "landing/StairsLanding.h"
#include "landing/StairsLandingType.h"
#include "landing/StairsSketchedLandingCell.h"
#include "legacy/SketchedStairsCurveData.h"
#include "legacy/StairsCurveData.h"
#include "multistory/MultistoryStairsMembership.h"
#include "stairs/StairsEditModeMgr.h"
#include "stairs/StairsEditScope.h"
#include "stairs/StairsElement.h"
#include "stairs/StairsValidation.h"
#include "type/StairsType.h"
#include "type/StairsUtils.h"

using RunEnd = StairsComponentLogicJoinEndType;
using CurveDataArr = Arr<const SketchedStairsCurveData*>;

// -- The element

StairsLanding* StairsLanding::create(ADocument* ADoc, ElementId stairsId, bool isDummy, bool isTransient) {
  // Adds a landing to the stairs in a fixed order: look up the stairs and its landing type, build
  // the element, set its flags, hand it to the document, then enter it in the stairs' group. The
  // lookups come first, so that a missing stairs or type gives null before anything is built.
  checks(FUNCTION_ID).notNull(ADoc, "ADoc");
  const auto fail = [](const char* text) -> StairsLanding* { return dbgWarn(__FILE__, __LINE__, text), nullptr; };
  auto* stairs = ADoc->get<StairsElement>(stairsId);
  if (!stairs) return fail("No stairs element.");
  const ElementId typeId = StairsUtils::getStairsLandingTypeId(stairs);
  if (!typeId.isValid()) return fail("Invalid argument: landingTypeId");
  if (!ADoc->get<StairsLandingType>(typeId)) return fail("No stairs landing type.");

  auto owned = makeOwner<StairsLanding>(ADoc, stairsId);
  // The raw pointer is taken before the owner is moved into the document. From then on the
  // document holds the element, and the caller gets a pointer that it must not delete.
  StairsLanding* landing = owned.get();
  // Both flags are set while the landing is still outside the document; the transient one has to
  // be, as its setter says.
  if (isDummy) landing->setDummy(true);
  if (isTransient) landing->setTransientBeforeAddingToDocument();
  if (!ADoc->addElement_impl(std::move(owned))) return nullptr;
  // Dummy and transient landings stay out of the stairs' group. Only a landing that is neither
  // becomes a member, and only now, after it has been added to the document.
  if (!isDummy && !isTransient) stairs->getOrCreateGroupHelper()->addMembers(ADoc, {landing->getId()});
  return landing;
}

// -- Automatic landings

StairsLanding* StairsLanding::createAutomaticLanding(ADocument* aDoc, StairsRunAndLanding* prevRun,
                                                     StairsRunAndLanding* currRun, EndType prevJoinType,
                                                     EndType currJoinType) {
  checks(FUNCTION_ID)
      .notNull(aDoc, "aDoc")
      .notNull(prevRun, "prevRun")
      .notNull(currRun, "currRun")
      .inEnum<RunEnd>(prevJoinType, "prevJoinType")
      .inEnum<RunEnd>(currJoinType, "currJoinType");
  // A pair of ends that cannot be bridged is an ordinary answer here, so it gives null without a
  // debug warning, unlike a failed creation further down.
  if (!StairsUtils::canCreateAutomaticLanding(prevRun, prevJoinType, currRun, currJoinType)) return nullptr;

  // The landing goes to the stairs of the previous run, unless level landings are allowed and the
  // edit mode names a valid edited element. Then it goes to that element, even if the run belongs
  // to another stairs.
  ElementId stairsId = prevRun->getStairsId();
  if (StairsUtils::allowLevelLandingCreation())
    if (const StairsEditModeMgr* mode = getStairsEditModeMgr(aDoc); mode && mode->getEditedElemId().isValid())
      stairsId = mode->getEditedElemId();
  StairsLanding* landing = create(aDoc, stairsId);
  if (!landing) return dbgWarnAnd(nullptr, __FILE__, __LINE__, "create the automatic landing failed!");

  // The landing starts at the height where the previous run ends, which places it between the two
  // runs.
  landing->setBaseElevation_(prevRun->getTopElevation());
  landing->addCell(makeOwner<StairsAutomaticLandingCell>());
  // In both joins the component further up the climb is passed first: the landing over the
  // previous run, then the current run over the landing. Swapping the arguments of one call would
  // turn that link around.
  StairJoinUtils::makeOneLogicJoin(landing, RunEnd::ET_Landing, prevRun, prevJoinType);
  StairJoinUtils::makeOneLogicJoin(currRun, currJoinType, landing, RunEnd::ET_Landing);
  // Marked last, when the cell and both joins are in place.
  landing->markAtomTouched(StairsComponentAtom::automaticSupports);
  return landing;
}

bool StairsLanding::canCreateAutomaticLanding(const ADocument* document, ElementId firstRunId, ElementId secondRunId) {
  checks(FUNCTION_ID).notNull(document, "document");
  // The ids are tested from cheap to costly, and the same run given twice is refused before the
  // pair is looked up. Both elements are fetched only after the pair has passed.
  if (!firstRunId.isValid() || !secondRunId.isValid() || firstRunId == secondRunId ||
      !StairsValidation::isProperRunPair(document, firstRunId, secondRunId))
    return false;
  return StairsUtils::canCreateAutomaticLanding(document->get<StairsRunAndLanding>(firstRunId),
                                                document->get<StairsRunAndLanding>(secondRunId));
}

static bool isModifiable(const ADocument* document) { return document->isModifiable(); }

Arr<ElementId> StairsLanding::createAutomaticLanding(ADocument* document, ElementId firstRunId, ElementId secondRunId) {
  // The checks build on each other: the document, then the first run and its edit scope, then the
  // second run, then the pair. The second run needs no edit scope check of its own, because the
  // pair check ties it to the host of the first. The last check repeats the pair test but also
  // refuses equal ids and ends that cannot be bridged.
  checks(FUNCTION_ID)
      .notNull(document, "document")
      .that(isModifiable(document), "document", notModifiable)
      .that(StairsValidation::isAStairsRun_(document, firstRunId), "firstRunId",
            "The firstRunId is not a valid stairs run.")
      .that<InvalidOperationException>(StairsEditScope::isStairsHostInEditMode(document, firstRunId),
                                       "The stairs element to which the stairs component firstRunId belong is not in "
                                       "an active StairsEditScope.")
      .that(StairsValidation::isAStairsRun_(document, secondRunId), "secondRunId",
            "The secondRunId is not a valid stairs run.")
      .that(StairsValidation::isProperRunPair(document, firstRunId, secondRunId), "secondRunId",
            "The stairs runs firstRunId and secondRunId belong to different stairs host.")
      .that<InvalidOperationException>(
          canCreateAutomaticLanding(document, firstRunId, secondRunId),
          "Cannot create automatic landing(s) between stairs runs of firstRunId and secondRunId.");
  return guarded(FUNCTION_ID, [&] { return createAutomaticLanding_(document, firstRunId, secondRunId); });
}
