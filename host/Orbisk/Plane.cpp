/*
 * Gives a plane its axes from a normal, and projects points and cuts lines by their signed
 * distance along that unit normal.
 */
#include "Orbisk/Plane.h"

#include "Tarvek/ADDTable.h"
#include "Tarvek/Vectors.h"

RUNTIME_CLASS_IMPL(Plane, 1, makeADDEntry("m_origin", &Self::m_origin), makeADDEntry("m_normal", &Self::m_normal),
                   makeADDEntry("m_xAxis", &Self::m_xAxis))

Plane::Plane(const XYZ& origin, const XYZ& normal) : m_origin(origin) {
  vecUnit(normal, m_normal);
  vecCrossUnit(zAxis, m_normal, m_xAxis);
}

void Plane::getVecs(XYZ& x, XYZ& y, XYZ& normal, XYZ& origin) const {
  x = m_xAxis;
  y = vecCross(m_normal, m_xAxis);
  normal = m_normal;
  origin = m_origin;
}

XYZ Plane::projectPntToPlane(const XYZ& point) const { return point - m_normal * vecDot(point - m_origin, m_normal); }

bool Plane::isParallelToVec(const XYZ& vector) const { return vecsAreOrthogonal(m_normal, vector); }

std::optional<XYZ> Plane::intersectWithLine(const GLine& line) const {
  if (isParallelToVec(line.getDirVec())) return {};
  // The parallel test above keeps the divisor away from 0. With the plane 4 above the line's
  // origin and a direction that rises 2, `t` is 2.
  const double t = vecDot(m_origin - line.formulaOrigin(), m_normal) / vecDot(line.getDirVec(), m_normal);
  return line.evaluate(t);
}
