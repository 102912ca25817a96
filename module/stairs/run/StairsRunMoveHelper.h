#pragma once
#include "stairs/component/StairsRunAndLandingMoveHelper.h"

// What may be moved or turned of a run, and how a transform reaches it.
class StairsRunMoveHelper : public StairsRunAndLandingMoveHelper {
 public:
  using StairsRunAndLandingMoveHelper::StairsRunAndLandingMoveHelper;
};
