/*
 * Builds, inverts, compares and combines transforms that consist of the images of the three basis
 * vectors and an origin. A point maps to the sum of these vectors, weighted by its coordinates,
 * plus the origin. The functions for rigid motions build a frame on each side and lead from one to
 * the other through the inverse.
 */
#include "Tarvek/Trf.h"

#include "Tarvek/Vectors.h"

void Trf::setVectors(const XYZ& xAxis, const XYZ& yAxis, const XYZ& zAxis, const XYZ& newOrigin) {
  *this = {xAxis, yAxis, zAxis, newOrigin};
}

void Trf::getVectors(XYZ& xAxis, XYZ& yAxis, XYZ& zAxis, XYZ& itsOrigin) const {
  xAxis = x;
  yAxis = y;
  zAxis = z;
  itsOrigin = origin;
}

void Trf::setToTranslation(const XYZ& v) {
  *this = {};
  origin = v;
}

void Trf::setToRotation(const XYZ& direction, double angle) { setToRotationAtPoint({}, direction, angle); }

void Trf::setToRotationAtPoint(const XYZ& point, const XYZ& axis, double angle) {
  for (int i = 0; i < 3; ++i) (i == 0 ? x : i == 1 ? y : z) = rotatePtAboutAxis(vecBasis(i), {}, axis, angle);
  // Uses the axes set just above and makes the point map to itself. For half a turn about z
  // through (1, 0, 0) the turned point is (-1, 0, 0), so the origin becomes (2, 0, 0).
  origin = point - transformVector(point);
}

void Trf::setToScaling(double factor) { *this = {{factor, 0, 0}, {0, factor, 0}, {0, 0, factor}, {}}; }

void Trf::setToMirror(const XYZ& planePoint, const XYZ& planeNormal) {
  const XYZ normal = asUnitOrZero(planeNormal);
  // Takes away twice the part along the normal. The origin makes up for the plane's distance from
  // zero: with the plane z = 3 it is (0, 0, 6), and z = 5 goes to -5 + 6 = 1.
  const auto mirrored = [&](const XYZ& v) { return v - normal * (2 * vecDot(v, normal)); };
  *this = {mirrored(vecBasis(0)), mirrored(vecBasis(1)), mirrored(vecBasis(2)),
           normal * (2 * vecDot(planePoint, normal))};
}

double Trf::determinant() const { return tripleProduct(x, y, z); }

bool Trf::invert() {
  const double volume = determinant();
  // Measured against the lengths, so a small uniform scale still counts as invertible. The negated
  // form also refuses NaN and zero vectors. On failure the transform stays as it was.
  if (!(std::abs(volume) > almostZero * vecLength(x) * vecLength(y) * vecLength(z))) return false;
  // The rows of the inverse.
  const XYZ r0 = vecCross(y, z) / volume, r1 = vecCross(z, x) / volume, r2 = vecCross(x, y) / volume;
  // Computed while the old origin is still there; the next line overwrites it and turns the rows
  // into columns.
  const XYZ shift{vecDot(r0, origin), vecDot(r1, origin), vecDot(r2, origin)};
  *this = {{r0.x, r1.x, r2.x}, {r0.y, r1.y, r2.y}, {r0.z, r1.z, r2.z}, -shift};
  return true;
}

bool Trf::isIdentity() const { return isEqual({}, almostZero); }

bool Trf::isTranslation() const { return isEqual({{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, origin}, almostZero); }

bool Trf::isEqual(const Trf& other, double tolerance) const {
  return vecDist(x, other.x) <= tolerance && vecDist(y, other.y) <= tolerance && vecDist(z, other.z) <= tolerance &&
         vecDist(origin, other.origin) <= tolerance;
}

bool Trf::isConformal(bool* mirrors) const {
  const double scale = vecLength(x);
  if (!(scale >= almostZero) || !doublesAlmostEqual(scale, vecLength(y)) || !doublesAlmostEqual(scale, vecLength(z)) ||
      !vecsAreOrthogonal(x, y) || !vecsAreOrthogonal(y, z) || !vecsAreOrthogonal(z, x))
    return false;
  // Written only on success. A negative determinant means that the axes have become left-handed.
  if (mirrors) *mirrors = determinant() < 0;
  return true;
}

// Applies b first, then a.
Trf Trf::concatTrf(const Trf& a, const Trf& b) {
  return {a.transformVector(b.x), a.transformVector(b.y), a.transformVector(b.z), a.transformPoint(b.origin)};
}

Trf findTrf(const Trf& from, const Trf& to) {
  Trf back = from;
  // `from` must be invertible; otherwise `back` would stay equal to it.
  back.invert();
  return Trf::concatTrf(to, back);
}

namespace {

// Right-handed, x along the direction, z as near to `up` as that allows.
std::optional<Trf> rigidFrame(const XYZ& point, const XYZ& direction, const XYZ& up) {
  Trf frame;
  // Fails when the direction has no length or runs along `up`, as no sideways axis can be found
  // then. For direction x and up z the cross product gives y.
  if (!vecUnit(direction, frame.x) || vecsAreParallelApprox(direction, up) || !vecCrossUnit(up, frame.x, frame.y))
    return {};
  frame.z = vecCross(frame.x, frame.y);
  frame.origin = point;
  return frame;
}

}  // namespace

bool findRigidBodyTrf(const XYZ& p0, const XYZ& t0, const XYZ& up0, const XYZ& p1, const XYZ& t1, const XYZ& up1,
                      Trf& out) {
  const auto from = rigidFrame(p0, t0, up0), to = rigidFrame(p1, t1, up1);
  if (!from || !to) return false;
  out = findTrf(*from, *to);
  return true;
}

bool extractRotationAxisAndAngle(const Trf& trf, XYZ& axis, double& angle) {
  bool mirrors = false;
  // Only a pure rotation passes, without mirroring or scale; the origin is not looked at.
  if (!trf.isConformal(&mirrors) || mirrors || !doublesAlmostEqual(vecLength(trf.x), 1)) return false;
  // Twice the sine of the angle, along the axis.
  const XYZ turn{trf.y.z - trf.z.y, trf.z.x - trf.x.z, trf.x.y - trf.y.x};
  const double twiceCosine = trf.x.x + trf.y.y + trf.z.z - 1;
  // The length is not negative, so the angle lies between 0 and pi and the axis carries the sense.
  // A quarter turn about z gives turn (0, 0, 2) and twiceCosine 0, hence pi / 2.
  angle = std::atan2(vecLength(turn), twiceCosine);
  if (angle <= almostZero) {
    // Without a turn any axis would do, so a fixed one is given.
    angle = 0;
    axis = zAxis;
  } else if (!vecUnit(turn, axis)) {
    // Half a turn: the axis halves the way from a vector to its image; the longest of three is exact.
    axis = {};
    // For half a turn about z the first two sums vanish and the third is (0, 0, 2).
    for (const XYZ& halved : {trf.x + vecBasis(0), trf.y + vecBasis(1), trf.z + vecBasis(2)})
      if (vecLengthSqr(halved) > vecLengthSqr(axis)) axis = halved;
    axis = asUnitOrZero(axis);
  }
  return true;
}
