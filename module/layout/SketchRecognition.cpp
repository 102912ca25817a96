/*
 * Turns the loose boundary and riser curves of a sketch into a run whose risers are trimmed,
 * ordered and directed from left to right. The steps build on each other: boundaries are connected
 * first because the risers are connected against them, and the walk that ordering fills in then
 * serves both the test for coincident risers and the turning of risers. The work is done on a
 * local run that is moved to the caller at the end.
 */
#include "layout/SketchRecognition.h"

#include "Tarvek/Vectors.h"
#include "curves/DrawnCurves.h"
#include "frame/Warn.h"
#include "layout/ChainGeometry.h"
#include "layout/RiserTrimming.h"
#include "layout/SketchFailure.h"

namespace {

// A boundary may end a hair before a riser that leads past its end.
void lengthenToRisers(Arr<BoundaryChain>& boundaries, const Arr<RiserChain>& risers) {
  const auto lengthen = [](GCurve& outer, int end, const GCurve& riser) {
    const XYZ from = outer.getEnd(end);
    if (riser.closestPoint(from, false).distance > drawingTolerance) return;
    const auto corner = findDrawnCorner(outer, riser, from);
    // Being near the riser is not enough: where two curves meet at a shallow angle, their corner
    // may lie far from the end although the gap is tiny.
    if (!corner || vecDist(corner->point, from) > drawingTolerance) return;
    const double param = outer.settleParam(corner->paramA);
    // An end moves outward or not at all. With a range from 0 to 10, a corner at 10.001 moves end
    // 1, while one at 9.999 leaves it.
    if (end ? param > outer.getEndParam(1) : param < outer.getEndParam(0)) outer.setEndParam(end, param);
  };
  for (BoundaryChain& boundary : boundaries)
    for (const int end : {0, 1})
      for (const RiserChain& riser : risers)
        for (int segment = 0; segment < riser.numSegments(); ++segment)
          lengthen(*boundary.getCurveFW(end ? boundary.numSegments() - 1 : 0), end, *riser.getCurve(segment));
}

// Reverses the risers that run from the right to the left.
void orientRisers(RecognisedRun& run) {
  RiserWalk& walk = run.walk;
  // This return and the next leave the risers in the direction they have, and recognition still
  // succeeds.
  if (run.risers.size() < 2) return warn("Unexpected input when trying to display stair boundaries and risers.");
  if (walk.order.size() == 2 && walk.order[0] != walk.order[1])
    return warn(
        "Disordered riser detected, there must be some riser cross with each other or possibly have some of "
        "their ends coincide. If it is the second case, it could be enhanced by considering if the other "
        "ends coincide.");
  const auto placeOnRiser = [](const RiserMeeting& end) { return ChainPosition{end.riserSegId, end.riserParam}; };
  for (std::size_t k = 0; k < run.risers.size(); ++k) {
    // Index 0 is the leading side: when leadingIsLeft is true, left is meetings[0] and right is
    // meetings[1]; when false, the other way round.
    RiserMeeting &left = walk.meetings[!walk.leadingIsLeft][k], &right = walk.meetings[walk.leadingIsLeft][k];
    // A right end on segment 0 and a left end on segment 1 means that the riser runs from right to
    // left, so it is flipped.
    if (lessByIndexThenParam(placeOnRiser(right), placeOnRiser(left))) run.risers[k].flipWithGCurves();
    // The places were those of the riser as it was.
    left.riserSegId = right.riserSegId = -1;
    left.riserParam = right.riserParam = 0;
  }
}

// Tests the start, middle and end of every segment. The answer holds one way: a short riser lies
// on a longer one that covers it, but not the reverse.
bool liesOn(const RiserChain& riser, const RiserChain& other) {
  for (int segment = 0; segment < riser.numSegments(); ++segment)
    for (const double share : {0., 0.5, 1.})
      if (!isOnChain(nullptr, other, riser.getCurve(segment)->evaluate(share, true))) return false;
  return true;
}

// Two that coincide over their whole length would leave a tread without depth. They follow each other in the walk.
bool hasCoincidentRisers(const RecognisedRun& run) {
  // Needs the walk, so ordering must have succeeded before. Testing both ways lets a riser pass
  // that covers just a part of its neighbour.
  const Arr<int>& order = run.walk.order.front();
  for (int i = 1; i < order.count(); ++i)
    if (const auto at = [&](int riser) -> const RiserChain& { return run.risers[static_cast<std::size_t>(riser)]; };
        liesOn(at(order[i]), at(order[i - 1])) && liesOn(at(order[i - 1]), at(order[i])))
      return true;
  return false;
}

}  // namespace

Err recogRunSketchInternal(const Arr<SketchCurve>& boundaryCurves, const Arr<SketchCurve>& riserCurves, bool flip,
                           RecognisedRun& run, FailureDefinitionId* failureId) {
  FailureDefinitionId failure;
  const auto fail = [&](const FailureDefinitionId& otherwise) {
    // A reason named by the failing step goes before the general one.
    if (failureId) *failureId = failure.isValid() ? failure : otherwise;
    return warnAnd("Recognizing sketched run curve chain fails.");
  };
  if (failureId) *failureId = {};

  RecognisedRun found;
  if (connectBoundaryCurves(boundaryCurves, true, flip, found.boundaries, &failure) ||
      connectRiserCurves(riserCurves, true, found.boundaries, found.risers, &failure))
    return fail(SketchFailures::RunInvalidSketch);
  // Must precede trimming, which needs the risers to meet the boundaries.
  lengthenToRisers(found.boundaries, found.risers);
  if (trimRisersWithBoundaries(nullptr, found.boundaries, found.risers, &failure))
    return fail(SketchFailures::RunInvalidSketch);
  if (orderRisersOnBoundaries(nullptr, found.risers, found.boundaries, flip, found.walk, &failure)) return fail({});
  if (hasCoincidentRisers(found)) return fail(AscendraFailures::RisersAtSameLocation);
  // Comes last, since it resets the places on the risers that the walk has recorded.
  orientRisers(found);
  run = std::move(found);
  return ErrCode::ok;
}
