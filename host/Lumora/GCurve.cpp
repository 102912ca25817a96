/*
 * Evaluates, bounds, copies and changes curves through one formula of four vectors and a raw
 * parameter range. The public evaluators turn a normalised parameter into a raw one and then call
 * the virtual derivative(), which a class with data of its own can replace. Changes to the
 * geometry adjust vectors and range together, so that the formula keeps its conditions, such as
 * the unit direction of a line. Searches pass their raw results through settleParam, which gives
 * one parameter for each point of a closed curve.
 */
#include "Lumora/GCurve.h"

#include "Lumora/GHermiteSpline.h"
#include "Tarvek/ADDTable.h"
#include "Tarvek/Vectors.h"

// Who walks along a round curve takes time for each turn.
static void checkTurnsAfterLoad(GCurve& curve) {
  constexpr double largestAngle = 1e4;
  const bool isRound = curve.curveType() != CurveType::Line && curve.curveType() != CurveType::HermiteSpline;
  // The angles themselves are limited, not the sweep: 20000..20001 is refused although it is less
  // than a turn.
  if (isRound && std::max(std::abs(curve.getEndParam(0)), std::abs(curve.getEndParam(1))) > largestAngle)
    throwCorruptData("a curve with too many turns");
}

// The kind is stored with the name of the class.
RUNTIME_CLASS_IMPL(GCurve, 1, makeADDEntry("m_bound", &Self::m_bound), makeADDEntry("m_id", &Self::m_id),
                   makeADDEntry("m_start", &Self::m_start, Measure::Place),
                   makeADDEntry("m_end", &Self::m_end, Measure::Place), makeADDEntry("m_origin", &Self::m_origin),
                   makeADDEntry("m_linear", &Self::m_linear), makeADDEntry("m_cosine", &Self::m_cosine),
                   makeADDEntry("m_sine", &Self::m_sine), afterLoad(&checkTurnsAfterLoad))

Owner<GCurve> GCurve::copy() const {
  // The kind selects the class to copy, so m_type must agree with the object's real class, or the
  // casts are invalid.
  switch (m_type) {
    case CurveType::Line:
      return makeOwner<GLine>(static_cast<const GLine&>(*this));
    case CurveType::Arc:
      return makeOwner<GArc>(static_cast<const GArc&>(*this));
    case CurveType::EllipticalArc:
      return makeOwner<GEllipticalArc>(static_cast<const GEllipticalArc&>(*this));
    case CurveType::CylindricalHelix:
      return makeOwner<GCylindricalHelix>(static_cast<const GCylindricalHelix&>(*this));
    case CurveType::HermiteSpline:
      break;
  }
  return cloneAs(*this);
}

// Values are stored as given: the caller must pass start <= end and, for a line, a unit vector as
// linear. A spline gives null, since these vectors cannot describe it.
Owner<GCurve> GCurve::fromFormula(CurveType type, const XYZ& origin, const XYZ& linear, const XYZ& cosine,
                                  const XYZ& sine, double start, double end, bool bound, const GCurve* source) {
  Owner<GCurve> curve;
  switch (type) {
    case CurveType::Line:
      curve = makeOwner<GLine>();
      break;
    case CurveType::Arc:
      curve = makeOwner<GArc>();
      break;
    case CurveType::EllipticalArc:
      curve = makeOwner<GEllipticalArc>();
      break;
    case CurveType::CylindricalHelix:
      curve = makeOwner<GCylindricalHelix>();
      break;
    case CurveType::HermiteSpline:
      return nullptr;
  }
  curve->m_origin = origin;
  curve->m_linear = linear;
  curve->m_cosine = cosine;
  curve->m_sine = sine;
  curve->m_start = start;
  curve->m_end = end;
  curve->m_bound = bound;
  if (source) {
    curve->assignGInfo(*source);
    curve->setElementId(source->getElementId());
    curve->m_id = source->m_id;
  }
  return curve;
}

// The kind is not taken over either, so both curves should be of the same one.
void GCurve::assignGeometryAndTag(const GCurve& other) {
  assignGInfo(other);
  m_bound = other.m_bound;
  m_start = other.m_start;
  m_end = other.m_end;
  m_origin = other.m_origin;
  m_linear = other.m_linear;
  m_cosine = other.m_cosine;
  m_sine = other.m_sine;
}

// Parameters

bool GCurve::isValid() const {
  const XYZ start = getEnd(0), end = getEnd(1);
  // One NaN or infinity among the terms makes the whole sum non-finite, so a single test covers
  // them all.
  const double sum = m_start + m_end + start.x + start.y + start.z + end.x + end.y + end.z;
  return std::isfinite(sum) && m_start <= m_end;
}

void GCurve::setEndParam(int end, double param) {
  (end ? m_end : m_start) = param;
  m_bound = true;
}

void GCurve::boundCurve(double a, double b) {
  m_start = std::min(a, b);
  m_end = std::max(a, b);
  m_bound = true;
}

Err GCurve::boundCurve_(double a, double b) {
  // Written as a negation so that NaN fails too; the curve is then left as it was.
  if (!(b > a)) return ErrCode::badArgument;
  boundCurve(a, b);
  return ErrCode::ok;
}

// An empty range gives 0 instead of a division by zero.
double GCurve::normalisedParam(double raw) const { return m_end == m_start ? 0 : (raw - m_start) / (m_end - m_start); }

bool GCurve::isParamWithin(double param, int* end) const {
  const auto at = [&](double bound) { return m_bound && std::abs(param - bound) <= almostZero; };
  // When both ends coincide the start is reported. An unbounded curve has no ends and gives -1.
  if (end) *end = at(m_start) ? 0 : at(m_end) ? 1 : -1;
  return !m_bound || (param >= m_start - almostZero && param <= m_end + almostZero);
}

bool GCurve::isParamCyclic(double* period) const {
  // A helix is not cyclic: a turn later it is at another height.
  if (m_type != CurveType::Arc && m_type != CurveType::EllipticalArc) return false;
  if (period) *period = twoPi;
  return true;
}

double GCurve::settleParam(double raw) const {
  constexpr double endTolerance = 1e-7;
  if (isParamCyclic()) {
    const double windowStart = (m_start + m_end) / 2 - pi;
    // Whole turns bring the angle into the window. For the range 3..4 it starts at about 0.36, so
    // -3 becomes about 3.28, inside the range. An angle already in the window is left alone and
    // picks up no rounding.
    if (raw < windowStart || raw >= windowStart + twoPi) raw -= twoPi * std::floor((raw - windowStart) / twoPi);
    // The seam of a full circle is its start.
    if (m_end - m_start >= twoPi - almostZero && std::abs(raw - m_end) <= endTolerance) return m_start;
  } else if (!m_bound) {
    return raw;
  }
  if (std::abs(raw - m_start) <= endTolerance) return m_start;
  if (std::abs(raw - m_end) <= endTolerance) return m_end;
  return raw;
}

// Evaluation

XYZ GCurve::derivative(double t, int order) const {
  const XYZ straight = order == 0 ? m_origin + m_linear * t : order == 1 ? m_linear : XYZ();
  if (m_type == CurveType::Line) return straight;
  const double c = std::cos(t), s = std::sin(t);
  const XYZ round = order == 1 ? m_sine * c - m_cosine * s : m_cosine * c + m_sine * s;
  // The second derivative of the round part is the part itself negated, so order 2 reuses the sum
  // of order 0; the straight part has none.
  return order == 2 ? -round : straight + round;
}

XYZ GCurve::evaluate(double param, bool normalised) const {
  return derivative(normalised ? rawParam(param) : param, 0);
}

XYZ GCurve::firstDerivative(double param, bool normalised) const {
  // The chain rule: a normalised parameter covers the whole range in one unit, so a line of length
  // 5 gives a vector of length 5. The second derivative takes the factor squared.
  return normalised ? derivative(rawParam(param), 1) * (m_end - m_start) : derivative(param, 1);
}

XYZ GCurve::secondDerivative(double param, bool normalised) const {
  const double scale = normalised ? m_end - m_start : 1;
  return derivative(normalised ? rawParam(param) : param, 2) * (scale * scale);
}

XYZ GCurve::unitTangent(double param, bool normalised) const {
  return asUnitOrZero(derivative(normalised ? rawParam(param) : param, 1));
}

void GCurve::evaluate(double param, bool normalised, XYZ* point, XYZ* first, XYZ* second, XYZ* tangent) const {
  if (point) *point = evaluate(param, normalised);
  if (first) *first = firstDerivative(param, normalised);
  if (second) *second = secondDerivative(param, normalised);
  if (tangent) *tangent = unitTangent(param, normalised);
}

// Changes

void GCurve::flip() {
  // Putting -t into the formula changes the sign of linear and sine only. The range 1..3 becomes
  // -3..-1, and the new start is the old end. The normal of an arc turns over with its sine.
  m_linear = -m_linear;
  m_sine = -m_sine;
  m_start = -std::exchange(m_end, -m_start);
}

void GCurve::move(const XYZ& vector) { m_origin += vector; }

Err GCurve::transform(const Trf& trf) {
  const XYZ linear = trf.transformVector(m_linear), cosine = trf.transformVector(m_cosine),
            sine = trf.transformVector(m_sine);
  const double scale = m_type == CurveType::Line ? vecLength(linear) : 1;
  const bool isRound = m_type == CurveType::Arc || m_type == CurveType::CylindricalHelix;
  const bool staysRound = doublesAlmostEqual(vecLength(cosine), vecLength(sine)) && vecsAreOrthogonal(cosine, sine) &&
                          vecsAreOrthogonal(linear, cosine) && vecsAreOrthogonal(linear, sine);
  const bool vanishes = m_type == CurveType::Line ? scale < almostZero : vecLength(vecCross(cosine, sine)) == 0;
  // All tests come before the first assignment, so a refused transform leaves the curve untouched.
  // A circle or helix must keep equal vectors at right angles; an elliptical arc takes any map
  // that does not flatten it.
  if (vanishes || (isRound && !staysRound)) return ErrCode::notApplicable;
  m_origin = trf.transformPoint(m_origin);
  // A line's parameter is a length, so the stretch goes into the range: doubled in size, 1..3
  // becomes 2..6. Other kinds have scale 1 and keep their angles.
  m_linear = linear / scale;
  m_cosine = cosine;
  m_sine = sine;
  m_start *= scale;
  m_end *= scale;
  return ErrCode::ok;
}

Owner<GCurve> GCurve::offset(double distance, const XYZ& normal) const {
  if (m_type == CurveType::HermiteSpline) return nullptr;
  Owner<GCurve> result = copy();
  if (m_type == CurveType::Line) {
    XYZ side;
    if (!vecCrossUnit(m_linear, normal, side)) return nullptr;
    result->move(side * distance);
    return result;
  }
  // An arc on a slope is a circle in plan: its offset is one too, on the same slope.
  const bool lifted = m_type == CurveType::EllipticalArc;
  const XYZ cosine = lifted ? vecDecompose(m_cosine, normal).across : m_cosine;
  const XYZ sine = lifted ? vecDecompose(m_sine, normal).across : m_sine;
  const double radius = vecLength(cosine), turn = vecDot(vecCross(cosine, sine), normal);
  // The curve must be a circle seen along the normal and not stand on edge. A radius of 0 fails
  // here too, before the division below.
  if (std::abs(turn) <= almostZero * radius * radius || !doublesAlmostEqual(radius, vecLength(sine)) ||
      !vecsAreOrthogonal(cosine, sine))
    return nullptr;
  // Right is outwards for a counter-clockwise curve: radius 5 and distance 2 give 7, or 3 when
  // clockwise.
  const double newRadius = radius + (turn > 0 ? distance : -distance);
  if (newRadius <= almostZero) return nullptr;
  // The original vectors are scaled, not their plan images, which keeps the slope and the angles.
  result->m_cosine *= newRadius / radius;
  result->m_sine *= newRadius / radius;
  return result;
}
