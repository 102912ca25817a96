#include "curves/SharedSides.h"

#include <ranges>

#include "Tarvek/Vectors.h"
#include "curves/CurvePlacement.h"
#include "curves/DrawnCurves.h"
#include "curves/MovedOutline.h"

namespace {

using Sides = std::vector<Owner<GCurve>>;  // in the plane of the outline

// The longest of those that run beside the curve; none when the curve leads away from it.
const GCurve* findSideToTake(const GCurve& curve, const Sides& sides, double nearness = vertexTolerance) {
  const GCurve* longest = nullptr;
  double length = 0;
  for (const Owner<GCurve>& side : sides)
    for (const CurveOverlap& shared : findDrawnOverlaps(curve, *side, nearness, true))
      if (shared.onA.length() > length + almostZero) {
        length = shared.onA.length();
        longest = side.get();
      }
  double distance = 0;
  for (const double param : {0., 0.5, 1.})
    if (longest) distance = std::max(distance, longest->closestPoint(curve.evaluate(param, true), true).distance);
  return distance < drawingTolerance ? longest : nullptr;
}

void layOnto(const GCurve& side, GCurve& curve) {
  const auto footOf = [&](double param) { return side.closestPoint(curve.evaluate(param, true), true).point; };
  if (auto* line = as<GLine>(&curve)) return line->setEnds(footOf(0), footOf(1));
  const CurveId id = curve.getId();
  static_cast<GArc&>(curve) = *GArc::create3PntArc(footOf(0), footOf(0.5), footOf(1));
  curve.setId(id);
}

// The curves of an outline, counted round and round.
GCurve& curveAt(CurveLoop& outline, int i) { return *outline.getCurve(i % outline.numCurves()); }

// The lines from there on that go straight on but for a hair.
int countInLine(CurveLoop& outline, int first) {
  int count = 1;
  for (; count < outline.numCurves(); ++count) {
    const GCurve &before = curveAt(outline, first + count - 1), &next = curveAt(outline, first + count);
    if (!as<GLine>(&before) || !as<GLine>(&next) || findDrawnSenseAtJoint(before, next) <= 0) break;
    const GLine whole(curveAt(outline, first).getEnd(0), next.getEnd(1));
    const auto misses = [&](int i) {
      return whole.closestPoint(curveAt(outline, first + i).getEnd(0), false).distance > vertexTolerance;
    };
    if (std::ranges::any_of(std::views::iota(1, count + 1), misses)) break;
  }
  return count;
}

// Each takes the side that it runs along, else that of the line which it is meant to be one with.
void layOntoSides(const Sides& sides, CurveLoop& outline, double nearness) {
  const int numCurves = outline.numCurves();
  int start = 0;
  while (start + 1 < numCurves && countInLine(outline, start + numCurves - 1) > 1) ++start;
  for (int first = start, count = 0; first < start + numCurves; first += count) {
    count = std::min(countInLine(outline, first), start + numCurves - first);
    if (!isArcOrLine(curveAt(outline, first))) continue;
    Owner<GCurve> whole = curveAt(outline, first).copy();
    if (count > 1) bendEnd(*whole, 1, curveAt(outline, first + count - 1).getEnd(1));
    const GCurve* shared = findSideToTake(*whole, sides, nearness);
    for (int i = first; i < first + count; ++i) {
      const GCurve* side = findSideToTake(curveAt(outline, i), sides, nearness);
      if (!side) side = shared ? shared : count > 1 ? whole.get() : nullptr;
      if (side) layOnto(*side, curveAt(outline, i));
    }
  }
}

// Lets each curve go from its corner to the next one. Sides without length drop out.
void joinAt(const std::vector<XYZ>& corners, CurveLoop& outline, double nearness) {
  for (std::size_t i = corners.size(); i-- > 0;) {
    GCurve& curve = *outline.getCurve(static_cast<int>(i));
    const std::array ends{corners[i], corners[(i + 1) % corners.size()]};
    if (vecDist(ends[0], ends[1]) < almostZero) {
      outline.remove(static_cast<int>(i));
      continue;
    }
    for (const int end : {0, 1})
      if (const double gap = vecDist(curve.getEnd(end), ends[end != 0]);
          gap > almostZero && gap < 2 * std::max(nearness, drawingTolerance) && isArcOrLine(curve))
        bendEnd(curve, end, ends[end != 0]);
  }
}

// A line that cannot take over a short side whole, for it would miss its far end, has a corner where that has one.
std::optional<XYZ> findCornerBeside(const GCurve& curve, const Sides& sides) {
  if (!as<GLine>(&curve)) return {};
  for (const Owner<GCurve>& side : sides)
    for (const XYZ& corner : side->getEnds()) {
      const CurveNearest foot = curve.closestPoint(corner, false);
      const auto endsThere = [&](const XYZ& end) { return vecDist(end, foot.point) < vertexTolerance; };
      if (foot.distance > almostZero && foot.distance < vertexTolerance &&
          std::ranges::none_of(curve.getEnds(), endsThere))
        return corner;
    }
  return {};
}

// Close to a sharp corner of the outline the side next to the curve passes there too. A bend would be a spike that
// leads back along it, so both end there.
bool endBeforeTip(CurveLoop& outline, int i, const XYZ& corner) {
  for (const int end : {0, 1}) {
    GCurve& next = curveAt(outline, end ? i + 1 : i + outline.numCurves() - 1);
    if (!isArcOrLine(next) || next.closestPoint(corner, false).distance > vertexTolerance) continue;
    bendEnd(curveAt(outline, i), end, corner);
    bendEnd(next, 1 - end, corner);
    return true;
  }
  return false;
}

// Answers whether there was such a corner. Those that lay on the line may lie beside what is left of it.
bool bendBesideCorners(const Sides& sides, CurveLoop& outline) {
  bool isBent = false;
  for (int i = 0; i < outline.numCurves(); ++i)
    while (const std::optional<XYZ> corner = findCornerBeside(*outline.getCurve(i), sides)) {
      isBent = true;
      if (endBeforeTip(outline, i, *corner)) continue;
      Owner<GCurve> rest = outline.getCurve(i)->copy();
      bendEnd(*outline.getCurve(i), 1, *corner);
      bendEnd(*rest, 0, *corner);
      outline.insertAfter(i, std::move(rest));
    }
  return isBent;
}

// The way of a round side that begins where the line does, at that end, and leads the same way but for a hair.
std::optional<XYZ> findRoundWayBeside(const GLine& line, int end, const Sides& sides) {
  const XYZ along = line.getEnd(1 - end) - line.getEnd(end);
  for (const Owner<GCurve>& side : sides)
    for (const int start : {0, 1}) {
      if (!as<GArc>(side.get()) || vecDist(side->getEnd(start), line.getEnd(end)) > almostZero) continue;
      const XYZ way = side->unitTangent(start, true) * (start ? -1 : 1);
      if (findDrawnSense(along, way, vecLength(along)) > 0) return way;
    }
  return {};
}

// A line that leaves a round side a hair askew would cross it once more, next to their corner. So one whose other end
// is free touches it there.
void touchRoundSides(const Sides& sides, CurveLoop& outline) {
  for (int i = 0; i < outline.numCurves(); ++i)
    for (const int end : {0, 1}) {
      GCurve &curve = *outline.getCurve(i), &next = curveAt(outline, end ? i + outline.numCurves() - 1 : i + 1);
      const std::optional<XYZ> way =
          as<GLine>(&curve) ? findRoundWayBeside(*as<GLine>(&curve), end, sides) : std::nullopt;
      const XYZ free = curve.getEnd(1 - end);
      const auto isThere = [&](const Owner<GCurve>& side) {
        return side->closestPoint(free, true).distance < almostZero;
      };
      if (!way || !isArcOrLine(next) || std::ranges::any_of(sides, isThere)) continue;
      const XYZ place = curve.getEnd(end) + *way * vecDist(free, curve.getEnd(end));
      bendEnd(curve, 1 - end, place);
      bendEnd(next, end, place);
    }
}

}  // namespace

void SharedSides::add(const GCurve& side) {
  const Outline box = side.computeBBox();
  m_sides.push_back({side.copy(), {atHeight(box.getMin(), 0), atHeight(box.getMax(), 0)}});
}

void SharedSides::add(const CurveLoop& outline) {
  for (const Owner<GCurve>& side : outline.getCurveArray()) add(*side);
}

Sides SharedSides::copyBeside(const CurveLoop& outline) const {
  const Outline box = *outline.computeBBox();
  const Outline plan(atHeight(box.getMin(), 0), atHeight(box.getMax(), 0));
  Sides sides;
  for (const Side& side : m_sides) {
    if (!side.box.intersects(plan, drawingTolerance)) continue;
    sides.push_back(side.curve->copy());
    moveCurveToElevation(*sides.back(), outline.first()->getEnd(0).z);
  }
  return sides;
}

void SharedSides::giveTo(CurveLoop& outline, double nearness) const {
  if (outline.isEmpty()) return;
  const Sides sides = copyBeside(outline);
  std::vector<XYZ> corners;
  for (const Owner<GCurve>& curve : outline.getCurveArray()) corners.push_back(curve->getEnd(0));
  layOntoSides(sides, outline, nearness);
  const GCurve* before = outline.last();
  for (std::size_t i = 0; i < corners.size(); ++i) {
    const GCurve* after = outline.getCurve(static_cast<int>(i));
    const auto meeting = findDrawnCorner(*before, *after, corners[i]);
    const bool areLines = as<GLine>(before) && as<GLine>(after);
    // An arc does not follow a neighbour that moved farther than a vertex.
    const double reach = 2 * (areLines ? nearness : vertexTolerance);
    const bool isBeside = meeting && vecDist(meeting->point, corners[i]) < reach;
    const XYZ corner = isBeside ? meeting->point : meeting ? corners[i] : after->getEnd(0);
    // An arc that were bent to a side next to it would leave the circle that it shares with others.
    const bool isOnArc = isBeside && !areLines;
    // A shared corner is looked for where the own one was drawn, for nearly parallel sides may meet away from it.
    corners[i] =
        findEndAt(corners[i], nearness).value_or(isOnArc ? findEndAt(corner).value_or(corner) : findPlaceFor(corner));
    before = after;
  }
  joinAt(corners, outline, nearness);
}

void SharedSides::join(CurveLoop& outline, double nearness) {
  if (outline.isEmpty()) return;
  giveTo(outline, nearness);
  if (bendBesideCorners(copyBeside(outline), outline)) giveTo(outline);  // up to there another side may run along it
  touchRoundSides(copyBeside(outline), outline);
  if (cutAtCrossings(outline)) giveTo(outline);  // both sides of a neck may have gone to one corner
  add(outline);
}

void SharedSides::giveTo(std::span<XYZ> row) const {
  CurveLoop whole;
  whole.append(makeOwner<GLine>(atHeight(row.front(), 0), atHeight(row.back(), 0)));
  const Sides sides = copyBeside(whole);
  const auto* shared = as<GLine>(findSideToTake(*whole.first(), sides));
  for (XYZ& point : row) {
    if (shared)
      if (const CurveNearest foot = shared->closestPoint(atHeight(point, 0), true); foot.distance < vertexTolerance)
        point = atHeight(foot.point, point.z);
    point = findPlaceFor(point);
  }
}

std::optional<XYZ> SharedSides::findEndAt(const XYZ& point, double nearness) const {
  std::optional<XYZ> nearest;
  for (const Side& side : m_sides)
    for (const XYZ& end : side.curve->getEnds())
      if (const double distance = vecLength2d(end - point); distance < nearness) {
        nearness = distance;
        nearest = atHeight(end, point.z);
      }
  return nearest;
}

XYZ SharedSides::findPlaceFor(const XYZ& point) const {
  if (const std::optional<XYZ> end = findEndAt(point)) return *end;
  const Outline place(atHeight(point, 0), atHeight(point, 0));
  XYZ nearest = point;
  double least = vertexTolerance;
  for (const Side& side : m_sides) {
    if (!side.box.intersects(place, vertexTolerance)) continue;
    const CurveNearest foot = side.curve->closestPoint(atHeight(point, side.curve->getEnd(0).z), false);
    if (foot.distance < least) {
      least = foot.distance;
      nearest = atHeight(foot.point, point.z);
    }
  }
  return least < almostZero ? point : nearest;
}
