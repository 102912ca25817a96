// Bodies wound about an upright axis. Every corner of the profile runs along a cubic spline, every side is the ruled
// surface between two of them, and neighbours share their edges. Bodies from the kernel's own pipes come out empty when
// they meet a prism with flush walls.
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepPrimAPI_MakeRevol.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <Geom2d_Line.hxx>
#include <GeomConvert.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_Plane.hxx>
#include <Geom_TrimmedCurve.hxx>
#include <Standard_Failure.hxx>
#include <TColStd_Array1OfInteger.hxx>
#include <TColStd_Array1OfReal.hxx>
#include <TColStd_Array2OfReal.hxx>
#include <TColgp_Array1OfPnt.hxx>
#include <TColgp_Array2OfPnt.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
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
constexpr double longestSpan = pi / 8;  // keeps the splines within 7e-8 of the radius

using Spline = Handle(Geom_BSplineCurve);

class Winding {
 public:
  explicit Winding(const Screw& screw)
      : m_screw(screw), m_spans(static_cast<int>(std::ceil((screw.t1 - screw.t0) / longestSpan - almostZero))) {}

  double start() const { return m_screw.t0; }
  double end() const { return m_screw.t1; }
  int numPoles() const { return 3 * m_spans + 1; }

  XYZ turned(const XYZ& v, double t) const {
    return {v.x * std::cos(t) - v.y * std::sin(t), v.x * std::sin(t) + v.y * std::cos(t), v.z};
  }
  XYZ at(const XYZ& p, double t) const {
    return m_screw.centre + turned(p - m_screw.centre, t) + zAxis * (m_screw.rise * t);
  }
  XYZ travel(const XYZ& p, double t) const { return vecCross(zAxis, at(p, t) - m_screw.centre) + zAxis * m_screw.rise; }

  // The way of a point.
  std::vector<XYZ> poles(const XYZ& p) const {
    const double span = (end() - start()) / m_spans, round = 4. / 3 * std::tan(span / 4), up = m_screw.rise * span / 3;
    const auto handle = [&](const XYZ& q) {
      return vecCross(zAxis, atHeight(q - m_screw.centre, 0)) * round + zAxis * up;
    };
    std::vector<XYZ> poles{at(p, start())};
    for (int i = 0; i < m_spans; ++i) {
      const XYZ from = poles.back(), to = at(p, start() + (i + 1) * span);
      poles.insert(poles.end(), {from + handle(from), to - handle(to), to});
    }
    return poles;
  }
  void knots(TColStd_Array1OfReal& values, TColStd_Array1OfInteger& multiplicities) const {
    for (int i = 0; i <= m_spans; ++i) {
      values(i + 1) = start() + (end() - start()) * i / m_spans;
      multiplicities(i + 1) = i > 0 && i < m_spans ? 3 : 4;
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
  return new Geom_BSplineCurve(array, knots, multiplicities, 3);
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
  return new Geom_BSplineSurface(points, weights, knots, across, multiplicities, acrossMultiplicities, 3,
                                 curve->Degree());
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

  TopoDS_Shell shell;
  builder.MakeShell(shell);
  BuiltSolid result;
  const auto add = [&](const TopoDS_Face& face, const FaceHist& key) {
    builder.Add(shell, face);
    result.keys.push_back(key);
  };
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
    add(cap, end ? keys.end : keys.start);
  }
  for (std::size_t i = 0; i < count; ++i) {
    const std::size_t next = (i + 1) % count;
    const Handle(Geom_BSplineSurface) surface = sideSurface(winding, curves[i].spline);
    const double v0 = curves[i].spline->FirstParameter(), v1 = curves[i].spline->LastParameter();
    // In the parameters of the surface all four edges are straight.
    const auto lay = [&](TopoDS_Edge& edge, const gp_Pnt2d& from, const gp_Dir2d& along) {
      builder.UpdateEdge(edge, new Geom2d_Line(from, along), surface, TopLoc_Location(), edgeTolerance);
    };
    lay(rings[0][i], {ends[0], 0}, {0, 1});
    lay(rings[1][i], {ends[1], 0}, {0, 1});
    lay(rails[i], {0, v0}, {1, 0});
    lay(rails[next], {0, v1}, {1, 0});
    TopoDS_Face side;
    builder.MakeFace(side, surface, edgeTolerance);
    builder.Add(side, closedWire({rails[i], rings[1][i], rails[next].Reversed(), rings[0][i].Reversed()}));
    side.Reverse();  // the surface's own normal points inwards
    add(side, keys.ofSide(curves[i].id));
  }
  shell.Closed(true);
  TopoDS_Solid solid;
  builder.MakeSolid(solid);
  builder.Add(solid, shell);
  result.shape = std::make_shared<SolidShape>(solid);
  return result;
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
