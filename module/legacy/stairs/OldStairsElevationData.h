#pragma once

#include "sweep/StairsElevationData.h"

class Stairs_Legacy;

// The treads of an older stairs or ramp, as its symbol has ordered them.
class OldStairsElevationData : public StairsElevationData {
 public:
  explicit OldStairsElevationData(const Stairs_Legacy& stairs);

  bool isForOldStairs() const override { return true; }
  Err computeTreadOutlines(std::vector<TreadOutline>& treads) const override;
  bool isStep(int tread) const override;

 private:
  const Stairs_Legacy& m_stairs;
};
