#include "stairs/solid/SpiralSteps.h"

#include "stairs/run/StairsRun.h"
#include "stairs/run/spiral/StairsSpiralRunCell.h"

// The blocks of the filler differ where the floor cuts them, at the first riser and at the last one.
std::optional<WoundParts> splitAtSpiralSteps(const Geometry& wound, const StairsRunAndLanding& component) {
  const auto* run = as<StairsRun>(&component);
  if (!run || !run->isSpiralRun()) return {};
  const double riser = run->getActualRiserHeight();
  return WoundParts::split(wound, {run->getSpiralRunCell()->getAnglePerTread(),
                                   riser,
                                   {std::max(run->getCutPlaneElev(), run->getHeightAtRiserNew(0) - riser),
                                    run->getHeightAtRiserNew(run->getNumberOfTreads())},
                                   run->getStairsRiserIsSlanted()});
}
