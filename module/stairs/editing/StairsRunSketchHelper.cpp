// What a run has to say about its sketch: the lines make a run, and its path crosses the risers.
#include "Tarvek/ADDTable.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/FailureMessage.h"
#include "Velkin/CurveElem.h"
#include "Velkin/Sketch.h"
#include "curves/DrawnCurves.h"
#include "frame/AscendraFailures.h"
#include "frame/DefineFailure.h"
#include "layout/SketchCurves.h"
#include "layout/SketchRecognition.h"
#include "layout/StairsPathCheck.h"
#include "stairs/component/StairsCurveData.h"
#include "stairs/component/StairsRunAndLandingSketchHelper.h"
#include "stairs/run/StairsRun.h"
#include "stairs/run/sketched/StairsSketchedRunCell.h"

namespace {

// Both failures are sketch errors that offer to quit sketching. Being at namespace scope, the
// array is initialised with the module's other statics, not by a call from the helper.
const FailureRegistration runSketchFailures[] = {
    FailureDefining::define(SketchFailures::RunNotEnoughBoundaryCurves, FailureDefining::sketchError,
                            "String_Ascendra_RunNotEnoughBdryCurves", 6169, FailureDefining::quitSketching()),
    FailureDefining::define(SketchFailures::SketchedRunInvalidPath, FailureDefining::sketchError,
                            "String_Ascendra_SketchedRunInvalidPath", 6282, FailureDefining::quitSketching()),
};

// Serves a sketch at two moments: when editing starts it attaches line ends that touch without
// being joined, and on validation it recognises the lines as a run and then checks the path
// against the recognised risers. It keeps no state of its own between the two.
class StairsRunSketchHelper : public StairsRunAndLandingSketchHelper {
  RUNTIME_CLASS(StairsRunSketchHelper, StairsRunAndLandingSketchHelper)
 public:
  using StairsRunAndLandingSketchHelper::StairsRunAndLandingSketchHelper;

  ResourceId getSketchBasedElementNameIDS() const override { return {"IDS_STAIRS_RUNS", 50022}; }

  // Where lines only touch, they stay together too when the user moves one: the outer risers and the ends of the sides,
  // the pieces of a bent riser, and the path, which often nobody drew, and the outer risers.
  void startEditingUpdate() override {
    // The base class goes first, so the steps below see the joins it has made and add only to ends
    // that are still loose.
    StairsRunAndLandingSketchHelper::startEditingUpdate();
    const Sketch* sketch = getSketch();
    if (!sketch) return;
    const std::vector<CurveElem*> path = findLines(*sketch, StairsCurveData::StairsPath),
                                  risers = findLines(*sketch, StairsCurveData::Riser),
                                  sides = findLines(*sketch, StairsCurveData::Boundary);
    // Each is attached to the other, so moving either one takes the other along. This step
    // precedes the looser rules below, which skip the ends it has joined.
    forEachMeeting(sides, risers, [](CurveElem& side, int end, CurveElem& riser, int itsEnd) {
      side.attachToElem(end, riser, EndInfo::inside);
      riser.attachToElem(itsEnd, side, EndInfo::inside);
    });
    // Those that end at a corner follow it, but none of them holds it.
    for (CurveElem* riser : risers)
      for (const int end : {0, 1})
        if (isLoose(riser, end))
          for (CurveElem* side : sides)
            if (endsAt(*side, riser->getGeomCurve()->getEnd(end))) riser->attachToElem(end, *side, EndInfo::inside);
    // Pieces of one bent riser meet away from the sides, and there an end is attached to the
    // other's end, not to its inside.
    forEachMeeting(risers, risers, [&](CurveElem& piece, int end, CurveElem& next, int itsEnd) {
      // Different risers may meet on a side.
      const XYZ point = piece.getGeomCurve()->getEnd(end);
      // A point within the drawing tolerance of any side is left out: two risers that meet there
      // are separate, and joining them would make one drag the other.
      if (std::ranges::none_of(sides, [&](const CurveElem* side) {
            return side->getGeomCurve()->closestPoint(point, false).distance <= drawingTolerance;
          }))
        piece.attachToElem(end, next, itsEnd);
    });
    // Deals only with the outer ends of the path. An end where another path line goes on, or one
    // that is already attached, is skipped.
    for (CurveElem* line : path)
      for (const int end : {0, 1}) {
        const XYZ point = line->getGeomCurve()->getEnd(end);
        const auto goesOnAt = [&](const CurveElem* other) { return other != line && endsAt(*other, point); };
        if (std::ranges::any_of(path, goesOnAt) || !isLoose(line, end)) continue;
        const auto joins = [&](CurveElem* riser) {
          // A path end may miss the riser by up to the drawing tolerance. It is first put exactly
          // on the nearest point of the riser, on a copy of the curve that then replaces the old
          // one, and only then attached.
          const CurveNearest rest = riser->getGeomCurve()->closestPoint(point, false);
          if (rest.distance > drawingTolerance) return false;
          Owner<GCurve> curve = line->getGeomCurve()->copy();
          bendEnd(*curve, end, rest.point);
          line->getCurveDriverForWrite()->setCurve(std::move(curve));
          // Tries the riser's start, its end and then its inside, and stops at the first place
          // that accepts the attachment.
          return std::ranges::any_of(std::array{0, 1, EndInfo::inside},
                                     [&](int place) { return line->attachToElem(end, *riser, place) == ErrCode::ok; });
        };
        // The search is run for its effect: it stops at the first riser that the end could be
        // joined to, so the end gets no second one. The iterator is of no use.
        std::ranges::find_if(risers, joins);
      }
  }

  // Runs from the cheapest test to the dearest: no lines at all, lines that don't make a run, a
  // path that doesn't fit. The failure id is written only on refusal and only if the caller passed
  // a place for it.
  Err validateSketch(const Sketch& sketch, Arr<GeomRef>*, FailureDefinitionId* failure) const override {
    const auto refuse = [&](const FailureDefinitionId& id, Err err = ErrCode::failed) {
      if (failure) *failure = id;
      return err;
    };
    Arr<ElementId> lines;
    sketch.appendCurveElemIds(lines, nullptr);
    if (lines.empty()) return refuse(SketchFailures::RunNotEnoughBoundaryCurves);
    const ControlledDocAccess access = sketch.getDocAccess();
    RecognisedRun recognised;
    // The error from the recognition is returned as it is; the other two refusals return the
    // general failed code.
    if (const Err err = recogRunSketch(&access, lines, false, recognised))
      return refuse(SketchFailures::RunInvalidSketch, err);
    return checkPath(access, recognised) ? ErrCode::ok : refuse(SketchFailures::SketchedRunInvalidPath);
  }

 private:
  static bool isLoose(const CurveElem* line, int end) {
    return line->getCurveDriver()->getElemsAtControlJoin(end).empty();
  }
  // Either end of the line counts, and the points are compared in plan only.
  static bool endsAt(const CurveElem& line, const XYZ& point) {
    return std::ranges::any_of(line.getGeomCurve()->getEnds(),
                               [&](const XYZ& end) { return coincideInPlan(end, point); });
  }

  // Of loose ends.
  template <class Join>
  static void forEachMeeting(const std::vector<CurveElem*>& lines, const std::vector<CurveElem*>& others,
                             const Join& join) {
    // Looseness is tested again for every pair, inside the innermost loop, because a join may just
    // have attached one of the ends. Testing it once outside would join an end repeatedly. When
    // both lists are the same, a line is not compared with itself.
    for (CurveElem* line : lines)
      for (const int end : {0, 1})
        for (CurveElem* other : others)
          for (const int itsEnd : {0, 1})
            if (line != other && isLoose(line, end) && isLoose(other, itsEnd) &&
                coincideInPlan(line->getGeomCurve()->getEnd(end), other->getGeomCurve()->getEnd(itsEnd)))
              join(*line, end, *other, itsEnd);
  }

  // Posts what is wrong with it. A run without a path gets one when the edit ends.
  bool checkPath(const ControlledDocAccess& access, const RecognisedRun& recognised) const {
    // The path comes from the run's sketched cell, not from the recognised lines. Ids without a
    // curve are dropped, and if none remain the run counts as having no path, which is accepted.
    Arr<ElementId> ids;
    if (const auto* cell = static_cast<const StairsRun*>(getElement())->getSketchedRunCell())
      cell->getStairsPathCurveIds(&ids);
    Arr<const GCurve*> path;
    for (ElementId id : ids)
      if (const GCurve* curve = getSketchGeomCurve(&access, id)) path.append(curve);
    if (path.empty()) return true;

    OwnerArr<GCurve> ordered;
    bool isValid = false;
    FailureDefinitionId cause;
    // The call must stand first in the condition, since it fills isValid. The path passes only if
    // the call returns no error and also reports it valid.
    if (!checkSketchedRunPath(path, {&recognised.risers, &recognised.walk.order.front()}, ordered, &isValid, &cause,
                              nullptr) &&
        isValid)
      return true;
    // The particular cause is posted to the document, with a general one when the check named
    // none. The caller separately reports its own failure id for the sketch.
    if (!cause.isValid()) cause = AscendraFailures::InvalidStairsPathFailure;
    access.getDocument()->postFailure(makeOwner<FailureMessage>(cause));
    return false;
  }
};
RUNTIME_CLASS_TEST_ONLY(StairsRunSketchHelper)

}  // namespace

SketchHelper* StairsRun::getSketchHelper() { return keepHelper<StairsRunSketchHelper>(); }
