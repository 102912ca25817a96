#include "designs/laws/Treads.h"

#include "Tarvek/Vectors.h"
#include "stairs/drawing/StairsCategories.h"

void Treads::add(const ShownBody& body) {
  for (const Face* face : body.geometry->getFaces()) {
    const ElementId style = face->getGStyleId();  // the stringers of an older stairs are of one body with its steps
    if ((style.isValid() ? CategoryTable::getCategoryId(style) : body.category) != StairsCategory::supports.below)
      add(*face, body.placement, &body);
  }
}

void Treads::add(const Face& face) { add(face, {}, nullptr); }

void Treads::add(const Face& face, const Trf& placement, const ShownBody* body) {
  constexpr double steepest = 0.5;  // cosine
  const auto middle = face.evaluateAtCenterOfEnvelope();
  if (!middle) return;
  Outlined tread{.point = placement.transformPoint(middle->point),
                 .normal = placement.transformVector(middle->normal),
                 .isPlanar = face.isPlanar(),
                 .body = body};
  if (body ? tread.normal.z < steepest : std::abs(tread.normal.z) < steepest) return;
  for (const Owner<CurveLoop>& loop : face.getEdgeLoops()) {
    std::vector<XYZ>& points = tread.loops.emplace_back();
    for (const Owner<GCurve>& curve : loop->getCurveArray())
      for (const double param : curve->tessellate(1e-4))
        points.push_back(placement.transformPoint(curve->evaluate(param)));
    for (const XYZ& point : points) tread.box.grow(point);
  }
  if (!tread.loops.empty()) m_treads.push_back(std::move(tread));
}

double Treads::Outlined::getHeightAt(const XYZ& place, const XYZ& edge) const {
  if (isPlanar) return point.z - vecDot(atHeight(place - point, 0), normal) / normal.z;
  const auto hit = body ? body->findBelow(atHeight(place, box.getMax().z + 0.1)) : std::nullopt;
  return hit ? hit->z : edge.z;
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
      const XYZ foot = a + (b - a) * at;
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
    const double z = isInside ? tread.getHeightAt(point, nearest) : nearest.z;
    if (z < lowest || z > highest) continue;
    if (!best || distance < best->distance - equallyNear || z > best->z) best = Tread{z, distance};
  }
  return best;
}
