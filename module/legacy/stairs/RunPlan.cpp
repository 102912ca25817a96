#include "legacy/stairs/RunPlan.h"

#include "curves/DrawnCurves.h"
#include "legacy/stairs/Stairs_Legacy.h"

RunPlan planRun(const Stairs_Legacy& stairs, const RunBoundaryInfo& run, const GCurve& line) {
  // The list of risers does not tell: the user may have deleted some. A ramp is one long tread.
  const int treads = stairs.isARamp() ? 1 : truncQuotient(line.approxLength(), run.m_actualTreadLength, 0.5);
  return {line, std::max(treads, 1), stairs.getTreadWidth()};
}

bool isRiserAt(const GCurve& riser, const GLine& place) {
  return as<GLine>(&riser) && std::ranges::all_of(std::array{0, 1}, [&](int end) {
           return vecDist(riser.getEnd(end), place.getEnd(end)) <= drawingTolerance &&
                  riser.closestPoint(place.getEnd(end), true).distance <= vertexTolerance;
         });
}
