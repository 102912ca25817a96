#include "Orbisk/EdgeFrame.h"

#include <BRepTools.hxx>
#include <BRep_Tool.hxx>
#include <Geom_Circle.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_Ellipse.hxx>
#include <Geom_Line.hxx>
#include <Geom_Plane.hxx>
#include <Geom_SurfaceOfLinearExtrusion.hxx>
#include <Geom_SurfaceOfRevolution.hxx>
#include <Geom_ToroidalSurface.hxx>
#include <Geom_TrimmedCurve.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <gp_Circ.hxx>
#include <gp_Elips.hxx>

#include "Tarvek/Vectors.h"

namespace {

bool isMadeOfLines(const Geom_Surface* surface) {
  return dynamic_cast<const Geom_Plane*>(surface) || dynamic_cast<const Geom_CylindricalSurface*>(surface) ||
         dynamic_cast<const Geom_SurfaceOfLinearExtrusion*>(surface);
}

Conic conicOf(const gp_Ax2& axes, double alongX, double alongY, const Interval& range) {
  return {fromPnt(axes.Location()), fromPnt(axes.XDirection().XYZ()) * alongX,
          fromPnt(axes.YDirection().XYZ()) * alongY, range};
}

// Where cosine * cos(t) + sine * sin(t) turns back, between the ends.
std::vector<double> findTurningPoints(double cosine, double sine, const Interval& range) {
  const double turn = std::atan2(sine, cosine);
  std::vector<double> points;
  for (double t = turn + pi * std::ceil((range.start - turn) / pi); t < range.end; t += pi) points.push_back(t);
  return points;
}

void growByTurningPoints(Outline& box, const Conic& arc) {
  for (double XYZ::*axis : {&XYZ::x, &XYZ::y, &XYZ::z})
    for (const double t : findTurningPoints(arc.cosine.*axis, arc.sine.*axis, arc.range)) box.grow(arc.at(t));
}

void growByTurningPoints(Outline& box, const RoundBend& bend) {
  const auto& [middle, along, girth] = bend;
  for (double XYZ::*axis : {&XYZ::x, &XYZ::y, &XYZ::z})
    for (const double t : findTurningPoints(middle.cosine.*axis, middle.sine.*axis, middle.range)) {
      const XYZ out = asUnitOrZero(middle.at(t) - middle.centre) * vecLength(along);
      for (const double s : findTurningPoints(out.*axis, along.*axis, girth))
        box.grow(Conic{middle.at(t), out, along, girth}.at(s));
    }
}

struct TurnedCircle {
  gp_Ax1 axis;
  gp_Circ circle;
};
std::optional<TurnedCircle> findTurnedCircle(const Geom_Surface* surface) {
  if (const auto* torus = dynamic_cast<const Geom_ToroidalSurface*>(surface)) {
    const gp_Ax3& axes = torus->Position();
    const gp_Dir& out = axes.XDirection();
    const gp_Pnt middle = axes.Location().Translated(gp_Vec(out) * torus->MajorRadius());
    return TurnedCircle{gp_Ax1(axes.Location(), out ^ axes.YDirection()),
                        gp_Circ(gp_Ax2(middle, out ^ axes.Direction(), out), torus->MinorRadius())};
  }
  const auto* turned = dynamic_cast<const Geom_SurfaceOfRevolution*>(surface);
  const auto* arc = turned ? dynamic_cast<const Geom_TrimmedCurve*>(turned->BasisCurve().get()) : nullptr;
  const auto* circle = arc ? dynamic_cast<const Geom_Circle*>(arc->BasisCurve().get()) : nullptr;
  if (!circle) return {};
  return TurnedCircle{turned->Axis(), circle->Circ()};
}

// None when the surface is no circle that turns about an axis in its plane.
std::optional<RoundBend> readBend(const TopoDS_Face& face, const Geom_Surface* surface, const TopLoc_Location& place) {
  const std::optional<TurnedCircle> turned = findTurnedCircle(surface);
  if (!turned) return {};
  const gp_Ax1 axis = turned->axis.Transformed(place);
  const gp_Circ profile = turned->circle.Transformed(place);
  const XYZ along = fromPnt(axis.Direction().XYZ()), centre = fromPnt(profile.Location());
  const XYZ foot = fromPnt(axis.Location()) + along * vecDot(centre - fromPnt(axis.Location()), along);
  const XYZ out = asUnitOrZero(centre - foot), start = fromPnt(profile.XAxis().Direction().XYZ()),
            next = fromPnt(profile.YAxis().Direction().XYZ()), across = vecCross(along, out);
  if (vecLength(out) == 0 || std::abs(vecDot(start, across)) > 1e-9 || std::abs(vecDot(next, across)) > 1e-9) return {};
  // Between conics the face is a rectangle of the two angles. The second one is counted from the way out.
  Interval turn, girth;
  BRepTools::UVBounds(face, turn.start, turn.end, girth.start, girth.end);
  const double first = std::atan2(vecDot(start, along), vecDot(start, out));
  const bool climbs = vecDot(next, along) * vecDot(start, out) > vecDot(next, out) * vecDot(start, along);
  girth = climbs ? Interval{first + girth.start, first + girth.end} : Interval{first - girth.end, first - girth.start};
  return RoundBend{{foot, centre - foot, vecCross(along, centre - foot), turn}, along * profile.Radius(), girth};
}

}  // namespace

std::optional<EdgeFrame> EdgeFrame::of(const TopoDS_Shape& shape) {
  EdgeFrame frame;
  for (TopExp_Explorer face(shape, TopAbs_FACE); face.More(); face.Next())
    if (!frame.add(TopoDS::Face(face.Current()))) return {};
  for (TopExp_Explorer edge(shape, TopAbs_EDGE); edge.More(); edge.Next())
    if (!frame.add(TopoDS::Edge(edge.Current()))) return {};
  return frame;
}

bool EdgeFrame::add(const TopoDS_Face& face) {
  TopLoc_Location place;
  const Geom_Surface* surface = BRep_Tool::Surface(face, place).get();
  if (isMadeOfLines(surface)) return true;
  const std::optional<RoundBend> bend = readBend(face, surface, place);
  if (bend) m_bends.push_back(*bend);
  return bend.has_value();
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
  const auto place = [&](const Conic& arc) -> Conic {
    return {placement.transformPoint(arc.centre), placement.transformVector(arc.cosine),
            placement.transformVector(arc.sine), arc.range};
  };
  for (const Conic& arc : m_arcs) growByTurningPoints(box, place(arc));
  for (const RoundBend& bend : m_bends)
    growByTurningPoints(box, RoundBend{place(bend.middle), placement.transformVector(bend.axis), bend.girth});
  return box;
}
