#include "railing/host/SketchOnSides.h"

#include "Tarvek/Vectors.h"
#include "curves/DrawnCurves.h"

OwnerArr<GCurve> prolongAlongSides(const Arr<const GCurve*>& sketch, const Arr<const GCurve*>& sides) {
  OwnerArr<GCurve> copies;
  for (const GCurve* curve : sketch) {
    Owner<GCurve> copy = curve->copy();
    const bool isOpen = vecDist(sketch.front()->getEnd(0), sketch.back()->getEnd(1)) > vertexTolerance;
    const std::array isFree{isOpen && curve == sketch.front(), isOpen && curve == sketch.back()};
    for (const GCurve* each : sides) {
      Owner<GCurve> side = each->copy();
      side->move({0, 0, curve->getEnd(0).z - side->getEnd(0).z});
      const std::vector<CurveOverlap> shared = findDrawnOverlaps(*curve, *side, shortCurveTolerance);
      if (shared.empty()) continue;
      const auto& [own, there] = shared.front();
      const XYZ start = curve->evaluate(own.start);
      const bool runsAlike = vecDist(start, side->evaluate(there.start)) < vecDist(start, side->evaluate(there.end));
      const Interval ends = side->getEndParams();
      if (isFree[0])
        copy->setEndParam(0, std::min(copy->getEndParam(0),
                                      own.start - (runsAlike ? there.start - ends.start : ends.end - there.end)));
      if (isFree[1])
        copy->setEndParam(
            1, std::max(copy->getEndParam(1), own.end + (runsAlike ? ends.end - there.end : there.start - ends.start)));
      const XYZ onSide = side->evaluate(0.5, true);
      copy->move(onSide - copy->closestPoint(onSide, true).point);
    }
    copies.append(std::move(copy));
  }
  return copies;
}
