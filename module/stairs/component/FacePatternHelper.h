#pragma once
#include "TolvaneDB/PatternHelper.h"

// Answers the material that a face names itself. Stairs have such a cell, and runs and landings another.
class FacePatternHelper : public PatternHelper {
 public:
  FaceMaterial getFaceMaterial(int faceTag) const override;
};

class StairsRunAndLandingPatternHelper : public FacePatternHelper {
  RUNTIME_CLASS(StairsRunAndLandingPatternHelper, PatternHelper)
 public:
  bool elementUsesDefaultsForMaterials(Arr<ElementId>* categories) const override;
  Err getPatternPlacement(int faceTag, XYZ& origin, XYZ& x, XYZ& y) const override;
};
