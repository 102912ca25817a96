// Bodies between plane polygons: every corner of a polygon has its counterpart in the next one.
#include <BRep_Builder.hxx>
#include <Geom_Line.hxx>
#include <Geom_Plane.hxx>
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

constexpr double kernelTolerance = 1e-7;
constexpr double shortestEdge = 1e-6;

using Ring = std::vector<XYZ>;

// Twice the area, along the side from which the polygon runs counter-clockwise.
XYZ areaVector(const Ring& ring) {
  XYZ area;
  for (std::size_t i = 0; i < ring.size(); ++i)
    area += vecCross(ring[i] - ring[0], ring[(i + 1) % ring.size()] - ring[0]);
  return area;
}

TopoDS_Edge straightEdge(const TopoDS_Vertex& from, const TopoDS_Vertex& to, const XYZ& a, const XYZ& b) {
  const BRep_Builder builder;
  TopoDS_Edge edge;
  builder.MakeEdge(edge, new Geom_Line(toPnt(a), toDir(b - a)), kernelTolerance);
  builder.Add(edge, from.Oriented(TopAbs_FORWARD));
  builder.Add(edge, to.Oriented(TopAbs_REVERSED));
  builder.Range(edge, 0, vecDist(a, b));
  return edge;
}

TopoDS_Face planeFace(const XYZ& point, const XYZ& outward, const std::vector<TopoDS_Shape>& edges) {
  const BRep_Builder builder;
  TopoDS_Wire wire;
  builder.MakeWire(wire);
  for (const TopoDS_Shape& edge : edges) builder.Add(wire, edge);
  wire.Closed(true);
  TopoDS_Face face;
  builder.MakeFace(face, new Geom_Plane(toPnt(point), toDir(outward)), kernelTolerance);
  builder.Add(face, wire);
  return face;
}

}  // namespace

bool loopHasLinesOnly(const CurveLoop& loop) {
  const OwnerArr<GCurve>& curves = loop.getCurveArray();
  return std::all_of(curves.begin(), curves.end(),
                     [](const auto& curve) { return curve->curveType() == CurveType::Line; });
}

Corners cornersOf(const CurveLoop& loop) {
  Corners corners;
  for (const Owner<GCurve>& line : loop.getCurveArray()) {
    if (line->isDegenerate(vertexTolerance)) continue;
    corners.points.push_back(line->getEnd(0));
    corners.ids.push_back(line->getId());
  }
  return corners;
}

std::optional<BuiltSolid> buildRings(std::vector<Ring> rings, std::vector<CurveId> profileIds,
                                     const std::vector<SolidKeys>& pieces, bool isClosed) {
  const std::size_t corners = rings[0].size(), count = rings.size(), sections = isClosed ? count : count - 1;
  if (corners < 3) return {};
  // Counter-clockwise as seen from ahead.
  if (vecDot(areaVector(rings[0]), rings[1][0] - rings[0][0]) < 0) {
    for (Ring& ring : rings) std::reverse(ring.begin(), ring.end());
    // The side from corner i to the next one: the last side joins the last corner to the first.
    std::reverse(profileIds.begin(), profileIds.end() - 1);
  }
  const BRep_Builder builder;
  std::vector<std::vector<TopoDS_Vertex>> vertices(count);
  std::vector<std::vector<TopoDS_Edge>> across(count), along(sections);
  for (std::size_t r = 0; r < count; ++r) {
    for (const XYZ& corner : rings[r]) builder.MakeVertex(vertices[r].emplace_back(), toPnt(corner), kernelTolerance);
    for (std::size_t i = 0; i < corners; ++i) {
      const std::size_t j = (i + 1) % corners;
      if (vecDist(rings[r][i], rings[r][j]) < shortestEdge) return {};
      across[r].push_back(straightEdge(vertices[r][i], vertices[r][j], rings[r][i], rings[r][j]));
    }
  }
  for (std::size_t r = 0; r < sections; ++r) {
    const std::size_t next = (r + 1) % count;
    const XYZ direction = rings[next][0] - rings[r][0];
    for (std::size_t i = 0; i < corners; ++i) {
      const XYZ rail = rings[next][i] - rings[r][i];
      if (vecLength(rail) < shortestEdge || vecDot(rail, direction) <= 0) return {};
      along[r].push_back(straightEdge(vertices[r][i], vertices[next][i], rings[r][i], rings[next][i]));
    }
  }

  std::vector<std::pair<TopoDS_Face, FaceHist>> faces;
  if (!isClosed) {
    std::vector<TopoDS_Shape> start(across.front().rbegin(), across.front().rend()),
        end(across.back().begin(), across.back().end());
    for (TopoDS_Shape& edge : start) edge.Reverse();
    faces.emplace_back(planeFace(rings.front()[0], -areaVector(rings.front()), start), pieces.front().start);
    faces.emplace_back(planeFace(rings.back()[0], areaVector(rings.back()), end), pieces.back().end);
  }
  for (std::size_t r = 0; r < sections; ++r)
    for (std::size_t i = 0; i < corners; ++i) {
      const std::size_t j = (i + 1) % corners, next = (r + 1) % count;
      const XYZ outward = vecCross(rings[r][j] - rings[r][i], rings[next][i] - rings[r][i]);
      faces.emplace_back(planeFace(rings[r][i], outward,
                                   {across[r][i], along[r][j], across[next][i].Reversed(), along[r][i].Reversed()}),
                         pieces[r].ofSide(profileIds[i]));
    }
  return closeShell(faces);
}
