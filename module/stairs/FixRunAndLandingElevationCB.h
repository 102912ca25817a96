#pragma once
#include "TolvaneDB/RegenStep.h"

// Fits the runs and landings of a member of a multistory stairs to its height. They stay as they are so far.
class FixRunAndLandingElevationCB : public AfterExecutionCallback {
 public:
  explicit FixRunAndLandingElevationCB(ElementId stairsId) : m_stairsId(stairsId) {}
  Err run(ADocument*) override { return ErrCode::ok; }

 private:
  ElementId m_stairsId;
};
