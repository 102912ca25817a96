#include "designs/laws/PlanPoints.h"

#include <algorithm>

#include "Tarvek/Vectors.h"

Polygon outlineOf(std::initializer_list<const CurveLoop*> loops) {
  Polygon corners;
  for (const CurveLoop* loop : loops)
    for (int i = 0; loop && i < loop->numCurves(); ++i) {
      const GCurve& curve = *loop->getCurveArray()[i];
      const std::vector<double> params = curve.tessellate(1e-3);
      for (std::size_t k = 0; k + 1 < params.size(); ++k) corners.push_back(atHeight(curve.evaluate(params[k]), 0));
    }
  return corners;
}

double distanceInside(const Polygon& outline, const XYZ& point) {
  double nearest = 1e30;
  bool isInside = false;
  for (std::size_t i = 0; i < outline.size(); ++i) {
    const XYZ &a = outline[i], &b = outline[(i + 1) % outline.size()], along = b - a;
    const double length = vecDot(along, along);
    const double at = length > 0 ? std::clamp(vecDot(point - a, along) / length, 0., 1.) : 0;
    nearest = std::min(nearest, vecDist(point, a + along * at));
    if ((a.y > point.y) != (b.y > point.y) && point.x < a.x + along.x * (point.y - a.y) / along.y) isInside = !isInside;
  }
  return isInside ? nearest : -nearest;
}

std::vector<XYZ> pointsWithin(const Polygon& outline, double clearance) {
  XYZ low(1e30, 1e30, 0), high(-1e30, -1e30, 0);
  for (const XYZ& corner : outline) {
    low = {std::min(low.x, corner.x), std::min(low.y, corner.y), 0};
    high = {std::max(high.x, corner.x), std::max(high.y, corner.y), 0};
  }
  std::vector<XYZ> points;
  const auto offer = [&](const XYZ& point) {
    if (distanceInside(outline, point) > clearance) points.push_back(point);
  };
  constexpr int across = 5;
  for (int i = 1; i < across; ++i)
    for (int j = 1; j < across; ++j)
      offer({low.x + (high.x - low.x) * i / across, low.y + (high.y - low.y) * j / across, 0});
  for (std::size_t i = 0; i < outline.size(); ++i) {
    const XYZ& corner = outline[i];
    const XYZ back = outline[(i + outline.size() - 1) % outline.size()] - corner;
    const XYZ on = outline[(i + 1) % outline.size()] - corner;
    // An edge may go straight on in the next one but for a hair.
    constexpr double straight = 0.01;
    const XYZ bend = asUnitOrZero(back) + asUnitOrZero(on), inwards = asUnitOrZero(bend),
              aside = vecCross(zAxis, asUnitOrZero(on));
    const double halfAngle = std::acos(std::clamp(vecDot(asUnitOrZero(on), inwards), -1., 1.));
    for (const double side : {1., -1.}) {
      if (vecLength(bend) > straight) offer(corner + inwards * (side * (clearance + 1e-3) / std::sin(halfAngle)));
      offer(corner + on / 2 + aside * (side * (clearance + 1e-3)));
    }
  }
  return points;
}
