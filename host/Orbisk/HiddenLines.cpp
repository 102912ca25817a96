/*
 * Finds which parts of edges, outlines and curves can be seen by an eye that looks towards growing
 * z. Each body is meshed: its triangles that face the eye become covers, and the sides of its
 * triangles give the lines that might be drawn. Loose faces add covers but no lines. Occlusion
 * takes the covers once all are gathered, and then lines and curves are cut against it. Lines come
 * back as pieces with the numbers of their body and edge, curves as stretches of their parameter.
 */
#include "Orbisk/HiddenLines.h"

#include <BRepBuilderAPI_Copy.hxx>
#include <BRepMesh_IncrementalMesh.hxx>
#include <BRep_Tool.hxx>
#include <Poly_PolygonOnTriangulation.hxx>
#include <Poly_Triangulation.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <map>

#include "Orbisk/FaceRegions.h"
#include "Orbisk/Geometry.h"
#include "Orbisk/KernelCurves.h"
#include "Orbisk/KernelGuard.h"
#include "Orbisk/Occlusion.h"

namespace {

// A sharp edge between planes is hidden because the surface goes on there in another solid: it is no outline. A flat
// one lies between the facets of a curved surface, and may be one.
bool isSharpBetweenPlanes(const Edge& edge, const XYZ& normal, const XYZ& otherNormal) {
  // Two walls of a box meet at 90 degrees and count as sharp; planes whose normals differ by 10
  // degrees do not.
  constexpr double flattestCrease = pi / 4;
  return edge.numFaces() == 2 && edge.getFace(0)->isPlanar() && edge.getFace(1)->isPlanar() &&
         vecAngle(normal, otherNormal) > flattestCrease;
}

// Of a bit of the edge, what does not lie in a hidden stretch.
void appendShownParts(VisibleLine bit, const Edge& edge, std::vector<VisibleLine>& lines) {
  const Owner<GCurve> curve = edge.convertToCrv();
  // Both parameters are taken before the loop overwrites the ends of the bit. A bit from 2 to 5
  // with shown stretches 0 to 3 and 4 to 9 gives 2 to 3 and 4 to 5.
  const double a = curve->invertPoint(bit.from), b = curve->invertPoint(bit.to);
  for (const Interval& stretch : edge.getShownStretches())
    if (const auto part = intersectTwoIntervals(stretch, {std::min(a, b), std::max(a, b)}, almostZero)) {
      bit.from = curve->evaluate(part->start, true);
      bit.to = curve->evaluate(part->end, true);
      lines.push_back(bit);
    }
}

// Seen from either side.
void addLooseFace(const Face& face, double fineness, std::vector<Occlusion::Triangle>& triangles) {
  constexpr double leastSlack = 1e-6;
  const SolidShapePtr shape = makeShapeOfFace(face);
  if (!shape) return;
  BRepMesh_IncrementalMesh(shape->shape(), fineness);
  for (int k = 0; k < shape->numFaces(); ++k) {
    TopLoc_Location place;
    const Handle(Poly_Triangulation)& mesh = BRep_Tool::Triangulation(shape->face(k), place);
    for (int i = 1; !mesh.IsNull() && i <= mesh->NbTriangles(); ++i) {
      const Poly_Triangle& numbers = mesh->Triangle(i);
      std::array<XYZ, 3> corners;
      for (int corner = 0; corner < 3; ++corner)
        corners[std::size_t(corner)] = fromPnt(mesh->Node(numbers(corner + 1)).Transformed(place));
      // Its sign tells which way the corners run as seen by the eye. For (0,0), (1,0), (0,1) it is
      // 1, so two corners are swapped and the normal points to -z, as with the front triangles of
      // a body. A triangle seen edge-on covers nothing and is left out.
      const double turn = vecCross2d(corners[1] - corners[0], corners[2] - corners[0]);
      if (turn > 0) std::swap(corners[1], corners[2]);
      if (turn != 0) triangles.push_back({corners, leastSlack + mesh->Deflection()});
    }
  }
}

std::vector<Interval> findVisibleStretches(const Occlusion& occlusion, const GCurve& curve, double fineness) {
  std::vector<Interval> stretches;
  const std::vector<double> params = curve.tessellate(fineness);
  for (std::size_t i = 1; i < params.size(); ++i)
    for (const Interval& part : occlusion.visibleParts(curve.evaluate(params[i - 1]), curve.evaluate(params[i]))) {
      // Parts are fractions of one chord: between the parameters 2 and 4, a part from 0.25 to 0.75
      // is the stretch 2.5 to 3.5.
      const Interval seen{std::lerp(params[i - 1], params[i], part.start),
                          std::lerp(params[i - 1], params[i], part.end)};
      // A stretch that runs on over a point of the tessellation arrives in two parts, which are
      // joined here.
      if (!stretches.empty() && seen.start - stretches.back().end < almostZero)
        stretches.back().end = seen.end;
      else
        stretches.push_back(seen);
    }
  return stretches;
}

// The mesh of one body: the triangles that face the eye, and the lines that are drawn where nothing hides them.
class BodyMesh {
 public:
  BodyMesh(const SolidBody& solid, double fineness, std::vector<Occlusion::Triangle>& triangles)
      : m_solid(solid), m_shape(BRepBuilderAPI_Copy(solid.getShape()->shape(), false).Shape()) {
    constexpr double widestAngle = 0.4;
    BRepMesh_IncrementalMesh(m_shape.shape(), fineness, false, widestAngle);
    // These numbers are later used on the edges of the solid, so the copied shape must list its
    // edges in the same order. The hasher ignores orientation, so an edge is found from either of
    // its faces.
    for (int i = 0; i < m_shape.numEdges(); ++i) m_edgeNumbers.Bind(m_shape.edge(i), i);
    for (int i = 0; i < m_shape.numFaces(); ++i) addFace(m_shape.face(i), triangles);
  }

  // An edge that is not shown, or a side within a face, is still drawn where it is an outline, and
  // then bears the edge number -1.
  std::vector<VisibleLine> lines(std::size_t body) const {
    std::vector<VisibleLine> lines;
    for (const Side& side : m_sides) {
      const Edge* edge = side.edge < 0 ? nullptr : m_solid.getEdges()[static_cast<std::size_t>(side.edge)].get();
      if (!edge || edge->getVisibleType() != VisibleType::Shown) {
        if (side.front && side.back && !(edge && isSharpBetweenPlanes(*edge, *side.front, *side.back)))
          lines.push_back({side.from, side.to, body, -1});
      } else if (edge->hasHiddenStretches()) {
        appendShownParts({side.from, side.to, body, side.edge}, *edge, lines);
      } else {
        lines.push_back({side.from, side.to, body, side.edge});
      }
    }
    return lines;
  }

 private:
  // Of a triangle. An outline borders one that faces the eye and one that does not.
  struct Side {
    XYZ from, to;
    int edge = -1;
    std::optional<XYZ> front = {}, back = {};  // the normals of those triangles
  };

  // Faces that meet have the very same nodes there.
  Side& sideBetween(const XYZ& from, const XYZ& to) {
    // The smaller end comes first, so both directions give the same entry. Coordinates are
    // compared exactly, without a tolerance.
    const std::array a{from.x, from.y, from.z}, b{to.x, to.y, to.z};
    const auto [place, isNew] = m_sideNumbers.emplace(std::minmax(a, b), m_sides.size());
    if (isNew) m_sides.push_back({from, to});
    return m_sides[place->second];
  }

  void addFace(const TopoDS_Face& face, std::vector<Occlusion::Triangle>& triangles) {
    constexpr double leastSlack = 1e-6, edgeOn = 1e-9;
    TopLoc_Location place;
    const Handle(Poly_Triangulation)& mesh = BRep_Tool::Triangulation(face, place);
    if (mesh.IsNull()) return;
    const auto node = [&](int number) { return fromPnt(mesh->Node(number).Transformed(place)); };
    // Edges go before the triangles, so that their sides are entered in order along the edge.
    // Sides first met in the triangles below lie within the face and keep -1.
    for (TopExp_Explorer edges(face, TopAbs_EDGE); edges.More(); edges.Next())
      if (const auto& bits = BRep_Tool::PolygonOnTriangulation(TopoDS::Edge(edges.Current()), mesh, place))
        for (int i = 1; i < bits->NbNodes(); ++i)
          sideBetween(node(bits->Node(i)), node(bits->Node(i + 1))).edge = m_edgeNumbers(edges.Current());
    for (int i = 1; i <= mesh->NbTriangles(); ++i) {
      const Poly_Triangle& numbers = mesh->Triangle(i);
      std::array corners{node(numbers(1)), node(numbers(2)), node(numbers(3))};
      // The mesh follows the surface, not the face, so a reversed face needs its corners swapped
      // for the normal to point out of the body.
      if (face.Orientation() == TopAbs_REVERSED) std::swap(corners[1], corners[2]);
      const XYZ normal = vecCross(corners[1] - corners[0], corners[2] - corners[0]);
      // A triangle seen edge-on or without area counts as turned away.
      const bool isFront = normal.z < -edgeOn * vecLength(normal);
      if (isFront) triangles.push_back({corners, leastSlack + mesh->Deflection()});
      // The two triangles at a side share its entry. Both normals are set only where one faces the
      // eye and the other does not.
      for (std::size_t k = 0; k < 3; ++k) {
        Side& side = sideBetween(corners[k], corners[(k + 1) % 3]);
        (isFront ? side.front : side.back) = normal;
      }
    }
  }

  const SolidBody& m_solid;
  const SolidShape m_shape;  // a copy: a mesh would stay with the shape, and be stored with it
  NCollection_DataMap<TopoDS_Shape, int, TopTools_ShapeMapHasher> m_edgeNumbers;
  std::vector<Side> m_sides;  // those of one edge follow each other
  std::map<std::pair<std::array<double, 3>, std::array<double, 3>>, std::size_t> m_sideNumbers;
};

}  // namespace

std::optional<VisibleParts> findVisibleParts(const Scene& scene, double fineness) {
  return guarded([&]() -> std::optional<VisibleParts> {
    std::vector<Occlusion::Triangle> triangles;
    std::vector<VisibleLine> lines;
    // The index counts empty bodies too, so that it fits scene.bodies.
    for (std::size_t i = 0; i < scene.bodies.size(); ++i)
      if (const SolidBody& solid = scene.bodies[i]->getSolidBody(); !solid.isEmpty())
        std::ranges::copy(BodyMesh(solid, fineness, triangles).lines(i), std::back_inserter(lines));
    for (const Face* face : scene.faces) addLooseFace(*face, fineness, triangles);
    // Built only now, since a body or sheet added later could still hide lines of an earlier one.
    const Occlusion occlusion(std::move(triangles));
    VisibleParts visible;
    for (const auto& [from, to, body, edge] : lines)
      for (const Interval& part : occlusion.visibleParts(from, to))
        visible.edges.push_back({from + (to - from) * part.start, from + (to - from) * part.end, body, edge});
    // Each curve gets its entry, even an empty one, so the results stay in step with scene.curves.
    for (const GCurve* curve : scene.curves)
      visible.curves.push_back(findVisibleStretches(occlusion, *curve, fineness));
    return visible;
  });
}
