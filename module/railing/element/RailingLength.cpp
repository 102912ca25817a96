#include "railing/element/RailingLength.h"

#include "Orbisk/CurveLoop.h"
#include "railing/element/BaseRailing.h"
#include "railing/host/CurvesAlongStairs.h"
#include "railing/host/RailingHostHelper.h"

double computeRailingLengthAlongStairs(const BaseRailing& railing) {
  const auto host = RailingHostHelper::create(&railing);
  if (railing.isSketchBeingEdited() || !isWholeStairsOrRampHost(*host) || host->isHostInEditMode()) return 0;
  OwnerArr<CurveLoop> path;
  if (railing.getRailingPath(&path, false, false, false)) return 0;
  const CurveLoop& curves = *path.front();
  const HeightsAlongStairs heights =
      generateCurvesAlongStairs3X(false, railing.getHost(), curves, host->getHostBaseElevation());
  double length = 0;
  for (int i = 0; i < curves.numCurves(); ++i) {
    const auto points = extractDistinctPointValues(heights.profiles[i]);
    length += std::hypot(curves.getCurve(i)->exactLengthSlowlyComputed(),
                         points ? points->getEndHeight() - points->first.second : 0);
  }
  return length;
}
