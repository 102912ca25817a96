/*
 * Lets a ramp take part in sketch editing and moving: one helper turns away unsuitable risers
 * before the shared stairs code runs, the other places the reference frame at the ramp's lowest
 * height.
 */
#pragma once
#include "legacy/stairs/Stairs_LegacyMoveHelper.h"
#include "legacy/stairs/Stairs_LegacySketchHelper.h"

// Refuses risers that are not single straight lines.
class RampSketchHelper : public Stairs_LegacySketchHelper {
  RUNTIME_CLASS(RampSketchHelper, Stairs_LegacySketchHelper)
 public:
  using Stairs_LegacySketchHelper::Stairs_LegacySketchHelper;
  Err updateForChangedSketch(ADocument* document, Sketch* sketch, Arr<GeomRef>* references,
                             FailureDefinitionId* failure) override;
};

class RampMoveHelper : public Stairs_LegacyMoveHelper {
 public:
  using Stairs_LegacyMoveHelper::Stairs_LegacyMoveHelper;
  bool getElementRefPointTrf(Trf& trf, const GeomRef* reference) const override;
};
