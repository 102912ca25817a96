#pragma once
#include "Tarvek/Arr.h"
#include "Tarvek/Set.h"

class ADocument;

// The storeys into which a set of levels divides a building. Each is known by its lower level.
namespace Storeys {

struct Storey {
  ElementId top;
  double height = 0;  // feet
};

Arr<ElementId> sorted(const ADocument& document, const ElementIdSet& levels);  // from the lowest up
// Between neighbours in the list, where both are levels.
crs::Map<ElementId, Storey> between(const ADocument& document, const Arr<ElementId>& sortedLevels);
// Invalid for the highest level and for one that is not in the set.
ElementId findLevelAbove(const ADocument& document, const ElementIdSet& levels, ElementId level);

}  // namespace Storeys
