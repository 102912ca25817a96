/*
 * Counts how many curve ends meet at each distinct plan point and keeps a running number of points
 * with a single end, from which the chain outputs follow.
 */
#include "curves/CurveBranching.h"

#include "Tarvek/Vectors.h"
#include "frame/Warn.h"

bool StairsRailingGeometryUtils::isNonBranchingCurveSet(const Arr<const GCurve*>& curves, bool* isChain,
                                                        bool* isOpenChain) {
  struct PlanPoint {
    XYZ point;
    int numEnds;
  };
  std::vector<PlanPoint> points;
  int numFreeEnds = 0;
  for (const GCurve* curve : curves) {
    if (!curve) {
      warn("A curve is expected.");
      continue;
    }
    for (const int end : {0, 1}) {
      // Height is dropped, so ends above one another meet.
      const XYZ point = atHeight(curve->getEnd(end), 0);
      const auto known =
          std::ranges::find_if(points, [&](const PlanPoint& other) { return vecAlmostEqual(other.point, point); });
      if (known == points.end()) {
        points.push_back({point, 1});
        ++numFreeEnds;
      } else {
        // A third end at a point settles the answer at once, before the outputs are written.
        if (known->numEnds++ == 2) return false;
        --numFreeEnds;
      }
    }
  }
  if (isOpenChain) *isOpenChain = numFreeEnds == 2;
  if (isChain) *isChain = numFreeEnds == 0 || numFreeEnds == 2;
  return true;
}
