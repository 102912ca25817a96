/*
 * Measures lines and arcs as seen from a point: the greatest distance to a curve, and the range of
 * angles it takes up in plan. Both start from the ends of the curve, which settle the matter for a
 * line, and then add the places where an arc can go beyond its ends. The angle range is passed by
 * reference and only grows, so several curves can widen the same one.
 */
#include "curves/CurveMeasures.h"

#include "Tarvek/Vectors.h"
#include "frame/Warn.h"

namespace StairsStringerRailUtil {

double getFarthestDistanceFromPoint(const GCurve& curve, const XYZ& point) {
  const double toEnds = std::max(vecDist(point, curve.getEnd(0)), vecDist(point, curve.getEnd(1)));
  const auto* arc = as<GArc>(&curve);
  if (!arc) return as<GLine>(&curve) ? toEnds : warnAnd("unexpected curve type", 0.);
  // From the centre every point of the arc is equally far, and no single foot exists to start
  // from.
  if (vecDist(point, arc->getCenter()) < almostZero) return arc->getRadius();
  const std::optional<CurveProjection> foot = arc->projectPoint(point);
  if (!foot) return warnAnd("unexpected projectPoint() failure", arc->getRadius());
  // The farthest point of the full circle lies half a turn from the nearest one. With radius 2 and
  // a point 3 from the centre it is 5 away. If the arc does not reach it, the farther end counts.
  const double opposite = arc->settleParam(foot->param + pi);
  return arc->isParamWithin(opposite) ? vecDist(point, arc->evaluate(opposite)) : toEnds;
}

void extendAngleRangeByPoint(const XYZ& centre, const XYZ& point, double& least, double& greatest) {
  const XYZ ray = point - centre;
  // A point straight above or below the centre has no direction in plan.
  if (vecLength2d(ray) < almostZero) return;
  // atan2 answers between -pi and pi, so the angle is first put on the turn that suits the middle
  // of the present range. The caller must therefore set both bounds beforehand.
  const double angle = putInRange(std::atan2(ray.y, ray.x), (least + greatest) / 2, twoPi);
  least = std::min(least, angle);
  greatest = std::max(greatest, angle);
}

void extendAngleRangeByCurve(const GCurve& curve, double& least, double& greatest, const XYZ& centre) {
  for (const XYZ& end : curve.getEnds()) extendAngleRangeByPoint(centre, end, least, greatest);
  const auto* arc = as<GArc>(&curve);
  if (!arc) return as<GLine>(&curve) ? void() : warn("unexpected curve type");
  const XYZ back = atHeight(centre - arc->getCenter(), 0);
  const double distance = vecLength(back);
  if (distance < almostZero) return;
  // Where the rays from the centre touch the circle.
  const XYZ nearest = arc->getCenter() + back * (arc->getRadius() / distance);
  // With radius 1 and distance 2 this is acos(0.5), a turn of 60 degrees to either side. The cap
  // at 1 keeps acos defined when the centre lies inside the circle.
  const double turn = std::acos(std::min(arc->getRadius() / distance, 1.));
  for (double angle : {turn, -turn})
    extendAngleRangeByPoint(centre, rotatePtAboutAxis(nearest, arc->getCenter(), zAxis, angle), least, greatest);
}

}  // namespace StairsStringerRailUtil
