#pragma once
#include "Tarvek/DebugModes.h"
#include "Tarvek/Owner.h"
#include "curves/CurveLoopPosition.h"

namespace DebugModes {
// On, as old journals need it: runs snap to the graphics of components, and plans of stairs hold no references.
extern DebugMode Stairs_AllowRunSnappingToEverything;
}  // namespace DebugModes

// The part of one loop from start to end.
struct CurveLoopRange {
  CurveLoopPosition start, end;
  bool valid = false;

  // Valid, and the start does not lie past the end.
  bool isForward() const { return valid && start.isAtOrBefore(end); }
};

// Either part is missing when the position does not lie on its loop.
struct SplitCurveLoop {
  Owner<CurveLoop> before, after;
};

namespace StairsGRepUtils {
CurveLoopRange makeWholeLoopRange(const CurveLoop& loop);

// Copies of the curves between two positions of one loop, given in either order; the outer ones are cut or lengthened
// to them. None when a curve is missing.
Owner<CurveLoop> extractCurveLoopBetween(const CurveLoopPosition& a, const CurveLoopPosition& b);
// None unless the range runs forward.
Owner<CurveLoop> extractRangeCurveLoop(const CurveLoopRange& range);
SplitCurveLoop splitCurveLoopAtPosition(const CurveLoopPosition& position);

// Moves the start (end 0) or the end (end 1) into the range, to the first place at that straight distance from the old
// one. False when nothing remains; the range is then invalid, or its ends have crossed.
bool shortenRangeAtEnd(CurveLoopRange& range, int end, double distance);

// The place at a part of the loop's length, 0 to 1; of other ratios the fraction counts.
CurveLoopPosition getPositionAtLengthRatio(const CurveLoop& loop, double ratio);
inline CurveLoopPosition getMidPosition(const CurveLoop& loop) { return getPositionAtLengthRatio(loop, 0.5); }
inline XYZ getMidPoint(const CurveLoop& loop) { return getMidPosition(loop).getPoint(); }
}  // namespace StairsGRepUtils
