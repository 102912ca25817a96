/*
 * Finds where risers end on the boundaries and derives from that the order in which they are
 * walked. Every riser segment is joined with every boundary segment, and the meetings found are
 * counted and sorted along the boundary. The ordering step then splits the list of a single
 * boundary into left and right halves, or treats each of two boundaries as a ring and looks for
 * the place where the walk starts. Partners point at each other's list elements, so the lists must
 * be final before they are linked.
 */
#include "layout/RiserIntersection.h"

#include "Tarvek/Vectors.h"
#include "curves/DrawnCurves.h"
#include "layout/RiserOrder.h"
#include "layout/SketchCurvesJoin.h"
#include "layout/SketchFailure.h"

namespace {

// Only the outer ends of the whole chain count; a joint between two segments does not. The
// segment's curve must exist, as it is used without a check.
bool isAtChainEnd(const ControlledDocAccess* doc, const BoundaryChain& boundary, const ChainPosition& at) {
  const int end = endAtParam(*boundary.findCurve(doc, at.segId), at.param);
  return (end == 0 && boundary.isFirstSegment(at.segId)) || (end == 1 && boundary.isLastSegment(at.segId));
}

XYZ pointInsideRiser(const GCurve& riser, int end) {
  // Steps from the given end into the riser, forwards from end 0 and backwards from end 1. A riser
  // too short for the step gives its other end.
  const auto param = riser.findNextParamGivenDist(riser.getEndParam(end), drawingTolerance, end == 0);
  return riser.evaluate(param.value_or(riser.getEndParam(1 - end)));
}

XYZ pointOf(const ControlledDocAccess* doc, const RiserMeeting& meeting) {
  return meeting.boundary->findCurve(doc, meeting.boundarySegId)->evaluate(meeting.boundaryParam);
}

// What a segment of a riser has in common with a segment of a boundary.
struct SegmentPair {
  int riserIdx, riserSegId, boundarySegId;
  const GCurve& riserCurve;
  const GCurve& boundaryCurve;
};

// Adds the ends of the riser that lie on the boundary segment. A riser that ends at a joint is added once.
Err addMeetings(const ControlledDocAccess* doc, const BoundaryChain& boundary, const SegmentPair& pair,
                Arr<RiserMeeting>& ends, FailureDefinitionId* failureId) {
  const SketchCurvesJoin join = stairsSketchCurvesJoin(&pair.riserCurve, &pair.boundaryCurve);
  if (const Err err = checkRiserJoin(join, true, failureId)) return err;

  // The two parameter lists run in parallel: entry i of both describes the same meeting.
  for (std::size_t i = 0; i < join.paramsOnFirst.size(); ++i) {
    const int end = endAtParam(pair.riserCurve, join.paramsOnFirst[i]);
    // A meeting away from both riser ends is reported and left out of the ends, so it is also
    // missing from the count that is checked per riser later.
    if (end < 0) {
      sketchFailure(failureId, AscendraFailures::StairsCrossingRisersDisallowedFailure, "Wrong riser drawn!");
      continue;
    }
    // The end itself lies on the boundary and has no side, so the side is judged from a point
    // slightly further into the riser.
    const auto inside = judgeSideOfBoundary(doc, boundary, pointInsideRiser(pair.riserCurve, end));
    if (!inside) return warnAnd("Detecting which side of boundary the riser locates fails.");
    RiserMeeting meeting;
    meeting.boundaryParam = join.paramsOnSecond[i];
    meeting.boundarySegId = pair.boundarySegId;
    meeting.riserIdx = pair.riserIdx;
    meeting.riserSegId = pair.riserSegId;
    meeting.riserParam = join.paramsOnFirst[i];
    meeting.inside = *inside;
    meeting.boundary = &boundary;
    // The foot of a slanting riser may lie at an end that the riser does not meet.
    if (!isAtChainEnd(doc, boundary, meeting.position())) meeting.inside.endAngle.reset();
    const XYZ point = pointOf(doc, meeting);
    // Points are compared in space, because at a joint the same point has different segment ids
    // and parameters.
    const auto isSamePoint = [&](const RiserMeeting& other) {
      return vecDist(pointOf(doc, other), point) < vertexTolerance;
    };
    if (std::ranges::none_of(ends, isSamePoint)) ends.append(meeting);
  }
  return ErrCode::ok;
}

Err meetRiserWithBoundary(const ControlledDocAccess* doc, const RiserChain& riser, int riserIdx,
                          const BoundaryChain& boundary, Arr<RiserMeeting>& ends, FailureDefinitionId* failureId) {
  // Boundary segments form the outer loop, so a riser that ends at a joint keeps the meeting on
  // the lower segment id.
  for (int boundarySegId = 0; boundarySegId < boundary.numSegments(); ++boundarySegId)
    for (int riserSegId = 0; riserSegId < riser.numSegments(); ++riserSegId) {
      const GCurve* boundaryCurve = boundary.findCurve(doc, boundarySegId, "Missing curves.");
      const GCurve* riserCurve = riser.findCurve(doc, riserSegId, "Missing curves.");
      if (!boundaryCurve || !riserCurve) return ErrCode::failed;
      const SegmentPair pair{riserIdx, riserSegId, boundarySegId, *riserCurve, *boundaryCurve};
      if (const Err err = addMeetings(doc, boundary, pair, ends, failureId)) return err;
    }
  return ErrCode::ok;
}

void sortByRiser(Arr<RiserMeeting>& meetings) { std::ranges::sort(meetings, {}, &RiserMeeting::riserIdx); }

// Stores addresses of list elements. Sorting, growing or copying the lists afterwards would leave
// the pointers aimed at wrong or dead entries.
void makePartners(RiserMeeting& a, RiserMeeting& b) {
  a.otherSideInfo = &b;
  b.otherSideInfo = &a;
}

struct RiserImageEntryLess {
  bool operator()(const RiserMeeting* a, const RiserMeeting* b) const { return isRiserInfoLess(*a, *b); }
};
struct RiserImageEntryLessReverse {
  bool operator()(const RiserMeeting* a, const RiserMeeting* b) const { return isRiserInfoLess(*b, *a); }
};

// The first half of the boundary carries the left ends of all risers, the second half their right ends in opposite
// order. The halves become two lists.
Err orderRisersOnSingleBoundary(RiserWalk& walk, bool flip) {
  // Three risers give six meetings, along the boundary for example 0 1 2 2 1 0, which split into 0
  // 1 2 and 2 1 0.
  const std::size_t count = walk.meetings[0].size() / 2;
  if (walk.meetings[0].size() % 2)
    return warnAnd("Odd number of intersect point is unexpected for single boundary case.");
  const auto middle = walk.meetings[0].begin() + static_cast<std::ptrdiff_t>(count);
  // The second half is copied out before it is erased from the first list.
  Arr<RiserMeeting> rightEnds(middle, walk.meetings[0].end());
  walk.meetings[0].erase(middle, walk.meetings[0].end());
  walk.meetings.append(std::move(rightEnds));

  // Sorting both halves by riser brings the two ends of one riser to the same position k, which
  // the linking relies on.
  for (Arr<RiserMeeting>& ends : walk.meetings) sortByRiser(ends);
  for (std::size_t k = 0; k < count; ++k) makePartners(walk.meetings[0][k], walk.meetings[1][k]);

  // One half is sorted upwards and the other with swapped operands. If both halves describe the
  // same walk, the two lists name the same riser at each position; `flip` chooses which half is
  // sorted upwards.
  std::vector<const RiserMeeting*> ascending, descending;
  for (const RiserMeeting& end : walk.meetings[flip]) insertInOrder(ascending, &end, RiserImageEntryLess());
  for (const RiserMeeting& end : walk.meetings[!flip]) insertInOrder(descending, &end, RiserImageEntryLessReverse());
  for (std::size_t k = 0; k < count; ++k) {
    // Meetings such as 0 0 1 1 split into 0 0 and 1 1 and fail here, because the halves name
    // different risers.
    if (ascending[k]->riserIdx != descending[k]->riserIdx) return warnAnd("Inner sort riser fail for single boundary.");
    walk.order[0].append(ascending[k]->riserIdx);
  }
  walk.leadingIsLeft = true;
  return ErrCode::ok;
}

// The position after the one step of the ring that does not belong to the walk.
std::size_t findWalkStart(const ControlledDocAccess* doc, const Arr<RiserChain>& risers, const CyclicRiserQueue& ring) {
  // Only a definite "no" ends the search; an undecided step is passed over. In a ring of four, a
  // refused step from 1 to 2 gives start 2 and the walk 2 3 0 1. The step from the last entry back
  // to the first is tested too.
  for (std::size_t last = 0; last < ring.size(); ++last)
    if (checkStepSilhouette(doc, risers, ring.at(last), ring.at(last + 1)) == false) return last + 1;
  return 0;
}

void orderRisersOnTwoBoundaries(const ControlledDocAccess* doc, const Arr<RiserChain>& risers, bool flip,
                                RiserWalk& walk) {
  // Needs both lists sorted by riser with one meeting per riser, as the caller has arranged.
  for (std::size_t k = 0; k < risers.size(); ++k) makePartners(walk.meetings[0][k], walk.meetings[1][k]);
  // Without `flip` the first boundary is the reversed one, with it the second.
  for (std::size_t side : {0, 1})
    for (RiserMeeting& meeting : walk.meetings[side]) meeting.isReverse = (side == 0) != flip;

  for (std::size_t side : {0, 1}) {
    // The first ring finds its own start. The second begins at the riser that opens the first
    // order, so side 0 must be finished before side 1.
    CyclicRiserQueue ring;
    for (const RiserMeeting& meeting : walk.meetings[side]) ring.push(meeting);
    std::size_t start = 0;
    if (side == 0)
      start = findWalkStart(doc, risers, ring);
    else
      while (start < ring.size() && ring.at(start).riserIdx != walk.order[0][0]) ++start;
    for (std::size_t k = 0; k < ring.size(); ++k) walk.order[side].append(ring.at(start + k).riserIdx);
  }
}

}  // namespace

Err intersectRiserCurvesOnBoundaries(const ControlledDocAccess* doc, const Arr<RiserChain>& risers,
                                     const Arr<BoundaryChain>& boundaries, Arr<Arr<RiserMeeting>>* infos,
                                     FailureDefinitionId* failureId) {
  if (failureId) *failureId = {};
  for (const BoundaryChain& boundary : boundaries) {
    Arr<RiserMeeting> meetings;
    std::size_t endsOfFirst = 0;
    bool allAlike = true;
    for (int riserIdx = 0; riserIdx < risers.count(); ++riserIdx) {
      Arr<RiserMeeting> ends;
      const RiserChain& riser = risers[static_cast<std::size_t>(riserIdx)];
      if (const Err err = meetRiserWithBoundary(doc, riser, riserIdx, boundary, ends, failureId)) return err;
      // The first riser sets the number of ends that all others must match.
      if (riserIdx == 0) endsOfFirst = ends.size();
      allAlike = allAlike && ends.size() == endsOfFirst;
      meetings.insert(meetings.end(), ends.begin(), ends.end());
    }
    // With two boundaries the counts 1 1 1 pass and 2 2 2 fail; with a single boundary 2 2 2
    // passes as well. Mixed counts such as 1 2 1 fail in both cases.
    const bool isRightCount = endsOfFirst == 1 || (endsOfFirst == 2 && boundaries.size() == 1);
    if (!risers.empty() && !(allAlike && isRightCount))
      return sketchFailure(failureId, AscendraFailures::RiserIntWithBoundaryMoreThanOnceFailure,
                           "Isn't each riser intersecting with this boundary once?");
    // Without an output list the call serves as a check alone.
    if (!infos) continue;
    // The segment id is compared before the parameter, as parameters are only comparable on one
    // curve. Meetings at equal places stay in riser order.
    std::ranges::stable_sort(meetings, {},
                             [](const RiserMeeting& m) { return std::pair(m.boundarySegId, m.boundaryParam); });
    infos->append(std::move(meetings));
  }
  return ErrCode::ok;
}

Err orderRisersOnBoundaries(const ControlledDocAccess* doc, const Arr<RiserChain>& risers,
                            const Arr<BoundaryChain>& boundaries, bool flip, RiserWalk& walk,
                            FailureDefinitionId* failureId) {
  // The result is reset before any check, so a failed call does not leave an earlier walk behind.
  walk = {};
  if (failureId) *failureId = {};
  if (boundaries.empty() || boundaries.size() > 2) return warnAnd("1 or 2 boundaries wanted!", ErrCode::badArgument);
  if (risers.empty()) return ErrCode::ok;
  if (const Err err = intersectRiserCurvesOnBoundaries(doc, risers, boundaries, &walk.meetings, failureId)) return err;

  walk.order.resize(boundaries.size());
  // A single boundary must be handled before the sort by riser below, since its halves can only be
  // told apart in boundary order.
  if (boundaries.size() == 1) return orderRisersOnSingleBoundary(walk, flip);
  for (Arr<RiserMeeting>& meetings : walk.meetings) sortByRiser(meetings);
  // One riser has no step to another one that could be tested, so its index 0 is the whole order
  // on both boundaries.
  if (risers.size() == 1) {
    for (Arr<int>& order : walk.order) order.append(0);
    return ErrCode::ok;
  }
  orderRisersOnTwoBoundaries(doc, risers, flip, walk);
  walk.leadingIsLeft = !flip;
  return ErrCode::ok;
}
