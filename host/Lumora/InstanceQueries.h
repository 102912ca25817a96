#pragma once
#include <vector>

#include "Tarvek/Trf.h"

class GNode;
class Geometry;
class Pick;

struct PlacedGeometry {
  const Geometry* geometry;
  Trf placement;  // to the model
};
// The bodies of a tree that are not empty, those of the symbols that its instances draw too.
std::vector<PlacedGeometry> collectGeometries(const GNode& node);

// Whether the pick leads through an instance into the geometry of its symbol.
bool isSymbolPick(const Pick& pick);
