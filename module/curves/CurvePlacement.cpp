/*
 * Moves single curves to a height and chains them end to end: orientCurveFromPoint takes the point
 * reached so far and replaces it with the end of the curve it has turned.
 */
#include "curves/CurvePlacement.h"

#include "Tarvek/Vectors.h"
#include "frame/Warn.h"

void moveCurveToElevation(GCurve& curve, double elevation) { curve.move({0, 0, elevation - curve.getEnd(0).z}); }

bool orientCurveFromPoint(GCurve& curve, XYZ& point, bool reverseElevation, bool testOnly) {
  const auto [start, end] = curve.getEnds();
  const XYZ plan = atHeight(point, 0);
  const bool startMeets = vecAlmostEqual(atHeight(start, 0), plan);
  if (!startMeets && !vecAlmostEqual(atHeight(end, 0), plan)) return false;
  if (testOnly) return true;

  // A line from (0, 0, 0) to (4, 0, 3) met at (0, 0, 3) becomes (0, 0, 3) to (4, 0, 0).
  const bool swapHeights = reverseElevation && !vecAlmostEqual(startMeets ? start : end, point);
  GLine* line = swapHeights ? as<GLine>(&curve) : nullptr;
  if (swapHeights && !line) warn("Can't reverse elevation of non-line.");
  if (line && startMeets)
    line->setEnds(atHeight(start, end.z), atHeight(end, start.z));
  else if (line)
    line->setEnds(atHeight(end, start.z), atHeight(start, end.z));  // the old heights stay in place
  else if (!startMeets)
    curve.flip();
  // Read after the change, so the next curve is matched against the new end.
  point = curve.getEnd(1);
  return !startMeets;
}
