#pragma once
#include "stairs/component/FacePatternHelper.h"

// The cell of every stairs that answers the materials of its faces.
class StairsElementPatternHelper : public FacePatternHelper {
  RUNTIME_CLASS(StairsElementPatternHelper, PatternHelper)
};
