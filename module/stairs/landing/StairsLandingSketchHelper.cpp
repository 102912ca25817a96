// What a landing has to say about its sketch: the boundary lines make one closed loop.
#include "Tarvek/ADDTable.h"
#include "TolvaneDB/FailureDefinition.h"
#include "TolvaneDB/FailureResolution.h"
#include "Velkin/CurveElem.h"
#include "Velkin/Sketch.h"
#include "frame/AscendraFailures.h"
#include "frame/DefineFailure.h"
#include "stairs/component/StairsCurveData.h"
#include "stairs/component/StairsRunAndLandingSketchHelper.h"
#include "stairs/landing/StairsLanding.h"

namespace {

// Initialised when the program loads, so both failures are defined by the time validateSketch
// reports one by its id.
const FailureRegistration landingSketchFailures[] = {
    FailureDefining::define(SketchFailures::LandingNotEnoughBdryCurves, FailureDefining::sketchError,
                            "String_Ascendra_LandingNotEnoughBdryCurves", 6171, FailureDefining::quitSketching()),
    FailureDefining::define(SketchFailures::LandingTwoManyLoops, FailureDefining::sketchError,
                            "String_Ascendra_LandingTwoManyLoops", 6223, FailureDefining::quitSketching()),
};

class StairsLandingSketchHelper : public StairsRunAndLandingSketchHelper {
  RUNTIME_CLASS(StairsLandingSketchHelper, StairsRunAndLandingSketchHelper)
 public:
  using StairsRunAndLandingSketchHelper::StairsRunAndLandingSketchHelper;

  ResourceId getSketchBasedElementNameIDS() const override { return {"IDS_STAIRS_LANDINGS", 50023}; }
  // A landing has a single sketch, at index 0; other indices give invalidElementId.
  ElementId getSketchId(int index) const override {
    return index == 0 ? getStairsRunAndLanding()->getSketchId() : invalidElementId;
  }

  Err validateSketch(const Sketch& sketch, Arr<GeomRef>*, FailureDefinitionId* failure) const override {
    OwnerArr<GCurve> boundary;
    // The array owns its curves, so it gets copies and the sketch keeps its own. Only lines with
    // the Boundary role are gathered; others in the sketch have no effect on the result.
    for (const CurveElem* edge : findLines(sketch, StairsCurveData::Boundary))
      boundary.append(edge->getGeomCurve()->copy());
    OwnerArr<CurveLoop> loops;
    // Only the first loop is tested for being closed, and that picks the failure. No curves, or a
    // first chain with a gap, gives LandingNotEnoughBdryCurves, even if a second loop exists. Two
    // loops of which the first is closed give LandingTwoManyLoops.
    const bool hasLoop =
        getCurveLoopsFromCurves(boundary, loops) == ErrCode::ok && !loops.empty() && !loops[0]->isOpen();
    if (hasLoop && loops.count() == 1) return ErrCode::ok;
    // The caller may pass null when it only wants to know whether the sketch is valid.
    if (failure) *failure = hasLoop ? SketchFailures::LandingTwoManyLoops : SketchFailures::LandingNotEnoughBdryCurves;
    return ErrCode::failed;
  }
};
RUNTIME_CLASS_TEST_ONLY(StairsLandingSketchHelper)

}  // namespace

SketchHelper* StairsLanding::getSketchHelper() { return keepHelper<StairsLandingSketchHelper>(); }
