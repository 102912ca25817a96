// How runs get a sketch: new ones from the curves of a caller, others from their own layout.
#include "Tarvek/Checks.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Command.h"
#include "TolvaneDB/Transaction.h"
#include "Velkin/CurveElem.h"
#include "Velkin/Level.h"
#include "Velkin/PlaneRef.h"
#include "Velkin/Sketch.h"
#include "curves/CurveArrays.h"
#include "curves/DrawnCurves.h"
#include "frame/AtomKinds.h"
#include "frame/Warn.h"
#include "layout/SketchCurvesJoin.h"
#include "layout/SketchedStairsCurveData.h"
#include "stairs/component/StairsCurveData.h"
#include "stairs/component/StairsRunAndLandingUtils.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsValidation.h"
#include "stairs/run/StairsRun.h"
#include "stairs/run/sketched/StairsSketchedRunCell.h"
#include "stairs/run/spiral/StairsSpiralRunCell.h"
#include "stairs/support/StairsSupport.h"
#include "stairs/support/StairsSupportCell.h"

namespace {
using SketchedCurves = Arr<const GCurve*>;

// An empty array passes this test, so callers that need curves must check for emptiness as well.
bool areBoundLinesOrArcs(const SketchedCurves& curves) {
  return std::ranges::all_of(
      curves, [](const GCurve* curve) { return (as<GLine>(curve) || as<GArc>(curve)) && curve->isBound(); });
}

// The name of the argument goes into the text, as in "The input riserCurves is empty.", so one
// wording serves the three arrays.
AString isEmptyText(const char* argument) { return AString::format("The input %s is empty.", argument); }
AString notLinesOrArcsText(const char* argument) {
  return AString::format(
      "The input %s contains at least one curve which is not a bound Line or bound Arc and is not supported for this "
      "operation.",
      argument);
}

// The operation comes first because the chained checks pass it on ahead of the arguments that are
// listed with the function.
void checkHasCurves(const FunctionId& operation, const SketchedCurves& curves, const char* argument) {
  checks(operation).that(!curves.empty(), argument, isEmptyText(argument));
}
void checkLinesOrArcs(const FunctionId& operation, const SketchedCurves& curves, const char* argument) {
  checks(operation).that(areBoundLinesOrArcs(curves), argument, notLinesOrArcsText(argument));
}

// A null item becomes a null curve instead of being left out. The positions therefore still match
// those of the data, and drawing refuses the null later.
SketchedCurves curvesOf(const StairsRun::CurveDataArr& data) {
  SketchedCurves curves;
  for (const SketchedStairsCurveData* item : data) curves.append(item ? item->getBoundaryCurve() : nullptr);
  return curves;
}

// Adds the plans of the curves to the sketch, in their order.
Err drawInPlan(const SketchedCurves& curves, Sketch& sketch, int curveType, Arr<ElementId>& ids) {
  // The loop owns copies or projections, so the caller's curves are not altered by the move or the
  // new id.
  CurveLoop loop;
  for (const GCurve* curve : curves) {
    // The elements are created only after the whole loop, so a null curve anywhere in the array
    // means that none of this array is drawn.
    if (!curve) return ErrCode::badArgument;
    const auto* helix = as<GCylindricalHelix>(curve);
    // A helix climbs and cannot lie in the plane of a sketch, so its projection onto the base
    // plane takes its place.
    loop.append(helix ? projectCylindricalHelixOntoBasePlane(*helix) : curve->copy());
    loop.last()->setId(noCurveId);
    // The start of the curve is brought to the height of the sketch: with the sketch at 10 and a
    // start at 13 the curve moves by -3. The whole curve moves by that amount, so one that is not
    // level stays so.
    loop.last()->move({0, 0, sketch.getTrf().origin.z - loop.last()->getEnd(0).z});
  }
  return StairsRunAndLandingUtils::createCurveElemsFromGCurves(loop, sketch.getDocument(), &sketch, curveType, &ids);
}

// Draws the boundaries, the risers and the stairs path of the run's present layout, and stops at
// the first group that fails. What was drawn by then stays in the sketch, so the caller has to
// delete it.
Err drawLayoutOf(const StairsRun& run, Sketch& sketch) {
  // Boundaries and risers are stored as chains of segments, while drawing wants one flat list. The
  // order of the chains and of their segments is kept.
  const auto curvesOfChains = [](const auto& chains) {
    SketchedCurves curves;
    for (const CurveChain& chain : chains)
      for (int i = 0; i < chain.numSegments(); ++i) curves.append(chain.getCurve(i));
    return curves;
  };
  const StairsRunLayoutInfo& layout = run.getCompatibleCrvInfo();
  if (layout.empty()) return warnAnd("The run has no layout to convert.");
  // The three groups collect their ids in one array, because the join at the end works on all the
  // curves together.
  Arr<ElementId> ids;
  if (const Err err = drawInPlan(curvesOfChains(layout.getBdries()), sketch, StairsCurveData::Boundary, ids))
    return err;
  if (const Err err = drawInPlan(curvesOfChains(layout.getRisers()), sketch, StairsCurveData::Riser, ids)) return err;
  if (const Err err =
          drawInPlan(pointersTo(run.getStairsPath()->getCurveArray()), sketch, StairsCurveData::StairsPath, ids))
    return err;
  // A result other than zero means that the join failed, hence the warning in the first branch.
  return autoJoin(sketch.getDocument(), false, ids, false) ? warnAnd("Fail to join the boundary and riser curves.")
                                                           : ErrCode::ok;
}
}  // namespace

// -- New runs

bool StairsRun::isValidSketchedStairsCurveDataArr(const CurveDataArr& data) {
  // Emptiness is tested on its own, since the test for lines and arcs would let an empty array
  // through.
  return !data.empty() && areBoundLinesOrArcs(curvesOf(data));
}

StairsRun* StairsRun::createSketchedRun(ADocument* document, ElementId stairsId, double baseElevation,
                                        const Arr<const GCurve*>& boundaryCurves, const Arr<const GCurve*>& riserCurves,
                                        const Arr<const GCurve*>& stairsPath) {
  catchUp(document);
  // The checks go from the simple to the combined. Empty arrays are refused before the kinds of
  // curves are tested, as that test would pass them, and the validation at the end looks at the
  // three arrays together.
  checks(FUNCTION_ID)
      .notNull(document, "document")
      .by(checkTakesNewRuns, document, stairsId)
      .by(checkBaseElevation, baseElevation)
      .by(checkHasCurves, boundaryCurves, "boundaryCurves")
      .by(checkHasCurves, riserCurves, "riserCurves")
      .by(checkHasCurves, stairsPath, "stairsPath")
      .by(checkLinesOrArcs, boundaryCurves, "boundaryCurves")
      .by(checkLinesOrArcs, riserCurves, "riserCurves")
      .by(checkLinesOrArcs, stairsPath, "stairsPath")
      .by(StairsValidation::validate_areValidSketchRunCurves_, document, "document", riserCurves, "riserCurves",
          boundaryCurves, "boundaryCurves", stairsPath, "stairsPath");
  // The empty braces stand for the boundary data. The shared function accepts just one of the two
  // forms of boundary.
  return createSketchedRun_(FUNCTION_ID, document, stairsId, baseElevation, boundaryCurves, {}, riserCurves,
                            stairsPath);
}

StairsRun* StairsRun::createSketchedRunWithSlopeData(ADocument* document, ElementId stairsId, double baseElevation,
                                                     const CurveDataArr& boundaryCurves,
                                                     const Arr<const GCurve*>& riserCurves,
                                                     const Arr<const GCurve*>& stairsPath) {
  catchUp(document);
  // One test covers both an empty array and a wrong kind of curve for the boundary data, so its
  // message joins the two texts.
  checks(FUNCTION_ID)
      .notNull(document, "document")
      .by(checkTakesNewRuns, document, stairsId)
      .by(checkBaseElevation, baseElevation)
      .by(checkHasCurves, riserCurves, "riserCurves")
      .by(checkHasCurves, stairsPath, "stairsPath")
      .that(isValidSketchedStairsCurveDataArr(boundaryCurves), "boundaryCurves",
            isEmptyText("boundaryCurves") + " " + notLinesOrArcsText("boundaryCurves"))
      .by(checkLinesOrArcs, riserCurves, "riserCurves")
      .by(checkLinesOrArcs, stairsPath, "stairsPath")
      .by(StairsValidation::validate_areValidSketchedRunCurves_, document, "document", riserCurves, "riserCurves",
          boundaryCurves, "boundaryCurves", stairsPath, "stairsPath");
  // Here the plain boundaries stay empty and the data goes on, so that the slope type and height
  // of each item can be set on the new run.
  return createSketchedRun_(FUNCTION_ID, document, stairsId, baseElevation, {}, boundaryCurves, riserCurves,
                            stairsPath);
}

// Takes either form of boundary, with the other one left empty. Only the document is checked here;
// the shared function refuses both forms together or neither, and the remaining limits show when
// the curves are drawn and the run is regenerated.
StairsRun* StairsRun::createSketchedRun(ADocument* document, ElementId stairsId, double baseElevation,
                                        const Arr<const GCurve*>& boundaryCurves,
                                        const CurveDataArr& boundaryCurvesDataArr,
                                        const Arr<const GCurve*>& riserCurves, const Arr<const GCurve*>& stairsPath) {
  catchUp(document);
  checks(FUNCTION_ID).notNull(document, "document");
  return createSketchedRun_(FUNCTION_ID, document, stairsId, baseElevation, boundaryCurves, boundaryCurvesDataArr,
                            riserCurves, stairsPath);
}

// The way to a new run that all the public functions share. The document must not be null. What
// can be checked without a change to the document comes first, then the sketch, the run and its
// regeneration follow inside one subtransaction.
StairsRun* StairsRun::createSketchedRun_(const FunctionId& operation, ADocument* document, ElementId stairsId,
                                         double baseElevation, const Arr<const GCurve*>& boundaries,
                                         const CurveDataArr& boundaryData, const Arr<const GCurve*>& risers,
                                         const Arr<const GCurve*>& path) {
  const Checks check(operation);
  const auto* stairs = document->get<StairsElement>(stairsId);
  check.that(stairs, "stairsId", "The specified id is not a stairs.");
  const auto* level = document->get<Level>(stairs->getBaseLevelId());
  // A failed check throws, so the stairs can be used without another test. Faults in the arguments
  // and a broken state of the stairs raise different kinds of exception.
  check.that<InternalException>(level, "The stairs has no base level.")
      .that<InternalException>(stairs->getStairsType(), "The stairs has no stairs type.")
      .that(!boundaries.empty() || !boundaryData.empty(), "boundaryCurves", isEmptyText("boundaryCurves"))
      .that(boundaries.empty() || boundaryData.empty(), "curveLoop",
            "It's not allowed having both boundaryCurves and boundaryCurvesDataArr at the same time.");

  SubTransaction attempt(document);  // an exception rolls it back
  attempt.start();
  // The sketch lies on the plane of the base level, and drawing brings each curve to that height.
  // The elevation of the run is set separately below.
  Sketch* sketch = createSketch(document, newOnDatumPlaneRef(*level));
  check.that<InternalException>(sketch, "Failed to create sketch for creating run.");
  Arr<ElementId> ids;  // the boundaries first
  // Every group adds its ids to the same array. A failure names the argument at fault and leaves
  // by an exception, which also undoes the groups drawn before.
  const auto draw = [&](const SketchedCurves& curves, int curveType, const char* argument, const char* what) {
    check.that(drawInPlan(curves, *sketch, curveType, ids) == ErrCode::ok, argument,
               AString::format("The %s curves have invalid curve as sketch curve element.", what));
  };
  // The boundaries must be drawn before the other groups, because the slope data below is matched
  // to the ids by position.
  draw(boundaryData.empty() ? boundaries : curvesOf(boundaryData), StairsCurveData::Boundary, "boundaryCurves",
       "boundary");
  draw(risers, StairsCurveData::Riser, "riserCurves", "riser");
  draw(path, StairsCurveData::StairsPath, "stairsPath", "stairs path");

  StairsRun* run = create(document, stairsId, false);
  check.that<InternalException>(run, "Failed to create sketched run due to internal error.");
  // The id outlasts the regeneration, so the run is looked up by it again at the end instead of
  // being returned through this pointer.
  const ElementId id = run->getId();
  run->setRelativeBottomElevation(baseElevation);
  // Run and sketch have to refer to each other, so both links are set before the regeneration.
  run->setSketchId(sketch->getId());
  sketch->setUserId(id);
  // The boundary with index i has its element at ids[i]. With three boundaries, two risers and one
  // path the loop reads ids 0 to 2 only. For plain boundaries the data is empty and the loop does
  // nothing.
  for (int i = 0; i < boundaryData.count(); ++i)
    run->getSketchedRunCellFW()->setStringerCurveOverride(ids[i], boundaryData[i]->getSlopeType(),
                                                          boundaryData[i]->getHeight());
  // Only the regeneration shows whether the curves make a run. If it fails, the exception comes
  // before the commit, so neither the sketch nor the run remains.
  check.that<RegenerationFailedException>(document->regenerate("StairsRun::createSketchedRun_") == ErrCode::ok,
                                          "The input curves don't satisfy restrictions to generate sketch run.");
  attempt.commit();
  return document->get<StairsRun>(id);
}

// -- Conversion

// In a sketch the turns of a longer spiral would lie on each other, and a side that returns to its start would close.
bool StairsRun::canConvertToSketchedRun() const {
  // For a run that is not a spiral the answer depends only on its being a common run.
  if (!isSpiralRun()) return isCommonRun();
  const GCylindricalHelix* helix = getSpiralRunCell()->getBaseHelix();
  // The inner side is the shorter one and closes first, so it decides. A base radius of 5 with a
  // width of 4 gives an inner radius of 3.
  const double innerRadius = getSpiralRunCell()->getBasePathRadius() - getActualRunWidth() / 2;
  // The gap left on the inner side has to be long enough to draw. At radius 3 a sweep of 6 radians
  // leaves about 0.28 radians, or 0.85. A sweep of 7 makes the gap negative, and an inner radius
  // of 0 makes it vanish; both are refused.
  return helix && (twoPi - helix->getEndParams().length()) * innerRadius > drawingTolerance;
}

// The sketch is made and drawn while the run still has its old cell. A failure up to that point
// leaves the run as it was, and the cell is replaced only in the last step.
Err StairsRun::convertToSketched_(ADocument* document) {
  if (!canConvertToSketchedRun()) return ErrCode::failed;
  const auto* level = getStairs() ? document->get<Level>(getStairs()->getBaseLevelId()) : nullptr;
  if (!level) return warnAnd("Where is the base level for stairs?");
  Sketch* sketch = createSketch(document, newOnDatumPlaneRef(*level));
  if (!sketch) return warnAnd("Fail to create the sketch for converting the run.");
  // A sketch that was drawn in part is deleted with its curves before the error goes back to the
  // caller.
  if (const Err err = drawLayoutOf(*this, *sketch)) return document->deleteElementAndChildren(sketch->getId()), err;
  sketch->setUserId(getId());
  // The flag permits the old cell to be replaced, without which a run that already has one would
  // be refused.
  return convertToSketchRun(sketch->getId(), true);
}

// Serves both conversion and a change of sketch. A run that is already sketched keeps its cell and
// its supports and only gets the other sketch id.
Err StairsRun::convertToSketchRun(ElementId sketchId, bool replaceOtherCell) {
  if (!sketchId.isValid()) return warnAnd("Bad argument!");
  if (!isSketchedRun()) {
    // A run without any cell takes the new one regardless of the flag. The test stands before the
    // removal, so a refusal changes nothing.
    if (getStairsRunCell() && !replaceOtherCell) return warnAnd("The Run already has other Cell!");
    removeRunCell();
    addCell(makeOwner<StairsSketchedRunCell>());
    // What a support does depends on the kind of its run.
    for (ElementId id : getAllSupports())
      if (auto* support = getOther<StairsSupport>(id)) {
        // The old cell goes before the new one is added. The new one is chosen from this run,
        // which must therefore have its sketched cell by now.
        support->removeCell(StairsSupportCell::s_GetARunTimeClass());
        support->addCell(StairsSupportCell::createFor(*this));
      }
  }
  // The same sketch again is a success, and the sketch is then not marked as touched.
  if (getSketchId() == sketchId) return ErrCode::ok;
  getSketchedRunCellFW()->setSketchId(sketchId);
  // The mark follows the new id and is set only if the sketch really changed.
  markAtomTouched(StairsComponentAtom::sketch);
  return ErrCode::ok;
}
