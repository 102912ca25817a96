#pragma once
#include "Tarvek/Arr.h"
#include "Tarvek/HostOrLinkElementId.h"

class ADocument;

// The arrow in plan that shows the way up.
class StairsPathElement {
 public:
  // One for each view that shows the stairs. None so far.
  static Arr<ElementId> createStairsPathElements(ADocument*, const HostOrLinkElementId& /*stairs*/,
                                                 ElementId /*pathType*/) {
    return {};
  }
};
