// What a run has to say about its sketch: the lines make a run, and its path crosses the risers.
#include "Tarvek/ADDTable.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/FailureMessage.h"
#include "Velkin/Sketch.h"
#include "frame/AscendraFailures.h"
#include "frame/DefineFailure.h"
#include "layout/SketchCurves.h"
#include "layout/SketchRecognition.h"
#include "layout/StairsPathCheck.h"
#include "stairs/component/StairsRunAndLandingSketchHelper.h"
#include "stairs/run/StairsRun.h"
#include "stairs/run/sketched/StairsSketchedRunCell.h"

namespace {

const FailureRegistration runSketchFailures[] = {
    FailureDefining::define(SketchFailures::RunNotEnoughBoundaryCurves, FailureDefining::sketchError,
                            "String_Ascendra_RunNotEnoughBdryCurves", 6169, FailureDefining::quitSketching()),
    FailureDefining::define(SketchFailures::SketchedRunInvalidPath, FailureDefining::sketchError,
                            "String_Ascendra_SketchedRunInvalidPath", 6282, FailureDefining::quitSketching()),
};

class StairsRunSketchHelper : public StairsRunAndLandingSketchHelper {
  RUNTIME_CLASS(StairsRunSketchHelper, StairsRunAndLandingSketchHelper)
 public:
  using StairsRunAndLandingSketchHelper::StairsRunAndLandingSketchHelper;

  ResourceId getSketchBasedElementNameIDS() const override { return {"IDS_STAIRS_RUNS", 50022}; }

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
    if (const Err err = recogRunSketch(&access, lines, false, recognised))
      return refuse(SketchFailures::RunInvalidSketch, err);
    return checkPath(access, recognised) ? ErrCode::ok : refuse(SketchFailures::SketchedRunInvalidPath);
  }

 private:
  // Posts what is wrong with it. A run without a path gets one when the edit ends.
  bool checkPath(const ControlledDocAccess& access, const RecognisedRun& recognised) const {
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
    if (!checkSketchedRunPath(path, {&recognised.risers, &recognised.walk.order.front()}, ordered, &isValid, &cause,
                              nullptr) &&
        isValid)
      return true;
    if (!cause.isValid()) cause = AscendraFailures::InvalidStairsPathFailure;
    access.getDocument()->postFailure(makeOwner<FailureMessage>(cause));
    return false;
  }
};
RUNTIME_CLASS_TEST_ONLY(StairsRunSketchHelper)

}  // namespace

SketchHelper* StairsRun::getSketchHelper() { return keepHelper<StairsRunSketchHelper>(); }
