#include "stairs/component/RiserMeetings.h"

#include "Orbisk/CurveLoop.h"
#include "Orbisk/Relations.h"
#include "Tarvek/Checks.h"
#include "Tarvek/DebugLog.h"
#include "layout/RiserIntersection.h"
#include "layout/RiserTrimming.h"
#include "stairs/run/StairsRun.h"

namespace {

struct BoundaryMeeting {
  int index = -1;
  double onRiser = 0, onBoundary = 0;
};

CurveMeetings meetBoundaryCurve(const GCurve& riser, const GCurve& curve, bool bounded, bool extend) {
  CurveMeetings meetings = intersectCurves(riser, curve, bounded, true);
  if (!bounded && extend && meetings.relation == CurveRelation::Overlap)
    meetings = intersectCurves(riser, curve, true, true);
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
      if (riser.isParamCyclic(&period))
        best->onRiser = putInRange(best->onRiser, riser.getEndParam(end) + period / 2, period);
    }
  }
  return best;
}

std::optional<double> findSingleMeeting(const GCurve& riser, const GCurve& boundary) {
  const CurveMeetings meetings = intersectCurves(riser, boundary);
  if (meetings.relation != CurveRelation::Points || meetings.count() != 1) return {};
  return meetings.paramsB.front();
}

// The risers of a winder run are skew to its boundaries: the moved one is fitted to them again.
std::optional<ChainPosition> fitToBoundaries(const GCurve& riser, const StairsRunLayoutInfo& layout, bool firstSide) {
  const Arr<BoundaryChain>& boundaries = layout.getBdries();
  if (!reachesBoundaries(&riser, nullptr, boundaries)) return {};
  Arr<RiserChain> risers(1);
  risers[0].acquireToBack(riser.copy(), -1, -1, false, false);
  Arr<Arr<RiserMeeting>> meetings;
  if (trimRisersWithBoundaries(nullptr, boundaries, risers, nullptr) != ErrCode::ok ||
      intersectRiserCurvesOnBoundaries(nullptr, risers, boundaries, &meetings, nullptr) != ErrCode::ok ||
      meetings.size() != 2)
    return {};
  const Arr<RiserMeeting>& side = meetings[firstSide ? 0 : 1];
  return side.empty() ? std::nullopt : std::optional(side.front().position());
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
  if (!riserCurve) return dbgWarnAnd(ErrCode::failed, __FILE__, __LINE__, "No riser curve.");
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
                                     const StairsRunAndLanding* run, bool& found) {
  const auto refuse = [](Err err, const char* text) { return dbgWarnAnd(err, __FILE__, __LINE__, text); };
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
  const auto take = [&](int index, double param) {
    *boundaryIndex = index;
    *boundaryParam = param;
    found = true;
  };

  const auto* stairsRun = as<StairsRun>(run);
  if (stairsRun && stairsRun->isWinderRun()) {
    if (const auto place = fitToBoundaries(*moved, run->getCompatibleCrvInfo(), firstSide))
      take(place->segId, place->param);
    return ErrCode::ok;
  }

  const GCurve* curve = boundary->getCurve(*boundaryIndex);
  if (!curve) return refuse(ErrCode::failed, "No boundary curve.");
  const auto isAt = [&](int end) { return std::abs(*boundaryParam - curve->getEndParam(end)) <= almostZero; };
  const int upperEnd = goesUpstairs ? 1 : 0;
  if (isAt(upperEnd)) {
    const int next = *boundaryIndex + (goesUpstairs ? 1 : -1);
    if (next < 0 || next >= boundary->numSegments()) return ErrCode::ok;
    const GCurve* nextCurve = boundary->getCurve(next);
    if (!nextCurve) return refuse(ErrCode::failed, "No adjacent boundary curve.");
    if (const auto param = findSingleMeeting(*moved, *nextCurve)) take(next, *param);
  } else if (isAt(1 - upperEnd)) {
    if (const auto param = findSingleMeeting(*moved, *curve)) take(*boundaryIndex, *param);
  } else {
    found = true;
  }
  return ErrCode::ok;
}

}  // namespace StairsRailingGRepConstructionUtils
