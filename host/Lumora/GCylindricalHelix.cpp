/*
 * Builds and edits a helix kept as an origin, a climb per radian and two perpendicular vectors of
 * radius length. The axis is not stored: getAxis rebuilds it from those two vectors, and the
 * pitch, rise and height methods all rest on it.
 */
#include "Lumora/GCurve.h"
#include "Tarvek/ADDTable.h"
#include "Tarvek/Vectors.h"

RUNTIME_CLASS_IMPL(GCylindricalHelix, 1)

Owner<GCylindricalHelix> GCylindricalHelix::create(const XYZ& base, const XYZ& xAxis, const XYZ& axis, double radius,
                                                   double pitchOver2Pi, double s, double e) {
  XYZ up, x;
  // Only the part of xAxis across the axis is used, so it need not be perpendicular; a parallel
  // one leaves nothing and gives null.
  if (!vecUnit(axis, up) || !vecUnit(vecDecompose(xAxis, up).across, x)) return nullptr;
  // Written as a negated test so that a NaN radius fails too. One infinite or NaN term spoils the
  // whole sum, so a single check covers them all.
  if (!(radius > 0) || s == e || !std::isfinite(vecLength(base) + radius + pitchOver2Pi + s + e)) return nullptr;
  auto helix = makeOwner<GCylindricalHelix>();
  helix->m_origin = base;
  helix->m_linear = up * pitchOver2Pi;
  helix->m_cosine = x * radius;
  helix->m_sine = vecCross(up, x) * radius;
  helix->boundCurve(s, e);
  if (s > e) helix->flip();
  return helix;
}

Owner<GCylindricalHelix> GCylindricalHelix::createForAPI(const XYZ& base, const XYZ& xAxis, const XYZ& axis,
                                                         double radius, double upwardRise, double s, double e) {
  // Rise is measured against world z. With axis (0, 0, -1) and rise 2 the pitch becomes -2, and
  // the climb is (0, 0, 2).
  return create(base, xAxis, axis, radius, axis.z < 0 ? -upwardRise : upwardRise, s, e);
}

void GCylindricalHelix::getVecs(XYZ& xAxis, XYZ& yAxis, XYZ& axis, XYZ& base) const {
  xAxis = asUnitOrZero(m_cosine);
  yAxis = asUnitOrZero(m_sine);
  axis = getAxis();
  base = m_origin;
}

XYZ GCylindricalHelix::getAxis() const { return asUnitOrZero(vecCross(asUnitOrZero(m_cosine), asUnitOrZero(m_sine))); }

double GCylindricalHelix::getRadius() const { return vecLength(m_cosine); }

void GCylindricalHelix::setRadius(double radius) {
  // The directions live only in these two vectors, so a radius of 0 would leave getAxis nothing to
  // work from.
  m_cosine = asUnitOrZero(m_cosine) * radius;
  m_sine = asUnitOrZero(m_sine) * radius;
}

double GCylindricalHelix::getPitchOver2PI() const { return vecDot(m_linear, getAxis()); }
void GCylindricalHelix::setPitchOver2PI(double pitch) { m_linear = getAxis() * pitch; }

double GCylindricalHelix::getUpwardRise() const { return getAxis().z < 0 ? -getPitchOver2PI() : getPitchOver2PI(); }
void GCylindricalHelix::setUpwardRise(double rise) { setPitchOver2PI(getAxis().z < 0 ? -rise : rise); }

double GCylindricalHelix::computeHeight() const { return getUpwardRise() * (m_end - m_start); }

void GCylindricalHelix::setHeight(double height) {
  // A rise of 0 makes the quotient infinite or NaN, and a height against the rise makes it
  // negative; either leaves the end as it was. Rise 0.5 and height 3 give a span of 6 radians.
  const double span = height / getUpwardRise();
  if (std::isfinite(span) && span > 0) m_end = m_start + span;
}

Owner<GArc> projectCylindricalHelixOntoBasePlane(const GCylindricalHelix& helix) {
  // The empty linear term drops the climb, so the same angles trace a flat arc.
  Owner<GCurve> arc =
      GCurve::fromFormula(CurveType::Arc, helix.getBasePnt(), {}, helix.formulaCosine(), helix.formulaSine(),
                          helix.getEndParam(0), helix.getEndParam(1), true, &helix);
  return Owner<GArc>(static_cast<GArc*>(arc.relinquish()));
}
