#include "designs/Treads.h"

#include "Tarvek/Vectors.h"

void Treads::add(const ShownBody& body) {
  constexpr double steepest = 0.5;  // cosine
  for (const Face* face : body.geometry->getFaces()) {
    const auto middle = face->evaluateAtCenterOfEnvelope();
    if (!middle) continue;
    Outlined tread;
    tread.point = body.placement.transformPoint(middle->point);
    tread.normal = body.placement.transformVector(middle->normal);
    tread.body = face->isPlanar() ? nullptr : &body;
    if (tread.normal.z < steepest) continue;
    for (const Owner<CurveLoop>& loop : face->getEdgeLoops()) {
      std::vector<XYZ>& points = tread.loops.emplace_back();
      for (const Owner<GCurve>& curve : loop->getCurveArray())
        for (const double param : curve->tessellate(1e-4))
          points.push_back(body.placement.transformPoint(curve->evaluate(param)));
      for (const XYZ& point : points) tread.box.grow(point);
    }
    if (!tread.loops.empty()) m_treads.push_back(std::move(tread));
  }
}

double Treads::Outlined::getHeightAt(const XYZ& place) const {
  if (body)
    if (const auto hit = body->findBelow(atHeight(place, box.getMax().z + 0.1))) return hit->z;
  return point.z - vecDot(atHeight(place - point, 0), normal) / normal.z;
}

// Whether an upright line through the point meets the area, and the nearest point of its outline.
static std::pair<bool, XYZ> locate(const XYZ& point, const std::vector<std::vector<XYZ>>& loops) {
  bool isInside = false;
  XYZ nearest;
  double distance = 1e30;
  for (const std::vector<XYZ>& loop : loops)
    for (std::size_t i = 0; i < loop.size(); ++i) {
      const XYZ &a = loop[i], &b = loop[(i + 1) % loop.size()];
      if ((a.y > point.y) != (b.y > point.y) && point.x < a.x + (b.x - a.x) * (point.y - a.y) / (b.y - a.y))
        isInside = !isInside;
      const XYZ along = atHeight(b - a, 0);
      const double length = vecLengthSqr(along);
      const double at = length > 0 ? std::clamp(vecDot(atHeight(point - a, 0), along) / length, 0., 1.) : 0;
      const XYZ foot = a + along * at;
      if (const double there = vecLength2d(point - foot); there < distance) {
        distance = there;
        nearest = foot;
      }
    }
  return {isInside, nearest};
}

std::optional<Treads::Tread> Treads::findNearest(const XYZ& point, double reach, double lowest, double highest) const {
  constexpr double equallyNear = 1e-6;
  std::optional<Tread> best;
  for (const Outlined& tread : m_treads) {
    const XYZ &low = tread.box.getMin(), &high = tread.box.getMax();
    if (point.x < low.x - reach || point.x > high.x + reach || point.y < low.y - reach || point.y > high.y + reach ||
        high.z < lowest || low.z > highest)
      continue;
    const auto [isInside, nearest] = locate(point, tread.loops);
    const double distance = isInside ? 0 : vecLength2d(point - nearest);
    if (distance > reach || (best && distance > best->distance + equallyNear)) continue;
    const double z = tread.getHeightAt(isInside ? point : nearest);
    if (z < lowest || z > highest) continue;
    if (!best || distance < best->distance - equallyNear || z > best->z) best = Tread{z, distance};
  }
  return best;
}
