#include "railing/host/CurvesAlongStairs.h"

#include "Orbisk/CurveLoop.h"
#include "Orbisk/Relations.h"
#include "TolvaneDB/Element.h"
#include "TolvaneDB/HeightHelper.h"

REGISTERED_LIST(HelperFactorySlot<OlderStairsRisers>)

namespace {

bool isLevelProfile(const HeightProfile& profile) {
  return doublesAlmostEqual(profile.front().second, profile.back().second);
}

// Each profile runs up the stairs. Answers whether the path descends, as its first sloped profile tells.
bool askHostForProfiles(const HeightHelper* helper, int mode, const CurveLoop& path, double baseHeight,
                        HeightsAlongStairs& heights) {
  std::optional<bool> descends;
  for (const Owner<GCurve>& curve : path.getCurveArray()) {
    const HeightProfile* previous = heights.profiles.empty() ? nullptr : &heights.profiles.back();
    const double level = !previous ? baseHeight : (descends == true ? previous->front() : previous->back()).second;
    // The hint makes the host pass over lower risers, which a descending path is about to meet.
    HeightProfile profile;
    if (previous && descends != true) profile = {{0, level}, {1, previous->front().second}};
    if (!helper || helper->getHeightsAlongCurve(*curve, profile, mode) || profile.count() < 2) {
      profile = {{curve->getEndParam(0), level}, {curve->getEndParam(1), level}};
      heights.startsOffHost |= !previous && helper;
    }
    if (!isLevelProfile(profile)) {
      if (profile.front().second > profile.back().second) std::ranges::reverse(profile);
      const bool runsBackwards = profile.front().first > profile.back().first + almostZero;
      heights.isAllForward &= !runsBackwards;
      descends = descends.value_or(runsBackwards);
    }
    heights.profiles.append(std::move(profile));
  }
  return descends.value_or(false);
}

void putLevelProfilesInWalkingOrder(Arr<HeightProfile>& profiles, const CurveLoop& path, bool descends) {
  const auto pointOf = [&](int i, bool atLast) {
    return path.getCurve(i)->evaluate((atLast != descends ? profiles[i].back() : profiles[i].front()).first);
  };
  for (int i = 1; i < profiles.count(); ++i) {
    HeightProfile& profile = profiles[i];
    if (profile.count() != 2 || !isLevelProfile(profile)) continue;
    const GCurve& curve = *path.getCurve(i);
    const int own = (profile.front().first != curve.getEndParam(0)) != descends;
    const XYZ joint = pointOf(i - 1, true);
    if (vecAlmostEqual(joint, curve.getEnd(own))) continue;
    if (vecAlmostEqual(joint, curve.getEnd(1 - own)) ||
        (i + 1 < profiles.count() && vecAlmostEqual(pointOf(i + 1, false), curve.getEnd(own))))
      std::swap(profile.front(), profile.back());
  }
}

// A parameter of the curve; both count whole at one of the two tries.
std::optional<double> findCutByRiser(const GCurve& curve, const GCurve& riser, bool boundedFirst) {
  for (const bool bounded : {boundedFirst, !boundedFirst})
    if (const CurveMeetings cuts = intersectCurves(curve, riser, bounded, bounded); !cuts.paramsA.empty())
      return cuts.paramsA.front();
  return {};
}

// Where a curve goes over into one that starts sloped.
struct StairsKnee {
  const OlderStairsRisers& stairs;
  const GCurve &lowerCurve, &upperCurve;
  HeightProfile &lower, &upper;

  void putOntoRisers() {
    const double riserHeight = stairs.getRiserHeight(), height = upper.front().second;
    const OlderStairsRisers::Riser next = stairs.getRiserAtHeight(height + riserHeight);
    if (!next.curve) return;
    const double atNext = findCutByRiser(upperCurve, *next.curve, true)
                              .value_or((upper[1].first - upper[0].first) * riserHeight / (upper[1].second - height));
    if (fromEnd(2).second == fromEnd(1).second)
      raiseEndOfLanding(next, atNext);
    else if (areOnDifferentRuns(fromEnd(2).second, height))
      moveKneeOfLanding({atNext, height + riserHeight});
  }

 private:
  const std::pair<double, double>& fromEnd(int count) const { return lower[lower.count() - count]; }

  bool areOnDifferentRuns(double first, double second) const {
    const ElementId a = stairs.getRiserAtHeight(first).runId, b = stairs.getRiserAtHeight(second).runId;
    return a.isValid() && b.isValid() && a != b;
  }

  double getSlopePerParam() const {
    return stairs.getSlope() * vecLength(lowerCurve.firstDerivative(lowerCurve.getEndParam(0)));
  }

  // Where the landing has no level stretch, the second last point is that of a riser, and stays.
  void moveKneeOfLanding(const std::pair<double, double>& target) {
    if (lower.count() > 2 && doublesAlmostEqual(fromEnd(3).second, fromEnd(2).second))
      adjustHeightProfilePoint(getSlopePerParam(), lower, lower.count() - 2, {}, target,
                               curvesMeetTangentially(lowerCurve, upperCurve, pi / 4));
  }

  // The joint lies on the tread between two risers, and gets its share of the rise.
  void raiseEndOfLanding(const OlderStairsRisers::Riser& next, double atNext) {
    const OlderStairsRisers::Riser own = stairs.getRiserAtHeight(upper.front().second);
    if (!own.curve || own.hasSegments || next.hasSegments) return;
    const double from = fromEnd(2).first, lowerEnd = fromEnd(1).first, upperStart = upper.front().first;
    const auto beyond = [](std::optional<double> cut, double inner, double end) {
      constexpr double farthest = 100;
      return cut && isStrictlyBetween(inner, end, *cut) && *cut < farthest * end ? cut : std::nullopt;
    };
    const bool startsOnRiser = own.curve->closestPoint(lowerCurve.evaluate(from), true).distance < almostZero;
    const auto ahead =
        beyond(startsOnRiser ? findCutByRiser(lowerCurve, *next.curve, false) : std::nullopt, from, lowerEnd);
    const auto behind = beyond(findCutByRiser(upperCurve, *own.curve, false), atNext, upperStart);
    if (!ahead && !behind) return;

    const double passed = ahead ? (lowerEnd - from) / (*ahead - from) : 0;
    const double toGo = behind ? (atNext - upperStart) / (atNext - *behind) : 0;
    const double share = !behind ? passed : !ahead ? 1 - toGo : passed / (passed + toGo);
    const double height = fromEnd(2).second + share * stairs.getRiserHeight();
    lower.back().second = upper.front().second = height;
    if (lower.count() >= 4 && areOnDifferentRuns(fromEnd(3).second, height))
      adjustHeightProfilePoint(getSlopePerParam(), lower, -1, {}, {}, true);
  }
};

// From the top down; false at a jump, where it gives up.
bool putKneesOntoRisers(const OlderStairsRisers& stairs, Arr<HeightProfile>& profiles, const CurveLoop& path,
                        bool descends) {
  for (int step = 1; step < profiles.count(); ++step) {
    const int up = descends ? step - 1 : profiles.count() - step, down = descends ? up + 1 : up - 1;
    HeightProfile &lower = profiles[down], &upper = profiles[up];
    if (!doublesAlmostEqual(lower.back().second, upper.front().second)) return false;
    if (!doublesAlmostEqual(upper[0].second, upper[1].second))
      StairsKnee{stairs, *path.getCurve(down), *path.getCurve(up), lower, upper}.putOntoRisers();
  }
  return true;
}

}  // namespace

HeightsAlongStairs generateCurvesAlongStairs3X(bool mode, const Element* host, const CurveLoop& path,
                                               double baseHeight) {
  const Owner<HeightHelper> helper = HeightHelper::FactorySlot::createHelper(host);
  HeightsAlongStairs heights;
  const bool descends = askHostForProfiles(helper.get(), mode ? 0 : 1, path, baseHeight, heights);
  const Owner<OlderStairsRisers> stairs = helper ? OlderStairsRisers::FactorySlot::createHelper(host) : nullptr;
  if (!stairs) return heights;
  putLevelProfilesInWalkingOrder(heights.profiles, path, descends);
  if (!stairs->isARamp() && !putKneesOntoRisers(*stairs, heights.profiles, path, descends))
    heights.startsOffHost = false;
  return heights;
}

bool curvesMeetTangentially(const GCurve& first, const GCurve& second, double angle) {
  for (const auto& [here, there] : {std::pair(0, 1), {0, 0}, {1, 0}, {1, 1}})
    if (vecAlmostEqual(first.getEnd(here), second.getEnd(there))) {
      const double turn = vecAngle(first.unitTangent(here, true), second.unitTangent(there, true), zAxis);
      return std::min(turn, twoPi - turn) < angle + almostZero;
    }
  return false;
}
