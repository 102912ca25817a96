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

  // The path, which often nobody drew, must end on the outer risers. It stays on them when the user moves one.
  void startEditingUpdate() override {
    const Sketch* sketch = getSketch();
    if (!sketch) return;
    const std::vector<CurveElem*> path = findLines(*sketch, StairsCurveData::StairsPath),
                                  risers = findLines(*sketch, StairsCurveData::Riser);
    for (CurveElem* line : path)
      for (const int end : {0, 1}) {
        const XYZ point = line->getGeomCurve()->getEnd(end);
        const auto goesOnAt = [&](const CurveElem* other) {
          const auto ends = other->getGeomCurve()->getEnds();
          return other != line && std::ranges::any_of(ends, [&](const XYZ& at) { return coincideInPlan(at, point); });
        };
        if (std::ranges::any_of(path, goesOnAt) || !line->getCurveDriver()->getElemsAtControlJoin(end).empty())
          continue;
        for (CurveElem* riser : risers)
          if (line->attachToElem(end, *riser, EndInfo::inside) == ErrCode::ok) break;
      }
  }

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
  static std::vector<CurveElem*> findLines(const Sketch& sketch, int type) {
    std::vector<CurveElem*> lines;
    for (const ElementId id : sketch.getAllElements())
      if (CurveElem* line = sketch.getCurveElem(id);
          line && line->getGeomCurve() && StairsCurveData::getStairsCurveType(*line) == type)
        lines.push_back(line);
    return lines;
  }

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
