#pragma once
#include "TolvaneDB/RegenStep.h"
#include "frame/NotBuiltYet.h"

// Fits the runs and landings of a member of a multistory stairs to its height.
class FixRunAndLandingElevationCB : public AfterExecutionCallback {
 public:
  explicit FixRunAndLandingElevationCB(ElementId stairsId) : m_stairsId(stairsId) {}
  Err run(ADocument*) override {
    notBuiltYet("FixRunAndLandingElevationCB");
    return ErrCode::ok;
  }

 private:
  ElementId m_stairsId;
};
