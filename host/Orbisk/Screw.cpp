// Bodies that a profile leaves behind when it is carried along a bent way, a helix above all. Every corner of the
// profile runs along a spline, every side is the surface between two of them, and neighbours share their edges. Bodies
// from the kernel's own pipes come out empty when they meet a prism with flush walls.
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <Geom2d_BSplineCurve.hxx>
#include <Geom2d_Line.hxx>
#include <GeomConvert.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_TrimmedCurve.hxx>
#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <TopoDS_Vertex.hxx>
#include <TopoDS_Wire.hxx>

#include "Orbisk/KernelCurves.h"
#include "Orbisk/KernelGuard.h"
#include "Orbisk/KernelParts.h"
#include "Orbisk/ShellBuilders.h"
#include "Tarvek/Vectors.h"

namespace {

// Carries a flat loop along a motion and closes the surfaces it sweeps into a solid. sidesOf makes
// a spline of each curve, and findEnds follows points of them to learn when they leave and arrive.
// The range found there sizes the Winding, so this has to come first; wind then builds vertices,
// edges and faces from both. Time, the parameter of the motion, is also the parameter of the rails
// and the u of the spline surfaces, so arrival times can be used on them directly.
constexpr double edgeTolerance = 1e-6;
constexpr int degree = 5;

using Spline = Handle(Geom_BSplineCurve);

// The motion as splines: every span has the place, speed and acceleration of the motion at both ends.
class Winding {
 public:
  // The hair taken off before rounding up keeps a range of exactly six steps from getting a
  // seventh span. The differences ask the motion for places up to step / 16 outside the range.
  Winding(const Motion& motion, const Interval& range)
      : m_range(range),
        m_spans(std::max(1, static_cast<int>(std::ceil(range.length() / motion.step - almostZero)))),
        m_knots(1, m_spans + 1),
        m_multiplicities(1, m_spans + 1),
        m_nudge(motion.step / 32) {
    for (int i = 0; i <= m_spans; ++i) {
      const double t = m_knots(i + 1) = i < m_spans ? range.start + range.length() * i / m_spans : range.end;
      // Inner knots of multiplicity 5 make each span a Bezier piece that shares only the pole at
      // the knot with its neighbour: two spans have 11 poles.
      m_multiplicities(i + 1) = i > 0 && i < m_spans ? degree : degree + 1;
      m_around.push_back({motion.at(t - 2 * m_nudge), motion.at(t - m_nudge), motion.at(t), motion.at(t + m_nudge),
                          motion.at(t + 2 * m_nudge)});
    }
  }

  const Interval& range() const { return m_range; }

  Spline way(const gp_Pnt& point) const {
    const std::vector<gp_Pnt> points = poles(point);
    return new Geom_BSplineCurve({points.front(), 1, numPoles()}, m_knots, m_multiplicities, degree);
  }

  // u runs along the way, v along the curve.
  Handle(Geom_Surface) surface(const Spline& curve) const {
    // The poles follow the point linearly, so a border of the surface is the same spline that
    // way() gives for that end of the curve, and neighbours meet in it. The weights repeat along
    // u, which keeps an arc of the profile an arc.
    TColgp_Array2OfPnt points(1, numPoles(), 1, curve->NbPoles());
    TColStd_Array2OfReal weights(1, numPoles(), 1, curve->NbPoles());
    for (int k = 1; k <= curve->NbPoles(); ++k) {
      int t = 0;
      for (const gp_Pnt& pole : poles(curve->Pole(k))) {
        points(++t, k) = pole;
        weights(t, k) = curve->Weight(k);
      }
    }
    return new Geom_BSplineSurface(points, weights, m_knots, curve->Knots(), m_multiplicities, curve->Multiplicities(),
                                   degree, curve->Degree());
  }

 private:
  int numPoles() const { return degree * m_spans + 1; }

  std::vector<gp_Pnt> poles(const gp_Pnt& point) const {
    const double scale = m_range.length() / m_spans / m_nudge;
    std::vector<gp_Pnt> poles;
    for (const std::array<Trf, 5>& around : m_around) {
      const XYZ here = around[2].transformPoint(fromPnt(point));
      const auto to = [&](std::size_t i) { return around[i].transformPoint(fromPnt(point)) - here; };
      // Five-point differences give speed and acceleration at the knot. For a quintic Bezier piece
      // of length L the next pole lies speed * L / 5 away, and the one after it at twice that plus
      // acceleration * L * L / 20. `scale` is L counted in nudges.
      const XYZ ahead = ((to(3) - to(1)) * 8 - (to(4) - to(0))) * (scale / 12 / degree);
      const XYZ bend = ((to(3) + to(1)) * 16 - (to(4) + to(0))) * (scale * scale / 12 / (degree * (degree - 1)));
      for (const XYZ& step : {bend - ahead * 2, -ahead, XYZ(), ahead, bend + ahead * 2})
        poles.push_back(toPnt(here + step));
    }
    // Two poles before the first knot and two after the last belong to no span: three knots give
    // 15, of which 11 stay.
    return {poles.begin() + 2, poles.end() - 2};
  }

  Interval m_range;
  int m_spans;
  TColStd_Array1OfReal m_knots;
  TColStd_Array1OfInteger m_multiplicities;
  double m_nudge;
  std::vector<std::array<Trf, 5>> m_around;  // each knot, for differences
};

// Where a curve of the profile ends its way.
struct Arrival {
  std::vector<double> times;  // at the curve's `params`
  Handle(Geom_Curve) curve;
  bool isCut = false;
};

struct Side {
  Spline curve;
  CurveId id;
  std::vector<double> params;  // for interpolation
  std::array<Arrival, 2> ends = {};

  XYZ at(double param) const { return fromPnt(curve->Value(param)); }
  // Of the corner at that end of the curve.
  Interval journey(int corner) const {
    // The time the corner leaves and the time it arrives. Slanted caps give each corner its own.
    return corner ? Interval{ends[0].times.back(), ends[1].times.back()} : Interval{ends[0].times[0], ends[1].times[0]};
  }
};

std::vector<Side> sidesOf(const CurveLoop& profile) {
  std::vector<Side> sides;
  for (const Owner<GCurve>& curve : profile.getCurveArray()) {
    if (curve->isDegenerate(vertexTolerance)) continue;
    double first, last;
    const Handle(Geom_Curve) basis = BRep_Tool::Curve(toEdge(*curve), first, last);
    const Spline spline = GeomConvert::CurveToBSplineCurve(new Geom_TrimmedCurve(basis, first, last));
    sides.push_back({spline, curve->getId(), interpolationParams({spline->FirstParameter(), spline->LastParameter()})});
  }
  for (std::size_t i = 0; i < sides.size(); ++i)  // closes the gaps of the loop
    sides[i].curve->SetPole(sides[i].curve->NbPoles(), sides[(i + 1) % sides.size()].curve->StartPoint());
  return sides;
}

Arrival arriveAt(const Side& side, const Motion& motion, double time) {
  // A copy, as the ways and surfaces still need the curve of the side where it is.
  const Spline ring = Spline::DownCast(side.curve->Copy());
  const Trf place = motion.at(time);
  for (int k = 1; k <= ring->NbPoles(); ++k) ring->SetPole(k, toPnt(place.transformPoint(fromPnt(ring->Pole(k)))));
  return {std::vector(side.params.size(), time), Handle(Geom_Curve)(ring)};
}

// Each point runs on until it meets the plane. None when one does not, or when they meet it along no smooth curve.
std::optional<Arrival> arriveOn(const Side& side, const Motion& motion, const Plane& plane, double near) {
  Arrival arrival{{}, {}, true};
  std::vector<XYZ> points;
  std::vector<UV> times;
  for (double param : side.params) {
    const std::optional<double> time = motion.meeting(side.at(param), plane, near);
    if (!time) return {};
    // The next search starts from this time, which keeps the curve on one turn where a helix meets
    // the plane several times.
    arrival.times.push_back(near = *time);
    times.push_back({*time, 0});
    points.push_back(motion.at(*time).transformPoint(side.at(param)));
  }
  arrival.curve = interpolate(side.params, points);
  const Handle(Geom2d_Curve) timeAt = interpolate(side.params, times);
  // Halfway between the points nothing ties the interpolated curves to the motion, so it is tested
  // there: the point carried to the interpolated time must lie within 2.5e-7 of the interpolated
  // place.
  for (std::size_t i = 1; i < points.size(); ++i) {
    const double param = (side.params[i - 1] + side.params[i]) / 2;
    const XYZ carried = motion.at(timeAt->Value(param).X()).transformPoint(side.at(param));
    if (vecDist(carried, fromPnt(arrival.curve->Value(param))) > edgeTolerance / 4) return {};
  }
  return arrival;
}

// The range of the motion that the body takes up; none when an end cannot be found or the ends pass each other.
std::optional<Interval> findEnds(std::vector<Side>& sides, const Motion& motion,
                                 const std::array<const Plane*, 2>& caps) {
  for (std::size_t end : {0, 1}) {
    double time = end ? motion.range.end : motion.range.start;
    for (Side& side : sides) {
      std::optional<Arrival> arrival =
          caps[end] ? arriveOn(side, motion, *caps[end], time) : arriveAt(side, motion, time);
      if (!arrival) return {};
      side.ends[end] = std::move(*arrival);
      time = side.ends[end].times.back();
    }
    // The time runs on from side to side. After the full round it must be back at its first value,
    // or the corner between the last side and the first would have two places.
    if (std::abs(time - sides[0].ends[end].times[0]) > almostZero) return {};
  }
  Interval range{1e300, -1e300};
  for (const Side& side : sides)
    for (std::size_t i = 0; i < side.params.size(); ++i) {
      const double from = side.ends[0].times[i], to = side.ends[1].times[i];
      // Each followed point has to arrive later than it left, or the ends would pass each other
      // there.
      if (to - from < shortestEdge) return {};
      range = {std::min(range.start, from), std::max(range.end, to)};
    }
  const double margin = motion.step / 8;  // for what lies between the points that were followed
  return Interval{range.start - (caps[0] ? margin : 0), range.end + (caps[1] ? margin : 0)};
}

// The surface of a side, and where on it a point of the curve is at a time.
struct SideSurface {
  Handle(Geom_Surface) surface;
  std::function<UV(double time, double param)> uv;
  // The spline surface has the normal ahead x curve: with z ahead, the lowest curve of a
  // counter-clockwise loop runs along x, and z x x = y points into the body.
  bool isInward = true;
};

// A line along the axis of a screw runs on a cylinder, which meets the walls of prisms far sooner than a spline does.
SideSurface surfaceOf(const Side& side, const Motion& motion, const Winding& winding) {
  const XYZ from = side.at(side.params.front()), along = side.at(side.params.back()) - from;
  const double start = winding.range().start;
  // A cylinder repeats after a full turn, so longer windings keep the spline surface. As u below
  // is time less start, the motion has to turn about its axis by its own parameter in radians.
  if (!motion.axis || side.curve->Degree() > 1 || vecsAreParallel(along, motion.axis->direction) == 0 ||
      winding.range().length() > twoPi - 0.01)
    return {winding.surface(side.curve), [](double time, double param) { return UV{time, param}; }};
  const auto [centre, axis] = *motion.axis;
  const XYZ arm = vecDecompose(motion.at(start).transformPoint(from) - centre, axis).across;
  // Keeps references to side and motion, so both must outlive the result.
  const auto uv = [&side, &motion, start](double time, double param) {
    const XYZ point = motion.at(time).transformPoint(side.at(param));
    return UV{time - start, vecDot(point - motion.axis->point, motion.axis->direction)};
  };
  // The arm points to the line at the start, which puts u = 0 there. The normal of a cylinder
  // points away from the axis, and when the line runs up the axis the body lies on that outer
  // side.
  return {new Geom_CylindricalSurface(gp_Ax3(toPnt(centre), toDir(axis), toDir(arm)), vecLength(arm)), uv,
          vecDot(along, axis) > 0};
}

TopoDS_Face sideFace(const Side& side, const SideSurface& on, const std::array<TopoDS_Edge, 2>& rings,
                     const std::array<TopoDS_Edge, 2>& rails) {
  const auto lay = [&](const TopoDS_Edge& edge, const Handle(Geom2d_Curve) & curve) {
    BRep_Builder().UpdateEdge(edge, curve, on.surface, {}, edgeTolerance);
  };
  const Interval across{side.params.front(), side.params.back()};
  for (std::size_t end : {0, 1}) {
    const double corner = end ? across.end : across.start;
    const Interval journey = side.journey(static_cast<int>(end));
    // A curve on the surface has to keep step with its edge: rails run by time, rings by the
    // parameter of the profile curve.
    lay(rails[end], evenLine(on.uv(journey.start, corner), on.uv(journey.end, corner), journey));
    std::vector<UV> points;
    for (std::size_t i = 0; i < side.params.size(); ++i)
      points.push_back(on.uv(side.ends[end].times[i], side.params[i]));
    // An uncut ring arrives at one time, so a line will do; along a cut one the time changes from
    // point to point.
    lay(rings[end],
        side.ends[end].isCut ? interpolate(side.params, points) : evenLine(points.front(), points.back(), across));
  }
  return faceOn(on.surface, closedWire({rings[0], rails[1], rings[1].Reversed(), rails[0].Reversed()}), on.isInward,
                edgeTolerance);
}

BuiltSolid wind(const std::vector<Side>& sides, const Motion& motion, const Winding& winding,
                const std::array<Plane, 2>& caps, const SolidKeys& keys) {
  const std::size_t count = sides.size();
  std::vector<TopoDS_Vertex> corners[2];
  std::vector<TopoDS_Edge> rings[2], rails;
  for (const Side& side : sides) {
    for (std::size_t end : {0, 1})
      corners[end].push_back(vertexAt(fromPnt(side.ends[end].curve->Value(side.params[0])), edgeTolerance));
    // The way covers the whole winding with its margins; the journey trims it to what this corner
    // travels.
    rails.push_back(edgeOn(winding.way(side.curve->StartPoint()), side.journey(0), corners[0].back(), corners[1].back(),
                           edgeTolerance));
  }
  NamedFaces faces;
  for (std::size_t end : {0, 1}) {
    for (std::size_t i = 0; i < count; ++i)
      rings[end].push_back(edgeOn(sides[i].ends[end].curve, {sides[i].params.front(), sides[i].params.back()},
                                  corners[end][i], corners[end][(i + 1) % count], edgeTolerance));
    const XYZ& normal = caps[end].getNorm();
    // A given cap may have its normal either way. Both caps are first made looking ahead, to suit
    // rings that are counter-clockwise from there, and the start cap is then reversed to face
    // backwards.
    const bool looksAhead =
        vecDot(normal, motion.travel(sides[0].at(sides[0].params[0]), sides[0].ends[end].times[0])) > 0;
    TopoDS_Face cap = planeFace(caps[end].getOrigin(), looksAhead ? normal : -normal,
                                closedWire({rings[end].begin(), rings[end].end()}), edgeTolerance);
    if (end == 0) cap.Reverse();
    faces.emplace_back(cap, end ? keys.end : keys.start);
  }
  // Side i runs from corner i to the next, so its second rail is the first rail of its neighbour.
  for (std::size_t i = 0; i < count; ++i)
    faces.emplace_back(sideFace(sides[i], surfaceOf(sides[i], motion, winding), {rings[0][i], rings[1][i]},
                                {rails[i], rails[(i + 1) % count]}),
                       keys.ofSide(sides[i].id));
  return closeShell(faces);
}

}  // namespace

// A central difference, so the result is a speed per unit of time and not a unit vector.
XYZ Motion::travel(const XYZ& point, double time) const {
  const double nudge = step / 1024;
  return (at(time + nudge).transformPoint(point) - at(time - nudge).transformPoint(point)) / (2 * nudge);
}

std::optional<double> Motion::meeting(const XYZ& point, const Surface& surface, double near) const {
  const auto distance = [&](double time) {
    const XYZ carried = at(time).transformPoint(point);
    const SurfaceProjection foot = surface.projectPntToSurf(carried);
    return vecDot(carried - foot.point, surface.evaluate(foot.uv).normal);
  };
  const double here = distance(near);
  // So close to the surface the sign of the distance says nothing, and the search below lives on
  // changes of sign.
  if (std::abs(here) < almostZero / 1000) return near;
  // Outwards to both sides, in growing strides.
  for (double inner = 0, outer = step / 64; inner < 16 * step; inner = outer, outer += std::min(outer, step / 4)) {
    // In steps, `outer` goes 1/64, 1/32, 1/16, 1/8, 1/4, 1/2, 3/4, 1 and on to 16. Up to `inner`
    // no change of sign was seen, so a change at `outer` brackets a root between them. Both senses
    // are tried before returning, as the nearer meeting wins.
    std::optional<double> nearest;
    for (double sense : {1., -1.}) {
      if ((distance(near + sense * outer) < 0) == (here < 0)) continue;
      const double time = findRoot(distance, near + sense * inner, near + sense * outer);
      if (!nearest || std::abs(time - near) < std::abs(*nearest - near)) nearest = time;
    }
    if (nearest) return nearest;
  }
  return {};
}

std::optional<BuiltSolid> buildCarried(const CurveLoop& profile, const Motion& motion,
                                       const std::array<const Plane*, 2>& caps, const SolidKeys& keys) {
  const Owner<Plane> plane = planeFacing(profile, motion.travel(profile.first()->getEnd(0), 0));
  if (!plane) return {};
  // The caller's loop stays as it is. The normals of sides and caps count on a loop that is
  // counter-clockwise as seen from ahead.
  Owner<CurveLoop> ahead = profile.copy();
  if (!ahead->isCCW(plane->getNorm())) ahead->flip();
  // Without a cap the body ends in the plane of the profile, carried to that end of the motion
  // just as arriveAt carries the curves.
  std::array<Plane, 2> ends{*plane, *plane};
  for (std::size_t end : {0, 1}) {
    ends[end].transform(motion.at(end ? motion.range.end : motion.range.start));
    if (caps[end]) ends[end] = *caps[end];
  }
  return guarded([&]() -> std::optional<BuiltSolid> {
    std::vector<Side> sides = sidesOf(*ahead);
    // findEnds also fills in the arrivals that wind reads, and it looks at the first side, hence
    // the test for none. Its range can reach past that of the motion when a cap lies further out.
    const std::optional<Interval> range = sides.empty() ? std::nullopt : findEnds(sides, motion, caps);
    if (!range) return {};
    return wind(sides, motion, Winding(motion, *range), ends, keys);
  });
}
