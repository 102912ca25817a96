#pragma once
#include "Lumora/GCurve.h"

class ControlledDocAccess;
class IntStairInfo;

// On the riser's curve or on one of its segments, within 1e-9.
bool isPointOnRiserCurve(const ControlledDocAccess& access, const XYZ& point, const IntStairInfo& riser);

namespace StairsRailingGRepConstructionUtils {

// From the riser's start to its end, over all segments; null for a riser without curves.
Owner<GLine> makeRiserChordLine(const ControlledDocAccess& access, const IntStairInfo* riser);

}  // namespace StairsRailingGRepConstructionUtils
