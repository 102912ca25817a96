/*
 * Puts kernel shapes together from the bottom up and makes curves for them to run on. The builder
 * joins what it is given without a test of the geometry, so callers answer for vertices that lie
 * on their curves and faces that close. Neighbours must be given the same vertex or edge, not an
 * equal one. The interpolation at the end works for one fixed pattern of parameters, so that its
 * equations can be factored beforehand.
 */
#include "Orbisk/KernelParts.h"

#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <BSplCLib.hxx>
#include <Geom2d_BSplineCurve.hxx>
#include <Geom2d_Line.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_Line.hxx>
#include <Geom_Plane.hxx>
#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <TopoDS_Shell.hxx>
#include <TopoDS_Solid.hxx>
#include <TopoDS_Vertex.hxx>
#include <TopoDS_Wire.hxx>
#include <math_Matrix.hxx>

#include "Orbisk/KernelCurves.h"
#include "Tarvek/Numbers.h"

TopoDS_Vertex vertexAt(const XYZ& point, double tolerance) {
  TopoDS_Vertex vertex;
  BRep_Builder().MakeVertex(vertex, toPnt(point), tolerance);
  return vertex;
}

TopoDS_Edge edgeOn(const Handle(Geom_Curve) & curve, const Interval& range, const TopoDS_Vertex& start,
                   const TopoDS_Vertex& end, double tolerance) {
  const BRep_Builder builder;
  TopoDS_Edge edge;
  builder.MakeEdge(edge, curve, tolerance);
  // The forward vertex belongs to the start of the range and the reversed one to its end, so the
  // curve has to pass through them at those parameters.
  builder.Add(edge, start.Oriented(TopAbs_FORWARD));
  builder.Add(edge, end.Oriented(TopAbs_REVERSED));
  builder.Range(edge, range.start, range.end);
  return edge;
}

TopoDS_Edge straightEdge(const TopoDS_Vertex& start, const TopoDS_Vertex& end, double tolerance) {
  const gp_Pnt from = BRep_Tool::Pnt(start), to = BRep_Tool::Pnt(end);
  return edgeOn(new Geom_Line(from, gp_Vec(from, to)), {0, from.Distance(to)}, start, end, tolerance);
}

TopoDS_Wire closedWire(const std::vector<TopoDS_Shape>& edges) {
  const BRep_Builder builder;
  TopoDS_Wire wire;
  builder.MakeWire(wire);
  for (const TopoDS_Shape& edge : edges) builder.Add(wire, edge);
  wire.Closed(true);
  return wire;
}

TopoDS_Face faceOn(const Handle(Geom_Surface) & surface, const TopoDS_Wire& bounds, bool isInward, double tolerance) {
  const BRep_Builder builder;
  TopoDS_Face face;
  builder.MakeFace(face, surface, tolerance);
  builder.Add(face, bounds.Oriented(isInward ? TopAbs_REVERSED : TopAbs_FORWARD));
  // The wire was reversed beforehand, so the two reversals cancel for it and just the normal turns
  // round.
  if (isInward) face.Reverse();
  return face;
}

TopoDS_Face planeFace(const XYZ& point, const XYZ& outward, const TopoDS_Wire& bounds, double tolerance) {
  return faceOn(new Geom_Plane(toPnt(point), toDir(outward)), bounds, false, tolerance);
}

TopoDS_Solid solidWithin(const std::vector<TopoDS_Face>& faces) {
  const BRep_Builder builder;
  TopoDS_Shell shell;
  builder.MakeShell(shell);
  for (const TopoDS_Face& face : faces) builder.Add(shell, face);
  shell.Closed(true);
  TopoDS_Solid solid;
  builder.MakeSolid(solid);
  builder.Add(solid, shell);
  return solid;
}

Handle(Geom2d_Curve) evenLine(const UV& from, const UV& to, const Interval& range) {
  const gp_Pnt2d poles[] = {{from.u, from.v}, {to.u, to.v}};
  const gp_Vec2d speed = gp_Vec2d(poles[0], poles[1]) / range.length();
  // A line's parameter is length, so it will do only at unit speed: from (0, 0) to (2, 0) over 3
  // to 5 its origin moves back to (-3, 0), and 3 gives (0, 0). Over 0 to 4 the speed is a half,
  // and a spline of degree 1 takes over.
  if (doublesAlmostEqual(speed.Magnitude(), 1))
    return new Geom2d_Line(poles[0].Translated(speed * -range.start), speed);
  const double knots[] = {range.start, range.end};
  const int multiplicities[] = {2, 2};
  return new Geom2d_BSplineCurve({*poles, 1, 2}, {*knots, 1, 2}, {*multiplicities, 1, 2}, 1);
}

namespace {

constexpr int degree = 14;

// The equations for the poles, which are the same for every range: they are factored once.
struct PoleEquations {
  math_Matrix matrix{1, degree + 1, 1, 2 * degree + 1};
  int upperWidth = 0, lowerWidth = 0;

  PoleEquations() {
    // The parameters divide every range in the same proportions, so the equations for 0 to 1 hold
    // for the others too: the eighth parameter is 0.5 here and 4 in a range from 2 to 6.
    const std::vector<double> params = interpolationParams({0, 1});
    TColStd_Array1OfReal flatKnots(1, 2 * degree + 2);
    for (int i = 1; i <= flatKnots.Length(); ++i) flatKnots(i) = i > degree + 1;
    TColStd_Array1OfInteger derivatives(1, degree + 1);
    derivatives.Init(0);
    BSplCLib::BuildBSpMatrix(TColStd_Array1OfReal(params.front(), 1, degree + 1), derivatives, flatKnots, degree,
                             matrix, upperWidth, lowerWidth);
    int problem = 0;
    BSplCLib::FactorBandedMatrix(matrix, upperWidth, lowerWidth, problem);
  }
};

template <class Spline, class Point>
opencascade::handle<Spline> polynomialThrough(const std::vector<double>& params, const std::vector<Point>& points) {
  static const PoleEquations equations;
  NCollection_Array1<Point> poles(1, degree + 1);
  // The points go in as the right-hand side and are overwritten with the poles. There have to be
  // exactly degree + 1 of them; more would run past the array.
  std::ranges::copy(points, &poles(1));
  BSplCLib::SolveBandedSystem(equations.matrix, equations.upperWidth, equations.lowerWidth, poles);
  TColStd_Array1OfReal knots(1, 2);
  knots(1) = params.front();
  knots(2) = params.back();
  TColStd_Array1OfInteger multiplicities(1, 2);
  multiplicities.Init(degree + 1);
  return new Spline(poles, knots, multiplicities, degree);
}

}  // namespace

// Chebyshev's: closer together towards the ends, so that the polynomial does not swing there.
std::vector<double> interpolationParams(const Interval& range) {
  std::vector<double> params;
  // From 0 to 1 the first step is about 0.0125 and those in the middle about 0.111.
  for (int i = 0; i < degree; ++i) params.push_back(range.start + range.length() * (1 - std::cos(pi * i / degree)) / 2);
  // Taken as it is, so that rounding does not move the last parameter off the end.
  params.push_back(range.end);
  return params;
}

Handle(Geom_Curve) interpolate(const std::vector<double>& params, const std::vector<XYZ>& points) {
  std::vector<gp_Pnt> values;
  for (const XYZ& point : points) values.push_back(toPnt(point));
  return polynomialThrough<Geom_BSplineCurve>(params, values);
}

Handle(Geom2d_Curve) interpolate(const std::vector<double>& params, const std::vector<UV>& points) {
  std::vector<gp_Pnt2d> values;
  for (const UV& point : points) values.emplace_back(point.u, point.v);
  return polynomialThrough<Geom2d_BSplineCurve>(params, values);
}
