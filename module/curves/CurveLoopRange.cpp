/*
 * Cuts, shortens and measures parts of a curve loop. Ranges and splits both end in
 * extractCurveLoopBetween, which copies the curves between two positions and sets the outer ends,
 * so the source loop stays as it was. shortenRangeAtEnd changes its range in place, so its answer
 * must be checked before the range is used again. getPositionAtLengthRatio walks the loop by
 * approximate length.
 */
#include "curves/CurveLoopRange.h"

#include "Orbisk/CurveLoop.h"
#include "frame/Warn.h"

namespace {
// Missing curves count nothing.
double approxLengthOf(const GCurve* curve) {
  return curve ? curve->approxLength() : warnAnd("Null curve in CurveLoop iterator.", 0.0, 5);
}
}  // namespace

DebugModes::DebugMode DebugModes::Stairs_AllowRunSnappingToEverything(
    "Stairs_AllowRunSnappingToEverything", 3,
    "Allow run snapping to everything. It is for journal compatibility. Normally run only snaps to components inside "
    "same stairs as well as walls.");

namespace StairsGRepUtils {
CurveLoopRange makeWholeLoopRange(const CurveLoop& loop) {
  CurveLoopRange range{{loop, 0}, {loop, 1}, true};
  // On an empty loop the end has index -1 and precedes the start with index 0, so the two are
  // exchanged.
  if (!range.isForward()) std::swap(range.start, range.end);
  return range;
}

Owner<CurveLoop> extractCurveLoopBetween(const CurveLoopPosition& a, const CurveLoopPosition& b) {
  if (!a.loop || a.loop != b.loop) return warnAnd("two points not on same curve loop", Owner<CurveLoop>(), 5);
  // Index first, then raw parameter, without a tolerance: (2, 0.9) comes before (3, 0.1).
  const bool reversed = std::pair(b.curveIndex, b.param) < std::pair(a.curveIndex, a.param);
  const CurveLoopPosition& first = reversed ? b : a;
  const CurveLoopPosition& last = reversed ? a : b;

  auto part = makeOwner<CurveLoop>();
  for (int i = first.curveIndex; i <= last.curveIndex; ++i) {
    // Going through a position checks the index, so one outside the loop gives null here and no
    // loop is returned.
    const GCurve* source = CurveLoopPosition(first.loop, i, 0).getCurve();
    if (!source) return warnAnd("null curve in curve loop.", Owner<CurveLoop>());
    Owner<GCurve> curve = source->copy();
    if (DebugModes::Stairs_AllowRunSnappingToEverything.isOn()) curve->assignGInfo(GLine());
    // When both positions lie on one curve, the same copy is cut at both ends.
    if (i == first.curveIndex) curve->setEndParam(0, first.param);
    if (i == last.curveIndex) curve->setEndParam(1, last.param);
    // A joint belongs to two curves. The one of which nothing but the joint remains is left out, unless it is the only
    // one.
    const bool hasOthers = !part->isEmpty() || i < last.curveIndex;
    // From the end of curve 2 to the middle of curve 4, the copy of curve 2 shrinks to a point and
    // is dropped. From the end of curve 2 to the start of curve 3, curve 2 is dropped but the
    // point left of curve 3 stays, so the result is not empty. A curve that was degenerate in the
    // source is kept.
    if (hasOthers && curve->isDegenerate() && !source->isDegenerate()) continue;
    part->append(std::move(curve));
  }
  return part;
}

Owner<CurveLoop> extractRangeCurveLoop(const CurveLoopRange& range) {
  // The extraction accepts either order, so a range whose ends have crossed has to be turned away
  // here.
  return range.isForward() ? extractCurveLoopBetween(range.start, range.end) : nullptr;
}

SplitCurveLoop splitCurveLoopAtPosition(const CurveLoopPosition& position) {
  if (!position.isOnLoop()) return warnAnd("invalid paramters.", SplitCurveLoop());
  return {extractCurveLoopBetween({*position.loop, 0}, position),
          extractCurveLoopBetween(position, {*position.loop, 1})};
}

bool shortenRangeAtEnd(CurveLoopRange& range, int end, double distance) {
  if (!range.isForward()) return false;
  if ((end != 0 && end != 1) || distance < -almostZero) return warnAnd("invalid parameter", false);
  if (distance <= almostZero) return true;

  const bool forward = end == 0;
  CurveLoopPosition& moved = forward ? range.start : range.end;
  // The walk includes the curve of the opposite end. For a range on curves 0 to 2 shortened at its
  // end it visits 2, 1, 0 and stops at -1.
  const int lastIndex = (forward ? range.end : range.start).curveIndex;
  const int step = forward ? 1 : -1;
  // Taken before anything moves: on every curve visited the distance is measured from this old
  // place, not along the loop.
  const XYZ reference = moved.getPoint();
  double from = moved.param;
  for (int i = moved.curveIndex; i != lastIndex + step; i += step) {
    const GCurve* curve = CurveLoopPosition(moved.loop, i, 0).getCurve();
    if (!curve) return warnAnd("null curve in curve loop.", false);
    // Later curves are entered at the end that faces the walk: their start when walking forward,
    // their end when walking back.
    if (i != moved.curveIndex) from = curve->getEndParam(end);
    if (const auto param = curve->findNextParamGiven3dDistFromAPoint(from, reference, distance, forward)) {
      moved.curveIndex = i;
      moved.param = *param;
      // The place found may lie past the opposite end. The range keeps it, and the answer is then
      // false.
      return range.isForward();
    }
  }
  // No curve reached the distance. The positions stay as they were and only the flag tells that
  // the range is used up.
  range.valid = false;
  return false;
}

CurveLoopPosition getPositionAtLengthRatio(const CurveLoop& loop, double ratio) {
  if (doublesAlmostEqual(ratio, 0)) return {loop, 0};
  if (doublesAlmostEqual(ratio, 1)) return {loop, 1};
  // 1.25 and -0.25 both become 0.25. A ratio of 1 has to be answered before this, as its fraction
  // would be 0.
  if (ratio < 0 || ratio > 1) ratio = std::abs(ratio) - std::floor(std::abs(ratio));

  double total = 0;
  for (const auto& curve : loop.getCurveArray()) total += approxLengthOf(curve.get());
  double remaining = total * ratio;
  for (int i = 0; i < loop.numCurves(); ++i) {
    const GCurve* curve = loop.getCurve(i);
    const double length = curve ? curve->approxLength() : 0;
    // With lengths 2 and 6 and ratio 0.5, 4 remains at first; the first curve takes 2, and the
    // place is 2/6 along the second. A place on a joint goes to the start of the next curve.
    // Curves without length fail the test, so nothing is divided by 0.
    if (curve && remaining < length - almostZero) return {&loop, i, curve->rawParam(remaining / length)};
    remaining -= length;
  }
  // Reached when rounding leaves a rest after the last curve, or when the loop has no curve with
  // length.
  return {loop, loop.isEmpty() ? 0 : 1};
}
}  // namespace StairsGRepUtils
