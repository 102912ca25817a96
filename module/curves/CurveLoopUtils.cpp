/*
 * Reads the ends of curve loops, copies and offsets them, joins several into one outline and
 * searches them for points. The functions that return a loop work on copies, while
 * makeCounterClockwise, numberCurves and the two append functions change the loop they are given.
 * An outline is built by appending its sides in running order with lines in the gaps; its open
 * status must then be updated, since the turn to counter-clockwise depends on it. The searches
 * pass over null curves.
 */
#include "curves/CurveLoopUtils.h"

#include "Orbisk/Relations.h"
#include "Tarvek/Vectors.h"
#include "frame/Warn.h"

namespace StairsGRepUtils {
const GCurve* getCurveLoopEndCurve(const CurveLoop& loop, int end) {
  if (loop.isEmpty()) return warnAnd<const GCurve*>("invalid parameter.", nullptr);
  // Another value draws a warning but still gets the first curve; the callers below match this by
  // passing end == 1 on, which is 0 for such a value.
  if (end != 0 && end != 1) warn("bad parameter");
  return end == 1 ? loop.last() : loop.first();
}

double getCurveLoopEndParam(const CurveLoop& loop, int end) {
  const GCurve* curve = getCurveLoopEndCurve(loop, end);
  return curve ? curve->getEndParam(end == 1) : warnAnd("null curve in curve loop", 0.0);
}

XYZ getCurveLoopEndXYZ(const CurveLoop& loop, int end) {
  const GCurve* curve = getCurveLoopEndCurve(loop, end);
  return curve ? curve->getEnd(end == 1) : warnAnd("null curve in curve loop", XYZ());
}

CurveId getCurveId(const CurveLoop& loop) {
  const GCurve* curve = loop.first();
  return curve ? curve->getId() : noCurveId;
}

Owner<CurveLoop> copyCurveLoopAtElevation(const CurveLoop& loop, double elevation) {
  Owner<CurveLoop> copy = loop.copy();
  moveCurveLoopToElevation(copy.get(), elevation);
  return copy;
}

Owner<CurveLoop> offsetCurveLoop(const CurveLoop& loop, double distance, const XYZ& referenceDirection) {
  if (std::abs(distance) <= almostZero) return loop.copy();
  auto result = makeOwner<CurveLoop>();
  for (const auto& curve : loop.getCurveArray()) {
    if (!curve) continue;
    Owner<GCurve> moved = curve->offset(distance, referenceDirection);
    // One curve that cannot be offset gives up the whole loop, as the result would otherwise have
    // a hole.
    if (!moved) return nullptr;
    result->append(std::move(moved));
  }
  TrimCurvesOptions options;
  options.joinWhatCannotMeet = true;
  // Curves offset one by one no longer meet at the corners, so neighbours are trimmed to each
  // other. Whether the last one also meets the first is asked of the source loop, as the status of
  // the result is updated only afterwards.
  if (result->trimCurvesToNbrs(options, nullptr, !loop.isOpen()) != ErrCode::ok) return nullptr;
  result->updateOpenStatus();
  return result;
}

bool makeCounterClockwise(CurveLoop& loop, const XYZ& axis) {
  bool undecided = false;
  if (loop.isCCW(axis, &undecided)) return true;
  // Must come before the flip: isCCW has not answered true here either, but a loop without a
  // direction stays as it is.
  if (undecided) return false;
  loop.flip();
  return true;
}

void appendCurveLoop(CurveLoop* target, const CurveLoop* source) {
  if (!target || !source) return;
  for (const auto& curve : source->getCurveArray())
    if (curve) target->appendCopy(*curve);
}

void appendCurveLoopClosingGap(CurveLoop* target, const CurveLoop* source) {
  if (!target || !source) return;
  if (!target->isEmpty() && !source->isEmpty()) {
    // An empty loop has no end to measure from, so a gap is looked for only when both hold curves.
    const XYZ from = getCurveLoopEndXYZ(*target, 1), to = getCurveLoopEndXYZ(*source, 0);
    if (!vecAlmostEqual(from, to)) target->append(makeOwner<GLine>(from, to));
  }
  appendCurveLoop(target, source);
}

Owner<CurveLoop> makeOutlineLoop(const CurveLoop* left, const CurveLoop* right, const CurveLoop* front,
                                 const CurveLoop* back) {
  auto outline = makeOwner<CurveLoop>();
  // The order makes the outline: each side starts where the one before should end. A missing side
  // is skipped, and the next one is joined to what is already there.
  for (const CurveLoop* side : {front, right, back, left}) appendCurveLoopClosingGap(outline.get(), side);
  if (outline->numCurves() > 1) {
    const auto [start, end] = getCurveLoopEndXYZs(*outline);
    // Closes the outline from its last point back to its first. A single curve gets no closing
    // line.
    if (!vecAlmostEqual(start, end)) outline->append(makeOwner<GLine>(end, start));
  }
  outline->updateOpenStatus();
  outline->aggregateAdjacentCurves();
  // Reads the status updated above. An open outline keeps the direction in which its sides were
  // appended.
  if (!outline->isOpen()) makeCounterClockwise(*outline);
  return outline;
}

Owner<CurveLoop> makeOutlineBetweenSides(const CurveLoop* left, const CurveLoop* right, const CurveLoop* front,
                                         const CurveLoop* back) {
  // The front leads to the start of the right side, the back away from its end.
  const auto oriented = [&](const CurveLoop* across, int endOfRight) {
    Owner<CurveLoop> copy = across ? across->copy() : nullptr;
    // Without a right side there is no corner to turn towards, so the copy keeps its direction.
    if (!copy || copy->isEmpty() || !right || right->isEmpty()) return copy;
    const XYZ corner = getCurveLoopEndXYZ(*right, endOfRight);
    const auto [start, end] = getCurveLoopEndXYZs(*copy);
    // The front (0) must end at the corner and is flipped when its start is the nearer end. The
    // back (1) must start there and is flipped when its start is not the nearer one.
    if ((vecDist(start, corner) < vecDist(end, corner)) != (endOfRight == 1)) copy->flip();
    return copy;
  };
  // Both sides run from front to back, while the outline goes along the right one and returns
  // along the left, so the left one is reversed.
  Owner<CurveLoop> downwards = left ? left->copy() : nullptr;
  if (downwards) downwards->flip();
  // The turned copies are temporaries that live until this call returns, which suffices because
  // makeOutlineLoop appends copies of their curves.
  return makeOutlineLoop(downwards.get(), right, oriented(front, 0).get(), oriented(back, 1).get());
}

CurveId numberCurves(CurveLoop& loop, CurveId first) {
  // Null curves use up no id: from 5, a curve, a null and a curve get 5 and 6, and 7 is returned.
  for (Owner<GCurve>& curve : loop.getCurveArray())
    if (curve) curve->setId(first++);
  return first;
}

const GCurve* findNearestCurveByPoint(const CurveLoop& loop, const XYZ& point) {
  const GCurve* nearest = nullptr;
  double least = 0;
  for (const auto& curve : loop.getCurveArray()) {
    if (!curve) continue;
    const double distance = curve->closestPoint(point, false).distance;
    // The first curve is taken whatever its distance; of equally near ones the earliest stays. The
    // pointer returned belongs to the loop.
    if (nearest && distance >= least) continue;
    nearest = curve.get();
    least = distance;
  }
  return nearest;
}

std::optional<CurveLoopPosition> findCurveIndexContainingPoint(const XYZ& point, const CurveLoop& loop) {
  for (int i = 0; i < loop.numCurves(); ++i) {
    const GCurve* curve = loop.getCurve(i);
    if (!curve) continue;
    // The point is brought to the height of the curve's start, so for a level curve the distance
    // is the one in plan. The foot must also lie within the curve, so a point on its extension
    // does not count.
    const auto foot = curve->projectPoint(atHeight(point, curve->getEnd(0).z));
    if (foot && foot->within && foot->distance < vertexTolerance) return CurveLoopPosition(&loop, i, foot->param);
  }
  return std::nullopt;
}
}  // namespace StairsGRepUtils

bool getCurveLoopBBoxDimensions(const CurveLoop& loop, double* width, double* depth, double* maxX, double* maxY,
                                double* minX, double* minY) {
  const std::optional<Outline> box = loop.computeBBox();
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

double getMaxDistanceFromPointToCurveLoop(const CurveLoop& loop, const XYZ& point, double maximumSoFar) {
  constexpr double chordTolerance = vertexTolerance;
  for (const auto& curve : loop.getCurveArray()) {
    if (!curve) continue;
    const auto samples = static_cast<int>(curve->tessellate(chordTolerance).size());
    // The number of tessellation points serves as the number of equal steps: 5 points give the
    // places 0, 0.2 and so on to 1, six in all. The result is the maximum over these samples, so
    // between them a curve may reach slightly farther.
    for (int k = 0; k <= samples; ++k) {
      const double distance = vecLength2d(curve->evaluate(static_cast<double>(k) / samples, true) - point);
      // Starting from the given value lets a caller pass the result for one loop on to the next.
      if (distance > maximumSoFar + almostZero) maximumSoFar = distance;
    }
  }
  return maximumSoFar;
}

void StairsRailingGRepConstructionUtils::findRiserIntersectionsWithLoop(const CurveLoop& loop, const XYZ& lineStart,
                                                                        const XYZ& lineEnd, const XYZ& initialPoint,
                                                                        const XYZ& limitPoint, XYZ& result,
                                                                        bool compareX) {
  const auto coordinate = [&](const XYZ& point) { return compareX ? point.x : point.y; };
  const GLine line(lineStart, lineEnd);
  result = initialPoint;
  bool isTaken = false;
  const auto consider = [&](const XYZ& point) {
    // Until a point is taken, one below the limit wins even over a smaller initial point; later
    // ones must be smaller than the result. With compareX, initial x 3, limit 10 and crossings at
    // 7, 5 and 8, the result goes to 7, then to 5, and 8 is passed over. The limit is read anew
    // for each point, so it must not be the object that result refers to.
    const bool isFirst = !isTaken && coordinate(point) < coordinate(limitPoint) + almostZero;
    if (!isFirst && coordinate(point) + almostZero >= coordinate(result)) return;
    result = point;
    isTaken = true;
  };
  for (const Owner<GCurve>& curve : loop.getCurveArray()) {
    if (!curve) continue;
    const CurveMeetings meetings = intersectCurves(line, *curve);
    for (const XYZ& point : meetings.points) consider(point);
    if (meetings.relation != CurveRelation::Overlap) continue;
    const auto [start, end] = curve->getEnds();
    // Where the line runs along the curve there is no single crossing, so the curve's end with the
    // smaller coordinate stands for the overlap.
    consider(coordinate(end) + almostZero < coordinate(start) ? end : start);
  }
}
