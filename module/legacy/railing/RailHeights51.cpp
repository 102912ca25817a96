/*
 * Finds the height of a rail at a place in plan. Curves of the path are stored in pairs, raised
 * and projected to the plan; a query looks for the nearest flat curve and reads the height of its
 * raised partner at the same normalised parameter. Profiles combine such queries at both ends of a
 * curve with the vertices of the pairs between them. A separate pass over finished profiles tilts
 * level lines that lead into a slope.
 */
#include "legacy/railing/RailHeights51.h"

#include <ranges>

#include "Lumora/CurveTools.h"
#include "Orbisk/Plane.h"
#include "Tarvek/Vectors.h"
#include "curves/DrawnCurves.h"

void HostCurvePairs::add(const CurveLoop& loop, bool isHelical, double planHeight) {
  Owner<CurveLoop> trimmed = loop.copy();
  if (!isHelical) trimmed->trimCurvesToNbrs({}, nullptr, false);
  const Plane plan({0, 0, planHeight}, zAxis);
  for (int i = isHelical ? trimmed->numCurves() - 1 : 0; i < trimmed->numCurves(); ++i) {
    const GCurve& curve = *trimmed->getCurve(i);
    // An upright line has no extent in plan, so its flat partner stays null and the searches have
    // to skip it.
    m_pairs.push_back({curve.copy(), isUprightLine(curve) ? nullptr : projectCurveOnToPlane(curve, plan)});
  }
}

// The start of a curve does not take the height at which another ends, nor its end that at which another starts.
std::optional<double> HostCurvePairs::getHeightAtCurveParam(const GCurve& curve, double param, int firstPair) const {
  const auto isAtEnd = [](const GCurve& of, int end, double at) {
    return coincideInPlan(of.evaluate(at), of.getEnd(end));
  };
  std::optional<double> height;
  double least = std::numeric_limits<double>::max();
  for (const Pair& pair : m_pairs | std::views::drop(firstPair)) {
    if (!pair.flat) continue;
    const CurveNearest foot = pair.flat->closestPoint(curve.evaluate(param), false);
    // Where two pairs meet, both lie equally near. Refusing the end of the earlier one lets a
    // curve that starts there take the height at which the later one starts, which matters where
    // the path jumps in height. Among equal distances the first pair stays.
    if (foot.distance >= least || (isAtEnd(curve, 0, param) && isAtEnd(*pair.flat, 1, foot.param)) ||
        (isAtEnd(curve, 1, param) && isAtEnd(*pair.flat, 0, foot.param)))
      continue;
    least = foot.distance;
    height = pair.getHeight(foot.param);
  }
  return height;
}

std::optional<HeightProfile> HostCurvePairs::buildHeightProfileOnCurve(const GCurve& curve, int& firstPair) const {
  const auto [start, end] = curve.getEndParams();
  const auto atStart = getHeightAtCurveParam(curve, start, firstPair),
             atEnd = getHeightAtCurveParam(curve, end, firstPair);
  if (end - start < almostZero || !atStart || !atEnd) return {};

  HeightProfile profile{{start, *atStart}};
  bool hasVertex = false;
  // False ends the search.
  const auto visit = [&, end = end](const Pair& pair, int pairEnd) {
    const CurveNearest foot = curve.closestPoint(pair.flat->getEnd(pairEnd), false);
    const double ahead = foot.param - profile.back().first;
    // Before the first vertex is found a miss is passed over; after it, a miss means that the
    // pairs have left this curve.
    if (foot.distance > vertexTolerance || ahead < -vertexTolerance) return !hasVertex;
    hasVertex = true;
    // The end of one pair and the start of the next are the same vertex, which must not enter the
    // profile twice.
    if (ahead < vertexTolerance) return true;
    if (end - foot.param < vertexTolerance) return false;
    profile.append({foot.param, pair.raised->getEnd(pairEnd).z});
    return true;
  };
  int at = firstPair;
  for (; at < std::ssize(m_pairs); ++at)
    if (const Pair& pair = m_pairs[at]; pair.flat && !(visit(pair, 0) && visit(pair, 1))) break;
  // One pair back from where the search stopped, because that pair may reach into the next curve:
  // stopping at pair 3 gives 2.
  firstPair = std::max(at - 1, 0);
  profile.append({end, *atEnd});
  return profile;
}

void alignFlatLineProfilesWithNextSlope(const CurveLoop& curves, Arr<HeightProfile>& profiles, double distance) {
  for (int i = 1; i < curves.numCurves(); ++i) {
    HeightProfile &level = profiles[i - 1], &sloped = profiles[i];
    const GLine *first = as<GLine>(curves.getCurve(i - 1)), *second = as<GLine>(curves.getCurve(i));
    if (level.size() != 2 || sloped.size() != 2 || !first || !second || second->approxLength() < almostZero ||
        std::abs(level[0].second - level[1].second) > almostZero || !findDrawnSense(*first, *second))
      continue;
    const double slope = (sloped[1].second - sloped[0].second) / second->approxLength(), length = first->approxLength();
    // Take a level line at 3 of length 10, a slope of 0.5 and a distance of 1. The next line has
    // to start above 9 * 0.5 + 3 = 7.5; if it starts at 8, the level line now rises from 3 to 8.
    // Its own start can thus sink by no more than the distance times the slope.
    if (slope < almostZero || sloped[0].second + almostZero <= (length - distance) * slope + level[0].second) continue;
    level[1].second = sloped[0].second;
    level[0].second = sloped[0].second - length * slope;
  }
}
