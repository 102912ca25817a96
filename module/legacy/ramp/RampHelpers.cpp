/*
 * Connects ramps to the host's ray picking, sketch editing and moving. The ray helper is
 * registered for the Ramp class by a static slot, while the sketch helper checks the risers before
 * its base class handles the change, and the move helper supplies a frame of reference.
 */
#include "legacy/ramp/RampHelpers.h"

#include "TolvaneDB/CommandHelpers.h"
#include "Velkin/CurveElem.h"
#include "Velkin/DBView.h"
#include "Velkin/Sketch.h"
#include "frame/Warn.h"
#include "legacy/ramp/Ramp.h"
#include "legacy/ramp/RampSym.h"

RUNTIME_CLASS_TEST_ONLY(RampSketchHelper)

// The run line of the oldest sketches.
class RunCurveElem : public CurveElem {
  RUNTIME_CLASS(RunCurveElem, CurveElem)
};
RUNTIME_CLASS_IMPL(RunCurveElem, 1)

namespace {

class RampRayIntersectionHelper : public RayIntersectionHelper {
 public:
  using RayIntersectionHelper::RayIntersectionHelper;
  std::optional<RayIntersectorOptions> getRayIntersectorOptions(const DBView* view) const override {
    // No options without a view or outside floor plans.
    if (!view || view->getKind() != DBViewKind::FloorPlan) return {};
    return RayIntersectorOptions{{getElement()->getId()}, true};
  }
};

const HelperImpl::HelperFactory<RampRayIntersectionHelper, RayIntersectionHelper::FactorySlot> rampRaySlot(
    Ramp::s_GetARunTimeClass());

}  // namespace

Err RampSketchHelper::updateForChangedSketch(ADocument* document, Sketch* sketch, Arr<GeomRef>* references,
                                             FailureDefinitionId* failure) {
  const Ramp* ramp = as<Ramp>(getElement());
  if (!ramp) return warnAnd("no ramp!");
  const RampSym* symbol = ramp->getRampSym();
  if (!symbol) return warnAnd("no ramp symbol!");
  // This check comes first, so a sketch with a curved or broken riser never reaches the base
  // class, and the caller gets the offending references and the failure.
  if (symbol->hasMultiSegementOrCurveRiser(references, failure)) return ErrCode::failed;
  return Stairs_LegacySketchHelper::updateForChangedSketch(document, sketch, references, failure);
}

bool RampMoveHelper::getElementRefPointTrf(Trf& trf, const GeomRef*) const {
  const Ramp& ramp = *as<Ramp>(getElement());
  const Sketch* sketch = ramp.getSketch();
  if (!sketch || !sketch->getSketchPlane()) return false;
  trf = sketch->getTrf();
  // Axes, x and y come from the sketch, but the height is that of the ramp's foot, which need not
  // be the height of the sketch plane.
  trf.origin.z = ramp.getMinHeight();
  return true;
}
