/*
 * Works out the plane geometry of lines and arcs: points and directions along them, crossings,
 * areas and winding. Places on a curve are parts from 0 to 1, and `partAt` turns a point back into
 * one. `findMeetings` takes the ends that lie on the other curve, then crosses the endless lines
 * or full circles and keeps what `partAt` finds on both. Counterclockwise arcs have a positive
 * span, and the sign of their turn and area follows from it.
 */
#include "Orbisk/PlanCurve.h"

#include "Tarvek/Numbers.h"
#include "Tarvek/Vectors.h"

namespace {

XYZ towards(double angle) { return {std::cos(angle), std::sin(angle), 0}; }

double distanceFromCarrier(const PlanCurve& curve, const XYZ& point) {
  if (curve.isArc()) return std::abs(vecDist(point, curve.centre) - curve.radius);
  return std::abs(vecCross2d(curve.ahead(0), point - curve.from));
}

// Finds the step along `a` that reaches `b`. With `a` along x from (0, 0) and `b` along y from (3,
// -1), the cross product is 3, the sine 1 and the point (3, 0).
std::vector<XYZ> crossLines(const PlanCurve& a, const PlanCurve& b) {
  const XYZ along = a.ahead(0), other = b.ahead(0);
  const double sine = vecCross2d(along, other);
  if (std::abs(sine) < 1e-9) return {};
  return {a.from + along * (vecCross2d(b.from - a.from, other) / sine)};
}

// On a circle, at that distance from its centre towards the unit vector.
std::vector<XYZ> crossChord(const XYZ& centre, double radius, const XYZ& direction, double distance) {
  const XYZ foot = centre + direction * distance, along = vecCross(zAxis, direction);
  if (std::abs(distance) > radius + PlanCurve::tolerance) return {};
  // A line that misses the circle by less than the tolerance still touches it: the root is held at
  // 0 and the same point comes out twice.
  const double half = std::sqrt(std::max(0., radius * radius - distance * distance));
  return {foot + along * half, foot - along * half};
}

std::vector<XYZ> crossCarriers(const PlanCurve& a, const PlanCurve& b) {
  if (!a.isArc() && !b.isArc()) return crossLines(a, b);
  if (!a.isArc()) return crossCarriers(b, a);
  if (!b.isArc()) {
    const XYZ square = vecCross(b.ahead(0), zAxis);
    return crossChord(a.centre, a.radius, square, vecDot(b.from - a.centre, square));
  }
  const XYZ apart = b.centre - a.centre;
  const double distance = vecLength(apart);
  if (distance < PlanCurve::tolerance) return {};
  // Radii 5 and 5 with centres 6 apart give 36 / 12 = 3, from where `crossChord` goes 4 to either
  // side.
  const double chord = (distance * distance + a.radius * a.radius - b.radius * b.radius) / (2 * distance);
  return crossChord(a.centre, a.radius, apart / distance, chord);
}

}  // namespace

std::vector<PlanCurve> PlanCurve::arc(const XYZ& centre, double radius, double start, double span) {
  // A quarter turn stays whole and a full one, 6.283 / 1.6 = 3.93, becomes four. A piece of more
  // than half a turn would break the circle test in `partAt`.
  const int pieces = std::max(1, static_cast<int>(std::ceil(std::abs(span) / 1.6)));
  std::vector<PlanCurve> arcs;
  for (int i = 0; i < pieces; ++i) {
    const double from = start + span * i / pieces;
    arcs.push_back({centre + towards(from) * radius, centre + towards(from + span / pieces) * radius, centre, radius,
                    from, span / pieces});
  }
  return arcs;
}

double PlanCurve::length() const { return isArc() ? std::abs(span) * radius : vecDist(from, to); }

XYZ PlanCurve::at(double part) const {
  if (part == 0 || part == 1) return part == 0 ? from : to;
  return isArc() ? centre + towards(start + span * part) * radius : from + (to - from) * part;
}

XYZ PlanCurve::ahead(double part) const {
  if (!isArc()) return (to - from) / vecDist(from, to);
  const XYZ outwards = towards(start + span * part);
  return span > 0 ? vecCross(zAxis, outwards) : vecCross(outwards, zAxis);
}

std::optional<double> PlanCurve::partAt(const XYZ& point, double within) const {
  // The curve lies within the circle over its chord, and most points that are asked for do not.
  const XYZ middle = (from + to) / 2;
  if (vecDist(point, middle) > vecDist(from, middle) + 2 * within) return {};
  const XYZ arm = point - centre;
  const double part = isArc() ? (putInRange(std::atan2(arm.y, arm.x), start + span / 2, twoPi) - start) / span
                              : vecDot(point - from, to - from) / vecDistSqr(from, to);
  // A point slightly past an end is measured from that end and may still count, with part 0 or 1.
  const double on = std::clamp(part, 0., 1.);
  return vecDist(at(on), point) < within ? std::optional(on) : std::nullopt;
}

PlanCurve PlanCurve::between(double part, double later) const {
  PlanCurve piece{at(part), at(later), centre, radius, start + span * part, span * (later - part)};
  return isArc() ? piece : line(piece.from, piece.to);
}

double PlanCurve::turnAbout(const XYZ& point) const {
  const XYZ a = from - point, b = to - point;
  const double turn = std::atan2(vecCross2d(a, b), vecDot(a, b));
  // A point between chord and arc sees the arc go round its far side, so a whole turn is added:
  // for the quarter arc from (1, 0) to (0, 1), the point (0.6, 0.6) gets -2.75 + 6.28 = 3.54.
  const bool isUnderArc = isArc() && vecDist(point, centre) < radius && vecCross2d(to - from, point - from) * span < 0;
  return isUnderArc ? turn + std::copysign(twoPi, span) : turn;
}

double PlanCurve::areaFrom(const XYZ& origin) const {
  const double triangle = vecCross2d(from - origin, to - origin) / 2;
  // The second term is the piece between chord and arc. A unit quarter arc seen from its centre
  // gives 0.5 + 0.285 = 0.785.
  return isArc() ? triangle + radius * radius * (span - std::sin(span)) / 2 : triangle;
}

Outline PlanCurve::box() const {
  const double bulge = isArc() ? radius * (1 - std::cos(span / 4)) : 0;  // beyond the middles of its halves
  const XYZ margin(tolerance + bulge, tolerance + bulge, 0);
  Outline box;
  for (const double part : {0., 0.5, 1.}) {
    box.grow(at(part) - margin);
    box.grow(at(part) + margin);
  }
  return box;
}

bool PlanCurve::isBeside(const PlanCurve& other, double within) const {
  return distanceFromCarrier(other, from) < within && distanceFromCarrier(other, at(0.5)) < within &&
         distanceFromCarrier(other, to) < within;
}

bool PlanCurve::isOnCarrierOf(const PlanCurve& other) const { return isArc() == other.isArc() && isBeside(other); }

std::vector<XYZ> findMeetings(const PlanCurve& a, const PlanCurve& b) {
  std::vector<XYZ> found;
  for (const XYZ& end : {a.from, a.to})
    if (b.partAt(end)) found.push_back(end);
  for (const XYZ& end : {b.from, b.to})
    if (a.partAt(end)) found.push_back(end);
  // The shorter curve is tested against the longer one. When it lies on the same carrier, a
  // crossing would be ill-defined, so the ends found above have to do.
  if (a.length() < b.length() ? a.isOnCarrierOf(b) : b.isOnCarrierOf(a)) return found;
  for (const XYZ& point : crossCarriers(a, b))
    if (a.partAt(point) && b.partAt(point)) found.push_back(point);
  return found;
}

bool encloses(const std::vector<PlanCurve>& bounds, const XYZ& point) {
  double turn = 0;
  for (const PlanCurve& bound : bounds) turn += bound.turnAbout(point);
  // Inside, the turns add up to a whole turn either way, outside to 0; half a turn separates the
  // two.
  return std::abs(turn) > pi;
}
