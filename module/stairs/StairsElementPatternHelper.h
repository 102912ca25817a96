#pragma once
#include "TolvaneDB/PatternHelper.h"

// The cell of every stairs that answers the materials of its faces.
class StairsElementPatternHelper : public PatternHelper {
  RUNTIME_CLASS(StairsElementPatternHelper, PatternHelper)
 public:
  FaceMaterial getFaceMaterial(int faceTag) const override;
};
