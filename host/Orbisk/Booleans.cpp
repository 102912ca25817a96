// Booleans and plane cuts, solid by solid: what nothing reaches stays as it is, polyhedra go to our own code, and only
// the rest to the kernel.
#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <numeric>

#include "Orbisk/KernelCurves.h"
#include "Orbisk/Polyhedra.h"
#include "Orbisk/SolidBuilders.h"
#include "Orbisk/UprightBooleans.h"
#include "Tarvek/UnionFind.h"
#include "Tarvek/Vectors.h"

namespace {

constexpr double nearness = 1e-4;  // of boxes whose bodies may touch

// Solids, with the numbers that their faces and edges have in the row of all operands.
using Solids = std::vector<DerivedShape>;

// Counts on from call to call, so the operands must come in the order of the row. After a first
// shape with 6 faces, face 2 of the next one gets number 8.
class Numbering {
 public:
  explicit Numbering(bool withEdges) : m_withEdges(withEdges) {}
  Solids solidsOf(const std::vector<SolidShapePtr>& shapes) {
    Solids solids;
    for (const SolidShapePtr& shape : shapes) {
      Solids parts = componentsOf(shape, m_withEdges);
      // A shape with faces but no solid parts spoils the whole operation; callers ask
      // areAllSolids() once their shapes are split.
      if (parts.empty() && shape->numFaces() > 0) m_isSound = false;
      for (DerivedShape& part : parts) {
        for (int& face : part.faces) face += m_faces;
        for (int& edge : part.edges) edge += m_edges;
        solids.push_back(std::move(part));
      }
      // Moves on by the counts of the whole shape, so the next one starts right however the parts
      // divided it.
      m_faces += shape->numFaces();
      m_edges += m_withEdges ? shape->numEdges() : 0;
    }
    return solids;
  }
  bool areAllSolids() const { return m_isSound; }

 private:
  bool m_withEdges, m_isSound = true;
  int m_faces = 0, m_edges = 0;
};

// -1 stands for a face or edge without an origin and stays -1.
int lookUp(const std::vector<int>& numbers, int i) { return i < 0 ? -1 : numbers[static_cast<std::size_t>(i)]; }

// The first solid with the others.
std::optional<DerivedShape> combine(const Solids& solids, BooleanKind kind, bool withEdges) {
  std::vector<SolidShapePtr> tools;
  // The builders number faces and edges through the solids given here, and these lists lead back
  // to the row of all operands. With solids that hold faces 0 to 5 and 12 to 17, number 7 becomes
  // 13.
  std::vector<int> faces, edges;
  for (const DerivedShape& solid : solids) {
    if (&solid != &solids[0]) tools.push_back(solid.shape);
    faces.insert(faces.end(), solid.faces.begin(), solid.faces.end());
    edges.insert(edges.end(), solid.edges.begin(), solid.edges.end());
  }
  // Each way gives none when it cannot do the job, and then the next one is tried. Only when the
  // kernel fails too does the whole call fail.
  std::optional<DerivedShape> result = combinePolyhedra({solids[0].shape}, tools, kind, withEdges);
  if (!result) result = combineUprightBodies({solids[0].shape}, tools, kind, withEdges);
  if (!result) result = combineByKernel({solids[0].shape}, tools, kind, withEdges);
  if (!result) return {};
  for (int& face : result->faces) face = lookUp(faces, face);
  for (int& edge : result->edges) edge = lookUp(edges, edge);
  return result;
}

DerivedShape sideBySide(Solids parts, bool withEdges) {
  // A single part passes through with its shape and numbers untouched.
  if (parts.size() == 1) return std::move(parts[0]);
  std::vector<SolidShapePtr> shapes;
  for (const DerivedShape& part : parts) shapes.push_back(part.shape);
  DerivedShape all{joinShapes(shapes), {}, {}};
  // What no part claims below keeps -1, for no origin.
  all.faces.resize(static_cast<std::size_t>(all.shape->numFaces()), -1);
  all.edges.resize(static_cast<std::size_t>(withEdges ? all.shape->numEdges() : 0), -1);
  for (const DerivedShape& part : parts) {
    // Each face is looked up in the joined shape, so nothing depends on the order in which
    // joinShapes puts them.
    for (int i = 0; i < std::ssize(part.faces); ++i)
      all.faces[static_cast<std::size_t>(all.shape->findFace(part.shape->face(i)))] = lookUp(part.faces, i);
    for (int i = 0; i < std::ssize(part.edges); ++i)
      all.edges[static_cast<std::size_t>(all.shape->findEdge(part.shape->edge(i)))] = lookUp(part.edges, i);
  }
  return all;
}

bool mayTouch(const DerivedShape& a, const DerivedShape& b) {
  // Boxes may meet where the bodies do not. That costs a needless Boolean but does not change the
  // result.
  return a.shape->roughBox().intersects(b.shape->roughBox(), nearness);
}

std::optional<DerivedShape> unite(const Solids& solids, bool withEdges) {
  std::vector<std::pair<std::size_t, std::size_t>> links;
  for (std::size_t i = 0; i < solids.size(); ++i)
    for (std::size_t j = 0; j < i; ++j)
      if (mayTouch(solids[i], solids[j])) links.emplace_back(i, j);
  Solids results;
  // Nearness is passed on: when A is near B and B near C, all three are combined at once, though A
  // and C may lie far apart.
  for (const std::vector<std::size_t>& group : linkedGroups(solids.size(), links)) {
    Solids members;
    for (std::size_t i : group) members.push_back(solids[i]);
    std::optional<DerivedShape> result =
        group.size() == 1 ? members[0] : combine(members, BooleanKind::Union, withEdges);
    if (!result) return {};
    results.push_back(std::move(*result));
  }
  return sideBySide(std::move(results), withEdges);
}

// A box around the body on the side to which the normal points.
std::optional<DerivedShape> halfSpace(const Plane& plane, const Outline& around, int capNumber, bool withEdges) {
  // Twice the diagonal of the box is more than any part of the body can rise above a plane that
  // passes through the box.
  const XYZ height = plane.getNorm() * 2 * vecDist(around.getMin(), around.getMax());
  const std::optional<BuiltSolid> box = buildPrism(*squareAcross(plane, around), height, {});
  if (!box) return {};
  // A prism over a square has 6 faces and 12 edges. All its faces bear the number of the cap, so
  // what the plane leaves on the result can be told from the old faces; the edges have no origin.
  return DerivedShape{box->shape, std::vector(6, capNumber), std::vector(withEdges ? 12 : 0, -1)};
}

}  // namespace

std::vector<std::vector<std::size_t>> linkedGroups(std::size_t count,
                                                   const std::vector<std::pair<std::size_t, std::size_t>>& links) {
  UnionFind linked(count);
  for (const auto& [a, b] : links) linked.unite(a, b);
  std::vector<std::vector<std::size_t>> groups(count);
  // Going upwards keeps the members of each group in ascending order. With 4 items and the one
  // link (2, 0), items 0 and 2 share a group, while 1 and 3 stay alone.
  for (std::size_t i = 0; i < count; ++i) groups[linked.firstOf(i)].push_back(i);
  std::erase_if(groups, [](const auto& group) { return group.empty(); });
  return groups;
}

std::optional<DerivedShape> combineShapes(const std::vector<SolidShapePtr>& first,
                                          const std::vector<SolidShapePtr>& second, BooleanKind kind, bool withEdges) {
  Numbering numbering(withEdges);
  Solids solids = numbering.solidsOf(first);
  const Solids tools = numbering.solidsOf(second);
  if (!numbering.areAllSolids()) return {};
  if (kind == BooleanKind::Union) {
    solids.insert(solids.end(), tools.begin(), tools.end());
    return unite(solids, withEdges);
  }
  Solids results;
  for (const DerivedShape& solid : solids) {
    Solids operands{solid};
    std::copy_if(tools.begin(), tools.end(), std::back_inserter(operands),
                 [&](const DerivedShape& tool) { return mayTouch(solid, tool); });
    // A solid that no tool comes near has nothing in common with them and vanishes; for the other
    // kinds it stays as it is.
    if (operands.size() == 1 && kind == BooleanKind::Common) continue;
    std::optional<DerivedShape> result = operands.size() == 1 ? solid : combine(operands, kind, withEdges);
    if (!result) return {};
    results.push_back(std::move(*result));
  }
  return sideBySide(std::move(results), withEdges);
}

std::optional<DerivedShape> cutShape(const SolidShapePtr& shape, const Plane& plane, bool withEdges) {
  constexpr double touching = 1e-7;
  const XYZ& n = plane.getNorm();
  // Of the box over the plane.
  const auto heightsOf = [&](const Outline& box) {
    // Half the box projected on the normal gives its reach to both sides of the middle. A cube
    // from 0 to 2 and a level plane at height 0.5 give the middle 0.5 and the reach 1, so heights
    // from -0.5 to 1.5.
    const XYZ half = (box.getMax() - box.getMin()) / 2;
    const double middle = vecDot(n, box.getMin() + half - plane.getOrigin());
    const double reach = std::abs(n.x) * half.x + std::abs(n.y) * half.y + std::abs(n.z) * half.z;
    return Interval{middle - reach, middle + reach};
  };
  Numbering numbering(withEdges);
  Solids results;
  for (DerivedShape& solid : numbering.solidsOf({shape})) {
    Interval heights = heightsOf(solid.shape->roughBox());
    // The rough box may be too large, so a solid that seems to cross the plane is measured again
    // before a Boolean is spent on it.
    if (heights.start < -touching && heights.end > touching) heights = heightsOf(solid.shape->box());
    // What lies under the plane, or only touches it from there, is dropped.
    if (heights.end <= touching) continue;
    std::optional<DerivedShape> result = solid;
    if (heights.start < -touching) {
      // The cap gets the number after the last face of the shape, which no old face can have.
      const auto kept = halfSpace(plane, solid.shape->roughBox(), shape->numFaces(), withEdges);
      result = kept ? combine({solid, *kept}, BooleanKind::Common, withEdges) : std::nullopt;
    }
    if (!result) return {};
    results.push_back(std::move(*result));
  }
  if (!numbering.areAllSolids()) return {};
  return sideBySide(std::move(results), withEdges);
}
