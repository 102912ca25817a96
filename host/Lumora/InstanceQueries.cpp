/*
 * Gathers the bodies of a placed tree, and tells from the number of a pick's entries whether it
 * leads into a symbol.
 */
#include "Lumora/InstanceQueries.h"

#include "Lumora/GVisitor.h"
#include "Lumora/Pick.h"
#include "Orbisk/Geometry.h"

std::vector<PlacedGeometry> collectGeometries(const GNode& root) {
  std::vector<PlacedGeometry> found;
  visitPlacedNodes(root, [&](const GNode& node, const Trf& placement) {
    const auto* geometry = as<Geometry>(&node);
    if (geometry && !geometry->geomIsEmpty()) found.push_back({geometry, placement});
    // Nothing is sought inside a body, not even an empty one.
    return !geometry;
  });
  return found;
}

bool isSymbolPick(const Pick& pick) { return pick.getEntries().count() > 1; }
