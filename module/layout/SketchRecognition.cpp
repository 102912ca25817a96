#include "layout/SketchRecognition.h"

#include "layout/RiserTrimming.h"
#include "layout/SketchFailure.h"

namespace {

// Reverses the risers that run from the right to the left.
void orientRisers(RecognisedRun& run) {
  RiserWalk& walk = run.walk;
  if (run.risers.size() < 2)
    return dbgWarn(__FILE__, __LINE__, "Unexpected input when trying to display stair boundaries and risers.");
  if (walk.order.size() == 2 && walk.order[0] != walk.order[1])
    return dbgWarn(__FILE__, __LINE__,
                   "Disordered riser detected, there must be some riser cross with each other or possibly have some of "
                   "their ends coincide. If it is the second case, it could be enhanced by considering if the other "
                   "ends coincide.");
  const auto placeOnRiser = [](const RiserMeeting& end) { return ChainPosition{end.riserSegId, end.riserParam}; };
  for (std::size_t k = 0; k < run.risers.size(); ++k) {
    RiserMeeting &left = walk.meetings[!walk.leadingIsLeft][k], &right = walk.meetings[walk.leadingIsLeft][k];
    if (lessByIndexThenParam(placeOnRiser(right), placeOnRiser(left))) run.risers[k].flipWithGCurves();
    // The places were those of the riser as it was.
    left.riserSegId = right.riserSegId = -1;
    left.riserParam = right.riserParam = 0;
  }
}

}  // namespace

Err recogRunSketchInternal(const Arr<SketchCurve>& boundaryCurves, const Arr<SketchCurve>& riserCurves, bool flip,
                           RecognisedRun& run, FailureDefinitionId* failureId) {
  FailureDefinitionId failure;
  const auto fail = [&](const FailureDefinitionId& otherwise) {
    if (failureId) *failureId = failure.isValid() ? failure : otherwise;
    return refuse("Recognizing sketched run curve chain fails.");
  };
  if (failureId) *failureId = {};

  RecognisedRun found;
  if (connectBoundaryCurves(boundaryCurves, true, flip, found.boundaries, &failure) ||
      connectRiserCurves(riserCurves, true, found.boundaries, found.risers, &failure) ||
      trimRisersWithBoundaries(nullptr, found.boundaries, found.risers, &failure))
    return fail(SketchFailures::RunInvalidSketch);
  if (orderRisersOnBoundaries(nullptr, found.risers, found.boundaries, flip, found.walk, &failure)) return fail({});
  orientRisers(found);
  run = std::move(found);
  return ErrCode::ok;
}
