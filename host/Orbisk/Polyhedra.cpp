// Every face is divided into convex cells that no other body's surface passes through. A cell belongs to the result's
// surface when the result lies on just one side of it.
#include "Orbisk/Polyhedra.h"

#include <numeric>

#include "Orbisk/KernelParts.h"
#include "Orbisk/Polyhedron.h"
#include "Tarvek/Vectors.h"

namespace {

using Facet = Polyhedron::Facet;

struct Cell {
  std::vector<XYZ> corners;
  Outline box = {};

  void add(const XYZ& corner) {
    corners.push_back(corner);
    box.grow(corner);
  }
  XYZ middle() const { return std::accumulate(corners.begin(), corners.end(), XYZ()) / double(corners.size()); }
};

// Divides the cells that the plane passes through within the box.
void divide(std::vector<Cell>& cells, const XYZ& origin, const XYZ& normal, const Outline& box, double tolerance) {
  const auto heightOf = [&](const XYZ& point) {
    const double height = vecDot(point - origin, normal);
    return std::abs(height) < tolerance ? 0 : height;
  };
  for (std::size_t c = 0, count = cells.size(); c < count; ++c) {
    if (!cells[c].box.intersects(box, tolerance)) continue;
    const std::vector<XYZ>& corners = cells[c].corners;
    const auto hasCornerOn = [&](double side) {
      return std::any_of(corners.begin(), corners.end(),
                         [&](const XYZ& corner) { return heightOf(corner) * side > 0; });
    };
    if (!hasCornerOn(1) || !hasCornerOn(-1)) continue;
    Cell above, below;
    for (std::size_t i = 0; i < corners.size(); ++i) {
      const XYZ &from = corners[i], &to = corners[(i + 1) % corners.size()];
      const double here = heightOf(from), there = heightOf(to);
      if (here >= 0) above.add(from);
      if (here <= 0) below.add(from);
      if (here * there < 0)
        for (Cell* cell : {&above, &below}) cell->add(from + (to - from) * (here / (here - there)));
    }
    cells[c] = std::move(above);
    cells.push_back(std::move(below));
  }
}

void divideAlongBounds(std::vector<Cell>& cells, const Facet& facet, const XYZ& normalOfCells, double tolerance) {
  for (const Polyhedron::Segment& bound : facet.bounds) {
    Outline box(bound.from, bound.from);
    box.grow(bound.to);
    divide(cells, bound.from, asUnitOrZero(vecCross(bound.to - bound.from, normalOfCells)), box, tolerance);
  }
}

// A rectangle around the facet is divided along its bounds. Before them come the creases of all bodies, which fix where
// nearly parallel bounds and planes end.
std::vector<Cell> cellsOf(const Facet& facet, const std::vector<Polyhedron>& bodies, double tolerance) {
  const XYZ origin = facet.bounds[0].from,
            x = asUnitOrZero(vecDecompose(facet.bounds[0].to - origin, facet.normal).across),
            y = vecCross(facet.normal, x);
  Envelope window;
  for (const Polyhedron::Segment& bound : facet.bounds)
    window.grow(UV{vecDot(bound.from - origin, x), vecDot(bound.from - origin, y)});
  const UV &low = window.getMin(), &high = window.getMax();
  std::vector<Cell> cells(1);
  for (const UV& corner : {low, UV{high.u, low.v}, high, UV{low.u, high.v}})
    cells[0].add(origin + x * corner.u + y * corner.v);
  for (const Polyhedron& body : bodies)
    for (const Polyhedron::Crease& crease : body.creases)
      divide(cells, crease.point, crease.across, crease.box, tolerance);
  divideAlongBounds(cells, facet, facet.normal, tolerance);
  std::erase_if(cells, [&](const Cell& cell) { return !facet.holds(cell.middle()); });
  return cells;
}

// Whether a body fills the space just behind a point of a facet, and just in front of it.
struct Filling {
  bool behind = false, inFront = false;
};

// Another body as a facet meets it.
struct Neighbour {
  std::size_t body;
  std::vector<const Facet*> inPlane;
};

class Combination {
 public:
  Combination(const std::vector<Polyhedron>& bodies, std::size_t numFirst, BooleanKind kind, double tolerance)
      : m_bodies(bodies), m_numFirst(numFirst), m_kind(kind), m_tolerance(tolerance) {}

  std::optional<DerivedShape> make() const { return joinPatches(patches(), m_tolerance); }

 private:
  std::vector<Patch> patches() const {
    std::vector<Patch> found;
    int face = 0;
    for (std::size_t body = 0; body < m_bodies.size(); ++body)
      for (const Facet& facet : m_bodies[body].facets) addPatches(body, facet, face++, found);
    return found;
  }
  void addPatches(std::size_t body, const Facet& facet, int face, std::vector<Patch>& patches) const {
    std::vector<Cell> cells = cellsOf(facet, m_bodies, m_tolerance);
    std::vector<Neighbour> neighbours;
    for (std::size_t other = 0; other < m_bodies.size(); ++other)
      if (other != body && m_bodies[other].box.intersects(facet.box, m_tolerance))
        neighbours.push_back(meet(facet, other, cells));
    for (Cell& cell : cells) {
      const Filling result = fillingAt(cell.middle(), body, facet, neighbours);
      if (result.behind == result.inFront) continue;
      if (result.inFront) std::reverse(cell.corners.begin(), cell.corners.end());
      patches.push_back({std::move(cell.corners), result.behind ? facet.normal : -facet.normal, face});
    }
  }

  // Those of the second facet over the first one.
  static Interval heightsOver(const Facet& facet, const Facet& other) {
    Interval heights{1e300, -1e300};
    for (const Polyhedron::Segment& bound : other.bounds) {
      const double height = facet.heightOf(bound.from);
      heights = {std::min(heights.start, height), std::max(heights.end, height)};
    }
    return heights;
  }

  Neighbour meet(const Facet& facet, std::size_t body, std::vector<Cell>& cells) const {
    Neighbour neighbour{body, {}};
    const auto isFlat = [&](const Interval& heights) {
      return heights.start > -m_tolerance && heights.end < m_tolerance;
    };
    for (const Facet& other : m_bodies[body].facets) {
      if (!other.box.intersects(facet.box, m_tolerance)) continue;
      const Interval heights = heightsOver(facet, other);
      if (heights.start > m_tolerance || heights.end < -m_tolerance) continue;
      // Of two that are nearly parallel the smaller one may lie in the plane of the other, but not the other way round.
      if (isFlat(heights) || isFlat(heightsOver(other, facet))) {
        neighbour.inPlane.push_back(&other);
        divideAlongBounds(cells, other, facet.normal, m_tolerance);  // beyond, the next one may lie a hair beside it
      } else {
        divide(cells, other.bounds[0].from, other.normal, other.box, m_tolerance);
      }
    }
    return neighbour;
  }

  // By the result. Nothing where the facet falls together with that of an earlier body, which stands for both.
  Filling fillingAt(const XYZ& point, std::size_t body, const Facet& facet,
                    const std::vector<Neighbour>& neighbours) const {
    Filling rows[2];
    rows[body >= m_numFirst].behind = true;
    for (const Neighbour& neighbour : neighbours) {
      Filling& row = rows[neighbour.body >= m_numFirst];
      const auto shared = std::find_if(neighbour.inPlane.begin(), neighbour.inPlane.end(),
                                       [&](const Facet* other) { return other->holds(point); });
      if (shared == neighbour.inPlane.end()) {
        if (m_bodies[neighbour.body].encloses(point)) row = {true, true};
      } else if (neighbour.body < body) {
        return {};
      } else {
        (vecDot((*shared)->normal, facet.normal) > 0 ? row.behind : row.inFront) = true;
      }
    }
    const auto combined = [this](bool a, bool b) {
      return m_kind == BooleanKind::Union ? a || b : a && b == (m_kind == BooleanKind::Common);
    };
    return {combined(rows[0].behind, rows[1].behind), combined(rows[0].inFront, rows[1].inFront)};
  }

  const std::vector<Polyhedron>& m_bodies;
  std::size_t m_numFirst;
  BooleanKind m_kind;
  double m_tolerance;
};

// An edge comes from the first bound of its faces' sources that it lies on.
void findEdgeSources(DerivedShape& result, const std::vector<Polyhedron>& bodies,
                     const std::vector<SolidShapePtr>& shapes, double nearness) {
  std::vector<std::pair<const Facet*, int>> sources;  // with the number of the body's first edge
  int firstEdge = 0;
  for (std::size_t i = 0; i < bodies.size(); firstEdge += shapes[i++]->numEdges())
    for (const Facet& facet : bodies[i].facets) sources.emplace_back(&facet, firstEdge);
  for (int i = 0; i < result.shape->numEdges(); ++i) {
    const std::array<XYZ, 2> ends = result.shape->endsOfEdge(i);
    int& found = result.edges.emplace_back(-1);
    for (int face : result.shape->facesOfEdge(i)) {
      const auto [facet, first] = sources[static_cast<std::size_t>(result.faces[static_cast<std::size_t>(face)])];
      for (const Polyhedron::Segment& bound : facet->bounds)
        if (bound.holds(ends[0], nearness) && bound.holds(ends[1], nearness) &&
            (found < 0 || first + bound.edge < found))
          found = first + bound.edge;
    }
  }
}

}  // namespace

std::optional<DerivedShape> combinePolyhedra(const std::vector<SolidShapePtr>& first,
                                             const std::vector<SolidShapePtr>& second, BooleanKind kind,
                                             bool withEdges) {
  std::vector<SolidShapePtr> shapes = first;
  shapes.insert(shapes.end(), second.begin(), second.end());
  const std::optional<std::vector<Polyhedron>> bodies = readEach(shapes, readPolyhedron);
  if (!bodies) return {};
  // Some faces may lie just so far apart that they fall together here and not there. They do everywhere to the wider
  // tolerance.
  const double finest = std::ranges::max(*bodies, {}, &Polyhedron::tolerance).tolerance;
  for (const double tolerance : {finest, std::max(finest, shortestEdge)})
    if (std::optional<DerivedShape> result = Combination(*bodies, first.size(), kind, tolerance).make()) {
      if (withEdges) findEdgeSources(*result, *bodies, shapes, 2 * tolerance);
      return result;
    }
  return {};
}
