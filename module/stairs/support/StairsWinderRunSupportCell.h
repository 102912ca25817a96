#pragma once
#include "stairs/support/StairsSupportCell.h"

// The path of a winder has level pieces at its outer corners and helices round its inner ones. Their supports take
// their height and section from the sloped line below them, so that the stringer goes on without a step.
class StairsWinderRunSupportCell : public StairsSupportCell {
  RUNTIME_CLASS(StairsWinderRunSupportCell, StairsSupportCell)
 public:
  double getHeightShiftForSupportPathLoop() const override;
  double getProfileLoopScaleFactor() const override;
  bool suppressJoinAtEnd(int end) const override;
  // A helix climbs from the support before it to the one behind it.
  Err applySupportPathCrvSlopedOverride(CurveLoop& path) const override;

 protected:
  Err hideOverlapEdges_(Face& endFace) const override;  // the upright ones
};
