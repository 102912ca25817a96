// Bodies wound about an upright axis. Every corner of the profile runs along a spline, every side is the ruled
// surface between two of them, and neighbours share their edges. Bodies from the kernel's own pipes come out empty when
// they meet a prism with flush walls.
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <Geom2d_BSplineCurve.hxx>
#include <Geom2d_Line.hxx>
#include <GeomConvert.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_Plane.hxx>
#include <Geom_TrimmedCurve.hxx>
#include <Standard_Failure.hxx>
#include <TColStd_Array1OfInteger.hxx>
#include <TColStd_Array1OfReal.hxx>
#include <TColStd_Array2OfReal.hxx>
#include <TColgp_Array1OfPnt.hxx>
#include <TColgp_Array1OfPnt2d.hxx>
#include <TColgp_Array2OfPnt.hxx>
#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <TopoDS_Shell.hxx>
#include <TopoDS_Solid.hxx>
#include <TopoDS_Vertex.hxx>
#include <TopoDS_Wire.hxx>

#include "Orbisk/KernelCurves.h"
#include "Orbisk/SolidBuilders.h"
#include "Tarvek/Vectors.h"

namespace {

constexpr double edgeTolerance = 1e-6;
constexpr double longestSpan = pi / 8;  // keeps the splines within 8e-8 of the radius, also parameter by parameter
constexpr int degree = 5;

using Spline = Handle(Geom_BSplineCurve);

class Winding {
 public:
  explicit Winding(const Screw& screw)
      : m_screw(screw), m_spans(static_cast<int>(std::ceil((screw.t1 - screw.t0) / longestSpan - almostZero))) {}

  double start() const { return m_screw.t0; }
  double end() const { return m_screw.t1; }
  const XYZ& centre() const { return m_screw.centre; }
  int numPoles() const { return degree * m_spans + 1; }

  XYZ turned(const XYZ& v, double t) const {
    return {v.x * std::cos(t) - v.y * std::sin(t), v.x * std::sin(t) + v.y * std::cos(t), v.z};
  }
  XYZ at(const XYZ& p, double t) const {
    return m_screw.centre + turned(p - m_screw.centre, t) + zAxis * (m_screw.rise * t);
  }
  XYZ travel(const XYZ& p, double t) const { return vecCross(zAxis, at(p, t) - m_screw.centre) + zAxis * m_screw.rise; }

  // The way of a point: every span has its place, speed and acceleration at both ends.
  std::vector<XYZ> poles(const XYZ& p) const {
    const double span = (end() - start()) / m_spans;
    std::vector<XYZ> poles{at(p, start())};
    for (int i = 0; i < m_spans; ++i) {
      const double t0 = start() + i * span, t1 = t0 + span;
      const XYZ from = poles.back(), to = at(p, t1), out = travel(p, t0) * (span / 5), in = travel(p, t1) * (span / 5);
      const auto inwards = [&](const XYZ& q) { return atHeight(m_screw.centre - q, 0) * (span * span / 20); };
      poles.insert(poles.end(), {from + out, from + out * 2 + inwards(from), to - in * 2 + inwards(to), to - in, to});
    }
    return poles;
  }
  void knots(TColStd_Array1OfReal& values, TColStd_Array1OfInteger& multiplicities) const {
    for (int i = 0; i <= m_spans; ++i) {
      values(i + 1) = start() + (end() - start()) * i / m_spans;
      multiplicities(i + 1) = i > 0 && i < m_spans ? degree : degree + 1;
    }
  }
  int numKnots() const { return m_spans + 1; }

 private:
  Screw m_screw;
  int m_spans;
};

struct ProfileCurve {
  Spline spline;
  CurveId id;
};

// Arcs of more than a quarter turn are split, so that the splines stay good and a circle has corners.
std::vector<ProfileCurve> splitProfile(const CurveLoop& profile) {
  std::vector<ProfileCurve> curves;
  for (const Owner<GCurve>& curve : profile.getCurveArray()) {
    if (curve->isDegenerate(edgeTolerance)) continue;
    const double range = curve->getEndParam(1) - curve->getEndParam(0);
    const int parts = curve->isParamCyclic() ? static_cast<int>(std::ceil(range / (pi / 2) - 1e-6)) : 1;
    for (int i = 0; i < parts; ++i) {
      Owner<GCurve> part = curve->copy();
      part->trim(double(i) / parts, double(i + 1) / parts);
      double first, last;
      const Handle(Geom_Curve) basis = BRep_Tool::Curve(toEdge(*part), first, last);
      curves.push_back({GeomConvert::CurveToBSplineCurve(new Geom_TrimmedCurve(basis, first, last)), curve->getId()});
    }
  }
  return curves;
}

Spline way(const Winding& winding, const XYZ& point) {
  const std::vector<XYZ> poles = winding.poles(point);
  TColgp_Array1OfPnt array(1, winding.numPoles());
  for (int i = 0; i < winding.numPoles(); ++i) array(i + 1) = toPnt(poles[static_cast<std::size_t>(i)]);
  TColStd_Array1OfReal knots(1, winding.numKnots());
  TColStd_Array1OfInteger multiplicities(1, winding.numKnots());
  winding.knots(knots, multiplicities);
  return new Geom_BSplineCurve(array, knots, multiplicities, degree);
}

Handle(Geom_BSplineSurface) sideSurface(const Winding& winding, const Spline& curve) {
  const int poles = curve->NbPoles();
  TColgp_Array2OfPnt points(1, winding.numPoles(), 1, poles);
  TColStd_Array2OfReal weights(1, winding.numPoles(), 1, poles);
  for (int k = 1; k <= poles; ++k) {
    const std::vector<XYZ> way = winding.poles(fromPnt(curve->Pole(k)));
    for (int t = 1; t <= winding.numPoles(); ++t) {
      points(t, k) = toPnt(way[static_cast<std::size_t>(t) - 1]);
      weights(t, k) = curve->Weight(k);
    }
  }
  TColStd_Array1OfReal knots(1, winding.numKnots()), across(1, curve->NbKnots());
  TColStd_Array1OfInteger multiplicities(1, winding.numKnots()), acrossMultiplicities(1, curve->NbKnots());
  winding.knots(knots, multiplicities);
  curve->Knots(across);
  curve->Multiplicities(acrossMultiplicities);
  return new Geom_BSplineSurface(points, weights, knots, across, multiplicities, acrossMultiplicities, degree,
                                 curve->Degree());
}

// Both put the edges of a side onto its surface: two along the way and two across.
using EdgePair = std::array<TopoDS_Edge*, 2>;

Handle(Geom_Surface)
    layOnSpline(const Winding& winding, const Spline& curve, const EdgePair& along, const EdgePair& across) {
  const Handle(Geom_Surface) surface = sideSurface(winding, curve);
  const auto lay = [&](TopoDS_Edge& edge, const gp_Pnt2d& from, const gp_Dir2d& direction) {
    BRep_Builder().UpdateEdge(edge, new Geom2d_Line(from, direction), surface, TopLoc_Location(), edgeTolerance);
  };
  lay(*across[0], {winding.start(), 0}, {0, 1});
  lay(*across[1], {winding.end(), 0}, {0, 1});
  lay(*along[0], {0, curve->FirstParameter()}, {1, 0});
  lay(*along[1], {0, curve->LastParameter()}, {1, 0});
  return surface;
}

bool isUpright(const Spline& curve) {
  const gp_Pnt a = curve->StartPoint(), b = curve->EndPoint();
  return curve->Degree() == 1 && std::hypot(a.X() - b.X(), a.Y() - b.Y()) < 1e-9;
}

// An upright line runs on a cylinder, which meets the walls of prisms far sooner than a spline does.
Handle(Geom_Surface)
    layOnCylinder(const Winding& winding, const Spline& curve, const EdgePair& along, const EdgePair& across) {
  const XYZ centre = winding.centre(), corners[2] = {fromPnt(curve->StartPoint()), fromPnt(curve->EndPoint())};
  const XYZ arm = atHeight(winding.at(corners[0], winding.start()) - centre, 0);
  const double span = winding.end() - winding.start();
  const Handle(Geom_Surface) surface =
      new Geom_CylindricalSurface(gp_Ax3(toPnt(centre), gp::DZ(), toDir(arm)), vecLength(arm));
  const auto lay = [&](TopoDS_Edge& edge, const Handle(Geom2d_Curve) & line) {
    BRep_Builder().UpdateEdge(edge, line, surface, TopLoc_Location(), edgeTolerance);
  };
  for (std::size_t i : {0, 1}) {
    TColgp_Array1OfPnt2d poles(1, 2);
    TColStd_Array1OfReal knots(1, 2);
    TColStd_Array1OfInteger multiplicities(1, 2);
    multiplicities.Init(2);
    for (int end : {0, 1}) {
      knots(end + 1) = end ? winding.end() : winding.start();
      poles(end + 1) = gp_Pnt2d(end ? span : 0, winding.at(corners[i], knots(end + 1)).z - centre.z);
    }
    lay(*along[i], new Geom2d_BSplineCurve(poles, knots, multiplicities, 1));
    const double up = corners[1].z > corners[0].z ? 1 : -1, t = i ? winding.end() : winding.start();
    const double height = winding.at(corners[0], t).z - centre.z - up * curve->FirstParameter();
    lay(*across[i], new Geom2d_Line(gp_Pnt2d(i ? span : 0, height), gp_Dir2d(0, up)));
  }
  return surface;
}

BuiltSolid wind(const Winding& winding, const CurveLoop& profile, const Plane& plane, const SolidKeys& keys) {
  const std::vector<ProfileCurve> curves = splitProfile(profile);
  const std::size_t count = curves.size();
  const BRep_Builder builder;
  std::vector<TopoDS_Vertex> corners[2];
  std::vector<TopoDS_Edge> rings[2], rails;
  const double ends[2] = {winding.start(), winding.end()};
  for (const ProfileCurve& curve : curves) {
    const XYZ corner = fromPnt(curve.spline->StartPoint());
    for (int end : {0, 1})
      builder.MakeVertex(corners[end].emplace_back(), toPnt(winding.at(corner, ends[end])), edgeTolerance);
    rails.push_back(
        BRepBuilderAPI_MakeEdge(way(winding, corner), corners[0].back(), corners[1].back(), ends[0], ends[1]));
  }
  for (int end : {0, 1})
    for (std::size_t i = 0; i < count; ++i) {
      const Spline ring = Spline::DownCast(curves[i].spline->Copy());
      for (int k = 1; k <= ring->NbPoles(); ++k) ring->SetPole(k, toPnt(winding.at(fromPnt(ring->Pole(k)), ends[end])));
      rings[end].push_back(BRepBuilderAPI_MakeEdge(ring, corners[end][i], corners[end][(i + 1) % count],
                                                   ring->FirstParameter(), ring->LastParameter()));
    }

  std::vector<std::pair<TopoDS_Face, FaceHist>> faces;
  const auto closedWire = [&](const std::vector<TopoDS_Shape>& edges) {
    TopoDS_Wire wire;
    builder.MakeWire(wire);
    for (const TopoDS_Shape& edge : edges) builder.Add(wire, edge);
    wire.Closed(true);
    return wire;
  };
  for (int end : {0, 1}) {
    const XYZ origin = winding.at(plane.getOrigin(), ends[end]), normal = winding.turned(plane.getNorm(), ends[end]);
    TopoDS_Face cap;
    builder.MakeFace(cap, new Geom_Plane(toPnt(origin), toDir(normal)), edgeTolerance);
    builder.Add(cap, closedWire({rings[end].begin(), rings[end].end()}));
    if (end == 0) cap.Reverse();  // the profile looks ahead
    faces.emplace_back(cap, end ? keys.end : keys.start);
  }
  for (std::size_t i = 0; i < count; ++i) {
    const std::size_t next = (i + 1) % count;
    TopoDS_Face side;
    const TopoDS_Wire bounds = closedWire({rails[i], rings[1][i], rails[next].Reversed(), rings[0][i].Reversed()});
    const Spline& curve = curves[i].spline;
    if (isUpright(curve) && ends[1] - ends[0] < twoPi - 0.01) {
      const bool isRising = curve->EndPoint().Z() > curve->StartPoint().Z();
      builder.MakeFace(side, layOnCylinder(winding, curve, {&rails[i], &rails[next]}, {&rings[0][i], &rings[1][i]}),
                       edgeTolerance);
      // The cylinder's own normal points away from the axis.
      builder.Add(side, bounds.Oriented(isRising ? TopAbs_FORWARD : TopAbs_REVERSED));
      if (isRising) side.Reverse();
    } else {
      builder.MakeFace(side, layOnSpline(winding, curve, {&rails[i], &rails[next]}, {&rings[0][i], &rings[1][i]}),
                       edgeTolerance);
      builder.Add(side, bounds);
      side.Reverse();  // the surface's own normal points inwards
    }
    faces.emplace_back(side, keys.ofSide(curves[i].id));
  }
  return closeShell(faces);
}

// Every point of the profile on the same side of the axis.
bool keepsOffAxis(const CurveLoop& profile, const XYZ& centre) {
  const XYZ side = atHeight(profile.getCentroid() - centre, 0);
  for (const Owner<GCurve>& curve : profile.getCurveArray())
    for (double t : curve->tessellate(vertexTolerance))
      if (vecDot(curve->evaluate(t) - centre, side) <= edgeTolerance * vecLength(side)) return false;
  return true;
}

}  // namespace

std::optional<BuiltSolid> buildScrew(const CurveLoop& profile, const Screw& screw, const SolidKeys& keys) {
  if (profile.isEmpty() || screw.t1 - screw.t0 < almostZero || !keepsOffAxis(profile, screw.centre)) return {};
  if (std::abs(screw.rise) < almostZero) {
    Trf turn;
    turn.setToRotationAtPoint(screw.centre, zAxis, screw.t0);
    Owner<CurveLoop> start = profile.copy();
    if (start->transformLoop(turn) != ErrCode::ok) return {};
    return buildRevolution(*start, screw.centre, zAxis, screw.t1 - screw.t0, keys);
  }
  try {
    const Winding winding(screw);
    const Owner<Plane> plane = planeFacing(profile, winding.travel(profile.first()->getEnd(0), 0));
    if (!plane) return {};
    Owner<CurveLoop> ahead = profile.copy();
    if (!ahead->isCCW(plane->getNorm())) ahead->flip();
    return wind(winding, *ahead, *plane, keys);
  } catch (const Standard_Failure&) {
    return {};
  }
}

std::optional<BuiltSolid> buildHelix(const CurveLoop& profile, const HelixSpan& helix, const SolidKeys& keys) {
  if (vecsAreParallel(helix.axis, zAxis) == 0) return {};
  // About -Z the angle counts the other way round, and the higher end comes first.
  const bool isUp = helix.axis.z > 0;
  const double from = isUp ? helix.a0 : -helix.a0, to = isUp ? helix.a1 : -helix.a1;
  SolidKeys ends = keys;
  if (from > to) std::swap(ends.start, ends.end);
  return buildScrew(profile, {helix.base, std::min(from, to), std::max(from, to), helix.pitch}, ends);
}
