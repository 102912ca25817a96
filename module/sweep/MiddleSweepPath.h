#pragma once
#include "sweep/StairsSweepPath.h"

class GeomGenerator;

namespace StairsRailingGRepConstructionUtils {
// The path of middle support `index` of `count`, evenly spaced between two rising side paths: it joins their points of
// equal height. Level stretches are left out. None where an arc faces a line. Without a generator the curves get no
// ids.
Owner<StairsSweepPath> makeMiddleSupportSweepPath(GeomGenerator* generator, Owner<StairsSweepInfo> info,
                                                  const StairsSweepPath& first, const StairsSweepPath& second,
                                                  int index, int count);
}  // namespace StairsRailingGRepConstructionUtils
