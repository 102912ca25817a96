// Lengths, extents and division of curves.
#include "Lumora/GCurve.h"
#include "Tarvek/Vectors.h"

// The length of the derivative where it is the same at each parameter. Zero tells the callers to
// integrate instead. For a helix the turn and the rise are perpendicular: radius 3 and a rise of 4
// per radian give 5.
double GCurve::constantSpeed() const {
  switch (m_type) {
    case CurveType::Line:
      return 1;
    case CurveType::Arc:
    case CurveType::CylindricalHelix:
      return std::hypot(vecLength(m_cosine), vecLength(m_linear));
    default:
      return 0;
  }
}

double GCurve::approxLength() const { return exactLengthSlowlyComputed(); }

double GCurve::exactLengthSlowlyComputed(double t0, double t1) const {
  // The order of t0 and t1 does not matter; the result is never negative.
  if (const double speed = constantSpeed()) return speed * std::abs(t1 - t0);
  // Gauss-Legendre with five nodes, on parts short enough for the last digits.
  constexpr std::array<std::array<double, 2>, 5> rule{{{0, 128. / 225},
                                                       {0.5384693101056831, 0.47862867049936647},
                                                       {-0.5384693101056831, 0.47862867049936647},
                                                       {0.906179845938664, 0.23692688505618908},
                                                       {-0.906179845938664, 0.23692688505618908}}};
  constexpr int partsOfPiece = 32;
  // The rule is accurate on smooth stretches, so no part may reach across a break between pieces.
  const std::vector<double> pieces = smoothPieces(std::min(t0, t1), std::max(t0, t1));
  double length = 0;
  for (std::size_t piece = 0; piece + 1 < pieces.size(); ++piece) {
    // Half the width of a part, whose centre lies at 2 * part + 1 halves from the start of the
    // piece. A piece of 64 gives half = 1, so part 3 has its centre at 7 and its nodes within
    // 6..8. The weights add up to 2, which makes weight * half cover the whole part.
    const double half = (pieces[piece + 1] - pieces[piece]) / partsOfPiece / 2;
    for (int part = 0; part < partsOfPiece; ++part)
      for (const auto& [node, weight] : rule)
        length += weight * half * vecLength(derivative(pieces[piece] + half * (2 * part + 1 + node), 1));
  }
  return length;
}

bool GCurve::isTooShort(double tolerance) const {
  // An unbounded line has no length to compare.
  const bool endless = m_type == CurveType::Line && !m_bound;
  return !endless && approxLength() < tolerance;
}

bool GCurve::isDegenerate(double tolerance) const { return isTooShort(tolerance); }

std::optional<double> GCurve::findNextParamGivenDist(double t, double distance, bool forward, double tolerance) const {
  const double sense = forward ? 1 : -1;
  if (const double speed = constantSpeed()) {
    // Distance over speed is the step in the parameter: 3 along an arc of radius 2 is 1.5 radians.
    // Lines, and curves without bounds, are not checked against an end.
    const double next = t + sense * distance / speed;
    if (m_type == CurveType::Line || !m_bound) return next;
    // The tolerance is a length and has to be divided by the speed to compare parameters. A result
    // just past an end is then pulled back onto it.
    if (next < m_start - tolerance / speed || next > m_end + tolerance / speed) return {};
    return std::clamp(next, m_start, m_end);
  }
  const double end = forward ? m_end : m_start;
  const auto missing = [&](double next) { return exactLengthSlowlyComputed(t, next) - distance; };
  // Negative when the curve ends before the distance is used up. A t already beyond the end has no
  // length left, though the unsigned integral would report some, so the full distance counts as
  // missing.
  const double atEnd = (end - t) * sense < 0 ? -distance : missing(end);
  if (atEnd < -tolerance) return {};
  // A shortfall within the tolerance gives the end itself. Otherwise the function is at most 0 at
  // t and positive at the end, which brackets the root.
  return atEnd <= 0 ? end : findRoot(missing, t, end);
}

std::optional<double> GCurve::findNextParamGiven3dDistFromAPoint(double t0, const XYZ& point, double distance,
                                                                 bool forward) const {
  const double sense = forward ? 1 : -1, end = forward ? m_end : m_start;
  if (m_type == CurveType::Line) {
    // Relies on a direction of unit length. The sphere round the point cuts the line at equal
    // steps from the foot: a point 3 away and a distance of 5 leave 25 - 9 = 16, so foot - 4 and
    // foot + 4. A negative rest means that the sphere misses the line.
    const double foot = vecDot(point - m_origin, m_linear);
    const double halfSqr = distance * distance - vecDistSqr(point, evaluate(foot));
    if (halfSqr < 0) return {};
    // The nearer crossing in the direction of travel is tried first, and one at t0 itself is
    // passed over.
    for (const double t : {foot - sense * std::sqrt(halfSqr), foot + sense * std::sqrt(halfSqr)})
      if ((t - t0) * sense > almostZero && (!m_bound || (end - t) * sense >= -almostZero)) return t;
    return {};
  }
  constexpr double step = pi / 64;
  const auto beyond = [&](double t) { return vecDist(point, evaluate(t)) - distance; };
  // t0 itself may lie at the distance: start just behind it.
  double t = t0 + sense * almostZero, before = beyond(t);
  while ((end - t) * sense > 0) {
    const double next = (end - t) * sense > step ? t + sense * step : end, now = beyond(next);
    // Zero counts as outside. A step that ends exactly at the distance is thus caught here when
    // coming from inside, and in the next step when going in.
    if ((before < 0) != (now < 0)) return findRoot(beyond, t, next);
    t = next;
    before = now;
  }
  // Without a change of sign the end still counts if it lies at the distance, unless the search
  // began there.
  return std::abs(before) <= almostZero && std::abs(end - t0) > almostZero ? std::optional(end) : std::nullopt;
}

Outline GCurve::computeSegmentBBox(double t0, double t1) const {
  if (t0 > t1) std::swap(t0, t1);
  Outline box;
  box.grow(evaluate(t0));
  box.grow(evaluate(t1));
  if (m_type == CurveType::Line) return box;
  // A coordinate has its extremes where linear + size*cos(t - shift) = 0; of each family of turns the first and the
  // last one reach farthest.
  for (double XYZ::*axis : {&XYZ::x, &XYZ::y, &XYZ::z}) {
    const double linear = m_linear.*axis, cosine = m_cosine.*axis, sine = m_sine.*axis;
    const double size = std::hypot(cosine, sine);
    // The steady part outweighs the swing, so the coordinate has no turning point inside and the
    // ends suffice. This also keeps a size of zero out of the division below.
    if (size <= std::abs(linear)) continue;
    // For cosine 2 and the rest 0, shift is -pi/2 and half is pi/2, so the angles are 0 and -pi,
    // where the coordinate is 2 and -2.
    const double shift = std::atan2(-cosine, sine), half = std::acos(-linear / size);
    for (const double angle : {shift + half, shift - half}) {
      // Moves the angle by whole turns into the range. For pi/2..3pi/2 the angle 0 becomes 2pi and
      // is skipped, while -pi becomes pi both as first and as last.
      const double first = angle + twoPi * std::ceil((t0 - angle) / twoPi);
      const double last = angle + twoPi * std::floor((t1 - angle) / twoPi);
      if (first > t1) continue;
      box.grow(evaluate(first));
      box.grow(evaluate(last));
    }
  }
  return box;
}

Outline GCurve::computeOwnOutline(const Trf& placement) const {
  if (placement == Trf()) return computeBBox();
  Owner<GCurve> placed = copy();
  // An Err counts as true on failure, so this is the case where the curve could take the
  // placement. Otherwise the terms of its formula are placed one by one, which an affine map
  // allows.
  if (!placed->transform(placement)) return placed->computeBBox();
  // The image of a circle is an ellipse.
  return fromFormula(CurveType::EllipticalArc, placement.transformPoint(m_origin), placement.transformVector(m_linear),
                     placement.transformVector(m_cosine), placement.transformVector(m_sine), m_start, m_end)
      ->computeBBox();
}

std::vector<double> GCurve::tessellate(double chordTolerance) const {
  if (m_type == CurveType::Line) return {m_start, m_end};
  // The chord over a step h errs by at most h^2/8 times the second derivative. That of the formula is never longer than
  // the longer half axis; that of a spline is greatest at an end of a piece.
  const double a = vecLengthSqr(m_cosine), b = vecLengthSqr(m_sine), ab = vecDot(m_cosine, m_sine);
  // Holds for half axes that are not perpendicular too. Perpendicular ones of 3 and 2 give (9 + 4
  // + 5) / 2 = 9, so 3.
  const double longerHalfAxis = std::sqrt((a + b + std::hypot(a - b, 2 * ab)) / 2);
  const std::vector<double> pieces = smoothPieces(m_start, m_end);
  std::vector<double> params{m_start};
  for (std::size_t piece = 0; piece + 1 < pieces.size(); ++piece) {
    const double from = pieces[piece], span = pieces[piece + 1] - from;
    const double bend = m_type == CurveType::HermiteSpline
                            ? std::max(vecLength(derivative(from, 2)), vecLength(derivative(from + span, 2)))
                            : longerHalfAxis;
    constexpr double widestStep = pi / 4, finestTolerance = 1e-9;
    // The error bound above solved for h. Radius 2 and tolerance 0.01 give a step of 0.2, so half
    // a turn takes 16 chords. The lower limits avoid a zero step and a division by zero.
    const double step = std::sqrt(8 * std::max(chordTolerance, finestTolerance) / std::max(bend, almostZero));
    const int count = std::max(1, static_cast<int>(std::ceil(span / std::min(step, widestStep))));
    for (int i = 1; i < count; ++i) params.push_back(from + span * i / count);
    // Pushed as it is, not computed, so that breaks and the end of the curve are met without
    // rounding.
    params.push_back(pieces[piece + 1]);
  }
  return params;
}

// Gives 1 for a curve on a line, 2 for one in a plane and 3 otherwise, judged by samples. The
// direction goes to the sample farthest from the start, since the end of a closed curve would give
// none; the normal comes from the sample farthest off that direction.
int GCurve::findAffineSpan() const {
  const std::vector<double> params = tessellate(vertexTolerance);
  const XYZ start = getEnd(0);
  XYZ direction, normal;
  for (const double t : params) {
    const XYZ v = evaluate(t) - start;
    if (vecLengthSqr(v) > vecLengthSqr(direction)) direction = v;
  }
  for (const double t : params) {
    const XYZ across = vecCross(asUnitOrZero(direction), evaluate(t) - start);
    if (vecLengthSqr(across) > vecLengthSqr(normal)) normal = across;
  }
  if (m_type == CurveType::Line || vecLength(normal) <= almostZero) return 1;
  const XYZ unit = asUnitOrZero(normal);
  const bool planar = std::all_of(params.begin(), params.end(),
                                  [&](double t) { return std::abs(vecDot(unit, evaluate(t) - start)) <= almostZero; });
  return planar ? 2 : 3;
}
