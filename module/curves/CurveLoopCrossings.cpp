/*
 * Intersects two curve loops curve by curve and notes each common point as a pair of positions,
 * the first on loop a and the second on loop b. The collecting functions then pick records by the
 * address of a loop, so they must be given the very loop object that was intersected, and that
 * loop must outlive its records. The second half works on shared stretches: they are found as
 * parameter intervals on one curve, the gaps between them become ranges, and the ranges are copied
 * into new loops.
 */
#include "curves/CurveLoopCrossings.h"

#include "Orbisk/CurveLoop.h"
#include "Tarvek/Vectors.h"
#include "curves/CurveLoopPair.h"
#include "curves/CurveLoopUtils.h"
#include "curves/CutLineCrossings.h"
#include "curves/DrawnCurves.h"
#include "frame/Warn.h"

namespace {
// One of two intersected loops.
struct IntersectedLoop {
  const CurveLoop& loop;
  bool bounded;

  // A bounded loop has no end curves in this sense. In an open loop of one curve that curve is
  // both the first and the last.
  bool isEndCurve(int i) const { return !bounded && (i == 0 || i == loop.numCurves() - 1); }
  bool accepts(int i, double param) const {
    return !isEndCurve(i) || StairsGRepUtils::isParamWithinOpenEnd(loop, i, param);
  }
};

// Where they are drawn along each other, both ends of the shared stretch.
void appendOverlaps(Arr<CurveLoopPositionPair>& records, const IntersectedLoop& a, int i, const IntersectedLoop& b,
                    int j) {
  const GCurve& curveA = *a.loop.getCurve(i);
  const GCurve& curveB = *b.loop.getCurve(j);
  for (const CurveOverlap& overlap : findDrawnOverlaps(curveA, curveB, vertexTolerance)) {
    const XYZ startA = curveA.evaluate(overlap.onA.start);
    // The interval on B need not run the way A does, so its ends are matched to A's by distance.
    // If B is drawn against A, the start of the shared stretch on A lies at the end of the
    // interval on B, and the two are swapped. Without this, a record would pair two different
    // spots.
    auto [atStartOfA, atEndOfA] = overlap.onB;
    if (vecDist(startA, curveB.evaluate(atEndOfA)) < vecDist(startA, curveB.evaluate(atStartOfA)))
      std::swap(atStartOfA, atEndOfA);
    records.append({{&a.loop, i, overlap.onA.start}, {&b.loop, j, atStartOfA}});
    records.append({{&a.loop, i, overlap.onA.end}, {&b.loop, j, atEndOfA}});
  }
}

void appendCrossings(Arr<CurveLoopPositionPair>& records, const IntersectedLoop& a, int i, const IntersectedLoop& b,
                     int j) {
  const GCurve &curveA = *a.loop.getCurve(i), &curveB = *b.loop.getCurve(j);
  const auto *lineA = as<GLine>(&curveA), *lineB = as<GLine>(&curveB);
  // Two lines that findDrawnSense matches add no crossing here. Their common stretch is reported
  // by appendOverlaps alone, and so only when overlaps are asked for.
  if (lineA && lineB && findDrawnSense(*lineA, *lineB)) return;
  // An end curve of an unbounded loop is intersected as if it had no ends, so hits can also lie
  // beyond its inner corner. The accepts test below drops those.
  const CurveMeetings meetings = intersectCurves(curveA, curveB, !a.isEndCurve(i), !b.isEndCurve(j));
  if (meetings.relation != CurveRelation::Points) return;
  for (std::size_t k = 0; k < meetings.points.size(); ++k)
    if (a.accepts(i, meetings.paramsA[k]) && b.accepts(j, meetings.paramsB[k]))
      records.append({{&a.loop, i, meetings.paramsA[k]}, {&b.loop, j, meetings.paramsB[k]}});
}

bool lieOnOneSpot(const CurveLoopPosition& a, const CurveLoopPosition& b) {
  return vecAlmostEqual(a.getPoint(), b.getPoint());
}

// The loop is compared by address: a position on an equal copy does not count.
bool liesOn(const CurveLoopPosition& position, const CurveLoop& loop, int curveIndex) {
  return position.loop == &loop && position.curveIndex == curveIndex;
}

Owner<CurveLoop> joinRanges(const Arr<CurveLoopRange>& ranges) {
  auto joined = makeOwner<CurveLoop>();
  for (const CurveLoopRange& range : ranges)
    StairsGRepUtils::appendCurveLoop(joined.get(), StairsGRepUtils::extractRangeCurveLoop(range).get());
  return joined;
}
}  // namespace

namespace StairsGRepUtils {
Arr<CurveLoopPositionPair> intersectCurveLoops(const CurveLoop& a, const CurveLoop& b, bool boundedA, bool boundedB,
                                               bool withOverlaps) {
  Arr<CurveLoopPositionPair> records;
  // Only an open loop has ends that can be extended, so an unbounded closed loop gives a warning
  // and an empty list.
  if ((!boundedA && !a.isOpen()) || (!boundedB && !b.isOpen()))
    return warnAnd("invalid curve loop.", std::move(records));

  const IntersectedLoop sideA{a, boundedA}, sideB{b, boundedB};
  for (int i = 0; i < a.numCurves(); ++i) {
    for (int j = 0; j < b.numCurves(); ++j) {
      if (!a.getCurve(i) || !b.getCurve(j)) {
        warn("null curve in curve loop.");
        continue;
      }
      appendCrossings(records, sideA, i, sideB, j);
      // An end curve of an unbounded loop takes part in crossings only; a stretch that it shares
      // is not listed.
      if (withOverlaps && !sideA.isEndCurve(i) && !sideB.isEndCurve(j)) appendOverlaps(records, sideA, i, sideB, j);
    }
  }
  return records;
}

Arr<CurveLoopPositionPair> intersectCurveLoopsInPlan(const CurveLoop& a, const CurveLoop& b, bool boundedA,
                                                     bool boundedB, bool withOverlaps) {
  if (a.isEmpty() || b.isEmpty()) return {};
  const double height = getCurveLoopHeight(a);
  // Loops at exactly one height need no copy, and their records already point to the caller's
  // loops.
  if (getCurveLoopHeight(b) == height) return intersectCurveLoops(a, b, boundedA, boundedB, withOverlaps);

  const Owner<CurveLoop> moved = copyCurveLoopAtElevation(b, height);
  Arr<CurveLoopPositionPair> records = intersectCurveLoops(a, *moved, boundedA, boundedB, withOverlaps);
  // The records point to the moved copy, which dies on return, so they are turned back to b. Index
  // and parameter stay as they were found on the copy; the point of such a position then has b's
  // own height.
  for (CurveLoopPositionPair& record : records) record.second.loop = &b;
  return records;
}

std::optional<CurveLoopPosition> findOutermostCrossing(const CurveLoop& loop, const CurveLoop& other, int end) {
  std::optional<CurveLoopPosition> outermost;
  // For end 0 an earlier position replaces the one held, for any other end a later one.
  for (const auto& [onLoop, onOther] : intersectCurveLoopsInPlan(loop, other, true, true, false))
    if (!outermost || (end ? outermost->isBefore(onLoop) : onLoop.isBefore(*outermost))) outermost = onLoop;
  return outermost;
}

CollectedCrossings collectIntersectionsOnCurve(const Arr<CurveLoopPositionPair>& records, const CurveLoop& loop,
                                               int curveIndex) {
  // The three lists grow together, so one index means the same crossing in each of them; the
  // cutting of rails relies on this.
  CollectedCrossings found;
  for (const CurveLoopPositionPair& record : records) {
    const bool isFirst = liesOn(record.first, loop, curveIndex);
    if (!isFirst && !liesOn(record.second, loop, curveIndex)) continue;
    found.records.append(record);
    found.onLoop.append(isFirst ? record.first : record.second);
    found.onOther.append(isFirst ? record.second : record.first);
  }
  return found;
}

CollectedCrossings collectIntersectionsOnCurveLoop(const Arr<CurveLoopPositionPair>& records, const CurveLoop& loop) {
  CollectedCrossings all;
  for (int i = 0; i < loop.numCurves(); ++i) {
    const CollectedCrossings onCurve = collectIntersectionsOnCurve(records, loop, i);
    all.records.insert(all.records.end(), onCurve.records.begin(), onCurve.records.end());
    all.onLoop.insert(all.onLoop.end(), onCurve.onLoop.begin(), onCurve.onLoop.end());
    all.onOther.insert(all.onOther.end(), onCurve.onOther.begin(), onCurve.onOther.end());
  }
  return all;
}

bool isParamWithinOpenEnd(const CurveLoop& loop, int curveIndex, double param) {
  if (!loop.isOpen() || !loop.getCurveArray().isValidIndex(curveIndex)) return warnAnd("invalid parameters", false);
  const GCurve* curve = loop.getCurve(curveIndex);
  const bool isFirst = curveIndex == 0, isLast = curveIndex == loop.numCurves() - 1;
  // Only an end curve is read below, so only there does a null curve matter.
  if (!curve && (isFirst || isLast))
    return warnAnd(isFirst ? "first curve of curve loop is null." : "last cure of curve loop is null.", false);
  // With parameters from 0 to 5, the first curve accepts -3 but not 6, and the last one accepts 8
  // but not -1. The tolerance keeps hits at the inner corner. A single curve accepts both sides,
  // and a curve in the middle nothing.
  return (isFirst && param < curve->getEndParam(1) + almostZero) ||
         (isLast && param > curve->getEndParam(0) - almostZero);
}

// In rising order, and apart.
static std::vector<Interval> findCoveredStretches(const GCurve& curve, const CurveLoop& other) {
  std::vector<Interval> covered;
  for (const auto& otherCurve : other.getCurveArray())
    // Also hairs, as a cut mark leaves them; they must lie nearer.
    for (const double tolerance : {shortCurveTolerance, vertexTolerance})
      if (otherCurve)
        for (const CurveOverlap& overlap : findDrawnOverlaps(curve, *otherCurve, tolerance))
          covered.push_back(overlap.onA);
  // Sorting by start lets one pass merge the intervals, comparing each with the last stretch only:
  // 0 to 2, 1 to 3 and 5 to 6 become 0 to 3 and 5 to 6. The larger end is kept, since an interval
  // may lie wholly inside the one before it.
  std::ranges::sort(covered, {}, &Interval::start);
  std::vector<Interval> stretches;
  for (const Interval& next : covered)
    if (!stretches.empty() && next.start <= stretches.back().end)
      stretches.back().end = std::max(stretches.back().end, next.end);
    else
      stretches.push_back(next);
  return stretches;
}

Arr<CurveLoopRange> findRangesWithoutOverlap(const CurveLoop& loop, const CurveLoop& other) {
  Arr<CurveLoopRange> ranges;
  const auto add = [&](const CurveLoopPosition& from, const CurveLoopPosition& to) {
    // Drops the empty gap that arises where a covered stretch begins at the start of a curve or
    // reaches its end.
    if (!from.isBefore(to)) return;
    if (!ranges.empty() && lieOnOneSpot(ranges.back().end, from))
      ranges.back().end = to;
    else
      ranges.append({from, to, true});
  };

  for (int i = 0; i < loop.numCurves(); ++i) {
    const GCurve* curve = loop.getCurve(i);
    if (!curve) continue;
    // Moves along the curve from one covered stretch to the next. On a curve from 0 to 10 with 2
    // to 4 and 6 to 10 covered, the free parts are 0 to 2 and 4 to 6; the last call below gets 10
    // to 10 and adds nothing.
    double freeFrom = curve->getEndParam(0);
    for (const Interval& stretch : findCoveredStretches(*curve, other)) {
      add({&loop, i, freeFrom}, {&loop, i, stretch.start});
      freeFrom = stretch.end;
    }
    add({&loop, i, freeFrom}, {&loop, i, curve->getEndParam(1)});
  }
  // Where the curves of the two end a hair apart, one is left at the corner.
  std::erase_if(ranges, [](const CurveLoopRange& range) {
    // Parameters need not be lengths, so the piece is extracted and its curves are measured.
    const Owner<CurveLoop> piece = extractRangeCurveLoop(range);
    double length = 0;
    for (const Owner<GCurve>& curve : piece->getCurveArray()) length += curve->approxLength();
    return length < vertexTolerance;
  });
  return ranges;
}

CurveLoop copyCoveredStretches(const CurveLoop& loop, const CurveLoop& other) {
  const Owner<CurveLoop> lifted = copyCurveLoopAtElevation(other, getCurveLoopHeight(loop));
  CurveLoop covered;
  for (const Owner<GCurve>& curve : loop.getCurveArray())
    for (const Interval& stretch : curve ? findCoveredStretches(*curve, *lifted) : std::vector<Interval>()) {
      covered.appendCopy(*curve);
      // The interval is in the parameters of the source curve, so the copy is made whole first and
      // then bounded.
      covered.last()->boundCurve(stretch.start, stretch.end);
    }
  return covered;
}

Owner<CurveLoop> splitCurveLoopByOverlaps(const CurveLoop& loop, const CurveLoop& other) {
  // Both loops are taken at the heights they have; the other one is not lifted here, as it is in
  // removeOverlapsFromCurveLoopPair.
  const Arr<CurveLoopRange> ranges = findRangesWithoutOverlap(loop, other);
  return ranges.empty() ? nullptr : joinRanges(ranges);
}

Owner<CurveLoopPair> removeOverlapsFromCurveLoopPair(const CurveLoopPair& pair, const CurveLoop* other) {
  // With nothing to compare, the result is a plain copy, which is itself none when the pair is not
  // valid.
  if (!pair.first || !pair.second || !other) return pair.clone();
  const Owner<CurveLoop> lifted = copyCurveLoopAtElevation(*other, getCurveLoopHeight(*pair.first));
  const Arr<CurveLoopRange> ranges = findRangesWithoutOverlap(*pair.first, *lifted);
  // None here means that the whole boundary is covered, not that something failed.
  if (ranges.empty()) return nullptr;
  Arr<CurveLoopRange> rangesIn3D;
  // The ranges are found in plan and lifted one by one, so both loops get their pieces in the same
  // order.
  for (const CurveLoopRange& range : ranges) rangesIn3D.append(liftRangeTo3DLoop(range, pair));
  return makeOwner<CurveLoopPair>(joinRanges(ranges), joinRanges(rangesIn3D));
}
}  // namespace StairsGRepUtils
