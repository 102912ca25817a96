/*
 * Reads kernel solids with plane faces and straight edges into plain facets, and builds kernel
 * solids from flat patches. On the way in, `readPolyhedron` gives up at the first face or edge it
 * cannot hold; `encloses` then counts crossings through the facets. On the way out, `joinPatches`
 * numbers the corners, merges the cells of a face into loops, sorts these into regions, links the
 * regions into shells and makes a solid of each. Edges are matched by the numbers of their
 * corners, so neighbouring faces need the same corners along a shared edge, which `shareBetween`
 * provides.
 */
#include "Orbisk/Polyhedron.h"

#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <Geom_Line.hxx>
#include <Geom_Plane.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Compound.hxx>
#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <TopoDS_Solid.hxx>
#include <TopoDS_Vertex.hxx>
#include <TopoDS_Wire.hxx>
#include <map>
#include <set>
#include <span>

#include "Orbisk/KernelCurves.h"
#include "Orbisk/KernelGuard.h"
#include "Orbisk/ShapeOperations.h"
#include "Tarvek/UnionFind.h"
#include "Tarvek/Vectors.h"

using Facet = Polyhedron::Facet;
using Segment = Polyhedron::Segment;

bool Segment::holds(const XYZ& point, double nearness) const {
  const XYZ along = to - from;
  const double part = std::clamp(vecDot(point - from, along) / vecLengthSqr(along), 0., 1.);
  return vecDistSqr(from + along * part, point) < nearness * nearness;
}

double Facet::heightOf(const XYZ& point) const { return vecDot(point - bounds[0].from, normal); }

bool Facet::holds(const XYZ& point) const {
  // Counts the bounds that a ray in the plane crosses. It has a direction that no building has, and the same for all
  // facets of a plane.
  const XYZ skew = std::abs(normal.z) < 0.8 ? XYZ(0.1371, 0.0713, 1) : XYZ(1, 0.3719, 0.0531);
  const XYZ ahead = vecDecompose(skew, normal).across, left = vecCross(normal, ahead);
  constexpr double hair = 2e-10;
  bool isInside = false;
  for (const Segment& bound : bounds) {
    const double from = vecDot(bound.from - point, left), to = vecDot(bound.to - point, left);
    // 0 goes with the negative side, so a corner right on the ray is counted once where the
    // outline passes through it, and twice or not at all where it turns back. The test also keeps
    // the divisor below from being 0.
    if ((from > 0) == (to > 0)) continue;
    const double reach = vecDot(bound.from - point + (bound.to - bound.from) * (from / (from - to)), ahead);
    isInside ^= reach > hair;
  }
  return isInside;
}

bool Polyhedron::encloses(const XYZ& point) const {
  if (!box.intersects({point, point}, 0)) return false;
  constexpr XYZ skew{0.2137061, 0.1379421, 0.9671113};
  bool isInside = false;
  for (const Facet& facet : facets) {
    // A level facet 3 above the point is reached after 3 / 0.967 = 3.1. Whether its normal points
    // up or down makes no difference, as both terms change sign.
    const double reach = -facet.heightOf(point) / vecDot(skew, facet.normal);
    const XYZ hit = point + skew * reach;
    isInside ^= reach > 0 && facet.box.intersects({hit, hit}, tolerance) && facet.holds(hit);
  }
  return isInside;
}

static std::vector<Polyhedron::Crease> findCreases(const std::vector<Facet>& facets) {
  constexpr Interval slightly{1e-10, 1e-3};
  std::vector<Polyhedron::Crease> creases;
  std::map<int, const Facet*> facetAt;
  for (const Facet& facet : facets)
    for (const Segment& bound : facet.bounds) {
      const auto [known, isFirst] = facetAt.emplace(bound.edge, &facet);
      // The cross product of unit normals is as long as the sine of their angle. The first facet
      // at an edge gets 0, which lies below the range, so a crease is found when the second one
      // comes by.
      const double bend = isFirst ? 0 : vecLength(vecCross(known->second->normal, facet.normal));
      if (bend < slightly.start || bend > slightly.end) continue;
      Outline box(bound.from, bound.from);
      box.grow(bound.to);
      creases.push_back({bound.from, asUnitOrZero(vecCross(bound.to - bound.from, facet.normal)), box});
    }
  return creases;
}

std::optional<Polyhedron> readPolyhedron(const SolidShape& solid) {
  constexpr double farthest = shortestEdge;  // of a corner from its faces: two may lie half as far to either side
  Polyhedron body;
  for (int i = 0; i < solid.numFaces(); ++i) {
    TopLoc_Location place;
    const auto plane = Handle(Geom_Plane)::DownCast(BRep_Tool::Surface(solid.face(i), place));
    if (!plane) return {};
    // The product of the two axes follows the surface even when its axes are left-handed, where
    // the plane's own axis would point the other way.
    gp_Dir normal = (plane->Position().XDirection() ^ plane->Position().YDirection()).Transformed(place);
    if (solid.face(i).Orientation() == TopAbs_REVERSED) normal.Reverse();
    Facet& facet = body.facets.emplace_back(Facet{fromPnt(normal.XYZ()), {}});
    for (TopExp_Explorer edges(solid.face(i), TopAbs_EDGE); edges.More(); edges.Next()) {
      const TopoDS_Edge& edge = TopoDS::Edge(edges.Current());
      double first, last;
      // Orientations beyond reversed are internal and external: such edges do not bound the face.
      // Of the curve just its kind is asked, since the ends come from the vertices.
      if (edge.Orientation() > TopAbs_REVERSED ||
          !Handle(Geom_Line)::DownCast(BRep_Tool::Curve(edge, place, first, last)))
        return {};
      TopoDS_Vertex from, to;
      // With `true` the ends follow the edge's orientation in the face, so the bounds run around
      // the normal with the face on their left.
      TopExp::Vertices(edge, from, to, true);
      facet.bounds.push_back({fromPnt(BRep_Tool::Pnt(from)), fromPnt(BRep_Tool::Pnt(to)), solid.findEdge(edge)});
      facet.box.grow(facet.bounds.back().from);
      const double height = std::abs(facet.heightOf(facet.bounds.back().from));
      if (height > farthest) return {};
      body.tolerance = std::max(body.tolerance, 2 * height);
    }
    if (facet.bounds.size() < 3) return {};
    body.box.grow(facet.box);
  }
  body.creases = findCreases(body.facets);
  return body;
}

// From patches to solids

namespace {

using Corner = std::size_t;
using Loop = std::vector<Corner>;

// A corner beside both edges that meet at the next one makes a way there and back, which bounds nothing.
void dropWaysBack(Loop& loop) {
  for (std::size_t i = 0; loop.size() > 2 && i < loop.size(); ++i) {
    // For A B C D C the match is at the first C: turned to the front and freed of C D, the loop is
    // C A B.
    if (loop[i] != loop[(i + 2) % loop.size()]) continue;
    std::ranges::rotate(loop, loop.begin() + std::ptrdiff_t(i));
    loop.erase(loop.begin(), loop.begin() + 2);
    return dropWaysBack(loop);
  }
}

// Gives points that fall together one number.
class Corners {
 public:
  explicit Corners(double tolerance)
      : m_nearness(2 * tolerance), m_kernelTolerance(std::max(kernelTolerance, m_nearness)) {}
  const XYZ& operator[](Corner corner) const { return m_points[corner]; }
  // From now on points too near to each other for an edge fall together in their middle, and lie beside their edges and
  // faces. Answers the new numbers of the old ones.
  Loop joinNearOnes() {
    m_nearness = shortestEdge;  // a wider one would put corners that stay apart on each other's edges
    m_kernelTolerance = 2 * shortestEdge;
    UnionFind joined(m_points.size());
    for (auto from = m_sorted.begin(); from != m_sorted.end(); ++from)
      for (auto to = std::next(from); to != m_sorted.end() && to->first < from->first + shortestEdge; ++to)
        if (vecDist(m_points[from->second], m_points[to->second]) <= shortestEdge)
          joined.unite(from->second, to->second);
    Loop numbers(m_points.size());
    std::vector<double> counts(m_points.size());
    for (Corner corner = 0; corner < numbers.size(); ++corner) {
      const Corner first = numbers[corner] = joined.firstOf(corner);
      // A running mean: places 1, 3 and 5 give 1, then 1 + 2 / 2 = 2, then 2 + 3 / 3 = 3. The
      // sorted keys stay those of the old places, so calls of `numberOf` belong before this.
      m_points[first] += (m_points[corner] - m_points[first]) / ++counts[first];
    }
    return numbers;
  }
  double kernelToleranceOfSolid() const { return m_kernelTolerance; }
  bool isOn(const Segment& edge, Corner corner) const { return edge.holds(m_points[corner], m_nearness); }
  Corner numberOf(const XYZ& point) {
    // Points near each other have keys near each other, so a narrow stretch of the sorted points
    // is enough to measure. The first one near enough wins and keeps its place, so the order in
    // which points come in can decide the numbers.
    const double key = keyOf(point), reach = 2 * m_nearness;
    for (auto near = m_sorted.lower_bound(key - reach); near != m_sorted.end() && near->first < key + reach; ++near)
      if (vecDist(m_points[near->second], point) < m_nearness) return near->second;
    m_points.push_back(point);
    return m_sorted.emplace(key, m_points.size() - 1)->second;
  }
  // Gives the loops those corners of each other that lie on their edges.
  void shareBetween(const std::vector<Loop*>& loops) const {
    std::vector<std::pair<double, Corner>> used;
    for (const Loop* loop : loops)
      for (Corner corner : *loop) used.emplace_back(keyOf(m_points[corner]), corner);
    std::sort(used.begin(), used.end());
    used.erase(std::unique(used.begin(), used.end()), used.end());
    for (Loop* loop : loops) {
      Loop finer;
      for (std::size_t i = 0; i < loop->size(); ++i) {
        const Corner from = (*loop)[i], to = (*loop)[(i + 1) % loop->size()];
        const Segment edge{m_points[from], m_points[to]};
        // The braces matter: from a list `minmax` answers values, from two temporaries it would
        // answer references that are dead by the next line.
        const auto [low, high] = std::minmax({keyOf(edge.from), keyOf(edge.to)});
        finer.push_back(from);
        const auto first = std::ssize(finer);
        const double reach = 2 * m_nearness;
        for (auto near = std::lower_bound(used.begin(), used.end(), std::pair(low - reach, Corner()));
             near != used.end() && near->first < high + reach; ++near)
          if (near->second != from && near->second != to && isOn(edge, near->second)) finer.push_back(near->second);
        // The corners were found in the order of their keys, while the loop needs them in order
        // along the edge. `from` itself stays in front of the sorted stretch.
        std::sort(finer.begin() + first, finer.end(), [&](Corner a, Corner b) {
          return vecDistSqr(m_points[a], edge.from) < vecDistSqr(m_points[b], edge.from);
        });
      }
      dropWaysBack(finer);
      *loop = std::move(finer);
    }
  }

 private:
  static double keyOf(const XYZ& point) { return vecDot(point, {0.53, 0.61, 0.59}); }

  std::vector<XYZ> m_points;
  std::multimap<double, Corner> m_sorted;
  double m_nearness, m_kernelTolerance;
};

// A face of the result.
struct Region {
  std::vector<Loop> loops;  // the outer one first
  // Stands for the face with its normal, a point of its plane and its number. It points into the
  // patches given to `joinPatches`, which have to outlive the regions.
  const Patch* part;        // of the face
};

std::vector<Loop*> loopsOf(std::vector<Region>& regions) {
  std::vector<Loop*> loops;
  for (Region& region : regions)
    for (Loop& loop : region.loops) loops.push_back(&loop);
  return loops;
}

template <class Visit>
void forEachEdge(const Loop& loop, const Visit& visit) {
  for (std::size_t i = 0; i < loop.size(); ++i) visit(loop[i], loop[(i + 1) % loop.size()]);
}

// Positive when the loop runs counterclockwise about the normal, which is how outlines are told
// from holes. Summed as triangles from the first corner, a unit square gives (0 + 1 + 1 + 0) / 2 =
// 1.
double areaOf(const Loop& loop, const XYZ& normal, const Corners& corners) {
  double area = 0;
  const XYZ& origin = corners[loop[0]];
  forEachEdge(loop,
              [&](Corner a, Corner b) { area += tripleProduct(normal, corners[a] - origin, corners[b] - origin); });
  return area / 2;
}

// All that drop out between two that stay lie on the edge there.
Loop withoutStraightCorners(const Loop& loop, const Corners& corners) {
  const auto at = [&](std::size_t i) { return loop[i % loop.size()]; };
  const auto isStraight = [&](std::size_t from, std::size_t to) {
    const Segment edge{corners[at(from)], corners[at(to)]};
    while (++from < to)
      if (!corners.isOn(edge, at(from))) return false;
    return true;
  };
  std::size_t last = 0;
  while (last < loop.size() && isStraight(last + loop.size() - 1, last + loop.size() + 1)) ++last;
  Loop kept{at(last)};
  // Take A M B C with M on the edge from A to B: M drops out, B does not lie on the edge from A to
  // C and stays, and so does C. The skipped corners are tested again with each longer edge, so a
  // row of slight bends cannot creep away from it.
  for (std::size_t i = last + 1, end = last + loop.size(); i < end; ++i)
    if (!isStraight(last, i + 1)) kept.push_back(at(last = i));
  return kept;
}

using Edges = std::multimap<Corner, Corner>;

// Of those that leave the last corner of the way, the edge that has the same part of the face on its left.
Edges::iterator findNext(Edges& edges, const Loop& way, const XYZ& normal, const Corners& corners) {
  const auto [first, last] = edges.equal_range(way.back());
  const XYZ& here = corners[way.back()];
  const XYZ back = way.size() > 1 ? corners[way[way.size() - 2]] - here : XYZ();
  // The angle inside the face, from the way on round to the way back. Coming from the west to a
  // corner where edges leave north and south, north has 90 degrees and south 270, so the walk
  // turns north and leaves the other part for a loop of its own.
  const auto turn = [&](const Edges::value_type& edge) { return vecAngle(corners[edge.second] - here, back, normal); };
  return std::ranges::min_element(first, last, {}, turn);
}

// Of the cells together: an edge between two of them runs both ways and falls out. Where what is left touches itself at
// a corner, it is several loops. None when cells overlap.
std::optional<std::vector<Loop>> boundsOf(std::vector<Loop> cells, const XYZ& normal, const Corners& corners) {
  std::vector<Loop*> all;
  for (Loop& cell : cells) all.push_back(&cell);
  // A long side of one cell may border two short ones. It has to be split at their corner first,
  // or its edge would find no counterpart to cancel it.
  corners.shareBetween(all);
  std::map<std::pair<Corner, Corner>, int> surplus;
  // An edge from 3 to 7 counts 1 and from 7 to 3 counts -1, both under (3, 7). Cells on either
  // side of it thus give 0, and an edge from a corner to itself adds nothing.
  for (const Loop& cell : cells)
    forEachEdge(cell, [&](Corner a, Corner b) { surplus[std::minmax(a, b)] += (a < b) - (b < a); });
  Edges edges;
  for (const auto& [edge, count] : surplus) {
    // Two cells on the same side of an edge run along it the same way, so they overlap.
    if (std::abs(count) > 1) return {};
    if (count != 0) edges.insert(count > 0 ? edge : std::pair(edge.second, edge.first));
  }
  std::vector<Loop> loops;
  for (Loop way; !edges.empty();) {
    // A single corner is what remains when a loop closes at the start of the way. It may have no
    // edges left, so the walk begins anew at one that remains.
    if (way.size() < 2) way = {edges.begin()->first};
    const auto step = findNext(edges, way, normal, corners);
    // Coming back to a corner closes the loop from there: with A B C D and a step to B, the loop
    // is B C D and the way goes on from A B.
    const auto passed = std::ranges::find(way, step->second);
    if (passed == way.end()) {
      way.push_back(step->second);
    } else {
      if (Loop bends = withoutStraightCorners({passed, way.end()}, corners); bends.size() > 2)
        loops.push_back(std::move(bends));
      way.erase(std::next(passed), way.end());
    }
    edges.erase(step);
  }
  return loops;
}

// The box is not filled and the bounds get no edge number, so the facet serves for `holds` and
// `heightOf`, not for box tests.
Facet facetOf(std::span<const Loop> loops, const XYZ& normal, const Corners& corners) {
  Facet facet{normal, {}};
  for (const Loop& loop : loops)
    forEachEdge(loop, [&](Corner a, Corner b) { facet.bounds.push_back({corners[a], corners[b]}); });
  return facet;
}

// A hole belongs to the smallest outer loop around it.
bool addRegions(std::vector<Loop> loops, const Patch& like, const Corners& corners, std::vector<Region>& regions) {
  const auto area = [&](const Loop& loop) { return areaOf(loop, like.normal, corners); };
  const auto first = std::ssize(regions);
  for (const Loop& loop : loops)
    if (area(loop) > 0) regions.push_back({{loop}, &like});
  for (const Loop& hole : loops) {
    if (area(hole) > 0) continue;
    // A corner, or the middle of a side, may touch the outline around it.
    const XYZ onHole = corners[hole[0]] + (corners[hole[1]] - corners[hole[0]]) * 0.382;
    Region* around = nullptr;
    for (Region& region : std::span(regions.begin() + first, regions.end())) {
      // Takes just the outline, without holes it has been given already, so the order of the holes
      // does not matter.
      const Facet facet = facetOf({region.loops.data(), 1}, like.normal, corners);
      if (facet.holds(onHole) && (!around || area(region.loops[0]) < area(around->loops[0]))) around = &region;
    }
    if (!around) return false;
    around->loops.push_back(hole);
  }
  return true;
}

bool hasTooShortEdge(const std::vector<Region>& regions, const Corners& corners) {
  bool isFound = false;
  for (const Region& region : regions)
    for (const Loop& loop : region.loops)
      forEachEdge(loop, [&](Corner a, Corner b) { isFound |= vecDist(corners[a], corners[b]) <= shortestEdge; });
  return isFound;
}

// Whether two parts of a face touch at a corner from which an edge runs on within another face: there the solid is cut
// in two, or nearly so, and that face is not.
bool touchAlongEdge(const std::vector<Region>& regions, const Corners& corners) {
  std::set<std::pair<const Patch*, Corner>> passed;
  std::set<Corner> touching;
  for (const Region& region : regions)
    for (const Loop& loop : region.loops)
      for (Corner corner : loop)
        if (!passed.emplace(region.part, corner).second) touching.insert(corner);
  const auto isWithinFace = [&](const XYZ& point) {
    return std::ranges::any_of(regions, [&](const Region& region) {
      const Facet facet = facetOf(region.loops, region.part->normal, corners);
      // The point has to be clear of the bounds too, as the middle of an edge lies on the rim of
      // its own two faces.
      return std::abs(facet.heightOf(point)) < kernelTolerance && facet.holds(point) &&
             std::ranges::none_of(facet.bounds,
                                  [&](const Segment& bound) { return bound.holds(point, kernelTolerance); });
    });
  };
  bool isFound = false;
  for (const Region& region : regions)
    for (const Loop& loop : region.loops)
      forEachEdge(loop, [&](Corner a, Corner b) {
        isFound = isFound || (touching.contains(a) && isWithinFace((corners[a] + corners[b]) / 2));
      });
  return isFound;
}

using Shell = std::vector<const Region*>;

// Whether the loop encloses something, does not touch itself and lies in the plane of its face.
bool isSound(Loop loop, const Patch& part, const Corners& corners) {
  const auto isBeside = [&](Corner corner) {
    return std::abs(vecDot(corners[corner] - part.corners[0], part.normal)) > corners.kernelToleranceOfSolid();
  };
  std::ranges::sort(loop);
  return loop.size() > 2 && std::ranges::adjacent_find(loop) == loop.end() && std::ranges::none_of(loop, isBeside);
}

// In the order of their first regions. None unless every loop is sound and every edge is run through once each way.
std::optional<std::vector<Shell>> shellsOf(const std::vector<Region>& regions, const Corners& corners) {
  std::map<std::pair<Corner, Corner>, std::size_t> regionOf;
  bool areSound = true;
  for (std::size_t r = 0; r < regions.size(); ++r)
    for (const Loop& loop : regions[r].loops) {
      areSound &= isSound(loop, *regions[r].part, corners);
      // An edge that is run through the same way twice fails to go in the second time. The
      // opposite run has a key of its own and is looked up below.
      forEachEdge(loop, [&](Corner a, Corner b) { areSound &= regionOf.emplace(std::pair(a, b), r).second; });
    }
  std::vector<std::pair<std::size_t, std::size_t>> links;
  for (const auto& [edge, region] : regionOf) {
    const auto twin = regionOf.find({edge.second, edge.first});
    if (!areSound || twin == regionOf.end()) return {};
    links.emplace_back(region, twin->second);
  }
  std::vector<Shell> shells;
  for (const std::vector<std::size_t>& group : linkedGroups(regions.size(), links)) {
    Shell& shell = shells.emplace_back();
    const XYZ apex = corners[regions[group[0]].loops[0][0]];
    // Sums area times height over one corner: three times the volume, of which just the sign
    // counts. A unit cube gives 0 for the three faces at that corner and 1 for each of the others.
    // Faces that look inwards, as around a cavity, make it negative.
    double volume = 0;
    for (std::size_t r : group) {
      shell.push_back(&regions[r]);
      const Patch& part = *regions[r].part;
      for (const Loop& loop : regions[r].loops)
        volume += areaOf(loop, part.normal, corners) * vecDot(corners[loop[0]] - apex, part.normal);
    }
    if (volume <= 0) return {};
  }
  return shells;
}

TopoDS_Solid solidOf(const Shell& shell, const Corners& corners) {
  std::map<Corner, TopoDS_Vertex> vertices;
  std::map<std::pair<Corner, Corner>, TopoDS_Edge> edges;
  const auto vertex = [&](Corner corner) {
    TopoDS_Vertex& known = vertices[corner];
    return known.IsNull() ? known = vertexAt(corners[corner], corners.kernelToleranceOfSolid()) : known;
  };
  const auto wire = [&](const Loop& loop) {
    std::vector<TopoDS_Shape> bounds;
    forEachEdge(loop, [&](Corner a, Corner b) {
      // The first loop to reach an edge makes it, and the second takes the same one out of the
      // map, reversed, so the faces are truly joined. `shellsOf` has made sure that there is one
      // run each way.
      const auto twin = edges.extract({b, a});
      bounds.push_back(twin ? twin.mapped().Reversed()
                            : edges[{a, b}] = straightEdge(vertex(a), vertex(b), corners.kernelToleranceOfSolid()));
    });
    return closedWire(bounds);
  };
  std::vector<TopoDS_Face> faces;
  for (const Region* region : shell) {
    faces.push_back(planeFace(region->part->corners[0], region->part->normal, wire(region->loops[0])));
    for (const Loop& hole : std::span(region->loops).subspan(1)) BRep_Builder().Add(faces.back(), wire(hole));
  }
  return solidWithin(faces);
}

}  // namespace

std::optional<DerivedShape> joinPatches(const std::vector<Patch>& patches, double tolerance) {
  Corners corners(tolerance);
  std::vector<Region> regions;
  for (auto first = patches.begin(); first != patches.end();) {
    // A face ends where the number changes, so the patches of one face have to come in a row.
    const auto last = std::find_if(first, patches.end(), [&](const Patch& patch) { return patch.face != first->face; });
    // Of a face that two bodies press on from both sides, parts may look either way.
    if (std::any_of(first, last, [&](const Patch& patch) { return patch.normal != first->normal; })) return {};
    std::vector<Loop> cells;
    for (const Patch& patch : std::span(first, last))
      for (Loop& cell = cells.emplace_back(); const XYZ& point : patch.corners) cell.push_back(corners.numberOf(point));
    std::optional<std::vector<Loop>> loops = boundsOf(std::move(cells), first->normal, corners);
    if (!loops || !addRegions(std::move(*loops), *first, corners, regions)) return {};
    first = last;
  }
  // `boundsOf` dropped straight corners face by face, but where one face runs straight on, two
  // others may meet. Such corners are put back here, so that both sides of an edge are split
  // alike.
  corners.shareBetween(loopsOf(regions));
  std::optional<std::vector<Shell>> shells;
  if (!hasTooShortEdge(regions, corners)) shells = shellsOf(regions, corners);
  if (!shells) {  // also where two faces end at corners that one edge is too short to join
    const Loop numbers = corners.joinNearOnes();
    std::vector<Region> joined;
    for (Region& region : regions) {
      for (Loop& loop : region.loops)
        for (Corner& corner : loop) corner = numbers[corner];
      // Joined corners can flatten a loop or make it touch itself, so the loops of a region go
      // through the same steps as cells did. Holes keep their opposite direction.
      std::optional<std::vector<Loop>> loops = boundsOf(std::move(region.loops), region.part->normal, corners);
      if (!loops || !addRegions(std::move(*loops), *region.part, corners, joined)) return {};
    }
    regions = std::move(joined);
    corners.shareBetween(loopsOf(regions));
    // The shells point into `regions`, which must not change from here on.
    shells = shellsOf(regions, corners);
  }
  if (!shells || touchAlongEdge(regions, corners)) return {};
  return guarded([&]() -> std::optional<DerivedShape> {
    DerivedShape result;
    const BRep_Builder builder;
    TopoDS_Compound solids;
    builder.MakeCompound(solids);
    for (const Shell& shell : *shells) {
      builder.Add(solids, solidOf(shell, corners));
      // Follows the order in which `solidOf` takes the regions, so that the entries line up with
      // the faces of the shape.
      for (const Region* region : shell) result.faces.push_back(region->part->face);
    }
    result.shape = std::make_shared<SolidShape>(solids);
    return result;
  });
}
