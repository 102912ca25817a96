// Whether the railings of one stairs fit another one as they are.
#include "curves/CurveComparison.h"
#include "railing/host/StairsRailingHostHelper.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsRailings.h"

bool RailingUtils::haveEqualRailingPaths(const StairsElement& first, const StairsElement& second) {
  Owner<RailingHostHelper> helpers[] = {RailingHostHelper::create(&first), RailingHostHelper::create(&second)};
  const auto *a = StairsRailingHostHelper::from(helpers[0]), *b = StairsRailingHostHelper::from(helpers[1]);
  if (!a || !b || a->getNumRegisterLocations() != b->getNumRegisterLocations()) return false;
  const auto areEqual = [](const Owner<GCurve>& one, const Owner<GCurve>& other) {
    return StairsRailingGeometryUtils::areCurvesEqual(one.get(), other.get(), almostZero);
  };
  for (int path = 0; path < a->getNumRegisterLocations(); ++path)
    if (!std::ranges::equal(a->getBoundaryCurveInfos(path, nullptr, false),
                            b->getBoundaryCurveInfos(path, nullptr, false), areEqual))
      return false;
  return true;
}
