#pragma once
#include "TolvaneDB/RegenStep.h"

class StairsElement;

// Fits the runs and landings of a member of a multistory stairs to its height. Half of the risers that it gains or
// loses go to the upper end of its top runs, the others to the lower end of its bottom runs; all between is lifted.
class FixRunAndLandingElevationCB : public AfterExecutionCallback {
 public:
  explicit FixRunAndLandingElevationCB(ElementId stairsId) : m_stairsId(stairsId) {}
  Err run(ADocument* document) override;

 private:
  ElementId m_stairsId;
};

// The way in plan by which the first riser of a member comes over that of the standard stairs. None unless both begin
// with one run.
std::optional<XYZ> findWayToFirstRiser(const StairsElement& stairs);
// Moves the member by that way.
Owner<RegenStep> createAlignWithFirstRiserRegenStep(ElementId stairs);
