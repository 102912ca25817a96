#include "designs/Solids.h"

#include <algorithm>

#include "Orbisk/Geometry.h"
#include "Tarvek/Vectors.h"
#include "TolvaneDB/Element.h"

SolidShapePtr shapeOf(const Element* element) {
  const Geometry* geometry = element ? element->getGeometry() : nullptr;
  return geometry && !geometry->getSolidBody().isEmpty() ? geometry->getSolidBody().getShape() : nullptr;
}

std::vector<SolidShapePtr> solidsOf(const SolidShapePtr& shape) {
  std::vector<SolidShapePtr> solids;
  if (shape)
    for (DerivedShape& solid : componentsOf(shape)) solids.push_back(std::move(solid.shape));
  return solids;
}

double commonVolume(const SolidShapePtr& a, const SolidShapePtr& b) {
  if (!a->box().intersects(b->box(), 0)) return 0;
  const auto common = combineShapes({a}, {b}, BooleanKind::Common);
  return common && common->shape->numFaces() ? volumeOf(*common->shape).value_or(0) : 0;
}

bool touch(const SolidShapePtr& a, const SolidShapePtr& b) {
  constexpr double nearness = 1e-3;  // feet
  if (!a->box().intersects(b->box(), nearness)) return false;
  for (const double x : {-nearness, nearness})
    for (const double y : {-nearness, nearness})
      for (const double z : {-nearness, nearness})
        if (commonVolume(a, b->transformed({.origin = {x, y, z}})) > 0) return true;
  return false;
}

std::vector<std::vector<std::size_t>> findTouchingGroups(const std::vector<SolidShapePtr>& shapes) {
  std::vector<std::pair<std::size_t, std::size_t>> links;
  for (std::size_t i = 0; i < shapes.size(); ++i)
    for (std::size_t j = 0; j < i; ++j)
      if (touch(shapes[i], shapes[j])) links.emplace_back(j, i);
  return linkedGroups(shapes.size(), links);
}

double depthBelow(const SolidShapePtr& shape, const XYZ& point) {
  const auto hit = shape ? shape->firstHit(point, -zAxis, 1e-6) : std::nullopt;
  return hit ? hit->second : 1e30;
}

double thicknessBelow(const std::vector<SolidShapePtr>& shapes, const XYZ& point, double depth) {
  constexpr double nearness = 1e-4;
  std::vector<std::pair<double, double>> spans;
  for (const SolidShapePtr& shape : shapes)
    for (double end = 0; end < 1e9;) {
      const double start = end + nearness + depthBelow(shape, point - zAxis * (end + nearness));
      end = start + nearness + depthBelow(shape, point - zAxis * (start + nearness));
      if (end < 1e9) spans.emplace_back(start, end);
    }
  std::ranges::sort(spans);
  for (const auto& [start, end] : spans)
    if (start < depth + 10 * nearness) depth = std::max(depth, end);
  return depth;
}
