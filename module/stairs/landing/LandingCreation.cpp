// How landings come into being, and how a sketched one gets another shape.
#include "Lumora/CurveTools.h"
#include "Tarvek/Checks.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Command.h"
#include "TolvaneDB/DocumentValidation.h"
#include "TolvaneDB/GroupHelper.h"
#include "TolvaneDB/Transaction.h"
#include "Velkin/CurveElem.h"
#include "Velkin/Level.h"
#include "Velkin/PlaneRef.h"
#include "Velkin/Sketch.h"
#include "curves/CurveArrays.h"
#include "frame/AtomKinds.h"
#include "frame/Warn.h"
#include "layout/SketchedStairsCurveData.h"
#include "stairs/component/StairJoinUtils.h"
#include "stairs/component/StairsCurveData.h"
#include "stairs/component/StairsRunAndLandingUtils.h"
#include "stairs/element/StairsEditModeMgr.h"
#include "stairs/element/StairsEditScope.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsType.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/element/StairsValidation.h"
#include "stairs/landing/StairsAutomaticLandingCell.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/landing/StairsLandingType.h"
#include "stairs/landing/StairsSketchedLandingCell.h"
#include "stairs/multistory/MultistoryStairsMembership.h"
#include "stairs/run/StairsRun.h"
#include "stairs/solid/StairsTriserSymbol.h"

using RunEnd = StairsComponentLogicJoinEndType;
using CurveDataArr = Arr<const SketchedStairsCurveData*>;

// -- The element

StairsLanding* StairsLanding::create(ADocument* ADoc, ElementId stairsId, bool isDummy, bool isTransient) {
  checks(FUNCTION_ID).notNull(ADoc, "ADoc");
  const auto fail = [](const char* text) -> StairsLanding* { return warnAnd(text, nullptr); };
  // The stairs, the type id and the type itself are all looked up before anything is made, so a
  // failure here leaves nothing to undo.
  auto* stairs = ADoc->get<StairsElement>(stairsId);
  if (!stairs) return fail("No stairs element.");
  const ElementId typeId = StairsUtils::getStairsLandingTypeId(stairs);
  if (!typeId.isValid()) return fail("Invalid argument: landingTypeId");
  if (!ADoc->get<StairsLandingType>(typeId)) return fail("No stairs landing type.");

  auto owned = makeOwner<StairsLanding>(ADoc, stairsId);
  // The pointer is taken before ownership moves to the document and is what the rest of the
  // function works with. Both flags are set while the landing is still outside the document.
  StairsLanding* landing = owned.get();
  if (isDummy) landing->setDummy(true);
  if (isTransient) landing->setTransientBeforeAddingToDocument();
  if (!ADoc->addElement_impl(std::move(owned))) return nullptr;
  // Dummy and transient landings stop here: they do not join the group of the stairs or a
  // multistory stairs, and get no triser symbol.
  if (isDummy || isTransient) return landing;
  stairs->getOrCreateGroupHelper()->addMembers(ADoc, {landing->getId()});
  landing->addToMultistoryStairsMembersIfNeeded(stairs->getMultistoryStairsId());
  StairsTriserSymbol::createFor(*landing, false);
  return landing;
}

// -- Automatic landings

StairsLanding* StairsLanding::createAutomaticLanding(ADocument* aDoc, StairsRun* prevRun, StairsRun* currRun,
                                                     EndType prevJoinType, EndType currJoinType) {
  checks(FUNCTION_ID)
      .notNull(aDoc, "aDoc")
      .notNull(prevRun, "prevRun")
      .notNull(currRun, "currRun")
      .inEnum<RunEnd>(prevJoinType, "prevJoinType")
      .inEnum<RunEnd>(currJoinType, "currJoinType");
  // The caller gets null without a warning when the two run ends do not allow a landing; a warning
  // follows only if creating the element itself fails.
  if (!StairsUtils::canCreateAutomaticLanding(prevRun, prevJoinType, currRun, currJoinType)) return nullptr;

  // The landing normally belongs to the stairs of the previous run. While level landings may be
  // created, the stairs being edited takes precedence, which matters when the two runs belong to
  // different stairs.
  ElementId stairsId = prevRun->getStairsId();
  if (StairsUtils::allowLevelLandingCreation())
    if (const StairsEditModeMgr* mode = getStairsEditModeMgr(aDoc); mode && mode->getEditedElemId().isValid())
      stairsId = mode->getEditedElemId();
  StairsLanding* landing = create(aDoc, stairsId);
  if (!landing) return warnAnd("create the automatic landing failed!", nullptr);

  // The landing lies where the previous run ends: if that run tops out at 6.0, this is the base
  // elevation, whatever the current run says. Swapping the runs therefore changes the result.
  landing->setBaseElevation_(prevRun->getTopElevation());
  landing->addCell(makeOwner<StairsAutomaticLandingCell>());
  // The previous run joins the landing at its given end, then the landing joins the current run.
  // StairsLanding::shouldConvertAutoToSketch takes the first numDrivingRuns joins of a landing for
  // its driving runs, so no other join should be made before these two.
  StairJoinUtils::makeOneLogicJoin(landing, RunEnd::ET_Landing, prevRun, prevJoinType);
  StairJoinUtils::makeOneLogicJoin(currRun, currJoinType, landing, RunEnd::ET_Landing);
  // A landing between two stairs of one multistory stairs belongs to that one.
  ElementId ofPrevious, ofCurrent;
  // The order of the conditions matters: the two isAMember calls fill ofPrevious and ofCurrent,
  // which the last condition then compares.
  if (StairsUtils::allowLevelLandingCreation() && MultistoryStairsMembership::isAMember(prevRun, &ofPrevious) &&
      MultistoryStairsMembership::isAMember(currRun, &ofCurrent) && ofPrevious == ofCurrent)
    landing->addToMultistoryStairsMembersIfNeeded(ofPrevious);
  landing->markAtomTouched(StairsComponentAtom::automaticSupports);
  return landing;
}

// Invalid ids, the same run given twice and an improper pair are refused before the runs are
// fetched, so the question about the geometry is put only for a proper pair.
bool StairsLanding::canCreateAutomaticLanding(const ADocument* document, ElementId firstRunId, ElementId secondRunId) {
  checks(FUNCTION_ID).notNull(document, "document");
  if (!firstRunId.isValid() || !secondRunId.isValid() || firstRunId == secondRunId ||
      !StairsValidation::isProperRunPair(document, firstRunId, secondRunId))
    return false;
  return StairsUtils::canCreateAutomaticLanding(document->get<StairsRun>(firstRunId),
                                                document->get<StairsRun>(secondRunId));
}

Arr<ElementId> StairsLanding::createAutomaticLanding_(ADocument* document, ElementId firstRunId,
                                                      ElementId secondRunId) {
  // The commit comes after both the creation and the regeneration. Either exception leaves the
  // function with the attempt uncommitted.
  SubTransaction attempt(document);
  attempt.start();
  auto *first = document->get<StairsRun>(firstRunId), *second = document->get<StairsRun>(secondRunId);
  // The order in which the caller names the runs does not matter here: if first to second yields
  // nothing, second to first is tried, and only when both are empty does the call fail.
  Arr<ElementId> ids = StairsUtils::createAutomaticLanding(document, first, second);
  // Such a landing leads up from its first run only.
  if (ids.empty()) ids = StairsUtils::createAutomaticLanding(document, second, first);
  if (ids.empty())
    throw InternalException(FUNCTION_ID, "No automatic landing was created between given two stairs runs.");
  // Whether the landing can really be built shows only in a regeneration, so this is part of the
  // attempt and not left to the caller.
  if (document->regenerate("StairsLanding::createAutomaticLanding_") != ErrCode::ok)
    throw RegenerationFailedException(FUNCTION_ID,
                                      "Failed to create automatic landing(s) due to document regenerate error.");
  attempt.commit();
  return ids;
}

Arr<ElementId> StairsLanding::createAutomaticLanding(ADocument* document, ElementId firstRunId, ElementId secondRunId) {
  catchUp(document);
  // The checks build on each other: first the document, then that an id is a run, then what is
  // asked of that run. canCreateAutomaticLanding comes last because it needs both runs. Keep this
  // order when adding one.
  checks(FUNCTION_ID)
      .notNull(document, "document")
      .by(DocumentValidation::validate_isDocumentModifiable_, document, "document")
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

// -- Sketched landings

bool StairsLanding::isClosedCurveLoop(const CurveLoop* curveLoop) {
  // Null gives false, so callers may pass an optional loop directly.
  return curveLoop && curveLoop->isValid() && !curveLoop->isOpen();
}

static bool canBeSketched(const CurveLoop& loop) {
  return GNodeInputValidation::canBeSketched_(pointersTo(loop.getCurveArray()));
}

// The boundary curves of the data as one loop, each with its index as id; none when they do not make one.
static Owner<CurveLoop> joinBoundaryCurves(const CurveDataArr& curveDataArr) {
  OwnerArr<GCurve> curves;
  for (const SketchedStairsCurveData* data : curveDataArr) {
    // One entry without data or without a boundary curve spoils the whole set; it is not skipped,
    // since that would leave a gap in the loop.
    if (!data || !data->getBoundaryCurve()) return nullptr;
    curves.append(data->getCurve());
    // The id is the position in curveDataArr: after the first append count() is 1 and the id 0.
    // createSketchedLanding_ uses it to find the data of a curve again once the loop has been
    // ordered and perhaps turned.
    curves.back()->setId(static_cast<CurveId>(curves.count() - 1));
  }
  OwnerArr<CurveLoop> loops;
  // Curves that form two separate loops are refused as well, because a landing has a single
  // outline here.
  if (getCurveLoopsFromCurves(curves, loops) != ErrCode::ok || loops.count() != 1) return nullptr;
  return std::move(loops[0]);
}

bool StairsLanding::isValidStairsCurveData(const CurveDataArr& curveDataArr) {
  const Owner<CurveLoop> boundary = joinBoundaryCurves(curveDataArr);
  // The first test also catches a null loop, so the second runs only on a closed one.
  return isClosedCurveLoop(boundary.get()) && areBoundLineArcCurves(boundary.get());
}

StairsLanding* StairsLanding::createSketchedLanding(ADocument* ADoc, ElementId stairsId, ElementId runId,
                                                    ElementId sketchId) {
  checks(FUNCTION_ID).notNull(ADoc, "ADoc");
  return createSketchedLanding_(ADoc, stairsId, runId, sketchId);
}

// Makes the element and ties it to an existing sketch, but neither opens a transaction nor
// regenerates; that is up to the caller. Failures are thrown, so the result is not null.
StairsLanding* StairsLanding::createSketchedLanding_(ADocument* document, ElementId stairsId, ElementId runId,
                                                     ElementId sketchId) {
  const auto* stairs = document->get<StairsElement>(stairsId);
  if (!stairs) throw InternalException(FUNCTION_ID, "Create sketch landing failed: Invalid stairs element id.");
  if (!StairsUtils::getStairsLandingTypeId(stairs).isValid())
    throw InternalException(FUNCTION_ID, "Create sketch landing failed: Invalid landing type id.");
  StairsLanding* landing = create(document, stairsId);
  if (!landing) throw InternalException(FUNCTION_ID, "Create sketch landing failed");

  const auto* run = document->get<StairsRun>(runId);
  // The run is optional. With one the landing starts at its top; with an invalid id, as the form
  // that takes curves passes, it starts at the bottom of the stairs until the caller sets another
  // elevation.
  landing->setBaseElevation_(run ? run->getTopElevation() : stairs->getStairsBottomElevation());
  auto cell = makeOwner<StairsSketchedLandingCell>();
  cell->setSketchId(sketchId);
  landing->addCell(std::move(cell));
  return landing;
}

StairsLanding* StairsLanding::createSketchedLanding(ADocument* document, ElementId stairsId, const CurveLoop* curveLoop,
                                                    const CurveDataArr& curveDataArr, double baseElevation) {
  catchUp(document);
  checks(FUNCTION_ID).notNull(document, "document");
  return createSketchedLanding_(document, stairsId, curveLoop, curveDataArr, baseElevation);
}

// Takes the outline either as a loop or as curve data, validates everything it can before touching
// the document, then builds sketch and landing inside a subtransaction that is committed only
// after a good regeneration.
StairsLanding* StairsLanding::createSketchedLanding_(ADocument* document, ElementId stairsId,
                                                     const CurveLoop* curveLoop, const CurveDataArr& curveDataArr,
                                                     double baseElevation) {
  // Two kinds of errors: require blames an argument of the caller, expect reports a state of the
  // document that no argument explains.
  const auto require = [id = FUNCTION_ID](bool condition, const char* argument, const char* message) {
    if (!condition) throw ArgumentException(id, argument, message);
  };
  const auto expect = [id = FUNCTION_ID](bool condition, const char* message) {
    if (!condition) throw InternalException(id, message);
  };
  // An empty loop counts as no loop, so it may accompany curve data.
  const bool hasLoop = curveLoop && !curveLoop->isEmpty();
  require(hasLoop || !curveDataArr.empty(), "curveLoop&curveDataArr",
          "Both curveLoop and curveDataArr are invalid to create sketched landing.");
  // A loop may come with at most one data entry. That entry is then not read, as the loop gives
  // the boundary and slopes are set only for more than one. A loop with two entries is refused.
  require(!hasLoop || curveDataArr.count() <= 1, "curveLoop&curveDataArr",
          "It's not allowed having both curveLoop and curveDataArr.");
  OwnerArr<CurveLoop> boundary;
  // The loop is copied because checkAndFlipCurveLoops works on the loop itself and may turn it,
  // while the caller's is const.
  boundary.append(hasLoop ? curveLoop->copy() : joinBoundaryCurves(curveDataArr));
  // joinBoundaryCurves returns null when the data does not make one loop; this has to be caught
  // before the array is passed on.
  require(bool(boundary[0]), "curveDataArr", "Failed to get curveDataArr to create sketched landing.");
  require(checkAndFlipCurveLoops(boundary) == ErrCode::ok, "curveLoop",
          "The curveloop/curveDataArr is not valid to create sketched landing.");
  const auto* stairs = document->get<StairsElement>(stairsId);
  require(stairs, "stairsId", "The stairsId is not a stairs element");
  require(stairs->getStairsType(), "stairsId", "Failed to get stairs type");
  const auto* level = document->get<Level>(stairs->getBaseLevelId());
  expect(level, "Failed to get level due to internal error");

  SubTransaction attempt(document);
  attempt.start();
  Sketch* sketch = createSketch(document, newOnDatumPlaneRef(*level));
  expect(sketch, "Failed to get sketch due to internal error");
  // Filled in the order of the loop's curves, so entry i is the element made from curve i. The
  // slope overrides below rely on that.
  Arr<ElementId> curveElemIds;
  require(StairsRunAndLandingUtils::createCurveElemsFromGCurves(
              *boundary[0], document, sketch, StairsCurveData::Boundary, &curveElemIds) == ErrCode::ok,
          "curveloop/curveDataArr", "Failed to create CurveElemes from curveLoop/curveDataArr");
  // The sketch has to exist first, since its id goes into the landing's cell. The invalid run id
  // means a provisional base elevation, which is replaced below.
  StairsLanding* landing = createSketchedLanding(document, stairsId, invalidElementId, sketch->getId());
  // The loop may run the other way than the data.
  if (curveDataArr.count() > 1)
    for (int i = 0; i < boundary[0]->numCurves(); ++i) {
      // More than one entry implies that the boundary was joined from the data, so the id of a
      // curve is its index there. If the data 0, 1, 2 ends up as the loop 2, 1, 0, the first curve
      // has id 2 and gets slope and height of entry 2, not of entry 0.
      const SketchedStairsCurveData& data = *curveDataArr[boundary[0]->getCurve(i)->getId()];
      landing->getSketchedLandingCellForWrite()->setStringerCurveOverride(curveElemIds[static_cast<std::size_t>(i)],
                                                                          data.getSlopeType(), data.getHeight());
    }
  // Must follow the creation of the landing, which has set an absolute elevation of its own;
  // baseElevation is relative.
  landing->setRelativeBaseElevation(baseElevation);
  // The other half of the link: the landing's cell already knows the sketch, now the sketch learns
  // its user.
  sketch->setUserId(landing->getId());
  // The id is kept and the landing fetched anew at the end, so that the result does not depend on
  // a pointer from before the regeneration.
  const ElementId landingId = landing->getId();
  if (document->regenerate("StairsLanding::createSketchedLanding_") != ErrCode::ok)
    throw RegenerationFailedException(FUNCTION_ID,
                                      "The input curves don't satisfy restrictions to generate sketch landing.");
  attempt.commit();
  return document->get<StairsLanding>(landingId);
}

// What the public forms with a base elevation check of the stairs.
static const Checks& checkStairs(const Checks& checks, ADocument* document, ElementId stairsId) {
  // Returns the checks so that callers can append those of their own curves. Those then come after
  // the document and the stairs have been checked.
  return checks.notNull(document, "document")
      .by(DocumentValidation::validate_isDocumentModifiable_, document, "document")
      .that(StairsValidation::isAStairs_(document, stairsId), "stairsId", "The stairsId is not a valid stairs element.")
      .that(StairsValidation::doesStairsHaveValidLandingType(document, stairsId), "stairsId",
            "The stairs stairsId has no valid landing type.")
      .that<InvalidOperationException>(StairsEditScope::isInStairsEditMode(document, stairsId),
                                       "The stairs element represented by stairsId is not in an active "
                                       "StairsEditScope. New components cannot be added to it.");
}

// Kept apart from checkStairs so that the curve checks come in between, and an error in the curves
// is reported before one in the elevation.
static void checkElevation(const Checks& checks, const ADocument* document, ElementId stairsId, double baseElevation) {
  checks.length(baseElevation, "baseElevation")
      .that<ArgumentOutOfRangeException>(StairsLanding::isValidBaseElevation(document, stairsId, baseElevation),
                                         "baseElevation",
                                         "The baseElevation is less than half of the riser height of the stairs.");
}

// The placeholder takes the name of the argument, so that the loop, the boundary and the path
// share one text.
static const char* const notLinesAndArcs =
    "The input %s contains at least one curve which is not a bound Line or bound Arc and is not supported for this "
    "operation.";

StairsLanding* StairsLanding::createSketchedLanding(ADocument* document, ElementId stairsId, const CurveLoop* curveLoop,
                                                    double baseElevation) {
  catchUp(document);
  const Checks checks(FUNCTION_ID);
  checkStairs(checks, document, stairsId)
      .that(isClosedCurveLoop(curveLoop), "curveLoop", "The curveLoop is not closed.")
      .that(areBoundLineArcCurves(curveLoop), "curveLoop", AString::format(notLinesAndArcs, "curveLoop"));
  checkElevation(checks, document, stairsId, baseElevation);
  // Passes empty curve data, so the boundary comes from the loop and no slope overrides are set.
  return guarded(FUNCTION_ID, [&] { return createSketchedLanding(document, stairsId, curveLoop, {}, baseElevation); });
}

StairsLanding* StairsLanding::createSketchedLandingWithSlopeData(ADocument* document, ElementId stairsId,
                                                                 const CurveDataArr& curveDataArr,
                                                                 double baseElevation) {
  catchUp(document);
  const Checks checks(FUNCTION_ID);
  // The data is joined into a loop just for this test. The result is dropped, and
  // createSketchedLanding_ joins the curves again for the real outline.
  checkStairs(checks, document, stairsId)
      .that(isValidStairsCurveData(curveDataArr), "curveLoop",
            AString("The curveLoop is not closed. ") + AString::format(notLinesAndArcs, "curveLoop"));
  checkElevation(checks, document, stairsId, baseElevation);
  // The null loop makes the curve data the source of the boundary, which is also what allows more
  // than one entry.
  return guarded(FUNCTION_ID,
                 [&] { return createSketchedLanding(document, stairsId, nullptr, curveDataArr, baseElevation); });
}

// -- Another shape for a sketched landing

void StairsLanding::setSketchedLandingBoundaryAndPath(ADocument* document, const CurveLoop* boundaryCurveLoop,
                                                      const CurveLoop* pathCurveLoop) {
  // The boundary must be closed. The path is tested only for the kind of its curves, as it may be
  // open.
  checks(FUNCTION_ID)
      .notNull(document, "document")
      .that(isClosedCurveLoop(boundaryCurveLoop), "boundaryCurveLoop", "The boundaryCurveLoop is not closed.")
      .that(areBoundLineArcCurves(boundaryCurveLoop), "boundaryCurveLoop",
            AString::format(notLinesAndArcs, "boundaryCurveLoop"))
      .that(areBoundLineArcCurves(pathCurveLoop), "pathCurveLoop", AString::format(notLinesAndArcs, "pathCurveLoop"));
  guarded(FUNCTION_ID, [&] { setSketchedLandingBoundaryAndPath_(document, boundaryCurveLoop, pathCurveLoop); });
}

// Replaces the curves inside the existing sketch, so the sketch id in the landing's cell remains
// valid. It does not regenerate; the caller has to.
void StairsLanding::setSketchedLandingBoundaryAndPath_(ADocument* document, const CurveLoop* boundaryCurveLoop,
                                                       const CurveLoop* pathCurveLoop) {
  const auto expect = [id = FUNCTION_ID](bool condition, const char* message) {
    if (!condition) throw InternalException(id, AString("Set sketched landing boundary failed: ") + message);
  };
  // A valid sketch id is what marks a landing as sketched here; an automatic one is refused before
  // its arguments are looked at.
  if (!getSketchId().isValid())
    throw InvalidOperationException(FUNCTION_ID,
                                    "Set sketched landing boundary failed: This is not a sketched landing.");
  OwnerArr<CurveLoop> boundary;
  // A copy, because the loop may be turned to the expected direction and the caller's must stay as
  // it is.
  boundary.append(boundaryCurveLoop->copy());
  if (!canBeSketched(*boundaryCurveLoop) || checkAndFlipCurveLoops(boundary) != ErrCode::ok)
    throw ArgumentException(FUNCTION_ID, "boundaryCurveLoop",
                            "The boundaryCurveLoop is not valid to create sketched landing.");
  // A null or empty path means none. The old path is still removed with the other curves, so
  // calling without one clears it.
  const bool hasPath = pathCurveLoop && !pathCurveLoop->isEmpty();
  if (hasPath && (!canBeSketched(*pathCurveLoop) || !pathCurveLoop->isValid()))
    throw ArgumentException(FUNCTION_ID, "pathCurveLoop", "The pathCurveLoop is not valid to create sketched landing.");
  // All arguments have been checked by now. From here on the old curves are removed, so further
  // argument checks belong above this point.
  auto* sketch = document->get<Sketch>(getSketchId());
  expect(sketch, "Failed to get the sketch.");

  ElementIdSet old;
  for (ElementId id : sketch->getAllElements()) {
    sketch->removeCurveElem(id);
    old.insert(id);
  }
  // Each curve is first taken out of the sketch and then deleted in one call with the rest, so the
  // sketch does not refer to deleted elements.
  document->deleteElementsAndChildren(old);
  using StairsRunAndLandingUtils::createCurveElemsFromGCurves;
  expect(createCurveElemsFromGCurves(*boundary[0], document, sketch, StairsCurveData::Boundary) == ErrCode::ok,
         "Failed to create boundary curve elements.");
  // The path is drawn from the caller's loop directly, since its direction is left as given.
  expect(!hasPath ||
             createCurveElemsFromGCurves(*pathCurveLoop, document, sketch, StairsCurveData::StairsPath) == ErrCode::ok,
         "Failed to create path curve elements.");
}

// Brings the path held by the cell into line with the sketch. A path drawn in the sketch takes
// precedence; without one, a stored path is dropped if fewer than two joins remain and kept if
// there are two or more.
void StairsLanding::createOrUpdatePathForSkechedLanding() {
  if (getIsAutomatic()) return;
  // The cell is read through the const getter, and the one for writing is fetched only in the
  // branches that change the path.
  const StairsSketchedLandingCell* cell = getSketchedLandingCell();
  if (!cell) return warn("No StairsSketchedLandingCell for a sketched landing?");
  if (cell->hasSketchedLandingPath())
    getSketchedLandingCellForWrite()->getLandingPathFW() = cell->getLandingSkechedPath();
  else if (getLogicJoinInfo().getNumOfJoins() < 2 && cell->getLandingPath())
    getSketchedLandingCellForWrite()->getLandingPathFW() = nullptr;
}

// -- Level landings

bool StairsLanding::isLevelLanding(ElementId* otherRunId, int* numOwnRuns) const {
  // Both results are optional and reset first, so they hold no old values even when the answer is
  // false at once. They are filled independently of the answer: a sketched landing may return
  // false and still name a run of another stairs.
  checks(FUNCTION_ID).reset(otherRunId).reset(numOwnRuns);
  if (!MultistoryStairsMembership::isAMember(this)) return false;
  bool joinsOtherStairs = false;
  for (const StairsLogicJoin& join : getLogicJoinInfo().getAllJoins()) {
    const auto* run = getOther<StairsRun>(join.getPeerElementId());
    if (!run) {
      warn("Run expected.");
    } else if (run->getStairsId() != getStairsId()) {
      joinsOtherStairs = true;
      // With several runs of other stairs, the last one in the order of the joins is returned.
      if (otherRunId) *otherRunId = run->getId();
    } else if (numOwnRuns) {
      ++*numOwnRuns;
    }
  }
  // An automatic landing is judged by its joins alone: one run of another stairs is enough.
  if (getIsAutomatic()) return joinsOtherStairs;

  // A sketched landing is judged by height: it has to lie at the base elevation of the topmost
  // component, and that must be a landing. With the top landing at 12.0, one at 12.0 gives true
  // and one at 6.0 false; if a run is on top, the lookup as a landing gives null and the answer is
  // false.
  const StairsElement* stairs = getStairs();
  ElementId topId;
  if (stairs) stairs->getTopAndBottomComponents(&topId, nullptr, nullptr, nullptr);
  const auto* top = getOther<StairsLanding>(topId);
  return top && doublesAlmostEqual(top->m_baseElevation, m_baseElevation);
}
