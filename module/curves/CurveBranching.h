#pragma once
#include "Lumora/GCurve.h"

namespace StairsRailingGeometryUtils {
// Whether no point is an end of more than two of the curves, in plan. The outputs, which may be null: the curves form a
// chain, open or closed; they form an open one.
bool isNonBranchingCurveSet(const Arr<const GCurve*>& curves, bool* isChain = nullptr, bool* isOpenChain = nullptr);
}  // namespace StairsRailingGeometryUtils
