/*
 * Helpers that place, chain and measure curves. Orienting is meant to be called curve by curve,
 * with the point carried from one call to the next.
 */
#include "curves/LegacyStairsUtil.h"

#include "Orbisk/CurveLoop.h"
#include "Tarvek/Vectors.h"
#include "frame/Warn.h"

// The start decides the shift; the whole curve moves with it and keeps its slope.
void moveCurveToElevation(GCurve& curve, double elevation) { curve.move({0, 0, elevation - curve.getEnd(0).z}); }

// The ends are matched in plan only. With testOnly, true means that either end meets the point and
// nothing is changed; otherwise true means that the curve was met at its end and turned round.
bool orientCurveFromPoint(GCurve& curve, XYZ& point, bool reverseElevation, bool testOnly) {
  const auto [start, end] = curve.getEnds();
  const XYZ plan = atHeight(point, 0);
  const bool startMeets = vecAlmostEqual(atHeight(start, 0), plan);
  if (!startMeets && !vecAlmostEqual(atHeight(end, 0), plan)) return false;
  if (testOnly) return true;

  // Heights are exchanged only if the matching end is not at the point's own height.
  const bool swapHeights = reverseElevation && !vecAlmostEqual(startMeets ? start : end, point);
  GLine* line = swapHeights ? as<GLine>(&curve) : nullptr;
  if (swapHeights && !line) warn("Can't reverse elevation of non-line.");
  if (line && startMeets)
    line->setEnds(atHeight(start, end.z), atHeight(end, start.z));
  else if (line)
    line->setEnds(atHeight(end, start.z), atHeight(start, end.z));  // the old heights stay in place
  else if (!startMeets)
    curve.flip();
  // The far end becomes the point at which the next curve has to begin.
  point = curve.getEnd(1);
  return !startMeets;
}

bool getCurveLoopBBoxDimensions(const CurveLoop& loop, double* width, double* depth, double* maxX, double* maxY,
                                double* minX, double* minY) {
  const std::optional<Outline> box = loop.computeBBox();
  // Without a box both corners are the same default point, so width and depth come out as 0.
  const XYZ low = box ? box->getMin() : XYZ(), high = box ? box->getMax() : XYZ();
  const auto give = [](double* out, double value) {
    if (out) *out = value;
  };
  give(width, high.x - low.x);
  give(depth, high.y - low.y);
  give(maxX, high.x);
  give(maxY, high.y);
  give(minX, low.x);
  give(minY, low.y);
  return box.has_value();
}
