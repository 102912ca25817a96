/*
 * Joins sheets, the pieces of faces over single cells and tracks, into closed shells and builds
 * solids of the kernel from them. Sheets meet by number: cornerAt gives heights over a node a
 * shared corner, and two bounds with the same corners and track are one edge. close() runs after
 * the last sheet; it divides upright bounds, checks that the edges pair up, and groups the sheets
 * into shells. For each shell Assembly merges the pieces of a face, drops corners that nothing
 * needs and sorts rings into outlines and holes. Only then does build() make vertices, edges and
 * faces, each vertex and edge once, so that neighbouring faces share them.
 */
#include "Orbisk/UprightShell.h"

#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <Geom2d_Curve.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_Line.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Compound.hxx>
#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <TopoDS_Solid.hxx>
#include <TopoDS_Vertex.hxx>
#include <TopoDS_Wire.hxx>
#include <gp_Pln.hxx>
#include <map>
#include <set>

#include "Orbisk/KernelCurves.h"
#include "Orbisk/KernelGuard.h"
#include "Tarvek/Vectors.h"

namespace {

using Track = UprightShell::Track;
using Bound = UprightShell::Bound;
using Sheet = UprightShell::Sheet;

constexpr double shellTolerance = 4e-6;  // of vertices and edges, which lie on all that was taken for one
// Checked by makeEdge halfway between the points of the interpolation; a larger error refuses the
// whole result.
constexpr double woundTolerance = 5e-7;  // of polynomials
// Marks an upright bound, which stands over a node and follows no track.
constexpr std::size_t noTrack = SIZE_MAX;

// The same for both directions.
using EdgeKey = std::tuple<std::size_t, std::size_t, std::size_t>;
// The track has to be part of the key, since two arcs that make up a circle join the same two
// corners. A bound from 7 to 3 on track 5 gives 3, 7, 5, as does its reverse.
EdgeKey keyOf(const Bound& bound) {
  const auto [low, high] = std::minmax(bound.from, bound.to);
  return {low, high, bound.track};
}

// An edge of the result: bounds that go on along one curve.
using Chain = std::vector<Bound>;
using Ring = std::vector<Chain>;

// A face of the result.
struct SheetRegion {
  int source;
  // Null for a wall, and then only the next member tells the place.
  const UprightBody::Cover* cover;
  // Of any one piece of the wall; the others lie on the same line or circle.
  PlanCurve wall;
  // For a wall: whether it faces the side that UprightShell::looksAhead stands for.
  bool looksUp;
  std::vector<Ring> rings;  // the outer one first
};

// Such an edge is neither level nor a helix.
bool isWoundOverLine(const PlanCurve& curve, const HeightField& heights) {
  return heights.isScrew && !curve.isArc() &&
         std::abs(vecCross2d(curve.ahead(0), curve.from - heights.axis)) > almostZero;
}

// Every shell is added before build() is called. Corners and tracks are kept by reference and must
// not change in between.
class Assembly {
 public:
  Assembly(const std::vector<XYZ>& corners, const std::vector<Track>& tracks) : m_corners(corners), m_tracks(tracks) {}

  bool addShell(const std::vector<const Sheet*>& sheets);
  std::optional<DerivedShape> build();

 private:
  using Loops = std::vector<std::vector<Bound>>;

  std::optional<Loops> findLoops(const std::vector<Bound>& bounds) const;
  void findKept(const std::vector<std::pair<SheetRegion, Loops>>& faces);
  Ring chain(std::vector<Bound> loop) const;
  bool addRegions(const SheetRegion& like, std::vector<Ring> rings, std::vector<SheetRegion>& regions) const;
  std::vector<PlanCurve> flatten(const SheetRegion& of, const Ring& ring) const;

  double findSlit(const PlanCurve& wall, const std::vector<Ring>& rings) const;
  // Not for upright bounds, whose track is no index.
  PlanCurve curveOf(const Bound& bound) const {
    const PlanCurve& curve = m_tracks[bound.track].curve;
    return bound.isReversed ? curve.reversed() : curve;
  }
  bool goesOn(const Bound& a, const Bound& b) const;
  TopoDS_Vertex vertex(std::size_t corner);
  TopoDS_Edge edge(const Chain& chain);
  TopoDS_Edge makeEdge(const Chain& chain);
  TopoDS_Wire wire(const Ring& ring, const Handle(Geom_Surface) & surface, const std::function<UV(const XYZ&)>& uv);
  TopoDS_Face face(const SheetRegion& region);

  const std::vector<XYZ>& m_corners;
  const std::vector<Track>& m_tracks;
  bool m_isExact = true;
  // The corners that become vertices; all others vanish inside an edge.
  std::set<std::size_t> m_kept;
  std::vector<std::vector<SheetRegion>> m_shells;
  std::map<std::size_t, TopoDS_Vertex> m_vertices;
  std::map<EdgeKey, std::pair<std::size_t, TopoDS_Edge>> m_edges;  // with the corner where it starts
};

// No loop passes a corner twice: a face that touches itself there has two.
std::optional<Assembly::Loops> Assembly::findLoops(const std::vector<Bound>& bounds) const {
  // Walks from bound to bound and cuts a loop out as soon as the path comes back to a corner it
  // has passed. On 1-2-3-4-2-5-1 it may cut out 2-3-4 first and go on from 2 to 5, which leaves
  // 1-2-5 as the second loop.
  std::multimap<std::size_t, const Bound*> next;
  for (const Bound& bound : bounds) next.emplace(bound.from, &bound);
  Loops loops;
  std::vector<Bound> path;
  while (!next.empty()) {
    const auto step = path.empty() ? next.begin() : next.find(path.back().to);
    // The path has an open end, so the bounds do not enclose anything.
    if (step == next.end()) return {};
    path.push_back(*step->second);
    next.erase(step);
    const auto start = std::ranges::find(path, path.back().to, &Bound::from);
    if (start == path.end()) continue;
    loops.emplace_back(start, path.end());
    path.erase(start, path.end());
  }
  return path.empty() ? std::optional(std::move(loops)) : std::nullopt;
}

// Bounds that follow each other upright stand over one node and always go on. Otherwise both need
// the same line or circle, the same direction and the same heights. These are compared by value,
// as the neighbours may come from covers of different bodies.
bool Assembly::goesOn(const Bound& a, const Bound& b) const {
  if (a.track == noTrack || b.track == noTrack) return a.track == b.track;
  // Testing one of them is enough: the other can only match it on the same line and with the same
  // heights.
  if (isWoundOverLine(curveOf(b), *b.heights)) return false;  // one polynomial may not follow both
  return curveOf(b).isOnCarrierOf(curveOf(a)) && vecDot(curveOf(a).ahead(1), curveOf(b).ahead(0)) > 0 &&
         a.heights->isSameAs(*b.heights);
}

// Corners where more than two edges meet, or two that do not go on along each other.
void Assembly::findKept(const std::vector<std::pair<SheetRegion, Loops>>& faces) {
  // Sets, because each edge is met once from either of its faces.
  std::map<std::size_t, std::set<EdgeKey>> edgesAt;
  // Visits each corner of each loop with the bounds before and after it; the last bound is
  // followed by the first.
  const auto forEachCorner = [&](const auto& visit) {
    for (const auto& [face, loops] : faces)
      for (const std::vector<Bound>& loop : loops)
        for (std::size_t i = 0; i < loop.size(); ++i) visit(loop[i], loop[(i + 1) % loop.size()]);
  };
  forEachCorner([&](const Bound& before, const Bound& after) {
    edgesAt[after.from].insert(keyOf(before));
    edgesAt[after.from].insert(keyOf(after));
  });
  // A second pass, as the count at a corner is complete only after all faces have been seen. One
  // face in which the edge bends is enough to keep the corner for all.
  forEachCorner([&](const Bound& before, const Bound& after) {
    if (edgesAt[after.from].size() > 2 || !goesOn(before, after)) m_kept.insert(after.from);
  });
  // A ring needs two.
  for (bool isDone = false; !isDone;) {
    // The rim of a full cylinder has no corner that must stay, so all of its corners are kept.
    // Those may also lie on other loops and change their count, hence the repetition; it ends
    // because corners are only ever added.
    isDone = true;
    for (const auto& [face, loops] : faces)
      for (const std::vector<Bound>& loop : loops) {
        const auto isKept = [&](const Bound& bound) { return m_kept.contains(bound.from); };
        if (std::ranges::count_if(loop, isKept) > 1 || std::ranges::all_of(loop, isKept)) continue;
        for (const Bound& bound : loop) m_kept.insert(bound.from);
        isDone = false;
      }
  }
}

// Turns the loop so that it starts at a kept corner, which findKept has made sure of; without one
// there would be no chain to append to. With 2 and 4 kept, the loop 1-2-3-4 becomes the chains
// 2-3-4 and 4-1-2.
Ring Assembly::chain(std::vector<Bound> loop) const {
  std::ranges::rotate(loop, std::ranges::find_if(loop, [&](const Bound& b) { return m_kept.contains(b.from); }));
  Ring ring;
  for (const Bound& bound : loop) {
    if (m_kept.contains(bound.from)) ring.emplace_back();
    ring.back().push_back(bound);
  }
  return ring;
}

// The angle at which the cylinder of a round wall can be slit: opposite to the middle of all that the wall covers.
double Assembly::findSlit(const PlanCurve& wall, const std::vector<Ring>& rings) const {
  // Starts as an empty range, with low above high, which the first bound fills.
  double low = 1e300, high = -1e300;
  for (const Ring& ring : rings)
    for (const Chain& chain : ring)
      for (const Bound& bound : chain) {
        // Upright bounds add nothing, as they stand at the ends of the others.
        if (bound.track == noTrack) continue;
        const PlanCurve& curve = m_tracks[bound.track].curve;
        const XYZ arm = curve.at(0.5) - wall.centre;
        // Takes the turn of the angle that is closest to the range so far. When that is 0 to 170
        // degrees, a piece whose middle comes out as -150 counts as 210 and widens the range
        // upwards.
        const double middle = putInRange(std::atan2(arm.y, arm.x), low > high ? 0 : (low + high) / 2, twoPi);
        const double half = std::abs(curve.turnAbout(wall.centre)) / 2;
        low = std::min(low, middle - half);
        high = std::max(high, middle + half);
      }
  // A wall from 0 to 90 degrees is slit at 45 - 180 = -135.
  return (low + high) / 2 - pi;
}

// In plan, or of a wall as somebody before it sees it.
std::vector<PlanCurve> Assembly::flatten(const SheetRegion& of, const Ring& ring) const {
  // Gives curves whose area tells outlines from holes. A cover's plan will do as it is; a wall is
  // unrolled, with its length as x and the height as y, and its edges count as straight between
  // their corners.
  std::vector<PlanCurve> curves;
  const PlanCurve& wall = of.wall;
  // Found from all rings of the face and not just this one, so that outlines and holes are
  // unrolled from the same place.
  const double slit = wall.isArc() ? findSlit(wall, of.rings) : 0;
  const auto flat = [&](const XYZ& point) -> XYZ {
    const XYZ inPlan = atHeight(point, 0);
    // Makes x grow to the right for somebody on the side that looksAhead stands for, whichever way
    // the curve of the wall runs.
    const double sense = UprightShell::looksAhead(wall) ? 1 : -1;
    if (!wall.isArc()) return {vecDot(inPlan - wall.from, wall.ahead(0)) * sense, point.z, 0};
    const XYZ arm = inPlan - wall.centre;
    return {putInRange(std::atan2(arm.y, arm.x), slit + pi, twoPi) * wall.radius, point.z, 0};
  };
  for (const Chain& chain : ring)
    for (const Bound& bound : chain) {
      if (of.cover) {
        curves.push_back(curveOf(bound));
        continue;
      }
      const XYZ from = flat(m_corners[bound.from]), to = flat(m_corners[bound.to]);
      if (vecDist(from, to) > 0) curves.push_back(PlanCurve::line(from, to));
    }
  return curves;
}

// A hole belongs to the smallest outer ring around it.
bool Assembly::addRegions(const SheetRegion& like, std::vector<Ring> rings, std::vector<SheetRegion>& regions) const {
  // A single ring can only be an outline and needs no test.
  if (rings.size() == 1) {
    regions.push_back({like.source, like.cover, like.wall, like.looksUp, std::move(rings)});
    return true;
  }
  struct Outer {
    std::vector<PlanCurve> curves;
    double area;
    std::size_t region;
  };
  // Carries all rings for flatten, as those of the argument are moved away one by one.
  SheetRegion whole = like;
  whole.rings = rings;
  std::vector<Outer> outers;
  std::vector<std::pair<Ring, XYZ>> holes;
  for (Ring& ring : rings) {
    std::vector<PlanCurve> curves = flatten(whole, ring);
    double area = 0;
    for (const PlanCurve& curve : curves) area += curve.areaFrom(curves[0].from);
    // Outlines run counter-clockwise from outside. A face that looks the other way is seen from
    // behind here, which turns the sign; after this a negative area is a hole.
    if (!like.looksUp) area = -area;
    if (area < 0) {
      holes.emplace_back(std::move(ring), curves[0].at(0.5));
      continue;
    }
    outers.push_back({std::move(curves), area, regions.size()});
    regions.push_back({like.source, like.cover, like.wall, like.looksUp, {std::move(ring)}});
  }
  // Holes wait until all outlines are known. For an island within a hole of the same face, the
  // smaller outline wins over the one around both.
  for (auto& [hole, point] : holes) {
    const Outer* around = nullptr;
    for (const Outer& outer : outers)
      if ((!around || outer.area < around->area) && encloses(outer.curves, point)) around = &outer;
    // A hole outside all outlines means that the rings were misread, and the result is given up.
    if (!around) return false;
    regions[around->region].rings.push_back(std::move(hole));
  }
  return true;
}

// Merges the pieces of each face, then decides on the corners of the whole shell, and only then
// forms chains and regions. False refuses the result.
bool Assembly::addShell(const std::vector<const Sheet*>& sheets) {
  // What two pieces of one face share is no edge.
  std::map<std::tuple<int, bool>, std::pair<SheetRegion, std::map<EdgeKey, std::vector<Bound>>>> faces;
  for (const Sheet* sheet : sheets) {
    // Pieces of one source that look opposite ways stay separate faces.
    auto& [face, bounds] = faces[{sheet->source, sheet->looksUp}];
    face = {sheet->source, sheet->cover, sheet->wall, sheet->looksUp, {}};
    for (const Bound& bound : sheet->bounds) bounds[keyOf(bound)].push_back(bound);
  }
  std::vector<std::pair<SheetRegion, Loops>> bounded;
  for (auto& [key, entry] : faces) {
    std::vector<Bound> outline;
    // Two squares side by side have eight bounds; the shared one is used twice and drops out, and
    // six remain around both.
    for (const auto& [edge, uses] : entry.second)
      if (uses.size() == 1) outline.push_back(uses[0]);
    std::optional<Loops> loops = findLoops(outline);
    if (!loops || loops->empty()) return false;
    bounded.emplace_back(std::move(entry.first), std::move(*loops));
  }
  // Needs the loops of all faces at once: a corner may lie along a straight edge of one face and
  // still be where a third edge ends.
  findKept(bounded);
  std::vector<SheetRegion>& regions = m_shells.emplace_back();
  for (auto& [face, loops] : bounded) {
    std::vector<Ring> rings;
    for (std::vector<Bound>& loop : loops) rings.push_back(chain(std::move(loop)));
    if (!addRegions(face, std::move(rings), regions)) return false;
  }
  return true;
}

// -- The kernel's parts

TopoDS_Vertex Assembly::vertex(std::size_t corner) {
  // Made at the first request and shared by all edges that end here.
  TopoDS_Vertex& known = m_vertices[corner];
  return known.IsNull() ? known = vertexAt(m_corners[corner], shellTolerance) : known;
}

// An upright edge, one over a line on a plane and one that points at the axis are straight. One
// over an arc on a plane is a conic, and whatever lies on a screw otherwise is interpolated.
TopoDS_Edge Assembly::makeEdge(const Chain& chain) {
  const XYZ &from = m_corners[chain.front().from], &to = m_corners[chain.back().to];
  const TopoDS_Vertex start = vertex(chain.front().from), end = vertex(chain.back().to);
  const auto straight = [&] {
    return edgeOn(new Geom_Line(toPnt(from), toDir(to - from)), {0, vecDist(from, to)}, start, end, shellTolerance);
  };
  if (chain.front().track == noTrack) return straight();
  const HeightField& heights = *chain.front().heights;
  const PlanCurve first = curveOf(chain.front());
  // The parameter of the curve runs from zero to this, in the direction of the chain.
  double length = 0;  // the angle, of an arc
  for (const Bound& bound : chain) length += first.isArc() ? std::abs(curveOf(bound).span) : curveOf(bound).length();
  PlanCurve whole = PlanCurve::line(atHeight(from, 0), atHeight(to, 0));
  if (first.isArc()) {
    // Its own ends: a corner may lie a hair beside them, and a polynomial through that would swing.
    whole = first;
    whole.to = curveOf(chain.back()).to;
    // Bounds of a chain turn the same way, so their angles add up; the sign comes from the first.
    whole.span = std::copysign(length, first.span);
  }
  if (first.isArc() && !heights.isScrew) {
    // A plane cuts an upright cylinder in an ellipse. Raising two arms of the circle at right
    // angles by the slope gives what spans it: with radius 2 and a rise of 0.5 along x, the arm
    // (2, 0) ends 1 higher than the centre. The second arm points ahead, so the parameter grows
    // along the chain either way.
    const XYZ outwards(std::cos(first.start), std::sin(first.start), 0), ahead = first.ahead(0);
    const auto risen = [&](const XYZ& arm) { return atHeight(arm, vecDot(heights.slope, arm)); };
    double shift = 0;
    const Handle(Geom_Curve) conic = toCurve({atHeight(first.centre, heights.at(first.centre)),
                                              risen(outwards * first.radius),
                                              risen(ahead * first.radius),
                                              {0, length}},
                                             shift);
    // The kernel's curve may count its angle from another place than the start of the chain, and
    // the shift makes up for that.
    return edgeOn(conic, {-shift, length - shift}, start, end, shellTolerance);
  }
  if (!first.isArc() && !isWoundOverLine(whole, heights)) return straight();
  const auto at = [&](double param) {
    const XYZ point = whole.at(param / length);
    return atHeight(point, heights.at(point));
  };
  // Points are taken from the exact heights of the screw, not from the corners.
  const std::vector<double> params = interpolationParams({0, length});
  std::vector<XYZ> points;
  for (const double param : params) points.push_back(at(param));
  const Handle(Geom_Curve) curve = interpolate(params, points);
  for (std::size_t i = 1; i < params.size(); ++i) {
    const double param = (params[i - 1] + params[i]) / 2;
    // Between its points the polynomial is furthest from what it follows. An error is only noted
    // here, and build() returns nothing then.
    m_isExact &= vecDist(at(param), fromPnt(curve->Value(param))) < woundTolerance;
  }
  return edgeOn(curve, {0, length}, start, end, shellTolerance);
}

// Both faces at an edge ask for it, mostly from opposite ends. The lower and higher corner with
// the lowest track number name it for both, and also tell apart two arcs between the same corners.
TopoDS_Edge Assembly::edge(const Chain& chain) {
  std::size_t track = chain.front().track;
  for (const Bound& bound : chain) track = std::min(track, bound.track);
  const auto [low, high] = std::minmax(chain.front().from, chain.back().to);
  auto& [start, made] = m_edges[{low, high, track}];
  if (made.IsNull()) {
    start = chain.front().from;
    made = makeEdge(chain);
    double first, last;
    const Handle(Geom_Curve) curve = BRep_Tool::Curve(made, first, last);
    // Corners are shared within a tolerance, so the curve can end beside its vertex. The vertex is
    // widened to reach that end, with a hundredth to spare; UpdateVertex never narrows it.
    for (const auto& [corner, param] : {std::pair(start, first), {chain.back().to, last}})
      BRep_Builder().UpdateVertex(vertex(corner), 1.01 * vecDist(m_corners[corner], fromPnt(curve->Value(param))));
  }
  // The edge was made in the direction of the face that asked first.
  return start == chain.front().from ? made : TopoDS::Edge(made.Reversed());
}

// Collects the edges of a ring. On a curved surface each edge also gets its curve in the surface's
// parameters; a plane needs none and comes with a null surface.
TopoDS_Wire Assembly::wire(const Ring& ring, const Handle(Geom_Surface) & surface,
                           const std::function<UV(const XYZ&)>& uv) {
  std::vector<TopoDS_Shape> edges;
  for (const Chain& chain : ring) {
    const TopoDS_Edge& part = TopoDS::Edge(edges.emplace_back(edge(chain)));
    if (surface.IsNull()) continue;
    Interval range;
    const Handle(Geom_Curve) curve = BRep_Tool::Curve(part, range.start, range.end);
    // Points come from the edge that was built and not from the tracks, so both descriptions run
    // at the same parameter.
    const std::vector<double> params = interpolationParams(range);
    std::vector<UV> points;
    for (const double param : params) points.push_back(uv(fromPnt(curve->Value(param))));
    // Where u and v grow evenly along the edge, as for a level arc or an upright line on a
    // cylinder, a straight line is exact and cheaper. Otherwise a polynomial goes through the
    // points.
    bool isEven = true;
    for (std::size_t i = 0; i < params.size(); ++i) {
      const double share = (params[i] - range.start) / range.length();
      const UV on{points.front().u + (points.back().u - points.front().u) * share,
                  points.front().v + (points.back().v - points.front().v) * share};
      isEven &= std::abs(on.u - points[i].u) < 1e-8 && std::abs(on.v - points[i].v) < 1e-8;
    }
    BRep_Builder().UpdateEdge(part,
                              isEven ? evenLine(points.front(), points.back(), range) : interpolate(params, points),
                              surface, {}, shellTolerance);
  }
  return closedWire(edges);
}

// The surface stays null for a plane, which planeFace makes from origin and normal. A wound face
// takes over the surface of its operand, and a round wall gets a new cylinder.
TopoDS_Face Assembly::face(const SheetRegion& region) {
  Handle(Geom_Surface) surface;
  std::function<UV(const XYZ&)> uv;
  bool isInward = false;
  XYZ origin = m_corners[region.rings[0][0][0].from], normal = zAxis;
  if (region.cover && region.cover->helicoid) {
    // With both scales of one sign the angle and the distance from the axis run clockwise in plan,
    // and the surface looks down; a face that looks up has to be turned then.
    const Helicoid& helicoid = *region.cover->helicoid;
    surface = helicoid.surface;
    uv = [&](const XYZ& point) { return helicoid.uvAt(point); };
    // The surface's own normal looks up when its parameters run counter-clockwise in plan.
    isInward = (helicoid.scale.u * helicoid.scale.v < 0) != region.looksUp;
  } else if (region.cover) {
    // For a rise of 0.5 along x this is the direction (-0.5, 0, 1), at right angles to the slope
    // and always upwards.
    const XYZ& slope = region.cover->heights.slope;
    normal = asUnitOrZero(XYZ(-slope.x, -slope.y, 1));
  } else {
    const PlanCurve& wall = region.wall;
    // Corners lie a hair beside the curves that they end, which tilts the wall least between the outermost ones.
    std::vector<XYZ> corners;
    // The outer ring is enough, as holes lie between its corners.
    for (const Chain& chain : region.rings[0]) corners.push_back(atHeight(m_corners[chain.front().from], 0));
    const auto placeOf = [&](const XYZ& at) { return vecDot(at, wall.ahead(0)); };
    const auto [first, last] = std::ranges::minmax(corners, {}, placeOf);
    origin = first;
    // The first factor looks to the right of the wall's curve and the second turns it to the side
    // of looksAhead, which is the one that looksUp refers to.
    normal = vecCross(asUnitOrZero(last - first), zAxis) * (UprightShell::looksAhead(wall) ? 1 : -1);
    if (wall.isArc()) {
      // The cylinder starts at the slit, so u runs from 0 to a full turn and no edge of the face
      // crosses the place where it jumps.
      const double seam = findSlit(wall, {region.rings[0]});
      const XYZ centre = wall.centre;
      surface = new Geom_CylindricalSurface(gp_Ax3(toPnt(centre), gp::DZ(), gp_Dir(std::cos(seam), std::sin(seam), 0)),
                                            wall.radius);
      // Copies what it needs, since it is called after this block has ended.
      uv = [=](const XYZ& point) {
        return UV{putInRange(std::atan2(point.y - centre.y, point.x - centre.x), seam + pi, twoPi) - seam, point.z};
      };
      // A cylinder's own normal points away from the axis, as does looksUp for a round wall.
      isInward = !region.looksUp;
    }
  }
  const TopoDS_Wire outer = wire(region.rings[0], surface, uv);
  TopoDS_Face made = surface.IsNull() ? planeFace(origin, region.looksUp ? normal : -normal, outer, shellTolerance)
                                      : faceOn(surface, outer, isInward, shellTolerance);
  // Holes already run the opposite way to the outline, so their wires are added as they are.
  for (std::size_t i = 1; i < region.rings.size(); ++i) BRep_Builder().Add(made, wire(region.rings[i], surface, uv));
  return made;
}

// Each shell becomes a solid of its own within one compound. The sources are listed in the order
// in which the faces are made.
std::optional<DerivedShape> Assembly::build() {
  DerivedShape result;
  const BRep_Builder builder;
  TopoDS_Compound solids;
  builder.MakeCompound(solids);
  for (const std::vector<SheetRegion>& shell : m_shells) {
    std::vector<TopoDS_Face> faces;
    for (const SheetRegion& region : shell) {
      faces.push_back(face(region));
      result.faces.push_back(region.source);
    }
    builder.Add(solids, solidWithin(faces));
  }
  // Asked only now, because the edges are made along with the faces.
  if (!m_isExact) return {};
  result.shape = std::make_shared<SolidShape>(solids);
  return result;
}

}  // namespace

// Names one of the two sides of a wall regardless of the direction of its curve. Along +x the
// right-hand side is -y, against the skew, which gives false; the same wall along -x gives true,
// and both mean the side of +y. For an arc it is the side away from the centre.
bool UprightShell::looksAhead(const PlanCurve& curve) {
  constexpr XYZ skew{0.8123017, 0.5832411, 0};  // along which no wall stands
  return curve.isArc() ? curve.span > 0 : vecDot(vecCross(curve.ahead(0), zAxis), skew) > 0;
}

// The first height asked for at a node stays that of the corner, and later ones within the
// tolerance are moved to it. Sheets that meet there thus agree on a number although their heights
// differ a little.
std::size_t UprightShell::cornerAt(std::size_t node, double z) {
  for (const std::size_t corner : m_cornersAt[node])
    if (std::abs(m_corners[corner].z - z) < 2 * PlanCurve::tolerance) return corner;
  m_cornersAt[node].push_back(m_corners.size());
  m_corners.push_back(atHeight(m_nodes[node], z));
  return m_corners.size() - 1;
}

// At the corners between their ends, which belong to other sheets.
void UprightShell::divideUprightBounds() {
  // Neighbouring sheets may end at different heights over one node. With corners at 0, 1 and 3 a
  // bound from 0 to 3 becomes 0-1 and 1-3, so that each part finds its partner in close(). No
  // corner may be added after this.
  std::vector<std::size_t> nodeOf(m_corners.size());
  for (std::size_t node = 0; node < m_cornersAt.size(); ++node) {
    std::ranges::sort(m_cornersAt[node], {}, [&](std::size_t corner) { return m_corners[corner].z; });
    for (const std::size_t corner : m_cornersAt[node]) nodeOf[corner] = node;
  }
  for (Sheet& sheet : m_sheets) {
    std::vector<Bound> bounds;
    for (const Bound& bound : sheet.bounds) {
      if (bound.track != noTrack) {
        bounds.push_back(bound);
        continue;
      }
      const std::vector<std::size_t>& row = m_cornersAt[nodeOf[bound.from]];
      auto at = std::ranges::find(row, bound.from);
      // Both ends stand over the same node, so the walk through its sorted corners, up or down, is
      // sure to arrive.
      while (*at != bound.to) {
        const auto next = m_corners[bound.to].z > m_corners[bound.from].z ? at + 1 : at - 1;
        bounds.push_back({*at, *next});
        at = next;
      }
    }
    sheet.bounds = std::move(bounds);
  }
}

// Nothing is returned unless every edge is used twice, once in each direction, as on the surface
// of a solid. Edges link the sheets on either side, and sheets that are linked make up one shell.
std::optional<DerivedShape> UprightShell::close() {
  divideUprightBounds();
  std::map<EdgeKey, std::vector<std::pair<std::size_t, std::size_t>>> uses;  // the sheet, and where the bound starts
  for (std::size_t i = 0; i < m_sheets.size(); ++i)
    for (const Bound& bound : m_sheets[i].bounds) uses[keyOf(bound)].emplace_back(i, bound.from);
  std::vector<std::pair<std::size_t, std::size_t>> links;
  for (const auto& [edge, both] : uses) {
    // Where two parts touch along an upright edge they say nothing of each other.
    const auto startsBelow = [&](const auto& use) { return use.second == std::get<0>(edge); };
    // Two blocks that touch at a corner of the plan have four walls along that edge, two bounds
    // each way. No link is made, so they become separate shells unless other edges join them.
    if (both.size() == 4 && std::get<2>(edge) == noTrack && std::ranges::count_if(both, startsBelow) == 2) continue;
    if (both.size() != 2 || both[0].second == both[1].second) return {};
    // Such an edge would be too short for the kernel.
    if (vecDist(m_corners[std::get<0>(edge)], m_corners[std::get<1>(edge)]) < shortestEdge) return {};
    links.emplace_back(both[0].first, both[1].first);
  }
  Assembly assembly(m_corners, m_tracks);
  for (const std::vector<std::size_t>& group : linkedGroups(m_sheets.size(), links)) {
    std::vector<const Sheet*> shell;
    double volume = 0;
    for (const std::size_t i : group) {
      shell.push_back(&m_sheets[i]);
      volume += m_sheets[i].lift;
    }
    // The lifts add up to the volume under the tops less that under the undersides. The shell of a
    // hollow looks inwards and comes out negative, so a result with a closed hollow is refused.
    if (volume <= 0 || !assembly.addShell(shell)) return {};
  }
  return guarded([&]() -> std::optional<DerivedShape> { return assembly.build(); });
}
