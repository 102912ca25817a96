/*
 * Finds the heights of a curve, such as that of a railing, from the places where it crosses the
 * risers of sketched stairs or a ramp. crossRisers collects the crossings in riser order.
 * getHeightsAlongCurveOverStairs then either takes two end heights from
 * getCurveEndHeightsOverRisers, which lays one straight slope through the stretch that findStretch
 * picks, or lets followEachRiser put a point at each riser. The height helper, registered for
 * Stairs_Legacy, leads to the same function. The points passed in serve as hints and are replaced
 * by the result.
 */
#include "legacy/stairs/HeightsOverRisers.h"

#include "Orbisk/Relations.h"
#include "TolvaneDB/HeightHelper.h"
#include "TolvaneDB/PostedWarning.h"
#include "curves/CurveComparison.h"
#include "curves/DrawnCurves.h"
#include "curves/HeightProfile.h"
#include "frame/BuiltInParameters.h"
#include "frame/Warn.h"
#include "legacy/stairs/OldStairsElevationData.h"
#include "legacy/stairs/SketchLines.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "legacy/symbol/SketchedOutlines.h"
#include "legacy/symbol/StairsSym_Legacy.h"
#include "sweep/StairsElevationEngine.h"
#include "sweep/StairsSweepPath.h"

namespace {

struct RiserCrossed {
  int number = 0;  // those of a stairs count from 1, those of a ramp from 0
  // The parameter is that of the first meeting, and stays 0 without one, so check `meetings`
  // before using it.
  double param = 0, height = 0;
  const IntStairInfo* riser = nullptr;
  int meetings = 0;
};

// In the order of the risers; one that is not met has no meetings.
Arr<RiserCrossed> crossRisers(const Stairs_Legacy& stairs, const GCurve& curve, std::optional<double> startHeight) {
  // Risers that are not met stay in the list: findStretch needs the gaps, and
  // getCurveEndHeightsOverRisers compares with the last riser to see whether the top is reached.
  Arr<RiserCrossed> risers;
  const StairsSym_Legacy* symbol = stairs.getStairsSym_Legacy();
  for (int i = 0; symbol && i < symbol->getOrderedStairs().count(); ++i) {
    RiserCrossed crossed{.number = i + !stairs.isARamp(), .riser = symbol->getRiserByNum(i)};
    crossed.height = stairs.getHeightAtRiser(crossed.number);
    // A riser at the start height itself is kept: with a start at 5, risers at 5 and 6 stay and
    // one at 4 goes.
    if (startHeight && crossed.height <= *startHeight - almostZero) continue;
    const CurveMeetings meetings =
        StairsStringerRailUtil::intersectWithCurveElems(stairs.getDocAccess(), getRiserLineIds(*crossed.riser), curve);
    crossed.meetings = meetings.count();
    if (crossed.meetings) crossed.param = meetings.paramsA.front();
    risers.append(crossed);
  }
  return risers;
}

// Takes a copy, as it drops the risers without a meeting. The rest are compared with the first
// alone: parameters 3, 5, 4 pass, while 3, 5, 2 run against the risers. Without crossings nothing
// is compared and the answer is false.
bool runsAgainstRisers(Arr<RiserCrossed> risers, const GCurve& curve) {
  std::erase_if(risers, [](const RiserCrossed& riser) { return !riser.meetings; });
  return std::ranges::any_of(
      risers, [&](const RiserCrossed& riser) { return riser.param < risers[0].param - getParamTolerance(curve); });
}

// The first stretch of risers that the curve crosses in their order.
struct StretchOfRisers {
  // When the curve meets a riser only at its start, `last` stays empty with the number 0, so
  // `count` and `startsOnRiser` must be looked at first.
  RiserCrossed first, last;
  int count = 0;
  bool startsOnRiser = false, endsOnRiser = false, crossesInside = false;
};

StretchOfRisers findStretch(const Arr<RiserCrossed>& risers, const GCurve& curve) {
  const auto [start, end] = curve.getEndParams();
  const double tolerance = getParamTolerance(curve);
  StretchOfRisers stretch;
  bool lost = false;
  double previous = 0;
  for (const RiserCrossed& riser : risers) {
    lost |= !riser.meetings && stretch.count > 0;
    if (!riser.meetings) continue;
    // After a gap the curve has to go on forward. With crossings at 2 and 4, then a riser missed,
    // one at 6 still joins the stretch, but one at 3 ends it.
    if (lost && previous + tolerance > riser.param) break;
    previous = riser.param;
    if (std::abs(riser.param - start) < tolerance) {
      stretch.first = riser;
      stretch.startsOnRiser = true;
      // A riser at the start counts once and sets neither `last` nor `crossesInside`. Two risers
      // with `crossesInside` false therefore mean a curve from one riser exactly to another.
      stretch.count = std::max(stretch.count, 1);
      continue;
    }
    if (stretch.count++ == 0) stretch.first = riser;
    stretch.last = riser;
    stretch.endsOnRiser = std::abs(riser.param - end) < tolerance;
    if (stretch.endsOnRiser) break;
    stretch.crossesInside = true;
  }
  return stretch;
}

// A point at each riser, level stretches over landings, and the treads under the ends.
void followEachRiser(const Stairs_Legacy& stairs, const GCurve& curve, Arr<RiserCrossed> risers,
                     Arr<HeightPoint>& points) {
  std::erase_if(risers, [](const RiserCrossed& riser) { return !riser.meetings || riser.riser->m_pMultiSegRiser; });
  // Stable, so that risers met at the same parameter keep their order.
  std::ranges::stable_sort(risers, {}, &RiserCrossed::param);
  // Landings are looked for upstairs, whichever way the curve runs.
  const bool descends = !risers.empty() && risers.front().height > risers.back().height;
  if (descends) std::ranges::reverse(risers);
  Arr<int> landings;
  ElementId previousRun;
  for (const RiserCrossed& riser : risers) {
    if (riser.meetings > 1) warn("Multiple intersections found between riser curve and railing curve.  Taking first.");
    const ElementId run = stairs.getRunIdAtRiser(riser.riser);
    // A new run that starts higher means a landing in between. The last point is doubled, and its
    // copy is moved below to end the level stretch: risers at (4, 2) and (8, 2.5) in different
    // runs give (4, 2), (4, 2), (8, 2.5) with index 1 noted. A valid previous run implies that
    // there is a last point.
    if (run.isValid() && previousRun.isValid() && run != previousRun &&
        riser.height > points.back().second + almostZero) {
      landings.append(points.count());
      points.append(points.back());
    }
    points.append({riser.param, riser.height});
    previousRun = run;
  }
  // Turns rise by length into rise by parameter. If the curve covers 10 ft per unit of parameter,
  // a slope of 0.5 becomes 5.
  const double slope = stairs.getSlope() * vecLength(curve.firstDerivative(curve.getEndParam(0)));
  for (int index : landings) adjustHeightProfilePoint(slope, points, index, {}, {}, true);
  // Removes copies that still equal their neighbour. This must follow the loop above, since the
  // noted indices would shift.
  points.erase(std::unique(points.begin(), points.end()), points.end());
  // Back to the direction of the curve, as the ends below rely on the first point being nearest
  // its start.
  if (descends) std::ranges::reverse(points);

  const OldStairsElevationData treads(stairs);
  StairsSweepPath path;
  path.appendSegment(curve);
  const StairsElevationEngine engine(path, &treads);
  // An end that already has a point on a riser keeps it. Elsewhere the tread below the end gives
  // the height, and without a tread no point is added, so the result may be empty.
  for (int end : {0, 1}) {
    const double param = curve.getEndParam(end);
    if (!points.empty() && std::abs((end ? points.back() : points.front()).first - param) <= getParamTolerance(curve))
      continue;
    if (const auto tread = engine.getHeightAtPoint(curve.getEnd(end), {-1e30, 1e30}))
      points.insertAt(end ? points.size() : 0, {param, tread->elevation});
  }
}

class Stairs_LegacyHeightHelper : public HeightHelper {
 public:
  using HeightHelper::HeightHelper;

  HeightParamInfo getHeightParamInfo() const override {
    return {ElementId(StairsParameter::baseLevel), ElementId(StairsParameter::baseLevelOffset),
            ElementId(StairsParameter::topLevel), ElementId(StairsParameter::topLevelOffset)};
  }

  int getInstanceLevelCount() const override { return LevelCount; }

  // The array follows the order of the enum below; an index outside it gives an invalid id, and
  // the setter ignores it.
  ElementId getInstanceLevelId(int index) const override {
    const ElementId levels[] = {stairs().getBottomId(), stairs().getTopId(), stairs().getMultistoryTopId()};
    return index >= 0 && index < LevelCount ? levels[index] : invalidElementId;
  }

  void setInstanceLevelId(ADocument*, int index, ElementId level) override {
    if (index == Base) stairs().setBottomId(level);
    if (index == Top) stairs().setTopId(level);
    if (index == MultistoryTop) stairs().setMultistoryTopId(level);
  }

  // The level is accepted in every case. An offset from the multistory top only posts a warning.
  bool allowLevelForPasteAndPossiblyWarn(ADocument* document, int index, ElementId, double offset) override {
    if (index == MultistoryTop && std::abs(offset) > almostZero)
      BasicWarning(stairs().getId(), BasicWarningType::FlightsMissMultistoryTop).updateWarning(document, true);
    return true;
  }

  ElementId getSketchLevelId() const override { return stairs().getBottomId(); }

  Err getHeightsAlongCurve(const GCurve& curve, Arr<HeightPoint>& points, int) const override {
    return getHeightsAlongCurveOverStairs(stairs(), curve, points);
  }

  bool isSameHostForRailings(const Element* element) const override {
    const auto* other = as<Stairs_Legacy>(element);
    // `its` is null also when the element is no Stairs_Legacy, so it has to be tested before
    // `other` is used in the result.
    const StairsSym_Legacy *own = stairs().getStairsSym_Legacy(), *its = other ? other->getStairsSym_Legacy() : nullptr;
    const auto areEqual = [&](const BdryCurveInfo& a, const BdryCurveInfo& b) {
      const GCurve *first = findSketchCurve(stairs(), a.m_id), *second = findSketchCurve(stairs(), b.m_id);
      return first && second && StairsRailingGeometryUtils::areCurvesEqual(first, second, vertexTolerance);
    };
    return own && its && std::abs(stairs().getMinHeight() - other->getMinHeight()) <= almostZero &&
           std::abs(stairs().getMaxHeight() - other->getMaxHeight()) <= almostZero &&
           own->getOrderedStairs().count() == its->getOrderedStairs().count() &&
           std::ranges::equal(own->getLeftBdry(), its->getLeftBdry(), areEqual) &&
           std::ranges::equal(own->getRightBdry(), its->getRightBdry(), areEqual);
  }

 private:
  enum { Base, Top, MultistoryTop, LevelCount };
  // The cast holds because the factory below registers the helper for Stairs_Legacy.
  Stairs_Legacy& stairs() const { return static_cast<Stairs_Legacy&>(*getElement()); }
};

const HelperImpl::HelperFactory<Stairs_LegacyHeightHelper, HeightHelper::FactorySlot> legacyStairsHeights(
    Stairs_Legacy::s_GetARunTimeClass());

}  // namespace

// Gives the heights at both ends of the curve, or nothing for a ramp or a curve that meets no
// riser. The slopes in here are by parameter, not by foot.
std::optional<std::array<double, 2>> getCurveEndHeightsOverRisers(const Stairs_Legacy& stairs, const GCurve& curve,
                                                                  std::optional<double> startHeight, bool isFlat) {
  if (stairs.isARamp()) return {};
  const Arr<RiserCrossed> risers = crossRisers(stairs, curve, startHeight);
  // All risers lie below the start height, so the curve stays level.
  if (startHeight && risers.empty()) return {{*startHeight, *startHeight}};
  const auto [first, last, count, startsOnRiser, endsOnRiser, crossesInside] = findStretch(risers, curve);
  if (count == 0) return {};
  const bool reachesTop = last.number == risers.back().number;
  // The curve comes from the tread below and ends at the riser. With risers at 1.5 and 2, a curve
  // that ends on the upper one stays at 1.5, but climbs to 2 if that is the last riser.
  if (count == 1 && endsOnRiser) {
    const double below = stairs.getHeightAtRiser(last.number - 1);
    return {{below, reachesTop ? last.height : below}};
  }
  // From riser to riser with none between: taken as level, except at the first riser and at the
  // top.
  const bool spansLanding = count == 2 && !crossesInside && !reachesTop && first.number != 1;
  if ((count == 1 && startsOnRiser) || spansLanding) return {{first.height, first.height}};

  const auto [start, end] = curve.getEndParams();
  const bool hasSlope = count >= 2 && last.param - first.param >= getParamTolerance(curve);
  // Two risers fix the slope. A single one spreads its own height over the curve: for a riser of
  // 0.5 at parameter 1 of 0 to 4, the slope is 0.125, and with a height of 2 there the ends get
  // 1.875 and 2.375.
  const double slope = hasSlope                    ? (last.height - first.height) / (last.param - first.param)
                       : end - start >= almostZero ? count * stairs.getRiserHeight() / (end - start)
                                                   : 0;
  std::array heights{first.height, hasSlope ? last.height : first.height};
  if (!startsOnRiser) heights[0] -= (first.param - start) * slope;
  if (!endsOnRiser) heights[1] += (end - last.param) * slope;
  // The given start height wins only if the curve still ends above it, so this has to follow the
  // correction of the end.
  if (!startsOnRiser && startHeight && !isFlat && heights[1] > *startHeight) heights[0] = *startHeight;
  return heights;
}

Err getHeightsAlongCurveOverStairs(const Stairs_Legacy& stairs, const GCurve& curve, Arr<HeightPoint>& points) {
  // Empties the array for the result while keeping the hints: the first gives the start height,
  // and the first two together tell whether the curve is to be flat.
  const Arr<HeightPoint> hints = std::exchange(points, {});
  const auto startHeight = hints.empty() ? std::nullopt : std::optional(hints[0].second);
  const bool isFlat = hints.count() >= 2 && std::abs(hints[1].second - hints[0].second) <= almostZero;
  const Arr<RiserCrossed> risers = crossRisers(stairs, curve, startHeight);
  // Ramps, stairs up to version 2, and curves that run against the risers or miss them all go on
  // to followEachRiser.
  if (stairs.getStairsVersion() > 2 && !runsAgainstRisers(risers, curve))
    if (const auto ends = getCurveEndHeightsOverRisers(stairs, curve, startHeight, isFlat)) {
      points = {{curve.getEndParam(0), (*ends)[0]}, {curve.getEndParam(1), (*ends)[1]}};
      return ErrCode::ok;
    }
  followEachRiser(stairs, curve, risers, points);
  return ErrCode::ok;
}
