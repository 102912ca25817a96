/*
 * Cuts a tread's closed plan loop into stretches of wanted curves and finds the surfaces on which
 * a sweep along each one begins and ends. The flags are first turned into index ranges; each range
 * is then copied into a loop of its own, and the curves just before and after it supply the two
 * surfaces. A separate lookup reads the side of a tread from the history that the generator keeps
 * for a curve id.
 */
#include "sweep/tread/StairsLoopParts.h"

#include "Orbisk/Face.h"
#include "Orbisk/GeomGenerator.h"
#include "Tarvek/Vectors.h"
#include "curves/CurveHistTypes.h"
#include "curves/GeneratedIds.h"
#include "frame/Warn.h"

namespace {
// Inclusive; the last index lies past the loop's end when the stretch runs over the seam.
struct IndexRange {
  int first, last;
};

std::vector<IndexRange> findWantedStretches(const Arr<bool>& wanted) {
  const int n = wanted.count();
  std::vector<IndexRange> stretches;
  for (int i = 0; i < n; ++i) {
    if (!wanted[static_cast<std::size_t>(i)]) continue;
    if (stretches.empty() || stretches.back().last != i - 1)
      stretches.push_back({i, i});
    else
      stretches.back().last = i;
  }
  // Flags 0, 1 and 4 of five curves give {0, 1} and {4, 4}, which join into {4, 6}; taken modulo 5
  // that runs 4, 0, 1. When all curves are wanted there is a single range and nothing to join.
  if (stretches.size() > 1 && stretches.front().first == 0 && stretches.back().last == n - 1) {
    stretches.front() = {stretches.back().first, stretches.front().last + n};
    stretches.pop_back();
  }
  return stretches;
}

Owner<Surface> makeVerticalTrimSurface(const GCurve& curve) {
  const XYZ start = curve.getEnd(0);
  return createSurfaceFromCurves(curve, GLine(start, start + zAxis), false, true);
}

void appendTrimSurface(OwnerArr<Surface>& surfaces, const GCurve* neighbour, const GeomGenerator& generator,
                       int riserIndex) {
  // Nothing is appended here, so the surfaces become fewer than the parts, which is how the caller
  // notices.
  if (!neighbour) return warn("Numm pCurve");
  const Face* face = StairsRailingGRepConstructionUtils::getGeneratedFace(
      &generator, FaceHistType::side, static_cast<int>(neighbour->getId()), riserIndex);
  Owner<Surface> surface =
      face && face->getSurface() ? face->getSurface()->copy() : makeVerticalTrimSurface(*neighbour);
  if (surface) surfaces.append(std::move(surface));
}
}  // namespace

StairsLoopCurveType getStairsLoopCurveType(const GeomGenerator* generator, CurveId curveId) {
  CurveHist hist;
  if (!generator || generator->getCurveHistForId(static_cast<int>(curveId), hist) != ErrCode::ok)
    return StairsLoopCurveType::None;
  using namespace CurveHistType;
  if (hist.type == plainOutline || hist.type == treadOutline || hist.type == fillerOutline)
    return static_cast<StairsLoopCurveType>(hist.first);
  return warnAnd(hist.type == gap ? "We observe that a gap curve here." : "Invalid curve history type.",
                 StairsLoopCurveType::None);
}

StairsLoopParts extractStairsLoopParts(const CurveLoop& loop, const GeomGenerator& generator, const Arr<bool>& wanted,
                                       int riserIndex) {
  StairsLoopParts result;
  const int n = loop.numCurves();
  // One flag per curve is required; any other count gives an empty result, not an error.
  if (wanted.count() != n) return result;
  for (const IndexRange& stretch : findWantedStretches(wanted)) {
    auto part = makeOwner<CurveLoop>();
    for (int k = stretch.first; k <= stretch.last; ++k)
      if (const GCurve* curve = loop.getCurve(k % n)) part->appendCopy(*curve);
    result.parts.append(std::move(part));
    result.firstCurves.append(stretch.first);
    appendTrimSurface(result.startSurfaces, loop.getCurve((stretch.first - 1 + n) % n), generator, riserIndex);
    appendTrimSurface(result.endSurfaces, loop.getCurve((stretch.last + 1) % n), generator, riserIndex);
  }
  return result;
}
