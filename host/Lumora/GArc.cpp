/*
 * Builds circular and elliptical arcs by filling in the origin, cosine and sine vectors of the
 * shared curve formula. Radius, axes and plane normal are not stored but read back from these
 * vectors, so any change to the vectors shows in all of them.
 */
#include "Lumora/GCurve.h"
#include "Tarvek/ADDTable.h"
#include "Tarvek/Vectors.h"

RUNTIME_CLASS_IMPL(GArc, 1)
RUNTIME_CLASS_IMPL(GEllipticalArc, 1)

GArc::GArc(const XYZ& centre, const XYZ& normal, const XYZ& xDirection, double radius) : GCurve(CurveType::Arc) {
  // The part of xDirection along the normal is dropped, so the two need not be at a right angle.
  const XYZ x = asUnitOrZero(vecDecompose(xDirection, normal).across);
  m_origin = centre;
  m_cosine = x * radius;
  m_sine = vecCross(asUnitOrZero(normal), x) * radius;
  m_end = twoPi;
  m_bound = false;
}

GArc::GArc(const XYZ& centre, double radius, const XYZ& xDirection, const XYZ& yDirection, double a0, double a1)
    : GArc(centre, vecCross(xDirection, yDirection), xDirection, radius) {
  boundCurve(a0, a1);
}

void GArc::getVecs(XYZ& x, XYZ& y, XYZ& normal, XYZ& centre) const {
  x = getXVec();
  y = getYVec();
  normal = getPlaneNormal();
  centre = getCenter();
}

XYZ GArc::getXVec() const { return asUnitOrZero(m_cosine); }
XYZ GArc::getYVec() const { return asUnitOrZero(m_sine); }
XYZ GArc::getPlaneNormal() const { return asUnitOrZero(vecCross(getXVec(), getYVec())); }
double GArc::getRadius() const { return vecLength(m_cosine); }

void GArc::setRadius(double radius) {
  // A radius of 0 wipes out the axes, and a later call cannot bring them back.
  m_cosine = getXVec() * radius;
  m_sine = getYVec() * radius;
}

Owner<GArc> GArc::create3PntArc(const XYZ& start, const XYZ& middle, const XYZ& end) {
  const XYZ a = middle - start, b = end - start, across = vecCross(a, b);
  if (vecLength(a) < almostZero || vecLength(b) < almostZero || vecDist(middle, end) < almostZero ||
      vecsAreParallelApprox(a, b))
    return nullptr;
  // The circumcentre relative to start. For (0,0), (1,1), (2,0) it is (1,0); the normal a x b is
  // then -Z, so the arc runs clockwise from start through middle to end.
  const XYZ toCentre = vecCross(vecLengthSqr(a) * b - vecLengthSqr(b) * a, across) / (2 * vecLengthSqr(across));
  const XYZ normal = across / vecLength(across);  // of a short flat arc it is tiny
  Owner<GArc> arc = makeOwner<GArc>(start + toCentre, normal, -toCentre, vecLength(toCentre));
  arc->boundCurve(0, vecAngle(-toCentre, b - toCentre, normal));
  return arc;
}

GEllipticalArc::GEllipticalArc(const XYZ& centre, const XYZ& cosineVector, const XYZ& sineVector, double a0, double a1)
    : GCurve(CurveType::EllipticalArc) {
  m_origin = centre;
  m_cosine = cosineVector;
  m_sine = sineVector;
  boundCurve(a0, a1);
}
