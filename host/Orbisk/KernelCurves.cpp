/*
 * Turns our curves, loops and surfaces into edges, wires and faces of the solid kernel. A curve
 * first becomes a kernel curve with a range in convert; edgeBetween then hangs it between two
 * vertices, which toWire makes once for each joint so that neighbours share them. The two face
 * builders put such wires on a plane or on a surface from toSurface. What does not fit comes back
 * as a null shape or handle, which callers have to test, while exceptions of the kernel pass
 * through.
 */
#include "Orbisk/KernelCurves.h"

#include <BRepLib.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <Geom2d_Curve.hxx>
#include <GeomFill.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_Circle.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_Ellipse.hxx>
#include <Geom_Line.hxx>
#include <Geom_Plane.hxx>
#include <Geom_TrimmedCurve.hxx>
#include <ShapeFix_Edge.hxx>
#include <TColStd_Array1OfInteger.hxx>
#include <TColStd_Array1OfReal.hxx>
#include <TColgp_Array1OfPnt.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <TopoDS_Iterator.hxx>
#include <TopoDS_Vertex.hxx>
#include <TopoDS_Wire.hxx>
#include <gp_Ax3.hxx>

#include "Orbisk/SolidShape.h"
#include "Tarvek/Vectors.h"

gp_Pnt toPnt(const XYZ& p) { return {p.x, p.y, p.z}; }
gp_Vec toVec(const XYZ& v) { return {v.x, v.y, v.z}; }
gp_Dir toDir(const XYZ& v) { return {v.x, v.y, v.z}; }
XYZ fromPnt(const gp_Pnt& p) { return {p.X(), p.Y(), p.Z()}; }

Handle(Geom_Curve) toCurve(const Conic& conic, double& shift) {
  const XYZ &a = conic.cosine, &b = conic.sine;
  // The kernel wants perpendicular axes with the longer one first, which conjugate vectors need
  // not be. The turn leads to where the conic lies farthest from its centre: for perpendicular
  // vectors of lengths 1 and 2 it is atan2(0, -3) / 2, a quarter turn, so the sine vector becomes
  // the major axis and the cosine vector, negated, the minor one.
  const bool isRound = vecsAreOrthogonal(a, b) && doublesAlmostEqual(vecLength(a), vecLength(b));
  // To the principal axes.
  const double turn = isRound ? 0 : std::atan2(2 * vecDot(a, b), vecLengthSqr(a) - vecLengthSqr(b)) / 2;
  const XYZ major = a * std::cos(turn) + b * std::sin(turn), minor = b * std::cos(turn) - a * std::sin(turn);
  const gp_Ax2 axes(toPnt(conic.centre), toDir(vecCross(major, minor)), toDir(major));
  // With no turn, a range from 7 is shifted by one period and starts at about 0.717; one from -1
  // is shifted by minus one and starts at about 5.283.
  shift = turn + std::floor((conic.range.start - turn) / twoPi) * twoPi;  // the kernel starts in the first period
  if (isRound) return new Geom_Circle(axes, vecLength(major));
  return new Geom_Ellipse(axes, vecLength(major), vecLength(minor));
}

namespace {

struct KernelCurve {
  Handle(Geom_Curve) curve;
  double start = 0, end = 0;
};

// Cubic pieces with the curve's own points and tangents: exact for a spline, very near for a helix.
KernelCurve convertByPieces(const GCurve& curve) {
  const std::vector<double> params = curve.tessellate(1e-4);
  const int pieces = static_cast<int>(params.size()) - 1;
  // Each piece has four poles and shares the end ones with its neighbours: two pieces have 7, and
  // the multiplicities 4, 3 and 4 add up to the 11 knots that a cubic then needs.
  TColgp_Array1OfPnt poles(1, 3 * pieces + 1);
  TColStd_Array1OfReal knots(1, pieces + 1);
  TColStd_Array1OfInteger multiplicities(1, pieces + 1);
  for (int i = 0; i <= pieces; ++i) {
    const double t = params[static_cast<std::size_t>(i)];
    const XYZ point = curve.evaluate(t), slope = curve.firstDerivative(t);
    knots(i + 1) = t;
    multiplicities(i + 1) = i > 0 && i < pieces ? 3 : 4;
    poles(3 * i + 1) = toPnt(point);
    if (i > 0) poles(3 * i) = toPnt(point - slope * ((t - params[static_cast<std::size_t>(i) - 1]) / 3));
    if (i < pieces) poles(3 * i + 2) = toPnt(point + slope * ((params[static_cast<std::size_t>(i) + 1] - t) / 3));
  }
  return {new Geom_BSplineCurve(poles, knots, multiplicities, 3), params.front(), params.back()};
}

KernelCurve convert(const GCurve& curve) {
  const double start = curve.getEndParam(0), end = curve.getEndParam(1);
  switch (curve.curveType()) {
    case CurveType::Line:
      // A line of the kernel runs at unit speed, so the range carries over only for a curve whose
      // parameter is length.
      return {new Geom_Line(toPnt(curve.formulaOrigin()), toDir(curve.formulaLinear())), start, end};
    case CurveType::Arc:
    case CurveType::EllipticalArc: {
      double shift = 0;
      const Handle(Geom_Curve) conic =
          toCurve({curve.formulaOrigin(), curve.formulaCosine(), curve.formulaSine(), {start, end}}, shift);
      return {conic, start - shift, end - shift};
    }
    case CurveType::CylindricalHelix: {
      if (end - start > twoPi) return convertByPieces(curve);
      // Without knots, at each of which the kernel's intersections start anew.
      const std::vector<double> params = interpolationParams({start, end});
      std::vector<XYZ> points;
      for (double t : params) points.push_back(curve.evaluate(t));
      return {interpolate(params, points), start, end};
    }
    default:
      return convertByPieces(curve);
  }
}

TopoDS_Edge edgeBetween(const GCurve& curve, const TopoDS_Vertex& start, const TopoDS_Vertex& end) {
  const KernelCurve kernel = convert(curve);
  return edgeOn(kernel.curve, {kernel.start, kernel.end}, start, end);
}

}  // namespace

TopoDS_Edge toEdge(const GCurve& curve) {
  return edgeBetween(curve, vertexAt(curve.getEnd(0)), vertexAt(curve.getEnd(1)));
}

TopoDS_Wire toWire(const CurveLoop& loop, std::vector<const GCurve*>* used) {
  std::vector<const GCurve*> curves;
  for (const Owner<GCurve>& curve : loop.getCurveArray())
    if (curve && !curve->isDegenerate(shortestEdge)) curves.push_back(curve.get());
  if (curves.empty()) return {};
  std::vector<TopoDS_Vertex> vertices;  // at the start of each curve
  for (std::size_t i = 0; i < curves.size(); ++i) {
    // Measured between the curves that are left, so a gap includes what a dropped curve spanned.
    // The first is compared with the last, a single closed curve with itself.
    const XYZ before = curves[(i + curves.size() - 1) % curves.size()]->getEnd(1), point = curves[i]->getEnd(0);
    const double gap = vecDist(before, point);
    if (gap > vertexTolerance) return {};
    // The vertex sits at the start of this curve and has to reach the end of the one before; the
    // extra thousandth makes up for rounding.
    vertices.push_back(vertexAt(point, std::max(kernelTolerance, gap * 1.001)));
  }
  std::vector<TopoDS_Shape> edges;
  for (std::size_t i = 0; i < curves.size(); ++i)
    edges.push_back(edgeBetween(*curves[i], vertices[i], vertices[(i + 1) % curves.size()]));
  // A face may still fail on a later loop, so the list counts only when the final shape is not
  // null.
  if (used) used->insert(used->end(), curves.begin(), curves.end());
  return closedWire(edges);
}

TopoDS_Face toFace(const std::vector<const CurveLoop*>& loops, const Plane& plane, std::vector<const GCurve*>* used) {
  XYZ x, y, normal, origin;
  plane.getVecs(x, y, normal, origin);
  const BRep_Builder builder;
  TopoDS_Face face;
  builder.MakeFace(face, new Geom_Plane(gp_Ax3(toPnt(origin), toDir(normal), toDir(x))), kernelTolerance);
  for (std::size_t i = 0; i < loops.size(); ++i) {
    const TopoDS_Wire wire = toWire(*loops[i], used);
    bool undecided = false;
    const bool isCCW = loops[i]->isCCW(normal, &undecided);
    if (wire.IsNull() || undecided) return {};
    // The outer loop has to run counter-clockwise about the normal and holes clockwise: a
    // clockwise outer loop and a counter-clockwise hole are reversed, the other two cases stay.
    builder.Add(face, wire.Oriented(isCCW == (i == 0) ? TopAbs_FORWARD : TopAbs_REVERSED));
  }
  return face;
}

Handle(Geom_Surface) toSurface(const Surface& surface, double seam) {
  if (const auto* cylinder = as<CylSurf>(&surface))
    return new Geom_CylindricalSurface(
        gp_Ax3(toPnt(cylinder->getBasePnt()), gp::DZ(), toDir(cylinder->evaluate({seam, 0}).normal)),
        cylinder->getRadius());
  if (const auto* carrier = as<FaceCarrier>(&surface)) return BRep_Tool::Surface(carrier->getFace());
  const auto* ruled = as<RuledSurf>(&surface);
  if (!ruled) return {};
  const KernelCurve a = convert(ruled->getCurve(0)), b = convert(ruled->getCurve(1));
  // Trimmed because a kernel line has no ends and a circle runs all the way round; the ruled
  // surface spans all that it is given.
  return GeomFill::Surface(new Geom_TrimmedCurve(a.curve, a.start, a.end),
                           new Geom_TrimmedCurve(b.curve, b.start, b.end));
}

TopoDS_Face toCurvedFace(const std::vector<const CurveLoop*>& loops, const Handle(Geom_Surface) & surface,
                         std::vector<const GCurve*>* used) {
  if (surface.IsNull()) return {};
  std::vector<TopoDS_Wire> wires;
  double area = 0;  // twice, in the parameters of the surface
  for (const CurveLoop* loop : loops) {
    if (wires.emplace_back(toWire(*loop, used)).IsNull()) return {};
    for (TopoDS_Iterator edges(wires.back()); edges.More(); edges.Next()) {
      const TopoDS_Edge& edge = TopoDS::Edge(edges.Value());
      ShapeFix_Edge().FixAddPCurve(edge, surface, {}, false, kernelTolerance);
      double first, last;
      const Handle(Geom2d_Curve) laid = BRep_Tool::CurveOnSurface(edge, surface, {}, first, last);
      if (laid.IsNull()) return {};
      constexpr int samples = 8;
      const auto at = [&](int i) { return laid->Value(first + (last - first) * i / samples).XY(); };
      // Eight chords stand in for the curve, since just the sign of the sum counts. Edges run
      // forward along their loop, so a counter-clockwise one adds a positive share and a hole that
      // runs the other way takes its share off. A negative sum means that the surface's own normal
      // points inward.
      for (int i = 0; i < samples; ++i) area += at(i) ^ at(i + 1);
    }
  }
  TopoDS_Face face = faceOn(surface, wires[0], area < 0);
  // Adding to a reversed face reverses the wire within it, so holes keep the sense of their loops
  // as the outer wire does.
  for (std::size_t i = 1; i < wires.size(); ++i) BRep_Builder().Add(face, wires[i]);
  BRepLib::SameParameter(face, shortestEdge, true);
  return face;
}

Owner<CurveLoop> squareAcross(const Plane& plane, const Outline& box) {
  XYZ x, y, normal, origin;
  plane.getVecs(x, y, normal, origin);
  // The box reaches half its diagonal from its middle at the farthest, the square a whole one to
  // each side: a box of 3 by 4 by 0 gets sides of 10.
  const double size = vecDist(box.getMin(), box.getMax());
  const XYZ centre = plane.projectPntToPlane((box.getMin() + box.getMax()) / 2);
  const XYZ corners[] = {-x - y, x - y, x + y, y - x};
  auto square = makeOwner<CurveLoop>();
  for (int i = 0; i < 4; ++i)
    square->append(makeOwner<GLine>(centre + corners[i] * size, centre + corners[(i + 1) % 4] * size));
  return square;
}

Owner<Plane> planeFacing(const CurveLoop& loop, const XYZ& direction) {
  Owner<Plane> plane;
  bool straight = false;
  if (loop.getPlane(plane, &straight) != ErrCode::ok || !plane || straight) return nullptr;
  if (vecDot(plane->getNorm(), direction) >= 0) return plane;
  return makeOwner<Plane>(plane->getOrigin(), -plane->getNorm());
}
