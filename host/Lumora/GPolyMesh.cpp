/*
 * Reads triangle corners and normals from shared points, and finds the smallest flat that holds a
 * set of points within a tolerance.
 */
#include "Lumora/GPolyMesh.h"

#include "Tarvek/Vectors.h"

std::array<XYZ, 3> FacetedTopology::getCorners(std::size_t triangle) const {
  // A negative index becomes a huge one in the cast, so at() throws for it as well.
  const auto corner = [&](std::size_t i) { return vertices.at(static_cast<std::size_t>(triangles.at(triangle)[i])); };
  return {corner(0), corner(1), corner(2)};
}

XYZ FacetedTopology::getNormal(std::size_t triangle) const {
  const auto [a, b, c] = getCorners(triangle);
  return asUnitOrZero(vecCross(b - a, c - a));
}

std::optional<AffineSpan> findAffineSpanOfPoints(const std::vector<XYZ>& points, double tolerance) {
  if (points.empty()) return {};
  AffineSpan span;
  span.frame.origin = points.front();
  std::vector<XYZ> rests;
  for (const XYZ& point : points) rests.push_back(point - points.front());
  // Each axis points to what is left farthest from the flat of those before it.
  for (XYZ* axis : {&span.frame.x, &span.frame.y, &span.frame.z}) {
    // For (0, 0, 0), (4, 0, 0), (1, 2, 0) the first axis is x, which leaves (0, 2, 0) for the
    // second; then nothing is left and the dimension is 2.
    const XYZ farthest = *std::ranges::max_element(rests, {}, vecLengthSqr);
    span.deviation = vecLength(farthest);
    if (span.deviation <= tolerance) break;
    *axis = farthest / std::exchange(span.deviation, 0);
    ++span.dimension;
    for (XYZ& rest : rests) rest -= *axis * vecDot(rest, *axis);
  }
  // A line fixes no y, so a level one is chosen; a vertical line has none by this product and
  // takes the y axis.
  if (span.dimension == 1 && !vecCrossUnit(zAxis, span.frame.x, span.frame.y)) span.frame.y = {0, 1, 0};
  // Recomputed even when a third axis was found, so that the frame is right-handed.
  span.frame.z = vecCross(span.frame.x, span.frame.y);
  return span;
}
