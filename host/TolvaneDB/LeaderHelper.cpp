/*
 * Finds the curve nearest to a point in one pass; of equally near curves the first one wins.
 */
#include "TolvaneDB/LeaderHelper.h"

const GCurve* LeaderHelper::findNearestCurve(const Arr<const GCurve*>& curves, const XYZ& point, bool bounded) {
  const GCurve* nearest = nullptr;
  double least = 0;
  for (const GCurve* curve : curves) {
    const double distance = curve->closestPoint(point, !bounded).distance;
    if (nearest && distance >= least) continue;
    nearest = curve;
    least = distance;
  }
  return nearest;
}
