/*
 * Measures faces of a geometry's solid body with the Open CASCADE kernel, inside guarded, and
 * gives 0 for an empty body. The total comes from the kernel's surface properties; the top area
 * adds up level planar faces that look upwards.
 */
#include "Orbisk/SurfaceArea.h"

#include <BRepGProp.hxx>
#include <BRep_Tool.hxx>
#include <GProp_GProps.hxx>
#include <Geom_Line.hxx>
#include <Geom_Plane.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <TopoDS_Vertex.hxx>

#include "Orbisk/Geometry.h"
#include "Orbisk/KernelGuard.h"
#include "Orbisk/SolidShape.h"

static double areaOf(const TopoDS_Shape& shape) {
  GProp_GProps properties;
  BRepGProp::SurfaceProperties(shape, properties);
  return properties.Mass();
}

double computeSurfaceArea(const Geometry& geometry) {
  if (geometry.getSolidBody().isEmpty()) return 0;
  return guarded([&] { return areaOf(geometry.getSolidBody().getShape()->shape()); });
}

// By the edges, in any order, while these are straight.
static double areaOfLevelFace(const TopoDS_Face& face) {
  double area = 0;
  for (TopExp_Explorer edges(face, TopAbs_EDGE); edges.More(); edges.Next()) {
    const TopoDS_Edge& edge = TopoDS::Edge(edges.Current());
    if (edge.Orientation() == TopAbs_INTERNAL) continue;  // where another body only touched
    double from = 0, to = 0;
    // One edge that is not straight drops the partial sum and leaves the whole face to the kernel.
    if (Handle(Geom_Line)::DownCast(BRep_Tool::Curve(edge, from, to)).IsNull()) return areaOf(face);
    const gp_Pnt start = BRep_Tool::Pnt(TopExp::FirstVertex(edge, true)),
                 end = BRep_Tool::Pnt(TopExp::LastVertex(edge, true));
    // Half the cross product in plan. The unit square at the origin gets 0, 1/2, 1/2 and 0,
    // together 1; holes run the other way and subtract.
    area += (start.X() * end.Y() - start.Y() * end.X()) / 2;
  }
  return std::abs(area);
}

double computeTopArea(const Geometry& geometry) {
  if (geometry.getSolidBody().isEmpty()) return 0;
  return guarded([&] {
    double area = 0;
    for (TopExp_Explorer faces(geometry.getSolidBody().getShape()->shape(), TopAbs_FACE); faces.More(); faces.Next()) {
      const TopoDS_Face& face = TopoDS::Face(faces.Current());
      const auto plane = Handle(Geom_Plane)::DownCast(BRep_Tool::Surface(face));
      if (plane.IsNull()) continue;
      const gp_Ax3& place = plane->Position();
      // A left-handed placement has its surface normal against its direction, and a reversed face
      // turns it once more.
      const double up = place.Direction().Z() * (place.Direct() ? 1 : -1);
      if ((face.Orientation() == TopAbs_REVERSED ? -up : up) > 1 - almostZero) area += areaOfLevelFace(face);
    }
    return area;
  });
}
