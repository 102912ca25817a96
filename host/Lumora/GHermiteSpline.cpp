/*
 * Fits a cubic spline by solving for one tangent per point, then evaluates each piece from its two
 * end points and tangents. The constructor fills the parameters and points before computeTangents
 * runs. Evaluation, flipping and boxes read the parameters, points and tangents by a shared index,
 * so these arrays must keep the same length and order.
 */
#include "Lumora/GHermiteSpline.h"

#include "Tarvek/ADDTable.h"
#include "Tarvek/Vectors.h"

RUNTIME_CLASS_IMPL(GHermiteSpline, 1, makeADDEntry("m_params", &Self::m_params, Measure::Place),
                   makeADDEntry("m_points", &Self::m_points), makeADDEntry("m_tangents", &Self::m_tangents))

GHermiteSpline::GHermiteSpline(const std::vector<XYZ>& points, const std::optional<XYZ>& startTangent,
                               const std::optional<XYZ>& endTangent)
    : GCurve(CurveType::HermiteSpline) {
  for (const XYZ& point : points) {
    const double distance = m_points.empty() ? 0 : vecDist(point, m_points.back());
    // Skipping near-equal points keeps the parameters strictly rising, so no span is 0 when it is
    // divided by. Points at x = 0, 3, 3, 7 give parameters 0, 3, 7.
    if (!m_points.empty() && distance < almostZero) continue;
    m_params.append(m_params.empty() ? 0 : m_params.back() + distance);
    m_points.append(point);
  }
  // Without points there is no last parameter to read, and the index of the last point would wrap
  // around.
  if (m_points.empty()) return;
  m_end = m_params.back();
  computeTangents(startTangent, endTangent);
}

// Equal second derivatives at each inner point give a tridiagonal system for the tangents.
void GHermiteSpline::computeTangents(const std::optional<XYZ>& startTangent, const std::optional<XYZ>& endTangent) {
  const std::size_t last = m_points.size() - 1;
  m_tangents.resize(last + 1);
  if (last == 0) return;
  const auto span = [&](std::size_t i) { return m_params[i + 1] - m_params[i]; };
  const auto slope = [&](std::size_t i) { return (m_points[i + 1] - m_points[i]) / span(i); };
  std::vector<double> above(last + 1);
  // Forward step of the elimination: it removes the previous unknown from row i and keeps the
  // scaled right side in m_tangents until the back substitution. Rows must come in rising order,
  // since each reads the results of the one before. The diagonals outweigh the other coefficients,
  // so no row exchange is needed.
  const auto eliminate = [&](std::size_t i, double lower, double diagonal, double upper, XYZ right) {
    if (i > 0) {
      diagonal -= lower * above[i - 1];
      right -= m_tangents[i - 1] * lower;
    }
    above[i] = upper / diagonal;
    m_tangents[i] = right / diagonal;
  };
  // A given tangent fixes the unknown outright; unit length suits a parameter that grows by
  // distance. Otherwise 2 * m0 + m1 = 3 * slope makes the second derivative 0 at the start, and
  // the last row mirrors this.
  if (startTangent)
    eliminate(0, 0, 1, 0, asUnitOrZero(*startTangent));
  else
    eliminate(0, 0, 2, 1, slope(0) * 3);
  // Each slope is weighted by the span on the other side. Spans 1 and 3 with slopes 0 and 4 give
  // the row 3, 8, 1 and the right side 12.
  for (std::size_t i = 1; i < last; ++i)
    eliminate(i, span(i), 2 * (span(i - 1) + span(i)), span(i - 1),
              (slope(i - 1) * span(i) + slope(i) * span(i - 1)) * 3);
  if (endTangent)
    eliminate(last, 0, 1, 0, asUnitOrZero(*endTangent));
  else
    eliminate(last, 1, 2, 0, slope(last - 1) * 3);
  // The last tangent is already final, so the loop starts one before it and works back.
  for (std::size_t i = last; i-- > 0;) m_tangents[i] -= m_tangents[i + 1] * above[i];
}

XYZ GHermiteSpline::derivative(double t, int order) const {
  if (m_points.size() < 2) return order > 0 ? XYZ() : m_points.empty() ? m_origin : m_origin + m_points[0];
  // The first and last parameters are left out of the search, so a t beyond either end uses the
  // nearest piece. With parameters 0, 3, 7, t = 3 and t = 9 both fall in piece 1, and t = -1 in
  // piece 0.
  const auto after = std::upper_bound(m_params.begin() + 1, m_params.end() - 1, t);
  const auto i = static_cast<std::size_t>(after - m_params.begin()) - 1;
  const double span = m_params[i + 1] - m_params[i], u = (t - m_params[i]) / span;
  // Tangents are per unit of t; multiplying by the span makes them per unit of u. The derivatives
  // below divide by the span again, once per order.
  const XYZ chord = m_points[i + 1] - m_points[i], from = m_tangents[i] * span, to = m_tangents[i + 1] * span;
  // The cubic of the piece is start + u*from + u^2*square + u^3*cube.
  const XYZ square = chord * 3 - from * 2 - to, cube = from + to - chord * 2;
  if (order == 0) return m_origin + m_points[i] + (from + (square + cube * u) * u) * u;
  if (order == 1) return (from + (square * 2 + cube * (3 * u)) * u) / span;
  return (square * 2 + cube * (6 * u)) / (span * span);
}

std::vector<double> GHermiteSpline::smoothPieces(double t0, double t1) const {
  std::vector<double> pieces{t0};
  for (const double t : m_params)
    if (t > t0 && t < t1) pieces.push_back(t);
  pieces.push_back(t1);
  return pieces;
}

void GHermiteSpline::flip() {
  GCurve::flip();
  std::reverse(m_params.begin(), m_params.end());
  std::reverse(m_points.begin(), m_points.end());
  std::reverse(m_tangents.begin(), m_tangents.end());
  // Reversing alone would leave falling parameters; negating restores the order, so 0, 3, 7
  // becomes -7, -3, 0.
  for (double& t : m_params) t = -t;
  for (XYZ& tangent : m_tangents) tangent = -tangent;
}

Err GHermiteSpline::transform(const Trf& trf) {
  // Only the origin takes the shift; points relative to it are turned as vectors, or the shift
  // would count twice.
  m_origin = trf.transformPoint(m_origin);
  for (XYZ& point : m_points) point = trf.transformVector(point);
  for (XYZ& tangent : m_tangents) tangent = trf.transformVector(tangent);
  return ErrCode::ok;
}

Outline GHermiteSpline::computeSegmentBBox(double t0, double t1) const {
  Outline box;
  const std::vector<double> pieces = smoothPieces(std::min(t0, t1), std::max(t0, t1));
  for (const double t : pieces) box.grow(evaluate(t));
  for (std::size_t piece = 0; piece + 1 < pieces.size(); ++piece)
    for (double XYZ::*axis : {&XYZ::x, &XYZ::y, &XYZ::z}) {
      // The slope of a cubic turns once: on either side of that place it has one root at most.
      const auto slope = [&](double t) { return derivative(t, 1).*axis; };
      // At the value of to itself, derivative would already use the next piece, so the last number
      // below it is taken.
      const double from = pieces[piece], to = pieces[piece + 1], inside = std::nextafter(to, from);
      const double bend0 = derivative(from, 2).*axis, bend1 = derivative(inside, 2).*axis;
      // The second derivative is linear within a piece. From 0 to 4 with bends 6 and -2 it
      // vanishes at 4 * 6 / 8 = 3. Without a sign change the first interval is empty and the
      // second covers the piece.
      const double turn = (bend0 < 0) != (bend1 < 0) ? from + (to - from) * bend0 / (bend0 - bend1) : from;
      for (const auto& [a, b] : {std::pair(from, turn), std::pair(turn, inside)})
        if ((slope(a) < 0) != (slope(b) < 0)) box.grow(evaluate(findRoot(slope, a, b)));
    }
  return box;
}
