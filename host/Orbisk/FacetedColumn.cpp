#include "Orbisk/FacetedColumn.h"

#include <set>

#include "Orbisk/Polyhedron.h"
#include "Orbisk/ShapeOperations.h"
#include "Tarvek/Vectors.h"

std::optional<BuiltSolid> buildFacetedColumn(const std::vector<FloorFacet>& floor, double height) {
  const auto edgeOf = [](const XYZ& from, const XYZ& to) { return std::array{from.x, from.y, to.x, to.y}; };
  std::set<std::array<double, 4>> edges;
  for (const FloorFacet& facet : floor)
    for (std::size_t i = 0; i < 3; ++i) edges.insert(edgeOf(facet.corners[i], facet.corners[(i + 1) % 3]));

  std::vector<Patch> patches;
  std::vector<FaceHist> keys;
  const auto add = [&](std::vector<XYZ> corners, const XYZ& normal, const FaceHist& key) {
    patches.push_back({std::move(corners), normal, static_cast<int>(keys.size())});
    keys.push_back(key);
  };
  const XYZ up = zAxis * height;
  for (const auto& [corners, key] : floor) {
    const auto& [a, b, c] = corners;
    const XYZ normal = asUnitOrZero(vecCross(b - a, c - a));
    if (normal.z <= almostZero) return {};
    add({c, b, a}, -normal, key);
    add({a + up, b + up, c + up}, normal, {FaceHistType::endCap, key.first});
    for (std::size_t i = 0; i < 3; ++i)
      if (const XYZ& from = corners[i], &to = corners[(i + 1) % 3]; !edges.contains(edgeOf(to, from)))
        add({from, to, to + up, from + up}, asUnitOrZero(vecCross(to - from, zAxis)),
            {FaceHistType::side, -1, key.first});
  }
  const std::optional<DerivedShape> joined = joinPatches(patches);
  if (!joined) return {};
  BuiltSolid built{joined->shape, {}};
  for (const int face : joined->faces) built.keys.push_back(keys[static_cast<std::size_t>(face)]);
  return built;
}
