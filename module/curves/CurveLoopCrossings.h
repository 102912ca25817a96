#pragma once
#include <optional>

#include "Tarvek/Arr.h"
#include "Tarvek/Owner.h"
#include "curves/CurveLoopPosition.h"
#include "curves/CurveLoopRange.h"

struct CurveLoopPair;

// Crossings that lie on one loop: the records as found, and their positions on that loop and on the other one.
struct CollectedCrossings {
  Arr<CurveLoopPositionPair> records;
  Arr<CurveLoopPosition> onLoop, onOther;
};

namespace StairsGRepUtils {
// The common points of two loops in space, by curve of a, then by curve of b. A loop that is not bounded must be open;
// its first and last curve then reach beyond its ends. With overlaps, the ends of shared stretches are listed too.
Arr<CurveLoopPositionPair> intersectCurveLoops(const CurveLoop& a, const CurveLoop& b, bool boundedA, bool boundedB,
                                               bool withOverlaps);
// The same as if both started at one height. The loops are moved, not flattened: pass plan loops.
Arr<CurveLoopPositionPair> intersectCurveLoopsInPlan(const CurveLoop& a, const CurveLoop& b, bool boundedA,
                                                     bool boundedB, bool withOverlaps);

// Of the crossings in plan the one nearest to that end of the loop (0 its start), as a position on it.
std::optional<CurveLoopPosition> findOutermostCrossing(const CurveLoop& loop, const CurveLoop& other, int end);

// In the order of the records.
CollectedCrossings collectIntersectionsOnCurve(const Arr<CurveLoopPositionPair>& records, const CurveLoop& loop,
                                               int curveIndex);
// Curve by curve along the loop; on one curve in the order of the records.
CollectedCrossings collectIntersectionsOnCurveLoop(const Arr<CurveLoopPositionPair>& records, const CurveLoop& loop);

// Whether a hit on an end curve of an open loop lies on it or beyond the loop's end there.
bool isParamWithinOpenEnd(const CurveLoop& loop, int curveIndex, double param);

// The parts of a loop that do not lie on another loop, in order; parts that touch are one.
Arr<CurveLoopRange> findRangesWithoutOverlap(const CurveLoop& loop, const CurveLoop& other);
// Copies of these parts in one loop; none when there is none.
Owner<CurveLoop> splitCurveLoopByOverlaps(const CurveLoop& loop, const CurveLoop& other);
// The same for both forms of a boundary.
Owner<CurveLoopPair> removeOverlapsFromCurveLoopPair(const CurveLoopPair& pair, const CurveLoop* other);
// Copies of the parts that do lie on the other loop, in plan.
CurveLoop copyCoveredStretches(const CurveLoop& loop, const CurveLoop& other);
}  // namespace StairsGRepUtils
