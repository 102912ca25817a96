/*
 * Finds where cut lines and shapes meet the boundaries of a run and trims them there. A boundary
 * is a pair of loops whose curves correspond by index: crossings are found on the first loop in
 * plan, then lifted along a vertical line to the curve of the same index in the second. As a helix
 * can pass one place in plan several times, a lift may give several positions, and the one nearest
 * the wanted elevation decides which crossing counts. The trimming functions return new curves and
 * leave their input unchanged.
 */
#include "curves/CutLineCrossings.h"

#include "Orbisk/Relations.h"
#include "Tarvek/Vectors.h"
#include "curves/CurveLoopCrossings.h"
#include "curves/CurveLoopPair.h"
#include "curves/CurveLoopUtils.h"
#include "frame/Warn.h"

using namespace StairsGRepUtils;

namespace {
// On each turn of the helix. Beyond the plan curve it is searched over a full turn.
std::vector<double> findParamsOnHelix(const GLine& vertical, const GCurve& helix, const GCurve& planCurve,
                                      bool withinPlanCurve) {
  const auto [start, end] = helix.getEndParams();
  Owner<GCurve> reach = helix.copy();
  const double missing = twoPi - (end - start);
  // A quarter turn lacks 1.5 pi and is lengthened by 0.75 pi at either end. A helix of a full turn
  // or more keeps its bounds.
  if (!withinPlanCurve && missing > 0) reach->boundCurve(start - missing / 2, end + missing / 2);
  // A helix shrunk to a point cannot be intersected, so its ends are compared with those of the
  // plan curve instead, and its start stands for the place.
  if (reach->isDegenerate(almostZero))
    return curveHasEndsInPlan(planCurve, *reach) ? std::vector{start} : std::vector<double>();
  const CurveMeetings meetings = intersectCurves(vertical, *reach, false, true);
  return meetings.relation == CurveRelation::Points ? meetings.paramsB : std::vector<double>();
}

std::vector<double> findParamsOnCurve(const GLine& vertical, const GCurve& curve, bool bounded) {
  const CurveMeetings meetings = intersectCurves(vertical, curve, false, bounded);
  // Other curves must give exactly one meeting. One that runs along the vertical line, or meets it
  // twice, gives no place.
  const bool isOne = meetings.relation == CurveRelation::Points && meetings.count() == 1;
  return isOne ? meetings.paramsB : std::vector<double>();
}

// In the order of the curve.
Arr<CurveLoopPosition> findPlacesOn3DLoop(const CurveLoopPosition& onPlanLoop, const CurveLoop& loop3D) {
  const int i = onPlanLoop.curveIndex;
  // The index is carried over from the plan loop, so both loops must hold their curves in the same
  // order.
  if (!loop3D.getCurveArray().isValidIndex(i)) return {};
  const GCurve* planCurve = onPlanLoop.getCurve();
  const GCurve* curve3D = loop3D.getCurve(i);
  if (!planCurve || !curve3D) return warnAnd("null curve", Arr<CurveLoopPosition>());

  const GLine vertical = GLine::unbounded(planCurve->evaluate(onPlanLoop.param), zAxis);
  // A position past the bounds of its plan curve is looked for past those of the 3D curve too.
  const bool within = planCurve->isParamWithin(onPlanLoop.param);
  Arr<CurveLoopPosition> places;
  for (const double param : curve3D->curveType() == CurveType::CylindricalHelix
                                ? findParamsOnHelix(vertical, *curve3D, *planCurve, within)
                                : findParamsOnCurve(vertical, *curve3D, within))
    places.append({&loop3D, i, param});
  return places;
}

// A single curve becomes two halves, so that each end can be fitted on its own.
bool splitSingleCurve(CurveLoop& loop) {
  if (loop.numCurves() != 1) return true;
  GCurve* curve = loop.first();
  if (!curve) return false;
  const double middle = curve->rawParam(0.5);
  // Copied before the first half is cut, as the copy still needs the old end.
  Owner<GCurve> secondHalf = curve->copy();
  curve->setEndParam(1, middle);
  secondHalf->setEndParam(0, middle);
  loop.append(std::move(secondHalf));
  return true;
}

// Where an end curve of the shape meets the boundaries: of each the crossing nearest to the elevation, and of these two
// the inner one. Beyond it the shape has left the run, whatever it meets there.
std::optional<CurveLoopPosition> findEndOnBoundaries(const CurveLoop& shape, int curveIndex, double elevation,
                                                     const CurveLoopPair& left, const CurveLoopPair& right,
                                                     bool areBounded) {
  Arr<CurveLoopPosition> onShape;
  for (const CurveLoopPair* side : {&left, &right}) {
    // Raised to the elevation so that shape and boundary are intersected at one height; the 3D
    // loop is consulted only afterwards, to choose among the crossings.
    const Owner<CurveLoop> boundary = copyCurveLoopAtElevation(*side->first, elevation);
    const CollectedCrossings crossings =
        collectIntersectionsOnCurve(intersectCurveLoops(shape, *boundary, false, areBounded, false), shape, curveIndex);
    const auto chosen = findPlanPositionNearestElevation(crossings.onOther, *side->second, elevation);
    if (!chosen) continue;
    // onLoop and onOther run in parallel, so the index of the chosen boundary position also finds
    // its counterpart on the shape.
    onShape.append(crossings.onLoop[static_cast<std::size_t>(chosen->planIndex)]);
  }
  if (onShape.empty()) return std::nullopt;
  const auto [lowest, highest] = std::ranges::minmax(onShape, {}, &CurveLoopPosition::param);
  // On the first curve the inner crossing is the later one, on the last curve the earlier one: of
  // 0.2 and 0.5 the first curve is cut at 0.5, the last at 0.2. With one boundary met, both are
  // the same.
  return curveIndex == 0 ? highest : lowest;
}
}  // namespace

int findPositionNearestElevation(const Arr<CurveLoopPosition>& positions, double elevation) {
  if (positions.empty()) return warnAnd("invalid parameters", -1);
  int nearest = -1;
  double least = 0;
  for (int i = 0; i < positions.count(); ++i) {
    const double distance = std::abs(positions[static_cast<std::size_t>(i)].getPoint().z - elevation);
    // A later position must be nearer by more than almostZero, so of equally near ones the first
    // stays.
    if (nearest >= 0 && distance >= least - almostZero) continue;
    nearest = i;
    least = distance;
  }
  return nearest;
}

std::optional<CurveLoopPosition> liftPositionTo3DLoop(const CurveLoopPosition& onPlanLoop, const CurveLoop& loop3D) {
  const Arr<CurveLoopPosition> places = findPlacesOn3DLoop(onPlanLoop, loop3D);
  if (places.empty()) return std::nullopt;
  // The places found all lie on one curve, so the ends of the first one's curve serve for all.
  const auto [start, end] = places.front().getCurve()->getEndParams();
  const auto distanceToEnd = [&](const CurveLoopPosition& place) {
    return std::min(std::abs(place.param - start), std::abs(place.param - end));
  };
  // On a helix from 0 to 7 with places at 0.5 and 6.78 the second is taken, being 0.22 from an end
  // and not 0.5.
  return std::ranges::min(places, {}, distanceToEnd);
}

LiftedPositions liftPositionsTo3DLoop(const Arr<CurveLoopPosition>& onPlanLoop, const CurveLoop& loop3D) {
  LiftedPositions lifted;
  for (int i = 0; i < onPlanLoop.count(); ++i) {
    const Arr<CurveLoopPosition> places = findPlacesOn3DLoop(onPlanLoop[static_cast<std::size_t>(i)], loop3D);
    if (places.empty()) warn("cannot find 3d point");
    for (const CurveLoopPosition& place : places) {
      // Both arrays grow together. If plan position 0 lifts to two places, 1 to none and 2 to one,
      // planIndexes holds 0, 0, 2.
      lifted.positions.append(place);
      lifted.planIndexes.append(i);
    }
  }
  return lifted;
}

std::optional<LiftedCrossing> findPlanPositionNearestElevation(const Arr<CurveLoopPosition>& onPlanLoop,
                                                               const CurveLoop& loop3D, double elevation) {
  const LiftedPositions lifted = liftPositionsTo3DLoop(onPlanLoop, loop3D);
  if (lifted.positions.empty()) return std::nullopt;
  // The list is not empty here, so the index cannot be -1 and the conversion is sound.
  const auto chosen = static_cast<std::size_t>(findPositionNearestElevation(lifted.positions, elevation));
  return LiftedCrossing{lifted.planIndexes[chosen], lifted.positions[chosen]};
}

CurveLoopRange liftRangeTo3DLoop(const CurveLoopRange& range, const CurveLoopPair& pair) {
  // The range has to lie on the pair's own plan loop, since its curve indexes are used on the
  // second loop.
  if (!range.isForward() || !pair.isValid() || range.start.loop != pair.first.get())
    return warnAnd("invalid parameters", CurveLoopRange());
  const auto start = liftPositionTo3DLoop(range.start, *pair.second);
  const auto end = liftPositionTo3DLoop(range.end, *pair.second);
  // One end that cannot be lifted makes the whole range invalid.
  return start && end ? CurveLoopRange{*start, *end, true} : CurveLoopRange();
}

std::optional<LoopPairCrossing> intersectLoopWithLoopPair(const CurveLoop& loop, const CurveLoopPair& pair,
                                                          bool loopBounded, bool pairBounded) {
  if (loop.isEmpty() || !pair.isValid()) return std::nullopt;
  const CollectedCrossings crossings = collectIntersectionsOnCurveLoop(
      intersectCurveLoopsInPlan(loop, *pair.first, loopBounded, pairBounded, false), loop);
  LiftedPositions lifted = liftPositionsTo3DLoop(crossings.onOther, *pair.second);
  if (lifted.positions.empty()) return std::nullopt;

  // The start height of the loop stands for its elevation, so the loop is expected to be level.
  const int index = findPositionNearestElevation(lifted.positions, getCurveLoopHeight(loop));
  const auto inPlan = static_cast<std::size_t>(lifted.planIndexes[static_cast<std::size_t>(index)]);
  // Copied out before the positions are moved into the result below.
  const CurveLoopPosition on3DLoop = lifted.positions[static_cast<std::size_t>(index)];
  return LoopPairCrossing{crossings.onLoop[inPlan], crossings.onOther[inPlan], on3DLoop, std::move(lifted.positions),
                          index};
}

Owner<GLine> trimCutLineToRunBoundaries(const GLine& line, const CurveLoopPair& first, const CurveLoopPair& second) {
  if (!first.isValid() || !second.isValid()) return nullptr;
  CurveLoop loop;
  loop.appendCopy(line);
  // The line is taken as unbounded, so one that is too short is lengthened to the boundaries; the
  // boundaries end where their curves end.
  const auto onFirst = intersectLoopWithLoopPair(loop, first, false, true);
  const auto onSecond = intersectLoopWithLoopPair(loop, second, false, true);
  if (!onFirst || !onSecond) return warnAnd("cut line doesn't intersect with boundary", Owner<GLine>());
  XYZ start = onFirst->onLoop.getPoint(), end = onSecond->onLoop.getPoint();
  // Keeps the direction of the given line, whichever boundary it meets first.
  if (onSecond->onLoop.param < onFirst->onLoop.param) std::swap(start, end);
  return makeOwner<GLine>(start, end);
}

Owner<CurveLoop> fitShapeToBoundaries(const CurveLoop& shape, double elevation, const CurveLoopPair& left,
                                      const CurveLoopPair& right) {
  if (!left.isValid() || !right.isValid()) return warnAnd("Invalid parameters", Owner<CurveLoop>());
  Owner<CurveLoop> fitted = shape.copy();
  // With two curves at least, the start and the end are sought on different curves, and the choice
  // of the inner crossing fits each.
  if (!splitSingleCurve(*fitted)) return warnAnd("null curve in curve loop", Owner<CurveLoop>());
  for (const int end : {0, 1}) {
    const int curveIndex = end == 0 ? 0 : fitted->numCurves() - 1;
    // An arc that goes on beyond its ends comes back through the run: only a shape that misses both sides needs that.
    auto position = findEndOnBoundaries(*fitted, curveIndex, elevation, left, right, true);
    if (!position) position = findEndOnBoundaries(*fitted, curveIndex, elevation, left, right, false);
    if (!position) return warnAnd("no intersection", nullptr);
    // Keeps the part from the crossing to the opposite end; the extraction accepts the two in
    // either order. The new loop replaces the one the position points to, so the second end is
    // searched for afresh on the shape already cut.
    fitted = extractCurveLoopBetween(*position, {*fitted, 1 - end});
  }
  fitted->aggregateAdjacentCurves();
  return fitted;
}
