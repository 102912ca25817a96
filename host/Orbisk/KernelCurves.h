#pragma once
#include "Orbisk/CurveLoop.h"
#include "Orbisk/KernelParts.h"
#include "Orbisk/Plane.h"

// From our curves to those of the solid kernel, for the source files that call it.

class gp_Dir;
class gp_Pnt;
class gp_Vec;

gp_Pnt toPnt(const XYZ& point);
gp_Vec toVec(const XYZ& vector);
gp_Dir toDir(const XYZ& vector);
XYZ fromPnt(const gp_Pnt& point);

// An arc of a circle or ellipse, given by any two conjugate vectors.
struct Conic {
  XYZ centre, cosine, sine;
  Interval range;
  XYZ at(double t) const { return centre + cosine * std::cos(t) + sine * std::sin(t); }
};
// The kernel's parameter is the conic's less the shift.
opencascade::handle<Geom_Curve> toCurve(const Conic& conic, double& shift);

TopoDS_Edge toEdge(const GCurve& curve);
// One edge a curve, in their order, with one vertex a joint that bridges its gap. Curves below 1e-6 are left out:
// `used` lists the others. Null when the loop does not close.
TopoDS_Wire toWire(const CurveLoop& loop, std::vector<const GCurve*>* used = nullptr);
// The outer loop, then holes; each gets the sense that the plane's normal asks for. Null when a loop is unfit.
TopoDS_Face toFace(const std::vector<const CurveLoop*>& loops, const Plane& plane,
                   std::vector<const GCurve*>* used = nullptr);
// Null for a kind of surface that the kernel cannot take. A cylinder has its seam at that angle.
opencascade::handle<Geom_Surface> toSurface(const Surface& surface, double seam = 0);
// On any surface; the loops keep their sense.
TopoDS_Face toCurvedFace(const std::vector<const CurveLoop*>& loops, const opencascade::handle<Geom_Surface>& surface,
                         std::vector<const GCurve*>* used = nullptr);
// A square in the plane that reaches past the box on all sides.
Owner<CurveLoop> squareAcross(const Plane& plane, const Outline& box);
// The plane of a flat loop with the normal nearest to the direction; none when it is not flat or has no area.
Owner<Plane> planeFacing(const CurveLoop& loop, const XYZ& direction);
