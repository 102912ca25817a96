#include "railing/symbol/TopRailShape.h"

#include "frame/NotBuiltYet.h"

std::optional<TopRailShape> TopRailShape::of(const BaseRailing&) {
  notBuiltYet("ContinuousRail::getRailTopLine");
  return {};
}

void TopRailShape::appendParents(const BaseRailing&, Arr<Atom>&) { notBuiltYet("TopRail"); }
void TopRailShape::appendPathParents(const BaseRailing&, Arr<Atom>&) { notBuiltYet("getRailGeometryParentsForPath"); }
