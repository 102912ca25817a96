#pragma once
#include "Tarvek/Arr.h"
#include "Tarvek/HostOrLinkElementId.h"
#include "frame/NotBuiltYet.h"

class ADocument;

// The arrow in plan that shows the way up.
class StairsPathElement {
 public:
  // One for each view that shows the stairs.
  static Arr<ElementId> createStairsPathElements(ADocument*, const HostOrLinkElementId& /*stairs*/,
                                                 ElementId /*pathType*/) {
    notBuiltYet("createStairsPathElements");
    return {};
  }
};
