#include "railing/host/SketchOnSides.h"

#include "Tarvek/Vectors.h"
#include "curves/DrawnCurves.h"

OwnerArr<GCurve> prolongAlongSides(const Arr<const GCurve*>& sketch, const Arr<const GCurve*>& sides) {
  OwnerArr<GCurve> copies;
  for (const GCurve* curve : sketch) {
    Owner<GCurve> copy = curve->copy();
    const std::array isFree{curve == sketch.front(), curve == sketch.back()};
    std::array<std::optional<double>, 2> rests;  // of the shortest side beyond each end
    for (const GCurve* each : sides) {
      Owner<GCurve> side = each->copy();
      side->move({0, 0, curve->getEnd(0).z - side->getEnd(0).z});
      const std::vector<CurveOverlap> shared = findDrawnOverlaps(*curve, *side, shortCurveTolerance);
      if (shared.empty()) continue;
      const auto& [own, there] = shared.front();
      const XYZ start = curve->evaluate(own.start);
      const bool runsAlike = vecDist(start, side->evaluate(there.start)) < vecDist(start, side->evaluate(there.end));
      const Interval ends = side->getEndParams();
      const std::array gaps{own.start - curve->getEndParam(0), curve->getEndParam(1) - own.end};
      const std::array restsHere{there.start - ends.start, ends.end - there.end};
      for (const std::size_t end : {0, 1})
        if (const double rest = restsHere[runsAlike ? end : 1 - end]; isFree[end] && gaps[end] < shortCurveTolerance)
          rests[end] = std::min(rest, rests[end].value_or(rest));
      const XYZ onSide = side->evaluate(0.5, true);
      copy->move(onSide - copy->closestPoint(onSide, true).point);
    }
    copy->boundCurve(copy->getEndParam(0) - rests[0].value_or(0), copy->getEndParam(1) + rests[1].value_or(0));
    copies.append(std::move(copy));
  }
  return copies;
}

// The two may be a little askew, and centres may differ a little: a flight moves or turns under a railing that stays,
// or somebody drags a corner of that.
Owner<GCurve> putOnSide(const GCurve& curve, const GCurve& side, double reach) {
  constexpr double leastCosine = 0.98;  // between the ways of two that run along each other
  Owner<GCurve> level = side.copy();
  level->move({0, 0, curve.getEnd(0).z - side.getEnd(0).z});
  const XYZ middle = curve.evaluate(0.5, true), ahead = curve.unitTangent(0.5, true);
  const CurveNearest foot = level->closestPoint(middle, true);
  const XYZ along = level->unitTangent(foot.param);
  const double cosine = vecDot(along, ahead);
  Trf ontoSide;
  if (foot.distance > reach || std::abs(cosine) < leastCosine ||
      !findRigidBodyTrf(middle, ahead, zAxis, foot.point, cosine < 0 ? -along : along, zAxis, ontoSide))
    return nullptr;
  Owner<GCurve> copy = curve.copy();
  copy->transform(ontoSide);
  if (auto* arc = as<GArc>(copy.get()), *round = as<GArc>(level.get()); arc && round) {
    arc->setRadius(round->getRadius());
    arc->move(foot.point - arc->evaluate(0.5, true));
  }
  if (!lieOnOneDrawnCarrier(*copy, *level)) return nullptr;
  for (const CurveOverlap& shared : findDrawnOverlaps(*copy, *level, shortCurveTolerance))
    for (const double param : {shared.onA.start, shared.onA.end})
      if (vecDist(curve.evaluate(param), copy->evaluate(param)) > reach) return nullptr;
  return copy;
}
