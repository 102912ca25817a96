#pragma once
#include "railing/drawing/StairsRunCutLines.h"

// How a plan draws the rails on one side of the cut mark of their stairs. Heights are those of the stairs as modelled.
struct RailingCutLevelParams {
  int instanceNumber = 1;      // the tag of the instance of the stairs that it shows
  double railHeight = 0;       // which balusters belong to this side
  double elevationOffset = 0;  // of that instance
  double baseElevation = 0;    // of the stairs
  double cutHeight = 0;
  StairsCutParts cutLoops;  // each run and landing, and the floors; or none
};

// What the host of a railing says of its cut mark in one plan.
struct RailingCuttingParams {
  double cutPlaneHeight = 0;
  double elevationOffset = 0;                        // of the instance that is cut
  std::optional<RailingCutLevelParams> bottom, top;  // none for a side that is not drawn
};
