/*
 * Evaluates, projects onto and moves planes, upright cylinders and ruled surfaces, makes them from
 * curves, and finds where curves cross them. Both crossing functions choose a parameter range and
 * leave the work to meetings: straight lines on a plane or cylinder are solved directly, curves
 * whose distance is a Wave have their roots bracketed between its turning places, and the rest is
 * sampled.
 */
#include "Orbisk/Surface.h"

#include <limits>

#include "Lumora/CurveTools.h"
#include "Orbisk/CurveLoop.h"
#include "Orbisk/Plane.h"
#include "Tarvek/ADDTable.h"
#include "Tarvek/Vectors.h"

RUNTIME_CLASS_IMPL(Surface, 1, makeADDEntry("m_window", &Self::m_window))
RUNTIME_CLASS_IMPL(CylSurf, 1, makeADDEntry("m_base", &Self::m_base), makeADDEntry("m_xAxis", &Self::m_xAxis),
                   makeADDEntry("m_radius", &Self::m_radius, Measure::Place))
RUNTIME_CLASS_IMPL(RuledSurf, 1, makeADDEntry("m_a", &Self::m_a, Slots::Filled),
                   makeADDEntry("m_b", &Self::m_b, Slots::Filled))

Owner<Surface> Surface::copy() const { return cloneAs(*this); }

// Planes

SurfacePoint Plane::evaluate(const UV& uv) const {
  return {m_origin + m_xAxis * uv.u + vecCross(m_normal, m_xAxis) * uv.v, m_normal};
}

SurfaceProjection Plane::projectPntToSurf(const XYZ& point) const {
  const XYZ v = point - m_origin;
  const double height = vecDot(v, m_normal);
  return {{vecDot(v, m_xAxis), vecDot(v, vecCross(m_normal, m_xAxis))}, point - m_normal * height, std::abs(height)};
}

void Plane::transform(const Trf& trf) {
  // Both images are needed before the members change, since the second axis comes from the old
  // normal. Mirroring X for a plane facing Z gives -X and Y, whose cross product -Z is turned back
  // to Z.
  const XYZ x = trf.transformVector(m_xAxis), y = trf.transformVector(vecCross(m_normal, m_xAxis));
  m_origin = trf.transformPoint(m_origin);
  // From the images of both axes, turned back for a mirror, so that a side of the plane stays that side.
  m_normal = asUnitOrZero(vecCross(x, y)) * (trf.determinant() < 0 ? -1 : 1);
  m_xAxis = asUnitOrZero(x);
}

// Cylinders

CylSurf::CylSurf(const XYZ& base, double radius, const XYZ& xAxis)
    : m_base(base), m_xAxis(asUnitOrZero(atHeight(xAxis, 0))), m_radius(radius) {}

SurfacePoint CylSurf::evaluate(const UV& uv) const {
  const XYZ outward = m_xAxis * std::cos(uv.u) + vecCross(zAxis, m_xAxis) * std::sin(uv.u);
  return {m_base + outward * m_radius + zAxis * uv.v, outward};
}

SurfaceProjection CylSurf::projectPntToSurf(const XYZ& point) const {
  const XYZ v = point - m_base;
  // A window from 3pi/2 to 5pi/2 has its middle at 2pi, so an angle of 0.1 comes out as 2pi + 0.1,
  // inside the window.
  const double middle = getWindow().isEmpty() ? pi : (getWindow().getMin().u + getWindow().getMax().u) / 2;
  const double angle = std::atan2(vecCross2d(m_xAxis, v), m_xAxis.x * v.x + m_xAxis.y * v.y);
  const UV uv{putInRange(angle, middle, twoPi), v.z};
  return {uv, evaluate(uv).point, std::abs(vecLength2d(v) - m_radius)};
}

bool CylSurf::isParallelToVec(const XYZ& vector) const { return vecsAreParallel(vector, zAxis) != 0; }

void CylSurf::transform(const Trf& trf) {
  // Checked before any member changes, so a motion that tilts the axis leaves the cylinder as it
  // was.
  if (vecsAreParallel(trf.transformVector(zAxis), zAxis) == 0) return;
  m_base = trf.transformPoint(m_base);
  const XYZ x = trf.transformVector(m_xAxis);
  m_radius *= vecLength2d(x);
  m_xAxis = asUnitOrZero(atHeight(x, 0));
}

// Ruled surfaces

SurfacePoint RuledSurf::evaluate(const UV& uv) const {
  const XYZ a = m_a->evaluate(uv.u, true), b = m_b->evaluate(uv.u, true);
  const XYZ along = m_a->firstDerivative(uv.u, true) * (1 - uv.v) + m_b->firstDerivative(uv.u, true) * uv.v;
  return {a + (b - a) * uv.v, asUnitOrZero(vecCross(along, b - a))};
}

SurfaceProjection RuledSurf::projectPntToSurf(const XYZ& point) const {
  // On each ruling the foot is known; the ruling is searched.
  const auto footOn = [&](double u) {
    const XYZ a = m_a->evaluate(u, true), ruling = m_b->evaluate(u, true) - a;
    const double lengthSqr = vecLengthSqr(ruling);
    // Not clamped to 0..1, so the foot may lie beyond either curve. A ruling without length takes
    // v = 0, which avoids dividing by zero.
    const double v = lengthSqr > almostZero * almostZero ? vecDot(point - a, ruling) / lengthSqr : 0;
    const XYZ foot = a + ruling * v;
    return SurfaceProjection{{u, v}, foot, vecDist(point, foot)};
  };
  constexpr int samples = 64;
  SurfaceProjection best = footOn(0);
  for (int i = 1; i <= samples; ++i)
    if (const SurfaceProjection next = footOn(double(i) / samples); next.distance < best.distance) best = next;
  // There the way to the point is square to the surface.
  const auto slope = [&](double u) {
    // Positive where a larger u brings the foot nearer to the point, negative where it takes it
    // away, so the nearest foot lies at a root.
    const SurfaceProjection foot = footOn(u);
    const XYZ along = m_a->firstDerivative(u, true) * (1 - foot.uv.v) + m_b->firstDerivative(u, true) * foot.uv.v;
    return vecDot(point - foot.point, along);
  };
  // At a best sample of 0 or 1 this bracket reaches 1/64 past the ends of the curves, and so may
  // the result. Without a change of sign the best sample stands.
  const double from = best.uv.u - 1. / samples, to = best.uv.u + 1. / samples;
  if ((slope(from) < 0) != (slope(to) < 0)) best = footOn(findRoot(slope, from, to));
  return best;
}

bool RuledSurf::isParallelToVec(const XYZ& vector) const {
  // Fifteen places stand for the whole surface. A zero vector stays zero here and passes at each
  // of them.
  const XYZ unit = asUnitOrZero(vector);
  for (double u : {0., 0.25, 0.5, 0.75, 1.})
    for (double v : {0., 0.5, 1.})
      if (std::abs(vecDot(evaluate({u, v}).normal, unit)) > almostZero) return false;
  return true;
}

void RuledSurf::transform(const Trf& trf) {
  m_a->transform(trf);
  m_b->transform(trf);
}

Owner<Surface> createSurfaceFromCurves(const GCurve& curve, const GLine& vertical, bool limitToCurve,
                                       bool limitToVertical) {
  const XYZ base = atHeight(curve.getEnd(0), vertical.getEnd(0).z);
  const Interval range = curve.getEndParams();
  const double height = vertical.getEnd(1).z - vertical.getEnd(0).z;
  Owner<Surface> surface;
  Interval u{0, 1};
  switch (curve.curveType()) {
    case CurveType::Line: {
      const XYZ along = atHeight(curve.unitTangent(range.start), 0);
      if (vecLength(along) < almostZero) return nullptr;
      surface = makeOwner<Plane>(base, vecCross(along, zAxis));
      // The plane gets only a point and a normal, so which way its u runs is read from the far
      // end: an end at -5 gives the range -5..0.
      const double end = surface->projectPntToSurf(curve.getEnd(1)).uv.u;
      u = {std::min(0., end), std::max(0., end)};
      break;
    }
    case CurveType::Arc:
    case CurveType::CylindricalHelix: {
      const XYZ x = curve.formulaCosine(), y = curve.formulaSine();
      // A tilted arc has no upright cylinder; leaving the surface null sends it to the ruled
      // surface below.
      if (std::abs(x.z) + std::abs(y.z) > almostZero) break;
      surface = makeOwner<CylSurf>(atHeight(curve.formulaOrigin(), base.z), vecLength(x), x);
      // The cylinder takes its x axis from the cosine vector, so parameter and angle agree for a
      // counter-clockwise curve. A clockwise one runs against u: 0..pi/2 becomes -pi/2..0.
      u = vecCross2d(x, y) > 0 ? range : Interval{-range.end, -range.start};
      break;
    }
    default:
      break;
  }
  if (!surface) {
    Owner<GCurve> top = curve.copy();
    top->move(zAxis * height);
    return makeOwner<RuledSurf>(curve.copy(), std::move(top));
  }
  if (limitToCurve || limitToVertical) {
    constexpr double everywhere = 1e30;
    Envelope window;
    // Two opposite corners span the window. The vertical line may run down, so its ends are put in
    // order: a height of -3 gives v from -3 to 0.
    window.grow(UV{limitToCurve ? u.start : -everywhere, limitToVertical ? std::min(0., height) : -everywhere});
    window.grow(UV{limitToCurve ? u.end : everywhere, limitToVertical ? std::max(0., height) : everywhere});
    surface->limitTo(window);
  }
  return surface;
}

Owner<Surface> getMiterSurface(const GCurve& ending, const GCurve& starting) {
  // The sum of the two unit tangents halves the corner: along X and then Y it gives (1, 1, 0).
  // Opposite tangents cancel out and leave no plane.
  const XYZ normal = ending.unitTangent(1, true) + starting.unitTangent(0, true);
  if (vecLength(normal) < almostZero) return nullptr;
  return makeOwner<Plane>(ending.getEnd(1), normal);
}

Owner<GLine> intersectSurfaces(const Plane& a, const Plane& b) {
  XYZ direction;
  if (!vecCrossUnit(a.getNorm(), b.getNorm(), direction)) return nullptr;
  const XYZ inA = vecCross(direction, a.getNorm());
  // Walks from the origin of a, within a and square to the line, until b is reached. With a level
  // through 0 and b facing X at x = 5, the direction is Y, inA is X and the step is 5.
  const double step = vecDot(b.getOrigin() - a.getOrigin(), b.getNorm()) / vecDot(inA, b.getNorm());
  return makeOwner<GLine>(GLine::unbounded(a.getOrigin() + inA * step, direction));
}

// Meetings with curves

namespace {

// f(t) = constant + linear*t + cosine*cos(t) + sine*sin(t): what a curve's formula gives for the distance to a plane,
// and, up to a factor, for the distance of a plan circle to an upright cylinder.
struct Wave {
  double constant = 0, linear = 0, cosine = 0, sine = 0;

  double operator()(double t) const {
    return constant + linear * t + (cosine || sine ? cosine * std::cos(t) + sine * std::sin(t) : 0);
  }
  // The places in the range between which f only rises or only falls, with both ends.
  std::vector<double> turns(const Interval& range) const {
    std::vector<double> places{range.start};
    const double size = std::hypot(cosine, sine);
    if (size > 0 && std::abs(linear) <= size) {
      // The slope of f, linear - size * sin(t - phase), is zero where the sine equals linear /
      // size; a steeper linear part leaves no such place. For cos(t) on 1..7 the places are 1, pi,
      // 2pi and 7.
      const double phase = std::atan2(sine, cosine), steep = std::asin(linear / size);
      for (double first : {phase + steep, phase + pi - steep})
        for (double t = first + std::ceil((range.start - first) / twoPi) * twoPi; t < range.end; t += twoPi)
          places.push_back(t);
    }
    places.push_back(range.end);
    std::sort(places.begin(), places.end());
    return places;
  }
};

// Values up to this count as on the surface, so a curve that touches without crossing still gives
// a root at its turning place.
constexpr double touching = 1e-9;

// Of a function that only rises or falls between neighbouring places.
template <class Function>
std::vector<double> rootsBetween(const Function& f, const std::vector<double>& places) {
  std::vector<double> roots;
  const auto add = [&](double t) {
    if (roots.empty() || t - roots.back() > 1e-7) roots.push_back(t);
  };
  for (std::size_t i = 0; i < places.size(); ++i) {
    const double here = f(places[i]);
    if (std::abs(here) <= touching) add(places[i]);
    if (i + 1 == places.size()) break;
    const double next = f(places[i + 1]);
    // Searched only when neither end has been taken as a root already, else the same meeting could
    // come twice.
    if (std::abs(here) > touching && std::abs(next) > touching && (here < 0) != (next < 0))
      add(findRoot(f, places[i], places[i + 1]));
  }
  return roots;
}

std::optional<Wave> distanceToPlane(const Plane& plane, const GCurve& curve) {
  if (curve.curveType() == CurveType::HermiteSpline) return {};
  const XYZ& n = plane.getNorm();
  return Wave{vecDot(n, curve.formulaOrigin() - plane.getOrigin()), vecDot(n, curve.formulaLinear()),
              vecDot(n, curve.formulaCosine()), vecDot(n, curve.formulaSine())};
}

std::optional<Wave> distanceToCylinder(const CylSurf& cylinder, const GCurve& curve) {
  const XYZ a = atHeight(curve.formulaCosine(), 0), b = atHeight(curve.formulaSine(), 0);
  const double radiusSqr = vecLengthSqr(a);
  const bool isCircleInPlan = curve.curveType() != CurveType::HermiteSpline && curve.curveType() != CurveType::Line &&
                              vecLength2d(curve.formulaLinear()) < almostZero && radiusSqr > almostZero &&
                              std::abs(vecDot(a, b)) < almostZero * radiusSqr &&
                              std::abs(vecLengthSqr(b) - radiusSqr) < almostZero * radiusSqr;
  if (!isCircleInPlan) return {};
  const XYZ centre = atHeight(curve.formulaOrigin() - cylinder.getBasePnt(), 0);
  const double r = cylinder.getRadius();
  // The squared plan distance from the axis less r squared, over 2r, which is close to the true
  // distance near the surface. A circle of radius 1 about (2, 0) and a cylinder of radius 2 about
  // 0 give 0.25 + cos(t), zero at x = 1.75.
  return Wave{(vecLengthSqr(centre) + radiusSqr - r * r) / (2 * r), 0, vecDot(centre, a) / r, vecDot(centre, b) / r};
}

std::vector<double> lineOnCylinder(const CylSurf& cylinder, const GCurve& line) {
  const XYZ from = atHeight(line.formulaOrigin() - cylinder.getBasePnt(), 0), along = atHeight(line.formulaLinear(), 0);
  const double a = vecLengthSqr(along), b = vecDot(from, along);
  const double c = vecLengthSqr(from) - cylinder.getRadius() * cylinder.getRadius();
  if (a < almostZero * almostZero) return {};
  // Solves a*t*t + 2*b*t + c = 0. With from (-5, 0), along (1, 0) and radius 3, b is -5, c is 16
  // and inside is 9, so the roots are 2 and 8.
  const double inside = b * b - a * c;
  if (inside < -touching * a) return {};
  const double root = std::sqrt(std::max(0., inside));
  if (root < touching) return {-b / a};
  return {(-b - root) / a, (-b + root) / a};
}

std::vector<double> searchMeetings(const Surface& surface, const GCurve& curve, const Interval& range) {
  constexpr int samples = 96;
  const auto distance = [&](double t) {
    const XYZ point = curve.evaluate(t);
    const SurfaceProjection foot = surface.projectPntToSurf(point);
    // Signed by the normal, since the plain distance would not change sign at a crossing.
    return vecDot(point - foot.point, surface.evaluate(foot.uv).normal);
  };
  std::vector<double> places;
  // These 97 places replace the turning places, which are not known here, so two meetings need
  // more than one step between them to be told apart.
  for (int i = 0; i <= samples; ++i) places.push_back(range.start + (range.end - range.start) * i / samples);
  return rootsBetween(distance, places);
}

// Raw parameters in the range, rising. A curve that lies in the surface has none.
std::vector<double> meetings(const Surface& surface, const GCurve& curve, const Interval& range) {
  const Plane* plane = as<Plane>(&surface);
  const CylSurf* cylinder = as<CylSurf>(&surface);
  if (curve.curveType() == CurveType::Line && (plane || cylinder)) {
    std::vector<double> found;
    if (cylinder) {
      found = lineOnCylinder(*cylinder, curve);
    } else if (const Wave f = *distanceToPlane(*plane, curve); std::abs(f.linear) > almostZero) {
      found = {-f.constant / f.linear};
    }
    // The slack keeps a meeting that rounding puts just past an end; the clamp then brings it back
    // into the range.
    std::erase_if(found, [&](double t) { return t < range.start - 1e-7 || t > range.end + 1e-7; });
    for (double& t : found) t = std::clamp(t, range.start, range.end);
    return found;
  }
  const std::optional<Wave> wave = plane      ? distanceToPlane(*plane, curve)
                                   : cylinder ? distanceToCylinder(*cylinder, curve)
                                              : std::nullopt;
  if (!wave) return searchMeetings(surface, curve, range);
  // The distance does not change: the curve lies in the surface or stays beside it. Without this
  // return, a curve in a plane would report the ends of its range as meetings.
  if (std::abs(wave->linear) + std::hypot(wave->cosine, wave->sine) < almostZero) return {};
  return rootsBetween(*wave, wave->turns(range));
}

}  // namespace

std::vector<SurfaceHit> intersectSurfWithCurve(const Surface& surface, const GCurve& curve) {
  constexpr double everywhere = 1e30;
  const bool endless = !curve.isBound() && curve.curveType() == CurveType::Line;
  std::vector<SurfaceHit> hits;
  for (double t : meetings(surface, curve, endless ? Interval{-everywhere, everywhere} : curve.getEndParams()))
    hits.push_back({t, curve.evaluate(t)});
  return hits;
}

std::optional<double> intersectSurfWithCurveNearEnd(const Surface& surface, const GCurve& curve, int end) {
  const double at = curve.getEndParam(end);
  constexpr double everywhere = 1e30;
  const CurveType type = curve.curveType();
  // One turn to either side of the end lets a circle or ellipse find a meeting beyond its own arc.
  Interval range{at - twoPi, at + twoPi};
  if (type == CurveType::Line) range = {-everywhere, everywhere};
  if (type == CurveType::HermiteSpline) range = curve.getEndParams();
  std::optional<double> nearest;
  for (double t : meetings(surface, curve, range))
    if (!nearest || std::abs(t - at) < std::abs(*nearest - at)) nearest = t;
  return nearest;
}

Owner<GCurve> projectCurve(const Surface& surface, const GCurve& curve, const XYZ& direction) {
  const Plane* plane = as<Plane>(&surface);
  return plane ? projectCurveAlong(curve, direction, *plane) : nullptr;
}

Owner<CurveLoop> projectCurveLoopOntoSurface(const CurveLoop& loop, const XYZ& direction, const Surface& surface) {
  auto projected = makeOwner<CurveLoop>();
  for (const Owner<GCurve>& curve : loop.getCurveArray()) {
    Owner<GCurve> image = curve ? projectCurve(surface, *curve, direction) : nullptr;
    // One curve without an image, or an empty slot, gives up the whole loop rather than leaving a
    // gap.
    if (!image) return nullptr;
    projected->append(std::move(image));
  }
  projected->setIsOpen(loop.isOpen());
  return projected;
}
