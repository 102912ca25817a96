#include "stairs/component/RiserMeetings.h"

#include "Orbisk/CurveLoop.h"
#include "Orbisk/Relations.h"
#include "Tarvek/Checks.h"
#include "curves/CurveArrays.h"
#include "curves/DrawnCurves.h"
#include "curves/MovedOutline.h"
#include "frame/Warn.h"
#include "stairs/run/StairsRun.h"

namespace {

struct BoundaryMeeting {
  int index = -1;
  double onRiser = 0, onBoundary = 0;
};

CurveMeetings meetBoundaryCurve(const GCurve& riser, const GCurve& curve, bool bounded, bool extend) {
  CurveMeetings meetings = findDrawnMeetings(riser, curve, bounded, true);
  if (!bounded && extend && meetings.relation == CurveRelation::Overlap) meetings = findDrawnMeetings(riser, curve);
  const bool isUsable = meetings.relation == CurveRelation::Points ||
                        (!bounded && extend && meetings.relation == CurveRelation::TouchingCarriers);
  return isUsable ? meetings : CurveMeetings();
}

std::optional<BoundaryMeeting> findNearestToRiserEnd(const GCurve& riser, const Arr<BdryCurveInfo>& boundary,
                                                     bool bounded, bool extend) {
  std::optional<BoundaryMeeting> best;
  double bestDistance = 1e30;
  for (int i = 0; i < boundary.count(); ++i) {
    const GCurve* curve = boundary[static_cast<std::size_t>(i)].m_pCurve.get();
    if (!curve) continue;
    const CurveMeetings meetings = meetBoundaryCurve(riser, *curve, bounded, extend);
    for (std::size_t k = 0; k < meetings.paramsA.size(); ++k) {
      int end = 0;
      const double distance =
          StairsRailingGRepConstructionUtils::distanceToNearestEndParam(riser, meetings.paramsA[k], end);
      if (distance >= bestDistance - almostZero) continue;
      bestDistance = distance;
      best = {i, meetings.paramsA[k], meetings.paramsB[k]};
      double period = 0;
      // It may lie a hair on either side of that end.
      if (riser.isParamCyclic(&period)) best->onRiser = putInRange(best->onRiser, riser.getEndParam(end), period);
    }
  }
  return best;
}

// Behind a corner of about a right angle a side is all but parallel to the riser. Where the two meet says nothing then,
// it may be at the top of the run; the riser ends beside the side instead, at this place of it. Else there is none.
std::optional<double> findPlaceBeside(const GCurve& riser, int end, const GCurve& side, const XYZ& meeting) {
  constexpr double flattest = 0.12;  // the sine of the angle between the two; slender treads are more aslant
  const XYZ from = atHeight(riser.getEnd(end), meeting.z);
  const CurveNearest foot = side.closestPoint(from, false);
  return foot.distance < flattest * vecDist(meeting, from) ? std::optional(foot.param) : std::nullopt;
}

}  // namespace

namespace StairsRailingGRepConstructionUtils {

double distanceToNearestEndParam(const GCurve& curve, double param, int& nearerEnd) {
  double period = 0;
  const bool isCyclic = curve.isParamCyclic(&period);
  const auto distanceTo = [&](int end) {
    const double distance = std::abs(param - curve.getEndParam(end));
    if (!isCyclic) return distance;
    const double rest = std::fmod(distance, period);
    return std::min(rest, period - rest);
  };
  const double toStart = distanceTo(0), toEnd = distanceTo(1);
  nearerEnd = toStart > toEnd ? 1 : 0;
  return std::min(toStart, toEnd);
}

Err intersectRiserWithBoundaries(const GCurve* riserCurve, const Arr<BdryCurveInfo>& leftBoundary,
                                 const Arr<BdryCurveInfo>& rightBoundary, int* leftIndex, int* rightIndex,
                                 double* leftRiserParam, double* rightRiserParam, double* leftBoundaryParam,
                                 double* rightBoundaryParam, bool bounded, bool extend) {
  if (!riserCurve) return warnAnd("No riser curve.");
  std::optional<BoundaryMeeting> left, right;
  if (leftRiserParam && !(left = findNearestToRiserEnd(*riserCurve, leftBoundary, bounded, extend)))
    return ErrCode::failed;
  if (rightRiserParam && !(right = findNearestToRiserEnd(*riserCurve, rightBoundary, bounded, extend)))
    return ErrCode::failed;
  if (left) {
    assignOutput(leftIndex, left->index);
    assignOutput(leftRiserParam, left->onRiser);
    assignOutput(leftBoundaryParam, left->onBoundary);
  }
  if (right) {
    assignOutput(rightIndex, right->index);
    assignOutput(rightRiserParam, right->onRiser);
    assignOutput(rightBoundaryParam, right->onBoundary);
  }
  return ErrCode::ok;
}

Err findBackShiftedRiserIntersection(const RiserChain* riser, int* boundaryIndex, double* boundaryParam, double shift,
                                     bool firstSide, const BoundaryChain* boundary, bool goesUpstairs,
                                     const StairsRunAndLanding* /*run*/, bool& found) {
  const auto refuse = [](Err err, const char* text) { return warnAnd(text, err); };
  found = false;
  if (shift >= 0) return refuse(ErrCode::badArgument, "This routine is only for back shifted risers.");
  if (!boundaryIndex) return refuse(ErrCode::badArgument, "NULL boundary segment index input.");
  if (!boundaryParam) return refuse(ErrCode::badArgument, "NULL boundary segment parameter input.");
  if (!riser) return refuse(ErrCode::badArgument, "NULL RiserChain input.");
  if (!boundary) return refuse(ErrCode::badArgument, "NULL BoundaryChain input.");

  const GCurve* outerCurve = riser->getCurve(firstSide ? 0 : riser->numSegments() - 1);
  if (!outerCurve) return refuse(ErrCode::failed, "No riser curve.");
  const Owner<GCurve> moved = outerCurve->offset(shift);
  if (!moved) return ErrCode::ok;
  const int upperEnd = goesUpstairs ? 1 : 0;
  OwnerArr<GCurve> side;
  Arr<int> segments;
  for (int i = *boundaryIndex; i >= 0 && i < boundary->numSegments(); i += goesUpstairs ? 1 : -1) {
    const GCurve* curve = boundary->getCurve(i);
    if (!curve)
      return refuse(ErrCode::failed, i == *boundaryIndex ? "No boundary curve." : "No adjacent boundary curve.");
    side.append(curve->copy());
    segments.append(i);
  }
  if (side.empty()) return ErrCode::ok;
  const SidePlace place = findMovedRiserUpTheSide(*moved, firstSide ? 0 : 1, std::move(side), *boundaryParam, upperEnd);
  found = place.isMet;
  *boundaryIndex = segments[place.curve];
  *boundaryParam = place.param;
  if (!found) *boundaryParam = takeParamOfEndBeside(*boundary->getCurve(*boundaryIndex), place.param);
  return ErrCode::ok;
}

SidePlace findMovedRiserUpTheSide(const GCurve& moved, int end, OwnerArr<GCurve> side, double param, int upperEnd) {
  const bool isPassed = std::abs(param - side.front()->getEndParam(upperEnd)) <= almostZero;
  if (isPassed && side.size() == 1) return {0, param};
  if (isPassed)
    side.removeAt(0);
  else
    side.front()->setEndParam(1 - upperEnd, param);
  const std::vector<const GCurve*> curves = pointersTo(side);
  const SideMeeting meeting = meetSide(moved, end, curves, 1 - upperEnd);
  const int last = side.count() - 1;
  const double corner = side.front()->getEndParam(1 - upperEnd);
  // Where the side turns back about a post, the riser would meet it before the corner, across the run.
  if (meeting.curve == 0 && (upperEnd ? meeting.onSide < corner : meeting.onSide > corner)) return {isPassed, corner};
  // Slender treads may stand aslant to the curve on which they end.
  const auto findBeside = [&](int curve, const XYZ& place) {
    return curve + isPassed > 0 ? findPlaceBeside(moved, end, *curves[static_cast<std::size_t>(curve)], place)
                                : std::nullopt;
  };
  if (!meeting.isApart) {
    const XYZ place = curves[static_cast<std::size_t>(meeting.curve)]->evaluate(meeting.onSide);
    const std::optional<double> beside = findBeside(meeting.curve, place);
    return {meeting.curve + isPassed, beside.value_or(meeting.onSide), !beside};
  }
  // The last curve can be lengthened to a riser next to it. Before that, a side may go round a post.
  const double top = side.back()->getEndParam(upperEnd);
  const auto beyond = findDrawnCorner(moved, *side.back(), side.back()->getEnd(upperEnd));
  if (const double at = beyond ? side.back()->settleParam(beyond->paramB) : top;
      meeting.curve == last && (upperEnd ? at > top : at < top) && !findBeside(last, beyond->point))
    return {last + isPassed, top, true};
  return {meeting.curve + isPassed, meeting.onSide};
}

}  // namespace StairsRailingGRepConstructionUtils
