// Feet of points on curves.
#include "Lumora/GCurve.h"
#include "Tarvek/Vectors.h"

// The point is taken at the foot as found and the parameter settled afterwards, so a foot within
// 1e-7 of an end reports the end's own parameter, while point and distance stay those of the foot.
// Empty when footParam singles out no point, as for the centre of a circle.
std::optional<CurveProjection> GCurve::projectPoint(const XYZ& point) const {
  const std::optional<double> param = footParam(point);
  if (!param) return {};
  CurveProjection result;
  result.point = evaluate(*param);
  result.distance = vecDist(point, result.point);
  result.param = settleParam(*param);
  result.within = isParamWithin(result.param);
  return result;
}

double GCurve::invertPoint(const XYZ& point, bool normalised) const {
  // Without a single foot the start stands in, which is 0 when normalised. On an arc over 0..pi/2
  // a point at the angle -pi/4 gives -0.5.
  const double raw = settleParam(footParam(point).value_or(m_start));
  return normalised ? normalisedParam(raw) : raw;
}

CurveNearest GCurve::closestPoint(const XYZ& point, bool extended) const {
  CurveNearest result;
  const double foot = footParam(point).value_or(m_start);
  result.param = settleParam(foot);
  result.outside = !isParamWithin(result.param);
  result.point = evaluate(foot);
  if (result.outside && !extended) {
    // Straight distance decides, not the parameter, and the start wins a tie. The flag outside
    // stays true after clamping.
    const int end = vecDistSqr(point, getEnd(0)) <= vecDistSqr(point, getEnd(1)) ? 0 : 1;
    result.param = getEndParam(end);
    result.point = getEnd(end);
  }
  result.distance = vecDist(point, result.point);
  return result;
}

// None when every point of the carrier is equally near.
std::optional<double> GCurve::footParam(const XYZ& point) const {
  const XYZ v = point - m_origin;
  if (m_type == CurveType::Line) return vecDot(v, m_linear);
  if (m_type == CurveType::EllipticalArc || m_type == CurveType::HermiteSpline) return searchFoot(point);
  if (m_type == CurveType::CylindricalHelix && vecLength(m_linear) > almostZero) return helixFoot(point);
  const double x = vecDot(v, m_cosine), y = vecDot(v, m_sine);
  // Both products carry the radius as a factor, so the tolerance on the distance from the axis
  // grows with the radius.
  if (std::hypot(x, y) <= almostZero * vecLengthSqr(m_cosine)) return {};
  return std::atan2(y, x);
}

// Half the derivative of the squared distance is B*sin(t - a) + p^2*(t - t0): a the point's angle, t0 the parameter at
// its height. The nearest turn lies between t0 and the angle nearest to it, where the derivative has one root.
double GCurve::helixFoot(const XYZ& point) const {
  const XYZ v = point - m_origin;
  const double pitchSqr = vecLengthSqr(m_linear), atHeight = vecDot(v, m_linear) / pitchSqr;
  const double x = vecDot(v, m_cosine), y = vecDot(v, m_sine), pull = std::hypot(x, y);
  if (pull <= almostZero * almostZero) return atHeight;
  // The angle lies at most half a turn from atHeight, so the two values bracket the root: with
  // atHeight 0 and angle 1 the function is pull * sin(-1) at 0 and pitchSqr at 1.
  const double angle = putInRange(std::atan2(y, x), atHeight, twoPi);
  return findRoot([&](double t) { return pull * std::sin(t - angle) + pitchSqr * (t - atHeight); }, angle, atHeight);
}

std::optional<double> GCurve::searchFoot(const XYZ& point) const {
  constexpr int samples = 24;  // a smooth piece has at most four feet
  const bool cyclic = isParamCyclic();
  const double middle = (m_start + m_end) / 2;
  // A cyclic carrier is searched over one whole turn, beyond the curve's own range. A spline is
  // searched only between its ends, so these are offered as candidates too.
  const std::vector<double> pieces =
      cyclic ? std::vector<double>{middle - pi, middle + pi} : smoothPieces(m_start, m_end);
  const auto slope = [&](double t) { return vecDot(derivative(t, 0) - point, derivative(t, 1)); };
  std::optional<double> best;
  double bestSqr = 0;
  const auto offer = [&](double t) {
    const double sqr = vecDistSqr(point, derivative(t, 0));
    if (best && sqr >= bestSqr) return;
    best = t;
    bestSqr = sqr;
  };
  if (!cyclic) {
    offer(m_start);
    offer(m_end);
  }
  for (std::size_t piece = 0; piece + 1 < pieces.size(); ++piece) {
    const double step = (pieces[piece + 1] - pieces[piece]) / samples;
    double before = slope(pieces[piece]);
    for (int i = 1; i <= samples; ++i) {
      const double t = pieces[piece] + i * step, now = slope(t);
      // A slope that rises through zero marks a nearest point; one that falls through zero marks a
      // farthest and is skipped.
      if (before <= 0 && now >= 0) offer(findRoot(slope, t - step, t));
      before = now;
    }
  }
  return best;
}
