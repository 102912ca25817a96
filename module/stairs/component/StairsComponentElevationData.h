#pragma once
#include "sweep/StairsElevationData.h"

class StairsRunAndLanding;

// The treads and heights of one run or landing.
class StairsComponentElevationData : public StairsElevationData {
 public:
  explicit StairsComponentElevationData(const StairsRunAndLanding& component);
  Err computeTreadOutlines(std::vector<TreadOutline>& treads) const override;
  bool isStep(int tread) const override;

 private:
  const StairsRunAndLanding& m_component;
};
