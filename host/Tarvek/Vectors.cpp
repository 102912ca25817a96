/*
 * Compares, normalizes, splits and turns vectors. The functions that take an axis normalize it
 * through asUnitOrZero first, so its length does not matter as long as it has a direction.
 */
#include "Tarvek/Vectors.h"

bool vecAlmostEqual(const XYZ& a, const XYZ& b) {
  constexpr double sqrTolerance = almostZero * almostZero;
  const double size = vecLengthSqr(a) + vecLengthSqr(b);
  // Two vectors of length 1000 give a size of 2e6, so they may lie about 1.4e-6 apart. The first
  // test lets two nearly zero vectors count as equal.
  return size < sqrTolerance || vecDistSqr(a, b) <= sqrTolerance * size;
}

bool vecUnit(const XYZ& v, XYZ& out) {
  const double length = vecLength(v);
  // Written as a negation so that a NaN length is refused too.
  if (!(length >= almostZero)) return false;
  out = v / length;
  return true;
}

bool vecCrossUnit(const XYZ& a, const XYZ& b, XYZ& out) { return vecUnit(vecCross(a, b), out); }

XYZ asUnitOrZero(const XYZ& v) {
  XYZ unit;
  vecUnit(v, unit);
  return unit;
}

int vecsAreParallel(const XYZ& a, const XYZ& b) {
  if (!vecsAreParallelApprox(a, b)) return 0;
  return vecDot(a, b) > 0 ? 1 : -1;
}

bool vecsAreParallelApprox(const XYZ& a, const XYZ& b, double tolerance) {
  const double size = vecLength(a) * vecLength(b);
  // A zero vector is parallel to nothing, yet vecsAreOrthogonal accepts it against any finite
  // vector.
  return size > 0 && vecLength(vecCross(a, b)) <= tolerance * size;
}

bool vecsAreOrthogonal(const XYZ& a, const XYZ& b, double tolerance) {
  return std::abs(vecDot(a, b)) <= tolerance * vecLength(a) * vecLength(b);
}

double vecAngle(const XYZ& a, const XYZ& b) { return std::atan2(vecLength(vecCross(a, b)), vecDot(a, b)); }

double vecAngle(const XYZ& a, const XYZ& b, const XYZ& axis) {
  const XYZ unit = asUnitOrZero(axis);
  // Both arguments leave out the parts along the axis, so the angle is the one seen in the plane
  // across it.
  const double angle = std::atan2(tripleProduct(unit, a, b), vecDot(a, b) - vecDot(a, unit) * vecDot(b, unit));
  // Rounding must not turn equal directions by a whole turn.
  return std::abs(angle) <= almostZero ? 0 : modDoubles(angle, twoPi);
}

VectorParts vecDecompose(const XYZ& v, const XYZ& axis) {
  const XYZ unit = asUnitOrZero(axis);
  const XYZ along = unit * vecDot(v, unit);
  return {along, v - along};
}

XYZ rotatePtAboutAxis(const XYZ& point, const XYZ& origin, const XYZ& axis, double angle) {
  const XYZ unit = asUnitOrZero(axis);
  const auto [along, across] = vecDecompose(point - origin, unit);
  return origin + along + across * std::cos(angle) + vecCross(unit, across) * std::sin(angle);
}

double modDoubles(double a, double b) {
  const double rest = std::fmod(a, b);
  const double positive = rest < 0 ? rest + b : rest;
  // A tiny negative rest plus b can round to b itself, which lies outside the range; it becomes 0.
  return positive < b ? positive : 0;
}
