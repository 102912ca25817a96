/*
 * Extends, merges and reverses chains while keeping the segment numbers free of gaps. Every new
 * curve enters at the tail through acquireToBack; acquireAsHead then carries it to the front.
 * Reordering exchanges only the records behind the keys, never the keys themselves.
 */
#include "Tarvek/Vectors.h"
#include "frame/Warn.h"
#include "layout/CurveChain.h"

// Building and changing chains.

namespace {

// Whether one segment may follow the other; the debug warning says why not.
bool meetEndToEnd(const GCurve* before, const GCurve* after) {
  if (!before || !after) return warnAnd("CurveChain structure is incomplete.", false);
  return vecAlmostEqual(before->getEnd(1), after->getEnd(0)) ||
         warnAnd("You are trying to add an invalid curve to CurveChain.", false);
}

}  // namespace

void CurveChain::acquireToBack(Owner<GCurve> curve, std::int64_t elementId, int auxIdx, bool flipFirst, bool check) {
  if (!curve) return;
  // Flipped before the check, which has to see the curve in its final direction.
  if (flipFirst) curve->flip();
  const int count = numSegments();
  if (check && count > 0 && !meetEndToEnd(getCurve(count - 1), curve.get())) return;
  const int curveIdx = curveElems.getCurveFactory().acquireCurve(std::move(curve));
  // The count is the next free number, since the keys start at 0 without gaps.
  curveElems.insert({}, count, CurveData(elementId, curveIdx, auxIdx));
}

void CurveChain::acquireAsHead(Owner<GCurve> curve, std::int64_t elementId, int auxIdx, bool flipFirst, bool check) {
  if (!curve) return;
  // The check is put off, because here it would compare the curve with the tail instead of its
  // later neighbour.
  acquireToBack(std::move(curve), elementId, auxIdx, flipFirst, false);
  // Neighbouring swaps keep the order of the others: A, B, C and the new N become N, A, B, C. One
  // swap of head and tail would give N, B, C, A.
  for (int segment = numSegments() - 1; segment > 0; --segment) swapSegments(segment, segment - 1);
  if (check && numSegments() > 1) meetEndToEnd(getCurve(0), getCurve(1));
}

RiserMergeResult CurveChain::merge(const ControlledDocAccess* doc, CurveChain& other, bool inFront) {
  if (this == &other) return RiserMergeResult::SameChain;
  const int count = other.numSegments();
  if (count == 0) return RiserMergeResult::OtherEmpty;
  if (numSegments() == 0) warn("We are merging this empty riser to another.");

  for (int i = 0; i < count; ++i) {
    // From the tail when in front, so that the segments keep their order.
    const int segment = inFront ? count - 1 - i : i;
    const CurveData* data = other.curveElems.getCurveData(segment);
    if (!data) return warnAnd("No segment data found.", RiserMergeResult::MissingSegmentData);
    Owner<GCurve> curve = other.curveElems.getCurveFactory().relinquishCurveByIdx(data->curveIdx());
    // A segment drawn only as a sketch line has no own curve to hand over, so this chain gets a
    // copy.
    if (!curve)
      if (const GCurve* sketched = other.findCurve(doc, segment, "oSegCrv is null.")) curve = sketched->copy();
    if (inFront)
      acquireAsHead(std::move(curve), data->curveElemId(), data->auxIdx(), false, true);
    else
      acquireToBack(std::move(curve), data->curveElemId(), data->auxIdx(), false, true);
  }
  // Only now, because the data pointers in the loop point into this map.
  other.curveElems.clear();
  return RiserMergeResult::Merged;
}

void CurveChain::flipWithGCurves() {
  // Reversing takes both steps, the order of the segments and the direction of each curve; with
  // one alone the ends would no longer meet. In a chain of three, 0 and 2 change places and 1 is
  // only flipped.
  for (int head = 0, tail = numSegments() - 1; head < tail; ++head, --tail) swapSegments(head, tail);
  for (auto& [segment, data] : curveElems) {
    GCurve* curve = getCurveFW(data);
    if (!curve) return warn("Invalid curve index.");
    curve->flip();
  }
}

// Both segments must exist, as the results of find are used unchecked.
void CurveChain::swapSegments(int a, int b) { std::swap(curveElems.find(a)->second, curveElems.find(b)->second); }
