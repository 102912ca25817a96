/*
 * Finds where two curves meet and whether two curves are the same one, from formulas with an
 * origin, a linear part and the vectors of cosine and sine. meetCarriers() sorts the pair by kind,
 * so that each routine sees one order only. Most routines offer candidate parameters on one curve,
 * and partners() keeps those where the other curve really passes; they may therefore offer too
 * many. No result means that the pair is not decided here, while an empty list means that no
 * single meeting points were found.
 */
#include "Orbisk/Carrier.h"

#include <algorithm>

#include "Tarvek/Vectors.h"

namespace {
// A line that passes a circle this near to its rim touches it once.
constexpr double touchTolerance = 1e-9;
constexpr double parallelTolerance = 1e-8;  // sine of the angle

using Params = std::vector<double>;
using Pairs = std::vector<ParamPair>;

// Coordinates of a point in the plane of a conic, in which the conic is the unit circle.
struct UnitCircleFrame {
  XYZ toU, toV;

  explicit UnitCircleFrame(const Carrier& conic) {
    const double aa = vecLengthSqr(conic.cosine), bb = vecLengthSqr(conic.sine), ab = vecDot(conic.cosine, conic.sine);
    // Zero when the two vectors are parallel; meetCarriers() turns such conics away first. With
    // cosine (2, 0, 0) and sine (0, 1, 0) it is 4, toU becomes (0.5, 0, 0), and the point (2, 0,
    // 0) gets u = 1.
    const double det = aa * bb - ab * ab;
    toU = (bb * conic.cosine - ab * conic.sine) / det;
    toV = (aa * conic.sine - ab * conic.cosine) / det;
  }
  UV operator()(const XYZ& vector) const { return {vecDot(vector, toU), vecDot(vector, toV)}; }
};

bool isFlatConic(const Carrier& c) {
  // An ellipse squeezed to a segment. The bound grows with the squared size, so the scale of the
  // drawing does not matter.
  return vecLength(vecCross(c.cosine, c.sine)) <= almostZero * (vecLengthSqr(c.cosine) + vecLengthSqr(c.sine));
}

double size(const Carrier& conic) { return std::max(vecLength(conic.cosine), vecLength(conic.sine)); }

// Keeps those parameters on a at which b passes.
Pairs partners(const Carrier& a, const Params& onA, const Carrier& b) {
  // The parameter on b is only that of the point's projection, so the distance has to be measured
  // before the pair counts.
  Pairs result;
  for (const double t : onA) {
    const XYZ point = a.at(t);
    const double onB = b.paramOf(point);
    if (vecDist(b.at(onB), point) <= meetingTolerance) result.push_back({t, onB});
  }
  return result;
}

Params lineOnLine(const Carrier& a, const Carrier& b) {
  const XYZ across = vecCross(a.linear, b.linear);
  const double sqr = vecLengthSqr(across);
  // Parallel lines have no single meeting point, and lines that coincide give none either.
  if (sqr <= parallelTolerance * parallelTolerance * vecLengthSqr(a.linear) * vecLengthSqr(b.linear)) return {};
  // The place on a that is nearest to b. For skew lines there is one too, which partners() then
  // rejects. The x axis and an upright line through (3, -1, 0) along y give 3.
  return {tripleProduct(b.origin - a.origin, b.linear, across) / sqr};
}

// Parameters on the line.
Params lineOnConic(const Carrier& line, const Carrier& conic) {
  const XYZ normal = conic.normal();
  const double steepness = vecDot(line.linear, normal);
  // At more than 30 degrees to the plane the line has one clear crossing point. A flatter line
  // would make this division inexact, so it is met with the conic inside the plane instead.
  if (std::abs(steepness) > 0.5 * vecLength(line.linear))
    return {vecDot(conic.origin - line.origin, normal) / steepness};
  const UnitCircleFrame frame(conic);
  const UV p = frame(line.origin - conic.origin), d = frame(line.linear);
  const double dd = d.u * d.u + d.v * d.v;
  // No direction is left in the plane.
  if (dd == 0) return {};
  const double middle = -(p.u * d.u + p.v * d.v) / dd;
  const double offset = (p.u * d.v - p.v * d.u) * (p.u * d.v - p.v * d.u) / dd;  // squared distance from the centre
  // Near the rim 1 - d * d is about 2 * (1 - d), so this bound is a gap of touchTolerance at the
  // true size. A line that misses the conic also ends here, and its middle fails in partners().
  if (1 - offset <= 2 * touchTolerance / size(conic)) return {middle};
  const double half = std::sqrt((1 - offset) / dd);
  return {middle - half, middle + half};
}

Params circleOnCircle(const Carrier& a, const Carrier& b) {
  const XYZ normal = a.normal(), toB = vecDecompose(b.origin - a.origin, normal).across;
  const double ra = vecLength(a.cosine), rb = vecLength(b.cosine), distance = vecLength(toB);
  // Circles about one centre either coincide or do not meet.
  if (distance <= almostZero) return {};
  const XYZ along = toB / distance, side = vecCross(normal, along);
  // The foot is where the common chord crosses the line of centres, measured from a. Radii 5 and 5
  // at distance 6 give the foot 3 and the squared height 2 * 8 = 16, so points 4 to either side.
  const double foot = (distance + (ra - rb) * (ra + rb) / distance) / 2, heightSqr = (ra - foot) * (ra + foot);
  // The circles touch or do not meet, and one candidate is enough. For radii 1 and 3 at distance 2
  // the foot is -1: a touches b from within, on the side away from b's centre.
  if (heightSqr <= 2 * touchTolerance * std::min(ra, rb))
    return {a.paramOf(a.origin + along * std::copysign(ra, foot))};
  const double height = std::sqrt(heightSqr);
  return {a.paramOf(a.origin + along * foot + side * height), a.paramOf(a.origin + along * foot - side * height)};
}

// Two conics in one plane: in b's frame a's distance from the unit circle is a wave with at most four extremes, between
// which it is monotone.
Params conicOnConic(const Carrier& a, const Carrier& b) {
  const UnitCircleFrame frame(b);
  const UV o = frame(a.origin - b.origin), c = frame(a.cosine), s = frame(a.sine);
  const auto value = [&](double t) {
    const double x = std::cos(t), y = std::sin(t), u = o.u + c.u * x + s.u * y, v = o.v + c.v * x + s.v * y;
    return u * u + v * v - 1;
  };
  // Half the derivative of value(); only its sign and its zeros are used.
  const auto slope = [&](double t) {
    const double x = std::cos(t), y = std::sin(t);
    return (o.u + c.u * x + s.u * y) * (s.u * x - c.u * y) + (o.v + c.v * x + s.v * y) * (s.v * x - c.v * y);
  };
  constexpr int samples = 48;
  Params extremes;
  // An extreme is found where the slope changes sign between neighbouring samples.
  for (int i = 0; i < samples; ++i) {
    const double t0 = twoPi * i / samples, t1 = twoPi * (i + 1) / samples;
    if ((slope(t0) < 0) != (slope(t1) < 0)) extremes.push_back(findRoot(slope, t0, t1));
  }
  Params result;
  const double touching = 2 * meetingTolerance / size(b);
  for (std::size_t i = 0; i < extremes.size(); ++i) {
    // The last stretch runs over the full turn to the first extreme, so the whole conic is
    // covered.
    const double t0 = extremes[i], t1 = i + 1 < extremes.size() ? extremes[i + 1] : extremes[0] + twoPi;
    const double from = value(t0), to = value(t1);
    // An extreme this close to the rim is a touch and counts once. The stretch that ends at such
    // an extreme looks for no root, because the next stretch records the touch.
    if (std::abs(from) <= touching)
      result.push_back(t0);
    else if (std::abs(to) > touching && (from < 0) != (to < 0))
      result.push_back(findRoot(value, t0, t1));
  }
  return result;
}

// Where the planes of two conics cross.
Carrier crossingLine(const Carrier& a, const Carrier& b, const XYZ& direction) {
  // Goes from a's centre within a's plane, square to the crossing line, until b's plane is
  // reached. The planes must not be parallel, for then the divisor is 0.
  const XYZ normalB = b.normal(), inA = vecCross(direction, a.normal());
  const double way = vecDot(b.origin - a.origin, normalB) / vecDot(inA, normalB);
  return Carrier(GLine::unbounded(a.origin + inA * way, direction));
}

Pairs meetConics(const Carrier& a, const Carrier& b) {
  const XYZ across = vecCross(a.normal(), b.normal());
  // Conics in different planes can meet only on the line where the planes cross.
  if (vecLength(across) > 1e-7) {
    const Carrier line = crossingLine(a, b, asUnitOrZero(across));
    Params onA;
    for (const double t : lineOnConic(line, a)) onA.push_back(a.paramOf(line.at(t)));
    return partners(a, onA, b);
  }
  // Planes that are parallel but apart come here too; partners() drops what they yield.
  return partners(a, a.isCircle() && b.isCircle() ? circleOnCircle(a, b) : conicOnConic(a, b), b);
}

// The turns of a helix that count: those of its range, with half a turn more at both ends.
Interval countedTurns(const Carrier& helix) { return {helix.range.start - pi, helix.range.end + pi}; }

Pairs meetAxisParallel(const Carrier& line, const Carrier& helix) {
  Pairs result;
  const Interval turns = countedTurns(helix);
  // The line stands over one point of the circle that the helix draws along its axis, so the helix
  // passes it once in each turn at this angle.
  const double angle = helix.across(helix.normal()).paramOf(line.origin);
  // Starts with the first such turn in the range: for the angle 1 and a start at 10 that is 1 + 2
  // * 6.283 = 13.57.
  for (double t = angle + twoPi * std::ceil((turns.start - angle) / twoPi); t <= turns.end; t += twoPi) {
    const XYZ point = helix.at(t);
    const double onLine = line.paramOf(point);
    if (vecDist(line.at(onLine), point) <= meetingTolerance) result.push_back({onLine, t});
  }
  return result;
}

// Two helices on one cylinder: at each whole turn between their angles the heights agree at most once.
Pairs meetCoaxialHelices(const Carrier& a, const Carrier& b) {
  const XYZ axis = a.normal();
  // -1 when b turns the other way about the axis, so that its angles count backwards on a.
  const double sense = vecDot(axis, b.normal()) > 0 ? 1 : -1;
  const double riseA = vecDot(a.linear, axis), riseB = vecDot(b.linear, axis);
  const double lift = vecDot(b.origin - a.origin, axis);
  const double phase = a.across(axis).paramOf(b.origin + b.cosine);  // a's angle where b's is 0
  // At equal angles onA = sense * onB + angle, and equal heights mean riseA * onA = lift + riseB *
  // onB. Solved for onB this is the divisor. With rises 1 and -1, no lift and the angle 6.283, onB
  // is -3.14 and onA 3.14.
  const double closing = riseA * sense - riseB;
  // With equal pitch the heights keep their difference, so the helices run side by side or
  // coincide, and no single point can be named.
  if (std::abs(closing) <= almostZero) return {};
  Pairs result;
  const Interval turnsA = countedTurns(a), turnsB = countedTurns(b);
  // The bounds on the whole turns follow from the ranges of both helices. Since they are only an
  // outer limit, each solution is checked again below.
  const double last = turnsA.end - phase - std::min(sense * turnsB.start, sense * turnsB.end);
  const double first = turnsA.start - phase - std::max(sense * turnsB.start, sense * turnsB.end);
  for (double turn = std::ceil(first / twoPi); turn * twoPi <= last; ++turn) {
    const double angle = phase + turn * twoPi, onB = (lift - riseA * angle) / closing;
    const double onA = sense * onB + angle;
    if (onB >= turnsB.start && onB <= turnsB.end && onA >= turnsA.start && onA <= turnsA.end)
      result.push_back({onA, onB});
  }
  return result;
}

std::optional<Pairs> meetHelix(const Carrier& other, const Carrier& helix) {
  const XYZ axis = helix.normal();
  // Seen along its axis the helix is a circle. Dropping the part along the axis leaves the
  // parameters as they are, so what is found in the flat holds in space.
  const Carrier round = helix.across(axis), flat = other.across(axis);
  if (other.type == CurveType::CylindricalHelix) {
    // Helices on different cylinders are not decided here.
    if (!mapSameCarrier(flat, round)) return {};
    return meetCoaxialHelices(other, helix);
  }
  if (other.isStraight()) {
    // Along the axis the line shrinks to a point, so the heights have to be compared instead.
    if (vecLength(flat.linear) <= almostZero) return meetAxisParallel(other, helix);
    return partners(other, lineOnConic(flat, round), helix);
  }
  if (!other.isConic() || isFlatConic(flat)) return {};
  const double rise = vecDot(helix.linear, axis);
  // The conic lies on the cylinder of the helix. A level circle is met once, where the helix
  // reaches its height; a tilted ellipse, or a helix without rise, is left undecided.
  if (mapSameCarrier(flat, round)) {
    const bool isLevel = vecLength(vecCross(other.normal(), axis)) <= almostZero;
    if (!isLevel || std::abs(rise) <= almostZero) return {};
    return partners(other, {other.paramOf(helix.at(vecDot(other.origin - helix.origin, axis) / rise))}, helix);
  }
  Params onOther;
  for (const ParamPair& pair : meetConics(flat, round)) onOther.push_back(pair.a);
  return partners(other, onOther, helix);
}

// Orders the kinds for the choice of a routine: meetCarriers() swaps its curves until the first
// has the lower rank. Rank 3 gets no result anywhere.
int rank(const Carrier& c) {
  return c.isStraight() ? 0 : c.isConic() ? 1 : c.type == CurveType::CylindricalHelix ? 2 : 3;
}

std::optional<CarrierMap> mapSameLine(const Carrier& a, const Carrier& b, double tolerance) {
  const double sizeA = vecLength(a.linear), sizeB = vecLength(b.linear);
  if (sizeA <= almostZero || sizeB <= almostZero) return {};
  const auto length = [](const Carrier& c, double size) { return c.bound ? c.range.length() * size : HUGE_VAL; };
  const double lengthA = length(a, sizeA), lengthB = length(b, sizeB);
  if (std::min(lengthA, lengthB) <= tolerance) return {};  // a point has no direction
  // The longer one decides, for its direction is the more exact one.
  const Carrier &guide = lengthA >= lengthB ? a : b, &other = lengthA >= lengthB ? b : a;
  // Two ends are checked against the guide when the other line is bounded, so its direction may be
  // less exact. An unbounded one has only its start to check, and there the direction must decide.
  const double bend = other.bound ? 1e-6 : almostZero;
  if (vecLength(vecCross(a.linear, b.linear)) > bend * sizeA * sizeB) return {};
  const auto isOnGuide = [&](double t) {
    const XYZ point = other.at(t);
    return vecDist(guide.at(guide.paramOf(point)), point) <= tolerance;
  };
  if (!isOnGuide(other.range.start) || (other.bound && !isOnGuide(other.range.end))) return {};
  CarrierMap map;
  // Steps on a for one step on b: with linear parts of length 1 and 2 that point opposite ways it
  // is -2. The shift then makes the start of b fit.
  map.factor = std::copysign(sizeB / sizeA, vecDot(a.linear, b.linear));
  map.shift = a.paramOf(b.at(b.range.start)) - map.factor * b.range.start;
  return map;
}

std::optional<CarrierMap> mapSameRound(const Carrier& a, const Carrier& b, double tolerance) {
  const XYZ normalA = a.normal(), normalB = b.normal();
  CarrierMap map;
  map.factor = vecDot(normalA, normalB) > 0 ? 1 : -1;
  const bool isHelix = !a.isConic();
  // A helix that is run backwards about its axis must also climb backwards, hence the factor. Its
  // origin may lie anywhere along the axis, as the shift makes up for that.
  if (isHelix && (vecDist(a.linear * map.factor, b.linear) > tolerance ||
                  vecLength(vecDecompose(b.origin - a.origin, normalA).across) > tolerance))
    return {};
  if (!isHelix && vecDist(a.origin, b.origin) > tolerance) return {};
  // The same places at b's angles 0 and a quarter turn, and at opposite points: the two curves are one.
  const XYZ start = b.at(0), quarter = b.at(pi / 2);
  map.shift = a.paramOf(start);
  if (vecDist(a.at(map.toA(0)), start) > tolerance || vecDist(a.at(map.toA(pi / 2)), quarter) > tolerance) return {};
  // Only curves that come back to the same place repeat; a rising helix reaches each place once.
  if (!isHelix || vecLength(a.linear) <= almostZero) map.period = twoPi;
  return map;
}
}  // namespace

Carrier::Carrier(const GCurve& curve)
    : type(curve.curveType()),
      origin(curve.formulaOrigin()),
      linear(curve.formulaLinear()),
      cosine(curve.formulaCosine()),
      sine(curve.formulaSine()),
      range(curve.getEndParams()),
      bound(curve.isBound()) {}

Carrier Carrier::across(const XYZ& axis) const {
  const auto flat = [&](const XYZ& v) { return v - axis * vecDot(v, axis); };
  Carrier result = *this;
  result.origin = flat(origin);
  result.linear = flat(linear);
  result.cosine = flat(cosine);
  result.sine = flat(sine);
  // The remains of the linear part are cleared and the type is changed, so that the result is
  // treated as a conic and not as a helix of tiny rise.
  if (type == CurveType::CylindricalHelix && vecLength(result.linear) <= almostZero) {
    result.linear = {};
    result.type = CurveType::Arc;
  }
  return result;
}

bool Carrier::isCircle() const {
  // Goes by the vectors and not by the type, so an ellipse with equal, square half axes counts as
  // a circle.
  return isConic() && doublesAlmostEqual(vecLength(cosine), vecLength(sine)) && vecsAreOrthogonal(cosine, sine);
}

XYZ Carrier::at(double t) const {
  return isStraight() ? origin + linear * t : origin + linear * t + cosine * std::cos(t) + sine * std::sin(t);
}

double Carrier::paramOf(const XYZ& point) const {
  const XYZ v = point - origin;
  const double linearSqr = vecLengthSqr(linear);
  // A line without length has just one point, so any parameter will do.
  if (isStraight()) return linearSqr > 0 ? vecDot(v, linear) / linearSqr : 0;
  const UV p = UnitCircleFrame(*this)(v);
  const double angle = std::atan2(p.v, p.u);
  // The angle is known only up to whole turns, and on a helix the height tells which turn is
  // meant.
  return linearSqr > almostZero * almostZero ? putInRange(angle, vecDot(v, linear) / linearSqr, twoPi) : angle;
}

// Both vectors become units first, so the test for zero does not depend on the size of the conic.
// Lines have no normal and get zero.
XYZ Carrier::normal() const { return asUnitOrZero(vecCross(asUnitOrZero(cosine), asUnitOrZero(sine))); }

std::optional<std::vector<ParamPair>> meetCarriers(const Carrier& a, const Carrier& b) {
  // Swaps the curves for the call and swaps each pair back, so the caller finds the parameters in
  // his own order.
  if (rank(a) > rank(b)) {
    std::optional<Pairs> pairs = meetCarriers(b, a);
    if (pairs)
      for (ParamPair& pair : *pairs) std::swap(pair.a, pair.b);
    return pairs;
  }
  if (rank(b) == 3 || (a.isConic() && isFlatConic(a)) || (b.isConic() && isFlatConic(b))) return {};
  if (rank(b) == 2) return meetHelix(a, b);
  if (b.isStraight()) return partners(a, lineOnLine(a, b), b);
  return a.isStraight() ? partners(a, lineOnConic(a, b), b) : meetConics(a, b);
}

std::optional<CarrierMap> mapSameCarrier(const Carrier& a, const Carrier& b, double tolerance) {
  // Curves of different kinds are not compared, even where their shapes agree.
  if (rank(a) != rank(b) || rank(a) == 3) return {};
  return a.isStraight() ? mapSameLine(a, b, tolerance) : mapSameRound(a, b, tolerance);
}
