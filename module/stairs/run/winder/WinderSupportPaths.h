#pragma once
#include <optional>

#include "stairs/run/BoundaryRisers.h"

// The path of the supports along one side of a winder, where risers meet its curves; none after a debug warning. At a
// few distances of the risers a hair decides how it bends.
std::optional<OwnerArr<GCurve>> makeWinderSupportPath(Arr<BoundaryCurveRiserInfo> side, bool isOuter);
