// The volume of a solid is that of the pyramids over its faces. Over planes and cylinders these are sums along the
// edges, which take a small part of the time of an integral over the face.
#include <BRepAdaptor_Curve.hxx>
#include <BRepAdaptor_Surface.hxx>
#include <BRepGProp_Domain.hxx>
#include <BRepGProp_Face.hxx>
#include <BRepGProp_Vinert.hxx>
#include <BRep_Tool.hxx>
#include <TColStd_Array1OfReal.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <TopoDS_Vertex.hxx>
#include <gp_Cylinder.hxx>
#include <gp_Pln.hxx>
#include <math.hxx>
#include <math_Vector.hxx>

#include "Orbisk/KernelCurves.h"
#include "Orbisk/KernelGuard.h"
#include "Orbisk/ShapeOperations.h"
#include "Tarvek/Vectors.h"

namespace {

// Of f (point, step) along the bounds of a face, which run counter-clockwise about its outward normal. They close in
// the vertices, from which an edge may end as far away as their tolerance says.
template <class F>
double integrateAlongBounds(const TopoDS_Face& face, const F& f) {
  constexpr int numNodes = 8;
  constexpr double longestArc = pi / 4;
  math_Vector nodes(1, numNodes), weights(1, numNodes);
  math::GaussPoints(numNodes, nodes);
  math::GaussWeights(numNodes, weights);
  double sum = 0;
  for (TopExp_Explorer edges(face, TopAbs_EDGE); edges.More(); edges.Next()) {
    const TopoDS_Edge& edge = TopoDS::Edge(edges.Current());
    if (edge.Orientation() == TopAbs_INTERNAL) continue;  // where another body only touched
    const BRepAdaptor_Curve curve(edge);
    const double sense = edge.Orientation() == TopAbs_REVERSED ? -1 : 1;
    const XYZ start = fromPnt(curve.Value(curve.FirstParameter())), end = fromPnt(curve.Value(curve.LastParameter()));
    const auto addChord = [&](const XYZ& from, const XYZ& to) { sum += sense * f((from + to) / 2, to - from); };
    addChord(fromPnt(BRep_Tool::Pnt(TopExp::FirstVertex(edge))), start);
    addChord(end, fromPnt(BRep_Tool::Pnt(TopExp::LastVertex(edge))));
    const bool isRound = curve.GetType() == GeomAbs_Circle || curve.GetType() == GeomAbs_Ellipse;
    TColStd_Array1OfReal pieces(1, curve.NbIntervals(GeomAbs_CN) + 1);
    curve.Intervals(pieces, GeomAbs_CN);
    for (int piece = 1; piece < pieces.Length(); ++piece) {
      const double length = pieces(piece + 1) - pieces(piece);
      const int parts = isRound ? 1 + static_cast<int>(length / longestArc) : 1;
      const double half = sense * length / parts / 2;
      for (int i = 0; i < parts * numNodes; ++i) {
        const int node = i % numNodes + 1;
        gp_Pnt point;
        gp_Vec speed;
        curve.D1(pieces(piece) + length / parts * (i / numNodes + (1 + nodes(node)) / 2), point, speed);
        sum += f(fromPnt(point), fromPnt(gp_Pnt(speed.XYZ())) * (half * weights(node)));
      }
    }
  }
  return sum;
}

double volumeOver(const TopoDS_Face& face, const XYZ& apex) {
  constexpr double relativeError = 1e-5;
  const BRepAdaptor_Surface surface(face, false);
  if (surface.GetType() == GeomAbs_Plane) {
    const XYZ base = fromPnt(surface.Plane().Location()) - apex,
              normal = fromPnt(gp_Pnt(surface.Plane().Axis().Direction().XYZ()));
    const double height = vecDot(base, normal);
    return height / 6 * integrateAlongBounds(face, [&](const XYZ& point, const XYZ& step) {
             return tripleProduct(point - apex, step, normal);
           });
  }
  if (surface.GetType() == GeomAbs_Cylinder) {
    const gp_Cylinder cylinder = surface.Cylinder();
    const XYZ centre = fromPnt(cylinder.Location()), axis = fromPnt(gp_Pnt(cylinder.Axis().Direction().XYZ()));
    return integrateAlongBounds(face,
                                [&](const XYZ& point, const XYZ& step) {
                                  const auto [height, arm] = vecDecompose(point - centre, axis);
                                  return -vecDot(height, axis) * vecDot(centre + arm - apex, arm) / vecLengthSqr(arm) *
                                         tripleProduct(arm, step, axis);
                                }) /
           3;
  }
  BRepGProp_Face whole;
  whole.Load(face);
  BRepGProp_Domain bounds(face);
  BRepGProp_Vinert under;
  under.SetLocation(toPnt(apex));
  under.Perform(whole, bounds, relativeError);
  return under.Mass();
}

}  // namespace

std::optional<double> volumeOf(const SolidShape& shape) {
  const XYZ apex = (shape.roughBox().getMin() + shape.roughBox().getMax()) / 2;
  return guarded([&]() -> std::optional<double> {
    double volume = 0;
    // A face that two solids share counts for each.
    for (TopExp_Explorer faces(shape.shape(), TopAbs_FACE); faces.More(); faces.Next())
      volume += volumeOver(TopoDS::Face(faces.Current()), apex);
    return volume;
  });
}
