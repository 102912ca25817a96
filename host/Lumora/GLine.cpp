/*
 * Keeps a line as an origin, a unit direction and a parameter range that measures length from the
 * origin.
 */
#include "Lumora/GCurve.h"
#include "Tarvek/ADDTable.h"
#include "Tarvek/Vectors.h"

RUNTIME_CLASS_IMPL(GLine, 1)

GLine::GLine(const XYZ& p, const XYZ& q) : GCurve(CurveType::Line) { setEnds(p, q); }

GLine GLine::unbounded(const XYZ& point, const XYZ& direction) {
  GLine line(point, point);
  line.changeVec(direction);
  line.m_bound = false;
  return line;
}

void GLine::setEnds(const XYZ& p, const XYZ& q) {
  m_origin = p;
  // Fallback direction for equal points, whose difference has none.
  m_linear = {1, 0, 0};
  vecUnit(q - p, m_linear);
  boundCurve(0, vecDist(p, q));
}

void GLine::setEnd(int end, const XYZ& point) { end ? setEnds(getEnd(0), point) : setEnds(point, getEnd(1)); }

void GLine::boundLineFromStart(double length) { boundCurve(m_start, m_start + length); }

void GLine::changeVec(const XYZ& direction) { vecUnit(direction, m_linear); }

// Either end moves outward: a range of 0 to 5 extended by 2 at the start becomes -2 to 5.
void GLine::extendEnd(int end, double length) { setEndParam(end, end ? m_end + length : m_start - length); }

double pntLineDist(const XYZ& point, const GLine& line) {
  // The cross product's length is the distance because the direction has unit length; the line's
  // ends play no part.
  return vecLength(vecCross(point - line.formulaOrigin(), line.getDirVec()));
}
