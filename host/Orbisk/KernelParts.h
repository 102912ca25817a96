#pragma once
#include <vector>

#include "Tarvek/Outline.h"

// Vertices, edges and faces of the solid kernel, for the builders that put a shell together themselves.

class Geom2d_Curve;
class Geom_Curve;
class Geom_Surface;
class TopoDS_Edge;
class TopoDS_Face;
class TopoDS_Shape;
class TopoDS_Solid;
class TopoDS_Vertex;
class TopoDS_Wire;
namespace opencascade {
template <class T>
class handle;
}

inline constexpr double kernelTolerance = 1e-7;
inline constexpr double shortestEdge = 1e-6;

TopoDS_Vertex vertexAt(const XYZ& point, double tolerance = kernelTolerance);
TopoDS_Edge edgeOn(const opencascade::handle<Geom_Curve>& curve, const Interval& range, const TopoDS_Vertex& start,
                   const TopoDS_Vertex& end, double tolerance = kernelTolerance);
// Its parameter is the length from the start.
TopoDS_Edge straightEdge(const TopoDS_Vertex& start, const TopoDS_Vertex& end, double tolerance = kernelTolerance);
TopoDS_Wire closedWire(const std::vector<TopoDS_Shape>& edges);
// The wire runs counter-clockwise about the outward normal; `isInward` says that the surface's own is the opposite.
TopoDS_Face faceOn(const opencascade::handle<Geom_Surface>& surface, const TopoDS_Wire& bounds, bool isInward = false,
                   double tolerance = kernelTolerance);
TopoDS_Face planeFace(const XYZ& point, const XYZ& outward, const TopoDS_Wire& bounds,
                      double tolerance = kernelTolerance);
// The faces share their edges.
TopoDS_Solid solidWithin(const std::vector<TopoDS_Face>& faces);

// Runs evenly between the points while the parameter passes over the range.
opencascade::handle<Geom2d_Curve> evenLine(const UV& from, const UV& to, const Interval& range);
// One polynomial through the values at these parameters follows a full turn of a sine to within 1e-9.
// `interpolate` takes no others.
std::vector<double> interpolationParams(const Interval& range);
opencascade::handle<Geom_Curve> interpolate(const std::vector<double>& params, const std::vector<XYZ>& points);
opencascade::handle<Geom2d_Curve> interpolate(const std::vector<double>& params, const std::vector<UV>& points);
