#pragma once
#include "Tarvek/XYZ.h"

// Plain vector algebra. A vector shorter than 1e-9 has no direction.

constexpr double vecDot(const XYZ& a, const XYZ& b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
constexpr XYZ vecCross(const XYZ& a, const XYZ& b) {
  return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
constexpr double vecLengthSqr(const XYZ& v) { return vecDot(v, v); }
inline double vecLength(const XYZ& v) { return std::sqrt(vecLengthSqr(v)); }
inline double vecLength2d(const XYZ& v) { return std::hypot(v.x, v.y); }
constexpr double vecDistSqr(const XYZ& a, const XYZ& b) { return vecLengthSqr(a - b); }
inline double vecDist(const XYZ& a, const XYZ& b) { return vecLength(a - b); }
constexpr double vecCross2d(const XYZ& a, const XYZ& b) { return a.x * b.y - a.y * b.x; }
constexpr double tripleProduct(const XYZ& a, const XYZ& b, const XYZ& c) { return vecDot(a, vecCross(b, c)); }
constexpr XYZ vecAdd(const XYZ& a, const XYZ& b) { return a + b; }
constexpr XYZ vecScale(const XYZ& v, double f) { return v * f; }
constexpr XYZ vecLinCom(double f, const XYZ& a, double g, const XYZ& b) { return a * f + b * g; }
constexpr XYZ vecBasis(int i) { return {i == 0 ? 1. : 0., i == 1 ? 1. : 0., i == 2 ? 1. : 0.}; }
inline constexpr XYZ zAxis{0, 0, 1};
// The same point or vector at height z.
constexpr XYZ atHeight(const XYZ& p, double z) { return {p.x, p.y, z}; }

// Relative to the distance from the origin.
bool vecAlmostEqual(const XYZ& a, const XYZ& b);

// False, with the output untouched, when there is no direction.
bool vecUnit(const XYZ& v, XYZ& out);
bool vecCrossUnit(const XYZ& a, const XYZ& b, XYZ& out);
XYZ asUnitOrZero(const XYZ& v);

// 1 same sense, -1 opposite, 0 not parallel.
int vecsAreParallel(const XYZ& a, const XYZ& b);
bool vecsAreParallelApprox(const XYZ& a, const XYZ& b, double tolerance = 1e-9);
bool vecsAreOrthogonal(const XYZ& a, const XYZ& b, double tolerance = 1e-9);

// 0..pi, 0 for a zero vector.
double vecAngle(const XYZ& a, const XYZ& b);
// From a to b, 0 <= angle < 2pi, counter-clockwise about the axis.
double vecAngle(const XYZ& a, const XYZ& b, const XYZ& axis);

struct VectorParts {
  XYZ along, across;
};
VectorParts vecDecompose(const XYZ& v, const XYZ& axis);
XYZ rotatePtAboutAxis(const XYZ& point, const XYZ& origin, const XYZ& axis, double angle);

// The remainder of a / b in [0, b).
double modDoubles(double a, double b);
