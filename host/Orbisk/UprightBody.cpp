#include "Orbisk/UprightBody.h"

#include <BRep_Tool.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_Circle.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_Line.hxx>
#include <Geom_Plane.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>

#include "Orbisk/KernelCurves.h"
#include "Tarvek/Vectors.h"

namespace {

constexpr double upright = 1e-9;   // of normals
constexpr double steepest = 1e-5;  // the least upward part of the normal of a cover
constexpr double fitTolerance = 1e-6;

using Cover = UprightBody::Cover;
using Rim = UprightBody::Rim;

struct Circle {
  XYZ centre;
  double radius = 0;  // 0 for none
};

// What the reader knows of a face before it has its edges.
struct Footprint {
  bool isWall = false;
  Circle circle = {};  // of a round wall
  Cover cover = {};
};

XYZ inPlan(const XYZ& point) { return atHeight(point, 0); }

std::optional<Footprint> readFootprint(const TopoDS_Face& face) {
  const Handle(Geom_Surface) surface = BRep_Tool::Surface(face);
  if (const auto plane = Handle(Geom_Plane)::DownCast(surface)) {
    const XYZ normal = fromPnt(gp_Pnt(plane->Axis().Direction().XYZ()));
    if (std::abs(normal.z) < upright) return Footprint{.isWall = true};
    if (std::abs(normal.z) < steepest) return {};
    Footprint footprint;
    footprint.cover.heights = HeightField::ofPlane(fromPnt(plane->Location()), normal);
    return footprint;
  }
  if (const auto cylinder = Handle(Geom_CylindricalSurface)::DownCast(surface)) {
    const gp_Dir axis = cylinder->Axis().Direction();
    if (std::hypot(axis.X(), axis.Y()) > upright) return {};
    return Footprint{.isWall = true, .circle = {inPlan(fromPnt(cylinder->Location())), cylinder->Radius()}};
  }
  const std::optional<Helicoid> helicoid = Helicoid::read(surface);
  if (!helicoid || helicoid->span > twoPi - 0.01) return {};  // it may lie over itself
  Footprint footprint;
  footprint.cover.heights = helicoid->heights;
  footprint.cover.helicoid = helicoid;
  return footprint;
}

// An edge of the solid, from its first vertex to its last one.
struct PlanEdge {
  std::array<XYZ, 2> ends;
  std::vector<XYZ> within;  // points between them, in order
  bool isUpright = false, isStraight = false;
  Circle circle = {};             // of a level arc
  std::vector<PlanCurve> curves;  // of one that is not upright
};

std::optional<PlanEdge> readEdge(const TopoDS_Edge& edge) {
  double first, last;
  const Handle(Geom_Curve) curve = BRep_Tool::Curve(edge, first, last);
  if (curve.IsNull()) return {};
  PlanEdge read;
  const auto at = [&](double part) { return fromPnt(curve->Value(first + (last - first) * part)); };
  read.ends = {at(0), at(1)};
  for (const double part : {0.25, 0.5, 0.75}) read.within.push_back(at(part));
  const auto isOver = [&](const XYZ& point) {
    return vecDist(inPlan(point), inPlan(read.ends[0])) < PlanCurve::tolerance;
  };
  read.isUpright = isOver(read.ends[1]) && std::ranges::all_of(read.within, isOver);
  if (!read.isUpright && isOver(read.ends[1])) return {};  // a whole turn
  read.isStraight = !Handle(Geom_Line)::DownCast(curve).IsNull();
  if (const auto circle = Handle(Geom_Circle)::DownCast(curve))
    if (vecsAreParallel(fromPnt(gp_Pnt(circle->Axis().Direction().XYZ())), zAxis))
      read.circle = {inPlan(fromPnt(circle->Location())), circle->Radius()};
  return read;
}

// An edge that is neither an arc nor straight itself lies on the circle of a round wall, or over a line.
bool layInPlan(PlanEdge& edge, const Circle& ofWall) {
  const auto [centre, radius] = edge.isStraight || edge.circle.radius > 0 ? edge.circle : ofWall;
  const XYZ from = inPlan(edge.ends[0]), to = inPlan(edge.ends[1]);
  if (radius == 0) {
    edge.curves = {PlanCurve::line(from, to)};
  } else {
    const auto angleOf = [&centre](const XYZ& point) { return std::atan2(point.y - centre.y, point.x - centre.x); };
    double angle = angleOf(from), span = 0;
    for (const XYZ& point : {edge.within[0], edge.within[1], edge.within[2], to}) {
      const double step = putInRange(angleOf(point), angle, twoPi) - angle;
      span += step;
      angle += step;
    }
    edge.curves = PlanCurve::arc(centre, radius, angleOf(from), span);
    if (vecDist(edge.curves.front().from, from) > PlanCurve::tolerance ||
        vecDist(edge.curves.back().to, to) > PlanCurve::tolerance)
      return false;
  }
  return std::ranges::all_of(edge.within, [&](const XYZ& point) {
    return std::ranges::any_of(edge.curves,
                               [&](const PlanCurve& curve) { return curve.partAt(inPlan(point)).has_value(); });
  });
}

// A round wall that goes on in a flat one may have a straight edge with it, and a flat one a round edge.
PlanCurve alongWall(const PlanCurve& edge, const Circle& ofWall) {
  if (ofWall.radius == 0) return PlanCurve::line(edge.from, edge.to);
  const XYZ arm = edge.from - ofWall.centre;
  return edge.isArc()
             ? edge
             : PlanCurve::arc(ofWall.centre, ofWall.radius, std::atan2(arm.y, arm.x), edge.turnAbout(ofWall.centre))[0];
}

// Of an edge between two walls that stand on each other.
std::optional<HeightField> fitHeights(const PlanEdge& edge) {
  const XYZ &from = edge.ends[0], &to = edge.ends[1];
  HeightField field = HeightField::ofPlane(from, zAxis);
  if (const PlanCurve& curve = edge.curves[0]; std::abs(to.z - from.z) < almostZero) {
    // level
  } else if (curve.isArc()) {
    double span = 0;
    for (const PlanCurve& piece : edge.curves) span += piece.span;
    field.isScrew = true;
    field.axis = curve.centre;
    field.rise = (to.z - from.z) / span;
    field.middle = curve.start + span / 2;
    field.base = (from.z + to.z) / 2;
  } else {
    const XYZ along = curve.to - curve.from;
    field.slope = along * ((to.z - from.z) / vecLengthSqr(along));
    field.base = from.z - vecDot(field.slope, inPlan(from));
  }
  const auto isOn = [&](const XYZ& point) { return std::abs(field.at(point) - point.z) < fitTolerance; };
  return std::ranges::all_of(edge.within, isOn) ? std::optional(field) : std::nullopt;
}

}  // namespace

HeightField HeightField::ofPlane(const XYZ& point, const XYZ& normal) {
  HeightField field;
  if (std::hypot(normal.x, normal.y) > upright) field.slope = {-normal.x / normal.z, -normal.y / normal.z, 0};
  field.base = point.z - vecDot(field.slope, inPlan(point));
  return field;
}

double HeightField::angleOf(const XYZ& point) const {
  return putInRange(std::atan2(point.y - axis.y, point.x - axis.x), middle, twoPi);
}

double HeightField::at(const XYZ& point) const {
  return isScrew ? base + rise * (angleOf(point) - middle) : base + slope.x * point.x + slope.y * point.y;
}

bool HeightField::isSameAs(const HeightField& other) const {
  if (isScrew != other.isScrew) return false;
  if (!isScrew) return vecDist(slope, other.slope) < almostZero && std::abs(base - other.base) < PlanCurve::tolerance;
  return vecDist(axis, other.axis) < PlanCurve::tolerance && std::abs(rise - other.rise) < PlanCurve::tolerance &&
         std::abs(base - other.base - rise * (middle - other.middle)) < PlanCurve::tolerance;
}

std::optional<PlanCurve> HeightField::findCrossing(const HeightField& other, const XYZ& low, const XYZ& high) const {
  const XYZ centre = (low + high) / 2;
  const double reach = vecDist(low, high);
  if (!isScrew && !other.isScrew) {
    const XYZ steeper = slope - other.slope;
    const double grade = vecLength(steeper);
    if (grade < almostZero) return {};
    const XYZ up = steeper / grade, foot = centre + up * ((other.at(centre) - at(centre)) / grade);
    if (vecDist(foot, centre) > reach) return {};
    return PlanCurve::line(foot - vecCross(zAxis, up) * reach, foot + vecCross(zAxis, up) * reach);
  }
  if (!isScrew) return other.findCrossing(*this, low, high);
  double angle = middle;
  if (other.isLevel()) {
    angle += (other.base - base) / rise;
  } else if (other.isScrew && vecDist(axis, other.axis) < PlanCurve::tolerance) {
    const double difference = rise - other.rise;
    if (std::abs(difference) < almostZero) return {};
    angle += (other.base + other.rise * (middle - other.middle) - base) / difference;
  } else {
    return {};
  }
  if (!(std::abs(angle - middle) < pi)) return {};
  const XYZ outwards(std::cos(angle), std::sin(angle), 0);
  return PlanCurve::line(axis, axis + outwards * (vecDist(axis, centre) + reach));
}

std::optional<Helicoid> Helicoid::read(const Handle(Geom_Surface) & surface) {
  const auto spline = Handle(Geom_BSplineSurface)::DownCast(surface);
  if (spline.IsNull() || spline->VDegree() != 1 || spline->NbVPoles() != 2 || spline->IsURational() ||
      spline->IsVRational())
    return {};
  double u0, u1, v0, v1;
  spline->Bounds(u0, u1, v0, v1);
  // At its ends the spline has the place and the speed of the motion.
  struct Rail {
    XYZ point, speed;
  };
  const auto railAt = [&](double u, double v) {
    gp_Pnt point;
    gp_Vec alongU, alongV;
    spline->D1(u, v, point, alongU, alongV);
    return Rail{fromPnt(point), fromPnt(gp_Pnt(alongU.XYZ()))};
  };
  const Rail a = railAt(u0, v0), b = railAt(u0, v1);
  const XYZ across = b.point - a.point, turn = vecCross(zAxis, inPlan(b.speed - a.speed));
  const double width = vecLength(across);
  if (std::abs(across.z) > fitTolerance || width < vertexTolerance) return {};
  const double speed = -vecDot(turn, across) / (width * width);  // radians per parameter
  if (std::abs(speed) < almostZero) return {};
  const XYZ axis = inPlan(a.point + vecCross(zAxis, inPlan(a.speed)) / speed);
  const XYZ arm = inPlan(a.point) - axis;
  if (vecDot(arm, inPlan(b.point) - axis) <= 0) return {};
  const double middle = (u0 + u1) / 2, outwards = vecDot(arm, across) > 0 ? 1 : -1;

  Helicoid found{.surface = surface, .span = std::abs(speed) * (u1 - u0)};
  found.heights.isScrew = true;
  found.heights.axis = axis;
  found.heights.rise = a.speed.z / speed;
  found.heights.middle = std::atan2(arm.y, arm.x) + speed * (middle - u0);
  found.heights.base = a.point.z + a.speed.z * (middle - u0);
  found.scale = {1 / speed, outwards * (v1 - v0) / width};
  found.origin = {middle, v0 - vecLength(arm) * found.scale.v};
  const auto pointAt = [&](double u, double v) {
    const double turned = speed * (u - middle), angle = found.heights.middle + turned;
    const XYZ ray(std::cos(angle), std::sin(angle), 0);
    return atHeight(axis + ray * ((v - found.origin.v) / found.scale.v),
                    found.heights.base + found.heights.rise * turned);
  };
  for (const double u : {u0, (2 * u0 + u1) / 3, middle, u1})
    for (const double v : {v0, v1})
      if (vecDist(railAt(u, v).point, pointAt(u, v)) > fitTolerance) return {};
  return found;
}

UV Helicoid::uvAt(const XYZ& point) const {
  return {origin.u + (heights.angleOf(point) - heights.middle) * scale.u,
          origin.v + vecDist(inPlan(point), heights.axis) * scale.v};
}

bool UprightBody::Seam::holds(const XYZ& point) const {
  const XYZ foot = inPlan(point);
  if (rims.empty())
    return vecDist(foot, inPlan(ends[0])) < 2 * PlanCurve::tolerance &&
           std::abs(point.z - (ends[0].z + ends[1].z) / 2) < std::abs(ends[0].z - ends[1].z) / 2 + PlanCurve::tolerance;
  return std::ranges::any_of(rims, [&](const Rim& rim) {
    return rim.curve.partAt(foot, PlanCurve::nearness) &&
           std::abs(rim.heights.at(foot) - point.z) < 2 * PlanCurve::tolerance;
  });
}

bool UprightBody::isRound() const {
  return std::ranges::any_of(seams, [](const Seam& seam) {
    return std::ranges::any_of(seam.rims, [](const Rim& rim) { return rim.curve.isArc() || rim.heights.isScrew; });
  });
}

std::optional<UprightBody::WallAlong> UprightBody::findWall(const PlanCurve& curve, double z) const {
  const XYZ point = curve.at(0.5);
  for (const Wall& wall : walls) {
    const PlanCurve* above = nullptr;
    bool isBelow = false;
    for (const Rim& rim : wall.rims) {
      const bool isOver =
          rim.curve.partAt(point, PlanCurve::nearness) && curve.isBeside(rim.curve, PlanCurve::nearness);
      if (!isOver || rim.heights.at(point) <= z) continue;
      isBelow = !isBelow;
      above = &rim.curve;
    }
    if (isBelow)
      return WallAlong{wall.face,
                       vecDot(above->to - above->from, curve.to - curve.from) > 0 ? *above : above->reversed()};
  }
  return {};
}

std::optional<UprightBody> readUprightBody(const SolidShape& solid) {
  std::vector<Footprint> footprints;
  for (int i = 0; i < solid.numFaces(); ++i) {
    std::optional<Footprint> footprint = readFootprint(solid.face(i));
    if (!footprint) return {};
    footprint->cover.face = i;
    footprints.push_back(std::move(*footprint));
  }
  UprightBody body;
  std::vector<PlanEdge> edges;
  std::vector<std::vector<Rim>> rims;
  for (int i = 0; i < solid.numEdges(); ++i) {
    std::optional<PlanEdge> edge = readEdge(solid.edge(i));
    if (!edge) return {};
    std::vector<Rim>& own = rims.emplace_back();
    if (!edge->isUpright) {
      Circle ofWall;
      const Footprint* cover = nullptr;
      const std::vector<int> faces = solid.facesOfEdge(i);
      if (faces.size() != 2) return {};
      for (const int face : faces) {
        const Footprint& footprint = footprints[static_cast<std::size_t>(face)];
        if (!footprint.isWall) cover = &footprint;
        if (footprint.circle.radius > 0) ofWall = footprint.circle;
      }
      if (!layInPlan(*edge, ofWall)) return {};
      const std::optional<HeightField> heights = cover ? cover->cover.heights : fitHeights(*edge);
      if (!heights) return {};
      for (const PlanCurve& curve : edge->curves) own.push_back({curve, *heights});
    }
    body.seams.push_back({i, own, edge->ends});
    edges.push_back(std::move(*edge));
  }
  for (int i = 0; i < solid.numFaces(); ++i) {
    Footprint& footprint = footprints[static_cast<std::size_t>(i)];
    UprightBody::Wall wall{i, {}};
    for (TopExp_Explorer explorer(solid.face(i), TopAbs_EDGE); explorer.More(); explorer.Next()) {
      const TopoDS_Edge& edge = TopoDS::Edge(explorer.Current());
      const int number = solid.findEdge(edge);
      if (edge.Orientation() > TopAbs_REVERSED || number < 0) return {};
      // The edge as the shape lists it may run the other way round than the first one that was met.
      const PlanEdge& plan = edges[static_cast<std::size_t>(number)];
      if (footprint.isWall) {
        for (const Rim& rim : rims[static_cast<std::size_t>(number)])
          wall.rims.push_back({alongWall(rim.curve, footprint.circle), rim.heights});
        continue;
      }
      if (plan.isUpright) return {};
      for (const PlanCurve& curve : plan.curves) {
        footprint.cover.bounds.push_back(edge.Orientation() == TopAbs_REVERSED ? curve.reversed() : curve);
        const Outline box = curve.box();
        for (const double part : {0., 0.5, 1.}) {
          const double z = footprint.cover.heights.at(curve.at(part));
          footprint.cover.box.grow({atHeight(box.getMin(), z), atHeight(box.getMax(), z)});
        }
      }
    }
    if (footprint.isWall)
      body.walls.push_back(std::move(wall));
    else
      body.covers.push_back(std::move(footprint.cover));
  }
  return body;
}
