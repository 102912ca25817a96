#include "Orbisk/EdgeFrame.h"

#include <BRep_Tool.hxx>
#include <Geom_Circle.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_Ellipse.hxx>
#include <Geom_Line.hxx>
#include <Geom_Plane.hxx>
#include <Geom_SurfaceOfLinearExtrusion.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <gp_Circ.hxx>
#include <gp_Elips.hxx>

namespace {

bool isMadeOfLines(const TopoDS_Face& face) {
  TopLoc_Location place;
  const Geom_Surface* surface = BRep_Tool::Surface(face, place).get();
  return dynamic_cast<const Geom_Plane*>(surface) || dynamic_cast<const Geom_CylindricalSurface*>(surface) ||
         dynamic_cast<const Geom_SurfaceOfLinearExtrusion*>(surface);
}

Conic conicOf(const gp_Ax2& axes, double alongX, double alongY, const Interval& range) {
  return {fromPnt(axes.Location()), fromPnt(axes.XDirection().XYZ()) * alongX,
          fromPnt(axes.YDirection().XYZ()) * alongY, range};
}

// Where a coordinate turns back, between the ends.
void growByTurningPoints(Outline& box, const Conic& arc) {
  for (double XYZ::*axis : {&XYZ::x, &XYZ::y, &XYZ::z}) {
    const double turn = std::atan2(arc.sine.*axis, arc.cosine.*axis);
    const double first = turn + pi * std::ceil((arc.range.start - turn) / pi);
    for (const double t : {first, first + pi})
      if (t < arc.range.end) box.grow(arc.at(t));
  }
}

}  // namespace

std::optional<EdgeFrame> EdgeFrame::of(const TopoDS_Shape& shape) {
  for (TopExp_Explorer face(shape, TopAbs_FACE); face.More(); face.Next())
    if (!isMadeOfLines(TopoDS::Face(face.Current()))) return {};
  EdgeFrame frame;
  for (TopExp_Explorer edge(shape, TopAbs_EDGE); edge.More(); edge.Next())
    if (!frame.add(TopoDS::Edge(edge.Current()))) return {};
  return frame;
}

bool EdgeFrame::add(const TopoDS_Edge& edge) {
  TopLoc_Location place;
  Interval range;
  const Geom_Curve* curve = BRep_Tool::Curve(edge, place, range.start, range.end).get();
  if (const auto* circle = dynamic_cast<const Geom_Circle*>(curve)) {
    const gp_Circ placed = circle->Circ().Transformed(place);
    m_arcs.push_back(conicOf(placed.Position(), placed.Radius(), placed.Radius(), range));
  } else if (const auto* ellipse = dynamic_cast<const Geom_Ellipse*>(curve)) {
    const gp_Elips placed = ellipse->Elips().Transformed(place);
    m_arcs.push_back(conicOf(placed.Position(), placed.MajorRadius(), placed.MinorRadius(), range));
  } else if (!dynamic_cast<const Geom_Line*>(curve)) {
    return false;
  }
  for (double end : {range.start, range.end}) m_corners.push_back(fromPnt(curve->Value(end).Transformed(place)));
  return true;
}

Outline EdgeFrame::box(const Trf& placement) const {
  Outline box;
  for (const XYZ& corner : m_corners) box.grow(placement.transformPoint(corner));
  for (const Conic& arc : m_arcs)
    growByTurningPoints(box, {placement.transformPoint(arc.centre), placement.transformVector(arc.cosine),
                              placement.transformVector(arc.sine), arc.range});
  return box;
}
