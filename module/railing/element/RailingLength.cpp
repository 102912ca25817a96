#include "railing/element/RailingLength.h"

#include "Orbisk/CurveLoop.h"
#include "TolvaneDB/HeightHelper.h"
#include "curves/HeightProfile.h"
#include "frame/NotBuiltYet.h"
#include "railing/element/BaseRailing.h"
#include "railing/host/RailingHostHelper.h"

namespace {
// 0 where the host gives no heights.
double getRiseAlong(const GCurve& curve, const HeightHelper* hostHeights) {
  HeightProfile profile;
  if (!hostHeights || hostHeights->getHeightsAlongCurve(curve, profile, 1)) return 0;
  const auto points = extractDistinctPointValues(profile);
  return points ? points->getEndHeight() - points->first.second : 0;
}
}  // namespace

double computeRailingLengthAlongStairs(const BaseRailing& railing) {
  const auto host = RailingHostHelper::create(&railing);
  if (railing.isSketchBeingEdited() || !isWholeStairsOrRampHost(*host) || host->isHostInEditMode()) return 0;
  OwnerArr<CurveLoop> path;
  if (railing.getRailingPath(&path, false, false, false)) return 0;
  // It also puts the knees between flights and landings onto the risers.
  if (host->getHostType().kind == HostKind::OldStairs) notBuiltYet("generateCurvesAlongStairs3X");
  const auto heights = HeightHelper::createHelper(railing.getHost());
  double length = 0;
  for (const Owner<GCurve>& curve : path.front()->getCurveArray())
    length += std::hypot(curve->exactLengthSlowlyComputed(), getRiseAlong(*curve, heights.get()));
  return length;
}
