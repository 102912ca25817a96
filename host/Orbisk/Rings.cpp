// Bodies along straight lines from plane to plane. On each plane lies a ring, the image of the one before it; the sides
// between two rings are planes and cylinders, and neighbours share their edges.
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <Geom2d_Line.hxx>
#include <Geom_Circle.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_SurfaceOfLinearExtrusion.hxx>
#include <TopExp.hxx>
#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <TopoDS_Vertex.hxx>
#include <TopoDS_Wire.hxx>

#include "Orbisk/KernelCurves.h"
#include "Orbisk/KernelGuard.h"
#include "Orbisk/KernelParts.h"
#include "Orbisk/ShellBuilders.h"
#include "Tarvek/Vectors.h"

namespace {

// Turns a flat loop into a solid by carrying it along straight stretches. buildRings first works
// on bare coordinates: ringOf makes sides of the loop, projected lays them on one plane after the
// other, and liesAhead turns down rings that pass each other. Only then does makeEdges give the
// rings their vertices and edges, on which capOf and addSides hang the faces for closeShell. Index
// i means the same side in every ring, so no step may add, drop or reorder sides.
constexpr double noLength = kernelTolerance / 2;

// A curve of a ring, from its corner to that of the next one.
struct Side {
  XYZ corner;
  std::optional<Conic> conic;  // none for a line
  CurveId id = noCurveId;

  // Null until makeEdges fills them. The edge runs from this vertex to that of the next side.
  TopoDS_Vertex vertex = {};
  TopoDS_Edge edge = {};
  double shift = 0;  // from the parameter of the edge to that of the conic
};
using Ring = std::vector<Side>;

// Counter-clockwise as seen from ahead. Lines bridge the gaps of the loop.
Ring ringOf(const CurveLoop& profile, const XYZ& ahead) {
  const bool isForward = profile.isCCW(ahead);
  Ring ring;
  for (const Owner<GCurve>& curve : profile.getCurveArray()) {
    if (curve->isDegenerate(vertexTolerance)) continue;
    Side& side = ring.emplace_back(Side{curve->getEnd(!isForward), {}, curve->getId()});
    if (curve->curveType() == CurveType::Line) continue;
    const auto [from, to] = curve->getEndParams();
    // Negating both the sine and the parameter keeps the points and turns the direction: a range
    // of 0 to pi/2 becomes -pi/2 to 0, and at -pi/2 the conic stands at centre plus the old sine,
    // its former end.
    side.conic = {curve->formulaOrigin(), curve->formulaCosine(), curve->formulaSine() * (isForward ? 1 : -1),
                  isForward ? Interval{from, to} : Interval{-to, -from}};
  }
  if (!isForward) std::reverse(ring.begin(), ring.end());
  // A line after a conic starts where the conic really ends and so takes up the gap. Between two
  // conics the gap stays, and makeEdges covers it with a wider vertex.
  for (std::size_t i = 0; i < ring.size(); ++i)
    if (Side& next = ring[(i + 1) % ring.size()]; ring[i].conic && !next.conic)
      next.corner = ring[i].conic->at(ring[i].conic->range.end);
  return ring;
}

// The range is kept, so equal parameters on two rings lie on one line along the stretch. The
// images of cosine and sine need not stay square or equally long. A direction parallel to the
// plane would divide by zero.
Conic projected(const Conic& conic, const XYZ& direction, const Plane& plane) {
  const auto flat = [&](const XYZ& v) {
    return v - direction * (vecDot(v, plane.getNorm()) / vecDot(direction, plane.getNorm()));
  };
  return {conic.centre + direction * distanceAlong(conic.centre, direction, plane), flat(conic.cosine),
          flat(conic.sine), conic.range};
}

Ring projected(Ring ring, const XYZ& direction, const Plane& plane) {
  for (Side& side : ring) {
    side.corner += direction * distanceAlong(side.corner, direction, plane);
    if (side.conic) side.conic = projected(*side.conic, direction, plane);
  }
  return ring;
}

// A corner that would pass the one before by a hair stays there, as where a mitre just uses up an edge. The sides stay
// flat, but a cap would not.
void stopAtCorners(Ring& ring, const Ring& before, const XYZ& direction) {
  const std::size_t count = ring.size();
  for (std::size_t i = 0; i < count; ++i) {
    const double length = vecDot(ring[i].corner - before[i].corner, direction);
    const bool isBetweenLines = !ring[i].conic && !ring[(i + count - 1) % count].conic;
    // A corner next to a conic has to stay on the end of that curve, so it is not moved.
    if (isBetweenLines && length < shortestEdge && length > -vertexTolerance) ring[i].corner = before[i].corner;
  }
}

// The rings may touch in corners and along lines, but not pass each other.
bool liesAhead(const Ring& from, const Ring& to, const XYZ& direction, bool mayTouch) {
  bool isApart = false;
  for (std::size_t i = 0; i < from.size(); ++i) {
    const double length = vecDot(to[i].corner - from[i].corner, direction);
    if (length < shortestEdge && !(mayTouch && std::abs(length) < noLength)) return false;
    isApart |= length >= shortestEdge || from[i].conic;
    if (!from[i].conic) continue;
    const Conic &a = *from[i].conic, &b = *to[i].conic;
    // Along the direction the gap is a constant plus a cosine and a sine term, and this is the
    // angle where it is least. For a gap of 5 + 3 cos t, atan2(0, -3) gives pi, where the gap is
    // 2. The ends of the range are left to the corner test above.
    const double nearest = std::atan2(vecDot(a.sine - b.sine, direction), vecDot(a.cosine - b.cosine, direction));
    const double t = putInRange(nearest, (a.range.start + a.range.end) / 2, twoPi);
    if (t > a.range.start && t < a.range.end && vecDot(b.at(t) - a.at(t), direction) < shortestEdge) return false;
  }
  return isApart;
}

// What touches the ring before is taken from it.
void makeEdges(Ring& ring, const Ring* before) {
  const std::size_t count = ring.size();
  // Looks back one ring only, so the rings have to be given their edges in order.
  const auto touches = [&](std::size_t i) { return before && vecDist(ring[i].corner, (*before)[i].corner) < noLength; };
  for (std::size_t i = 0; i < count; ++i) {
    const std::optional<Conic>& arriving = ring[(i + count - 1) % count].conic;
    const double gap = arriving ? vecDist(arriving->at(arriving->range.end), ring[i].corner) : 0;
    // Wide enough to take in the end of the conic before it; the factor keeps rounding from
    // leaving that end just outside.
    ring[i].vertex = touches(i) ? (*before)[i].vertex : vertexAt(ring[i].corner, kernelTolerance + gap * 1.001);
  }
  for (std::size_t i = 0; i < count; ++i) {
    const std::size_t j = (i + 1) % count;
    Side& side = ring[i];
    if (side.conic) {
      const Handle(Geom_Curve) curve = toCurve(*side.conic, side.shift);
      const Interval& range = side.conic->range;
      side.edge = edgeOn(curve, {range.start - side.shift, range.end - side.shift}, side.vertex, ring[j].vertex);
    } else {
      // Sharing the edge itself, not only its ends, is how addSides can tell that there is no side
      // here.
      side.edge = touches(i) && touches(j) ? (*before)[i].edge : straightEdge(side.vertex, ring[j].vertex);
    }
  }
}

// Sides run forward on the edges of their first ring and backward on those of their second. The
// caps do the opposite, so that cap and side pass their common edge in opposite directions.
TopoDS_Face capOf(const Ring& ring, const Plane& plane, const XYZ& outward, bool isStart) {
  std::vector<TopoDS_Shape> edges;
  for (const Side& side : ring) edges.push_back(side.edge.Oriented(isStart ? TopAbs_REVERSED : TopAbs_FORWARD));
  if (isStart) std::reverse(edges.begin(), edges.end());
  const XYZ& normal = plane.getNorm();
  return planeFace(ring[0].corner, vecDot(normal, outward) > 0 ? normal : -normal, closedWire(edges));
}

// The cylinder, round or not, between two conics. Its edges are laid onto it; a rail without length is null.
TopoDS_Face roundSide(const Side& from, const Side& to, const std::array<TopoDS_Edge, 2>& rails, const XYZ& direction,
                      const TopoDS_Wire& bounds) {
  const Conic section = projected(*from.conic, direction, Plane(from.corner, direction));
  // The ring turns counter-clockwise, so a conic turning the other way bulges into the body. Its
  // axis is flipped to keep the section counter-clockwise about it.
  const bool isHollow = tripleProduct(section.cosine, section.sine, direction) < 0;
  const XYZ axis = isHollow ? -direction : direction;
  double shift = 0;
  const Handle(Geom_Curve) base = toCurve(section, shift);
  Handle(Geom_Surface) surface;
  if (const auto circle = Handle(Geom_Circle)::DownCast(base))
    surface = new Geom_CylindricalSurface(circle->Position(), circle->Radius());
  else
    surface = new Geom_SurfaceOfLinearExtrusion(base, toDir(axis));

  const BRep_Builder builder;
  const auto uvOf = [&](const Side& side, double t) {
    return UV{t - shift, vecDot(side.conic->at(t) - section.centre, axis)};
  };
  const auto line = [](const UV& at, const gp_Dir2d& along) -> Handle(Geom2d_Curve) {
    return new Geom2d_Line({at.u, at.v}, along);
  };
  for (const Side* side : {&from, &to}) {
    // Parameter 0 of the edge is `side->shift` on the conic. A level conic keeps one height, so a
    // line will do; the height of a tilted one varies with the angle and is interpolated.
    Handle(Geom2d_Curve) curve = line(uvOf(*side, side->shift), {1, 0});
    if (std::abs(vecDot(side->conic->cosine, axis)) + std::abs(vecDot(side->conic->sine, axis)) > almostZero) {
      const std::vector<double> params =
          interpolationParams({section.range.start - side->shift, section.range.end - side->shift});
      std::vector<UV> points;
      for (double param : params) points.push_back(uvOf(*side, param + side->shift));
      curve = interpolate(params, points);
    }
    builder.UpdateEdge(side->edge, curve, surface, {}, kernelTolerance);
  }
  const gp_Dir2d up(0, isHollow ? -1 : 1);
  const Handle(Geom2d_Curve)
      ways[] = {line(uvOf(from, section.range.start), up), line(uvOf(from, section.range.end), up)};
  if (!rails[0].IsNull() && rails[0].IsSame(rails[1])) {  // the seam of a full turn
    // The first curve is for the edge used forward. The wire goes forward along the rail at the
    // end of the range and back along it at the start; a hollow side swaps the two.
    builder.UpdateEdge(rails[0], ways[!isHollow], ways[isHollow], surface, {}, kernelTolerance);
  } else {
    // A gap in the profile has widened the vertex behind it.
    const double tolerance = BRep_Tool::Tolerance(TopExp::LastVertex(from.edge));
    for (std::size_t end : {0, 1})
      if (!rails[end].IsNull()) builder.UpdateEdge(rails[end], ways[end], surface, {}, end ? tolerance : 0);
  }
  return faceOn(surface, bounds, isHollow);
}

void addSides(const Ring& from, const Ring& to, const Stretch& stretch, NamedFaces& faces) {
  // Rail i joins corner i of both rings and serves the sides before and after it. Where the rings
  // share that vertex it is null, and the side loses an edge.
  std::vector<TopoDS_Edge> rails;
  for (std::size_t i = 0; i < from.size(); ++i)
    rails.push_back(from[i].vertex.IsSame(to[i].vertex) ? TopoDS_Edge() : straightEdge(from[i].vertex, to[i].vertex));
  for (std::size_t i = 0; i < from.size(); ++i) {
    if (from[i].edge.IsSame(to[i].edge)) continue;
    const std::size_t j = (i + 1) % from.size();
    std::vector<TopoDS_Shape> edges{from[i].edge, rails[j], to[i].edge.Reversed(), rails[i].Reversed()};
    std::erase_if(edges, [](const TopoDS_Shape& edge) { return edge.IsNull(); });
    const TopoDS_Wire bounds = closedWire(edges);
    // For a flat side, an edge along x and a direction along z give the normal -y, which is
    // outward on a counter-clockwise ring.
    faces.emplace_back(
        from[i].conic ? roundSide(from[i], to[i], {rails[i], rails[j]}, stretch.direction, bounds)
                      : planeFace(from[i].corner, vecCross(from[j].corner - from[i].corner, stretch.direction), bounds),
        stretch.keys.ofSide(from[i].id));
  }
}

}  // namespace

// Signed, in multiples of the direction's length; negative when the plane lies behind the point.
double distanceAlong(const XYZ& point, const XYZ& direction, const Plane& plane) {
  return vecDot(plane.getOrigin() - point, plane.getNorm()) / vecDot(direction, plane.getNorm());
}

std::optional<BuiltSolid> buildRings(const CurveLoop& profile, const Plane& start,
                                     const std::vector<Stretch>& stretches, bool isClosed) {
  for (const Owner<GCurve>& curve : profile.getCurveArray())
    if (curve->curveType() != CurveType::Line && !curve->isParamCyclic()) return {};
  const XYZ& ahead = stretches.front().direction;
  bool isEdgeOn = false;
  profile.isCCW(ahead, &isEdgeOn);
  if (isEdgeOn || start.isParallelToVec(ahead)) return {};
  std::vector<Ring> rings{projected(ringOf(profile, ahead), ahead, start)};
  for (const Stretch& stretch : stretches) {
    if (stretch.end.isParallelToVec(stretch.direction)) return {};
    Ring next = projected(rings.back(), stretch.direction, stretch.end);
    if (!isClosed && &stretch != &stretches.back()) stopAtCorners(next, rings.back(), stretch.direction);
    // A closed body may not touch: makeEdges does not compare the last ring with the first, so
    // nothing would be shared there.
    if (!liesAhead(rings.back(), next, stretch.direction, !isClosed)) return {};
    rings.push_back(std::move(next));
  }
  // The last stretch of a closed body leads back to the first ring, so its own ring goes and the
  // index of addSides wraps to 0. This counts on its end plane being the start plane.
  if (isClosed) rings.pop_back();
  return guarded([&]() -> std::optional<BuiltSolid> {
    for (std::size_t r = 0; r < rings.size(); ++r) makeEdges(rings[r], r ? &rings[r - 1] : nullptr);
    NamedFaces faces;
    if (!isClosed) {
      const Stretch& last = stretches.back();
      faces.emplace_back(capOf(rings.front(), start, -ahead, true), stretches.front().keys.start);
      faces.emplace_back(capOf(rings.back(), last.end, last.direction, false), last.keys.end);
    }
    for (std::size_t r = 0; r < stretches.size(); ++r)
      addSides(rings[r], rings[(r + 1) % rings.size()], stretches[r], faces);
    return closeShell(faces);
  });
}
