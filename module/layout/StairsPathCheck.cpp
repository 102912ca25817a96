#include "layout/StairsPathCheck.h"

#include "Orbisk/CurveLoop.h"
#include "curves/CurveLoopCrossings.h"
#include "layout/ChainGeometry.h"
#include "layout/SketchFailure.h"

namespace {

// The risers on which a path may start and end.
struct BorderRisers {
  const RiserChain &first, &last;
};

Err refusePath(FailureDefinitionId* failureId) {
  return sketchFailure(failureId, AscendraFailures::PathDoesntJoinToBorderRisersFailure,
                       "The path does not go from riser to riser.");
}

// Both ends must lie on one of the border risers or on one each.
bool endsOnBorderRisers(const OwnerArr<GCurve>& segments, const BorderRisers& border, bool& isReversed) {
  const XYZ start = segments.front()->getEnd(0), end = segments.back()->getEnd(1);
  const bool startsOnFirst = isOnChain(nullptr, border.first, start),
             endsOnFirst = isOnChain(nullptr, border.first, end);
  const bool startsOnLast = isOnChain(nullptr, border.last, start), endsOnLast = isOnChain(nullptr, border.last, end);
  isReversed = startsOnLast && endsOnFirst && !startsOnFirst && !endsOnLast;
  return startsOnFirst + startsOnLast > 0 && startsOnFirst + startsOnLast == endsOnFirst + endsOnLast;
}

bool meetsRiser(const CurveLoop& path, const RiserChain& riser) {
  if (isOnChain(nullptr, riser, path.first()->getEnd(0)) || isOnChain(nullptr, riser, path.last()->getEnd(1)))
    return true;
  Owner<CurveLoop> loop;
  riser.convertToCurveLoop(loop);
  return loop && !StairsGRepUtils::intersectCurveLoops(*loop, path, false, true, false).empty();
}

}  // namespace

void getOrderedPathSegments(const Arr<const GCurve*>& path, OwnerArr<GCurve>& segments,
                            FailureDefinitionId* failureId) {
  segments.clear();
  if (failureId) *failureId = {};
  if (path.empty()) return;
  OwnerArr<GCurve> copies;
  for (const GCurve* curve : path) copies.append(curve ? curve->copy() : Owner<GCurve>());
  OwnerArr<CurveLoop> loops;
  if (getCurveLoopsFromCurves(copies, loops))
    sketchFailure(failureId, CurveFailures::TooShort, "A path curve is too short.");
  else if (loops.size() != 1)
    sketchFailure(failureId, SketchFailures::MutipleStairsPathInOneRunFailure, "The path is not one chain.");
  else if (loops[0]->isOpen())
    segments = loops[0]->relinquishCurves();
}

Err checkSketchedRunPath(const Arr<const GCurve*>& path, const SortedArrayConstIterator<RiserChain>& risers,
                         OwnerArr<GCurve>& segments, bool* isValid, FailureDefinitionId* failureId, bool* isReversed) {
  if (isValid) *isValid = false;
  if (isReversed) *isReversed = false;
  if (failureId) *failureId = AscendraFailures::InvalidStairsPathFailure;
  if (path.empty()) return ErrCode::ok;
  std::vector<const RiserChain*> walked;
  for (auto at = risers; !at.isDone(); ++at)
    if (const RiserChain* riser = at.get()) walked.push_back(riser);
  if (walked.empty()) return sketchFailure(failureId, AscendraFailures::NotEnoughRisers, "A path without risers.");

  FailureDefinitionId failure;
  getOrderedPathSegments(path, segments, &failure);
  if (segments.empty()) {
    if (failureId && failure.isValid()) *failureId = failure;
    return ErrCode::ok;
  }
  bool runsBack = false;
  if (!endsOnBorderRisers(segments, {*walked.front(), *walked.back()}, runsBack)) {
    refusePath(failureId);
    return ErrCode::ok;
  }
  if (isReversed) *isReversed = runsBack;
  CurveLoop loop;
  for (const Owner<GCurve>& segment : segments) loop.appendCopy(*segment);
  if (!std::ranges::all_of(walked, [&](const RiserChain* riser) { return meetsRiser(loop, *riser); }))
    return refusePath(failureId);

  if (failureId) *failureId = {};
  if (isValid) *isValid = true;
  return ErrCode::ok;
}
