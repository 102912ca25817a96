#include "railing/host/StairsRailingHostHelper.h"

#include <functional>

#include "curves/DrawnCurves.h"
#include "frame/Warn.h"
#include "layout/StairsContourLoop.h"
#include "railing/element/BaseRailing.h"
#include "railing/host/SketchOnStairs.h"
#include "railing/host/VerticalRay.h"
#include "stairs/element/StairsElement.h"
#include "stairs/support/StairsSupportType.h"

namespace {

// Between a foot and the path: more than a stringer rises above the nosings, or one slope above uneven treads, and less
// than the headroom under the next flight.
constexpr double farthestFoot = 4;

OwnerArr<StairsContourLoop> refuseContours() {
  warn("It should be implemented by the child class to support the old stair and new stair element");
  return {};
}

// What bodies fill on an upright line. Those that touch, as stringers do where they meet, count as one.
struct FilledStretch {
  double bottom;
  std::optional<SurfaceHeight> top = {};  // none where no upper face can bear the baluster
};
using Bears = std::function<bool(const VerticalHit& face)>;

// What slopes against the path is the stringer of another flight, which may hide that of its own one in a narrow well.
Bears climbsAlong(const XYZ& direction, double slope) {
  return [=](const VerticalHit& face) { return face.along(direction).angle * slope > -drawingTolerance; };
}
bool isAnyFace(const VerticalHit&) { return true; }
bool facesStraightUp(const VerticalHit& face) { return face.normal.z > 1 - almostZero; }

// From above.
std::vector<FilledStretch> findFilledStretches(const Geometry& geometry, const XYZ& point, const XYZ& direction,
                                               const Bears& bears, const Interval& heights) {
  std::vector<FilledStretch> stretches;
  bool isWithin = false;
  for (double from = heights.end;
       const auto hit = castVerticalRay(geometry, atHeight(point, from), false, direction);) {
    if (hit->elevation < heights.start) break;
    if (hit->looksUp()) {
      if (!isWithin) stretches.push_back({heights.start});
      if (!stretches.back().top && bears(*hit)) stretches.back().top = hit->along(direction);
    } else if (!stretches.empty()) {
      stretches.back().bottom = hit->elevation;
    }
    isWithin = hit->looksUp();
    from = hit->elevation - 2 * drawingTolerance;
  }
  return stretches;
}

// The top of the bodies at the point or, when there are none, of the nearest ones, which may begin so far above it.
std::optional<SurfaceHeight> findFoot(const Geometry* geometry, const XYZ& point, const XYZ& direction,
                                      const Bears& bears, double reach, double depth, double highestBottom) {
  if (!geometry) return {};
  std::optional<SurfaceHeight> foot;
  double least = HUGE_VAL;
  for (const auto& [bottom, top] :
       findFilledStretches(*geometry, point, direction, bears, {point.z - depth, point.z + reach})) {
    if (!top || bottom > point.z + highestBottom) continue;
    const double distance = std::max({0., bottom - point.z, point.z - top->elevation});
    if (distance < least) foot = top;
    least = std::min(least, distance);
  }
  return foot;
}

}  // namespace

ElementId StairsRailingHostHelper::getHostLevelId(const BaseRailing* railing) const {
  const StairsElement* stairs = getHost() ? getStairsElement() : nullptr;
  if (!stairs) return RailingHostHelper::getHostLevelId(railing);
  const Arr<ElementId> levels = stairs->getSortedLevelsOfInstances(true);
  const Arr<int> keys = railing ? railing->getStairsSubelementKeys() : Arr<int>();
  for (ElementId level : levels)
    if (!keys.empty() && std::ranges::count(keys, stairs->getGTagOfInstanceOnLevel(level))) return level;
  return levels.empty() ? stairs->getBaseLevelId() : levels.front();
}

bool StairsRailingHostHelper::hasRegisteredRailings() const {
  const StairsElement* stairs = getStairsElement();
  return stairs && !stairs->getRegisteredRailings().empty();
}

void StairsRailingHostHelper::setRailingsCreated() {
  if (StairsElement* stairs = getStairsElement()) stairs->setRailingsCreated(true);
}

std::optional<double> StairsRailingHostHelper::getStringerWidth(bool left) const {
  const StairsSupportType* support = getStairsSideSupportType(getStairsElement(), left);
  return support ? std::optional(support->getWidth()) : std::nullopt;
}

crs::Map<int, Trf> StairsRailingHostHelper::getInstanceTransforms() const {
  constexpr int lastFlight = 100001;
  crs::Map<int, Trf> transforms;
  int numFlights = 0;
  getNumFlights(numFlights);
  for (int flight = 1; flight < numFlights && flight <= lastFlight; ++flight)
    transforms[flight + 1] = getFlightTransform(flight);
  return transforms;
}

double StairsRailingHostHelper::getTreadDepth() const {
  const StairsElement* stairs = getStairsElement();
  return stairs ? stairs->getActualTreadDepth() : warnAnd("Where are the stairs?", 0.);
}

double StairsRailingHostHelper::getRiserHeight() const {
  const StairsElement* stairs = getStairsElement();
  return stairs ? stairs->getActualRiserHeight() : warnAnd("Where are the stairs?", 0.);
}

OwnerArr<StairsContourLoop> StairsRailingHostHelper::getStairsTreadContourLoops() const { return refuseContours(); }
OwnerArr<StairsContourLoop> StairsRailingHostHelper::getStairsBoundaryContourLoops() const { return refuseContours(); }

bool StairsRailingHostHelper::isCurveWithinComponent(const GCurve&) const {
  return warnAnd("It is expected, that the curve will be adjusted to a stairs component.", false);
}

// A ramp only tells how steep it is, and a path may cross it aslant. At the end of a slope the part behind counts, and
// only that: the ground may lie a hair aside there.
double StairsRailingHostHelper::getSlopeAngleAlong(const XYZ& direction, const XYZ& point,
                                                   const SurfaceHeight& ground) const {
  constexpr double step = 1e-3;
  const auto heightAt = [&](double ahead) {
    return getStairsHeightAtPoint(point + asUnitOrZero(atHeight(direction, 0)) * ahead,
                                  {ground.elevation - std::abs(ahead), ground.elevation + std::abs(ahead)});
  };
  if (ground.angle != 0)
    for (const double ahead : {-step, step})
      if (const auto near = heightAt(ahead), far = heightAt(2 * ahead); near && far)
        return std::atan((far->elevation - near->elevation) / ahead);
  return ground.angle;
}

std::optional<SurfaceHeight> StairsRailingHostHelper::getHostElevationAtPoint(const XYZ& point, const XYZ& direction,
                                                                              double lowerLimit, double upperLimit,
                                                                              const Geometry* hostGeometry) const {
  const double riser = getRiserHeight();
  const double length = upperLimit - lowerLimit;
  const HostKind kind = getHostType().kind;
  const bool isWhole = kind == HostKind::Stairs;
  const double below = kind == HostKind::Ramp ? length : farthestFoot;  // a ramp has no risers to go by
  std::optional<SurfaceHeight> found = getStairsHeightAtPoint(
      point, isWholeStairsOrRampHost(*this) ? Interval{point.z - below - almostZero, point.z + length - almostZero}
                                            : Interval{point.z - riser - almostZero, point.z + almostZero});
  if (found)
    found->angle = getSlopeAngleAlong(direction, point, *found);
  else
    found = findFoot(hostGeometry, point, direction, isAnyFace, length, riser, isWhole ? length : 0);
  if (found) found->elevation += lowerLimit - point.z;
  return found;
}

std::optional<SurfaceHeight> StairsRailingHostHelper::getBalusterElevationAtPoint(const XYZ& point,
                                                                                  const XYZ& direction, double angle,
                                                                                  const Interval& segmentHeights,
                                                                                  const Geometry* hostGeometry) const {
  const double riser = getRiserHeight();
  // In the corner of a winder a tread may lie above the path, by less than the step to the next one.
  const Interval window{
      std::max(segmentHeights.start - (1 + SketchOnStairs::nosingSlack) * riser - almostZero, point.z - farthestFoot),
      std::min(segmentHeights.end + riser / 2, point.z + farthestFoot)};
  if (const auto tread = getStairsHeightAtPoint(point, window)) return tread;
  if (!hostGeometry) return {};
  const bool isComponentStairs = isComponentStairsHost(*this);
  if (const auto foot = findFoot(hostGeometry, point, direction, climbsAlong(direction, angle), farthestFoot,
                                 isComponentStairs ? farthestFoot : riser, isComponentStairs ? farthestFoot : 0))
    return foot;
  // Within a sharp corner the next flight's may be all that lies there.
  const double highestBottom = isComponentStairs ? riser : 0;
  if (const auto foot = findFoot(hostGeometry, point, direction, isAnyFace, farthestFoot, riser, highestBottom))
    return foot;
  // The path climbs from the floor to the first nosing over one tread. The stringer may begin on the way.
  double floor = 0;
  if (isComponentStairs && !getStairsElement()->getTopAndBottomComp(nullptr, nullptr, nullptr, &floor) &&
      point.z > floor && point.z < floor + riser - drawingTolerance)
    return SurfaceHeight{floor};
  // At the outer corner of a landing its level stringer may end before the post.
  const double width = std::max(getStringerWidth(true).value_or(0), getStringerWidth(false).value_or(0));
  const XYZ behind = point - asUnitOrZero(atHeight(direction, 0)) * width;
  return findFoot(hostGeometry, behind, direction, facesStraightUp, farthestFoot, riser, highestBottom);
}

bool isCurveOnStairsComponent(const Element* component, const GCurve* curve) {
  if (!component || !curve) return warnAnd("Some entry arguments are not assigned.", false);
  auto helper = RailingHostHelper::create(component);
  const StairsRailingHostHelper* stairs = StairsRailingHostHelper::from(helper);
  return stairs ? stairs->isCurveWithinComponent(*curve)
                : warnAnd("Invalid railing host helper for the stairs component.", false);
}
