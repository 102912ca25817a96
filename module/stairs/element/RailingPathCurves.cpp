#include "stairs/element/RailingPathCurves.h"

#include <numeric>

#include "curves/CurveBranching.h"

Arr<Arr<int>> findCurvesBetweenRisers(int numCurves, const Arr<RiserRange>& risers) {
  Arr<Arr<int>> paths;
  const auto append = [&](int first, int count) {
    Arr<int> path;
    for (int i = 0; i < count; ++i) path.append((first + i) % numCurves);
    paths.append(std::move(path));
  };
  if (risers.empty()) append(0, numCurves);
  for (std::size_t i = 0; i < risers.size(); ++i) {
    const RiserRange& before = risers[(i + risers.size() - 1) % risers.size()];
    const int first = (before.second + 1) % numCurves;
    append(first, (risers[i].first - first + numCurves) % numCurves);
  }
  return paths;
}

Arr<Arr<int>> splitPathAtBranches(const Arr<const GCurve*>& path) {
  Arr<Arr<int>> pieces;
  if (path.empty() || !path.front() || !path.back()) return pieces;
  const bool runsDown = path.back()->getEnd(1).z <= path.front()->getEnd(0).z + almostZero;
  Arr<int> fromBelow(path.size());
  std::iota(fromBelow.begin(), fromBelow.end(), 0);
  if (runsDown) std::ranges::reverse(fromBelow);

  Arr<const GCurve*> curves;
  for (const int index : fromBelow) {
    curves.append(path[static_cast<std::size_t>(index)]);
    if (pieces.empty() || !StairsRailingGeometryUtils::isNonBranchingCurveSet(curves)) {
      pieces.append({});
      curves = {curves.back()};
    }
    pieces.back().append(index);
  }
  if (runsDown)
    for (Arr<int>& piece : pieces) std::ranges::reverse(piece);
  return pieces;
}
