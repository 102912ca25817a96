#include "railing/host/PathsUnderSketch.h"

#include "Lumora/CurveTools.h"
#include "Orbisk/Plane.h"
#include "Orbisk/Relations.h"
#include "Tarvek/Vectors.h"
#include "sweep/TreadWalk.h"

namespace {

struct SharedStretch {
  const GCurve* curve;  // of the sketch
  int onSketch, onPath;
  bool isReversed;
  HeightLine heights = {};  // over the curve, and beyond a free end of the sketch over the rest of the path's curve
  XYZ aside = {};           // from the curve to the path
  double length = 0;
  double shift = 0;  // between the parameters of the two
};

// Arcs that come from a path keep its parameters, and so tell the turns apart.
double getShift(const CurveOverlap& overlap, bool isReversed) {
  return std::abs(isReversed ? overlap.onB.end + overlap.onA.start : overlap.onB.start - overlap.onA.start);
}

// A sketch passes over curves of its path that are too short, and so runs beside it by as much.
// An arc of more than a turn shares some stretches twice. Those on the turn of its own parameters are meant.
std::vector<CurveOverlap> findOverlapsOfTurn(const GCurve& curve, const GCurve& path, bool isReversed) {
  std::vector<CurveOverlap> overlaps = findCurveOverlaps(curve, path, shortCurveTolerance);
  if (overlaps.size() < 2) return overlaps;
  const auto shift = [&](const CurveOverlap& overlap) { return getShift(overlap, isReversed); };
  const double least = shift(std::ranges::min(overlaps, {}, shift));
  std::erase_if(overlaps, [&](const CurveOverlap& overlap) { return shift(overlap) > least + shortCurveTolerance; });
  return overlaps;
}

bool runsAgainst(const GCurve& curve, const GCurve& path) {
  const XYZ start = curve.getEnd(0);
  if (const auto* a = as<GArc>(&curve), *b = as<GArc>(&path); a && b)
    return vecDot(a->getPlaneNormal(), b->getPlaneNormal()) < 0;
  return vecDot(curve.getEnd(1) - start, path.getEnd(1) - path.getEnd(0)) < 0;
}

// Where nothing goes on from the curve.
bool isFreeEnd(const CurveLoop& sketch, int curve, int end) {
  const int last = sketch.numCurves() - 1;
  return curve == (end ? last : 0) &&
         vecDist(sketch.getCurve(0)->getEnd(0), sketch.getCurve(last)->getEnd(1)) > vertexTolerance;
}

std::vector<SharedStretch> findSharedStretches(const CurveLoop& sketch, const CurveLoop& path) {
  OwnerArr<GCurve> flatPath;
  for (const Owner<GCurve>& curve : path.getCurveArray()) flatPath.append(projectCurveOnToPlane(*curve, Plane()));
  std::vector<SharedStretch> shared;
  for (int i = 0; i < sketch.numCurves(); ++i) {
    const Owner<GCurve> flat = sketch.getCurve(i) ? projectCurveOnToPlane(*sketch.getCurve(i), Plane()) : nullptr;
    for (int j = 0; flat && j < flatPath.count(); ++j) {
      if (!flatPath[j]) continue;
      const bool isReversed = runsAgainst(*flat, *flatPath[j]);
      for (const CurveOverlap& overlap : findOverlapsOfTurn(*flat, *flatPath[j], isReversed)) {
        const std::array onSketch{overlap.onA.start, overlap.onA.end}, onPath{overlap.onB.start, overlap.onB.end};
        SharedStretch& stretch = shared.emplace_back(sketch.getCurve(i), i, j, isReversed);
        stretch.length = flat->approxLength() * overlap.onA.length() / flat->getEndParams().length();
        stretch.shift = as<GArc>(flat.get()) ? getShift(overlap, isReversed) : 0;
        const XYZ onPathToo = flatPath[j]->evaluate((onPath[0] + onPath[1]) / 2);
        stretch.aside = onPathToo - flat->closestPoint(onPathToo, true).point;
        for (const int end : {0, 1}) {
          const int pathEnd = isReversed ? 1 - end : end;
          const bool goesOn = isFreeEnd(sketch, i, end) &&
                              std::abs(onSketch[end] - flat->getEndParam(end)) < TreadWalk::getParamTolerance(*flat);
          const double param = goesOn ? flatPath[j]->getEndParam(pathEnd) : onPath[pathEnd];
          const double share = (param - onPath[isReversed]) / (onPath[!isReversed] - onPath[isReversed]);
          stretch.heights.push_back({std::lerp(onSketch[0], onSketch[1], share),
                                     path.getCurve(j)->evaluate(flatPath[j]->normalisedParam(param), true).z});
        }
      }
    }
  }
  return shared;
}

struct Way {
  double length = 0, shift = 0, rise = 0;
  FollowedPath path;

  bool isBetterThan(const Way& other) const {
    const double lead = length - other.length;
    return std::abs(lead) > shortCurveTolerance ? lead > 0 : shift < other.shift - shortCurveTolerance;
  }
};

// The longest that goes on along both the sketch and the path.
Way findLongestWay(const std::vector<SharedStretch>& shared, bool isReversed) {
  const auto comesBefore = [&](const SharedStretch& a, const SharedStretch& b) {
    const bool onPath = isReversed ? a.onPath >= b.onPath : a.onPath <= b.onPath;
    return onPath && (a.onSketch < b.onSketch ||
                      (a.onSketch == b.onSketch && a.heights.back().param < b.heights.front().param + almostZero));
  };
  std::vector<Way> ways;  // to each stretch
  Way longest;
  for (std::size_t i = 0; i < shared.size(); ++i) {
    Way& way = ways.emplace_back();
    if (shared[i].isReversed != isReversed) continue;
    for (std::size_t before = 0; before < i; ++before)
      if (comesBefore(shared[before], shared[i]) && ways[before].isBetterThan(way)) way = ways[before];
    way.length += shared[i].length;
    way.shift += shared[i].shift;
    way.rise += shared[i].heights.back().height - shared[i].heights.front().height;
    auto& [heights, aside] = way.path[shared[i].curve];
    heights.insert(heights.end(), shared[i].heights.begin(), shared[i].heights.end());
    aside = shared[i].aside;
    if (way.isBetterThan(longest)) longest = way;
  }
  return longest;
}

}  // namespace

std::vector<FollowedPath> findPathsUnderSketch(const CurveLoop& sketch, const Arr<const CurveLoop*>& railingPaths) {
  std::vector<Way> ways;
  for (const CurveLoop* path : railingPaths) {
    const std::vector<SharedStretch> shared = findSharedStretches(sketch, *path);
    for (const bool isReversed : {false, true}) ways.push_back(findLongestWay(shared, isReversed));
  }
  std::ranges::stable_partition(ways, [](const Way& way) { return way.rise > almostZero; });
  std::vector<FollowedPath> longest;
  const double most = ways.empty() ? 0 : std::ranges::max(ways, {}, &Way::length).length;
  for (Way& way : ways)
    if (way.length > 0 && way.length > most - shortCurveTolerance) longest.push_back(std::move(way.path));
  return longest;
}

Owner<GCurve> copyOntoPath(const GCurve& curve, const FollowedPath& path) {
  Owner<GCurve> copy = curve.copy();
  const auto under = path.find(&curve);
  if (under == path.end()) return copy;
  const auto& [heights, aside] = under->second;
  copy->boundCurve(std::min(heights.front().param, curve.getEndParam(0)),
                   std::max(heights.back().param, curve.getEndParam(1)));
  copy->move(aside);
  return copy;
}
