#pragma once
#include "Orbisk/SolidBuilders.h"

// A triangle of a surface that no upright line meets twice, counter-clockwise as seen from above. Neighbours have the
// very same corners.
struct FloorFacet {
  std::array<XYZ, 3> corners;
  FaceHist key;
};

// The body between the facets and the same ones at that height above them; the first index of a facet's key is also
// that of the faces above and beside it. It has plane faces only, so that combining it is cheap. None when a facet is
// turned over.
std::optional<BuiltSolid> buildFacetedColumn(const std::vector<FloorFacet>& floor, double height);
