#include "sweep/SupportPathJunctions.h"

#include "Orbisk/Relations.h"
#include "Tarvek/DebugLog.h"
#include "Tarvek/Vectors.h"

XYZ SupportCurveEnd::planDirection() const { return asUnitOrZero(atHeight(tangent(), 0)); }

namespace StairsSupportUtils {
namespace {

double slopeAngleOf(const XYZ& direction) { return std::atan2(std::abs(direction.z), vecLength2d(direction)); }

bool acceptsParam(const SupportCurveEnd& at, double param) {
  return isParamInsideRangeAtEnd(at.curve->getEndParams(), at.end, param);
}

// The edge of a support that lies that far above its path, square to it.
Owner<GCurve> copyAtDepth(const GCurve& curve, double distance) {
  Owner<GCurve> copy = curve.copy();
  copy->move(zAxis * (distance / std::cos(slopeAngleOf(curve.unitTangent(0, true)))));
  return copy;
}

// How far to the right of its path the left (0) and right (1) side of a support lie.
std::array<double, 2> sideOffsets(int side, double width) {
  const double left = side == 0 ? -width : side == 1 ? 0 : -width / 2;
  return {left, left + width};
}

SupportJunction untouched(const SupportCurveEnd& self) {
  const double param = self.curve->getEndParam(self.end);
  return {param, 0, param};
}

// Where the two curves themselves meet.
SupportJunction meetNearEnd(const SupportCurveEnd& self, const SupportCurveEnd& other) {
  SupportJunction junction = untouched(self);
  const std::optional<CurveMeeting> meeting = intersectCurvesNearPnt(*self.curve, *other.curve, self.point());
  if (!meeting || !acceptsParam(other, meeting->paramB)) return junction;
  junction.param = meeting->paramA;
  junction.otherParam = meeting->paramB;
  junction.found = acceptsParam(self, meeting->paramA);
  junction.outside = !junction.found;
  return junction;
}

SupportJunction computeLineLineJoin(const SupportCurveEnd& self, const SupportCurveEnd& other,
                                    const ProfileBounds& bounds) {
  const GLine &line = *as<GLine>(self.curve), &otherLine = *as<GLine>(other.curve);
  if (linesAreCoincidentUnbounded(line, otherLine)) {
    const double param = line.invertPoint(other.point(), false);
    if (!acceptsParam(self, param)) return untouched(self);
    return {param, otherLine.getEndParam(other.end), untouched(self).param, true, false, true};
  }
  SupportJunction junction = meetNearEnd(self, other);
  if (!junction.found) return junction;
  const auto cutEdges = [&](const Owner<GCurve>& edge, const Owner<GCurve>& otherEdge) {
    const auto meeting = edge && otherEdge ? intersectCurvesNearPnt(*edge, *otherEdge, self.point()) : std::nullopt;
    if (meeting && acceptsParam(self, meeting->paramA))
      junction.trimmedParam = meeting->paramA;
    else if (meeting)
      junction.outside = true;
    return meeting.has_value();
  };

  const double slopes = getLineSlope(line) + getLineSlope(otherLine);
  const double depth = (self.end ? slopes > almostZero : slopes < -almostZero) ? bounds.maxY : bounds.minY;
  if (std::abs(depth) > almostZero && !cutEdges(copyAtDepth(line, depth), copyAtDepth(otherLine, depth)))
    return dbgWarnAnd(junction, __FILE__, __LINE__, "intersectOffsetLines failed.");
  const auto outerEdge = [&](const SupportCurveEnd& at) {
    return at.curve->offset(sideOffsets(at.side, bounds.width())[at.side != 0]);
  };
  if (bounds.width() > almostZero) cutEdges(outerEdge(self), outerEdge(other));
  return junction;
}

SupportJunction computeHelixJoin(const SupportCurveEnd& helix, const SupportCurveEnd& other) {
  if (other.is(CurveType::Line) || !vecsAreParallel(helix.planDirection(), other.planDirection()))
    return untouched(helix);
  const SupportJunction junction = meetNearEnd(helix, other);
  return junction.found ? junction : untouched(helix);
}

// The junction of the other curve, as this one sees it.
SupportJunction seenFrom(const SupportCurveEnd& self, const SupportJunction& theirs) {
  SupportJunction junction = untouched(self);
  if (!theirs.found && !theirs.outside) return junction;
  return {theirs.otherParam, theirs.param, junction.trimmedParam, theirs.found, theirs.outside};
}

}  // namespace

double getLineSlope(const GLine& line) { return std::tan(pi / 2 - vecAngle(line.getDirVec(), zAxis)); }
double getLineSlopeAngle(const GLine& line) { return slopeAngleOf(line.getDirVec()); }
double getHelixSlopeAngle(const GCylindricalHelix& helix) { return slopeAngleOf(helix.unitTangent(0, true)); }

std::optional<double> getSlopeAngle(const GCurve* curve) {
  if (!as<GLine>(curve) && !as<GArc>(curve) && !as<GCylindricalHelix>(curve)) return {};
  return slopeAngleOf(curve->unitTangent(0, true));
}

bool isParamInsideRangeAtEnd(const Interval& range, int end, double param) {
  if (range.start >= range.end + almostZero || (end != 0 && end != 1))
    return dbgWarnAnd(false, __FILE__, __LINE__, "Invalid input.");
  return end == 0 ? param < range.end + almostZero : param > range.start - almostZero;
}

SupportJunction computeSupportPathCurveJoinAtEnd(const SupportCurveEnd& self, const SupportCurveEnd& other,
                                                 const ProfileBounds& bounds) {
  using enum CurveType;
  if (!other.curve) return untouched(self);
  if (self.is(Line) && other.is(Line)) return computeLineLineJoin(self, other, bounds);
  if (self.is(Line) && other.is(Arc)) return meetNearEnd(self, other);
  if (self.is(Arc) && other.is(Line)) return seenFrom(self, meetNearEnd(other, self));
  if (self.is(CylindricalHelix)) return computeHelixJoin(self, other);
  if (other.is(CylindricalHelix)) return seenFrom(self, computeHelixJoin(other, self));
  return dbgWarnAnd(untouched(self), __FILE__, __LINE__, "Unsupported cases encountered.");
}

SupportTrimRange computeSupportPathCurveTrimRange(const GCurve& curve, int side, const SupportCurveEnd& previous,
                                                  const SupportCurveEnd& next, const ProfileBounds& bounds) {
  SupportTrimRange range{{computeSupportPathCurveJoinAtEnd({&curve, 0, side}, previous, bounds),
                          computeSupportPathCurveJoinAtEnd({&curve, 1, side}, next, bounds)}};
  auto& [start, end] = range.ends;
  const bool collapses = end.param - start.param < almostZero || end.trimmedParam - start.trimmedParam < almostZero;
  if (collapses) start.found = end.found = false;
  range.degenerate = collapses || start.outside || end.outside;
  return range;
}

bool isSupportPathCurveTooShort(const GCurve& curve, int side, const SupportCurveEnd& previous,
                                const SupportCurveEnd& next, const ProfileBounds& bounds) {
  return (previous.curve || next.curve) &&
         computeSupportPathCurveTrimRange(curve, side, previous, next, bounds).degenerate;
}

Owner<Plane> makeMiterPlaneBySideCurves(const SupportCurveEnd& self, const SupportCurveEnd& other,
                                        const ProfileBounds& bounds) {
  if (!computeSupportPathCurveJoinAtEnd(self, other, bounds).found) return nullptr;
  if (!vecsAreParallel(self.planDirection(), other.planDirection()) &&
      !vecsAreParallel(vecCross(self.tangent(), other.tangent()), zAxis))
    return nullptr;

  // Two curves that meet with the same end have their sides the other way round.
  const auto crossEdges = [&](bool right, double depth, const XYZ& near) -> std::optional<XYZ> {
    const Owner<GCurve> edge = self.curve->offset(sideOffsets(self.side, bounds.width())[right]),
                        otherEdge = other.curve->offset(
                            sideOffsets(other.side, bounds.width())[right != (self.end == other.end)]);
    if (!edge || !otherEdge) return dbgWarnAnd(std::nullopt, __FILE__, __LINE__, "Cannot create side curves.");
    const auto meeting = intersectCurvesNearPnt(*copyAtDepth(*edge, depth), *copyAtDepth(*otherEdge, depth), near);
    return meeting ? std::optional(meeting->point) : std::nullopt;
  };
  const std::optional<XYZ> left = crossEdges(false, 0, self.point()), right = crossEdges(true, 0, self.point());
  const std::optional<XYZ> below = left ? crossEdges(false, -bounds.height(), *left) : std::nullopt;
  XYZ normal;
  if (!left || !right || !below || !vecCrossUnit(*right - *left, *below - *left, normal)) return nullptr;
  return makeOwner<Plane>(*left, normal);
}

Owner<Plane> makeSupportJoinTrimPlane(const SupportCurveEnd& self, const ProfileBounds& bounds,
                                      const SupportCurveEnd& other) {
  const std::optional<double> angle = getSlopeAngle(self.curve), otherAngle = getSlopeAngle(other.curve);
  if (!angle || !otherAngle) return dbgWarnAnd(nullptr, __FILE__, __LINE__, "Unsupported case.");
  const double cosine = std::cos(*otherAngle);
  if (1 - std::cos(*angle) < almostZero || cosine <= almostZero) return nullptr;
  return makeOwner<Plane>(other.point() + zAxis * ((self.end ? bounds.maxY : bounds.minY) / cosine),
                          self.end ? -zAxis : zAxis);
}

double getAngleToReach(const GCylindricalHelix& helix, int end, const XYZ& point) {
  const double rise = std::abs(helix.getUpwardRise());
  return rise < almostZero ? 0 : std::abs(point.z - helix.getEnd(end).z) / rise;
}

std::array<Owner<GCurve>, 2> matchHelixAndArcEnds(const SupportCurveEnd& helixEnd, const SupportCurveEnd& arcEnd) {
  const auto* helix = as<GCylindricalHelix>(helixEnd.curve);
  const auto* arc = as<GArc>(arcEnd.curve);
  if (!helix || !arc || !doublesAlmostEqual(helix->getRadius(), arc->getRadius()) ||
      vecLength2d(helix->getBasePnt() - arc->getCenter()) >= almostZero)
    return {};
  std::array<Owner<GCurve>, 2> matched{helix->copy(), arc->copy()};
  const double angle = getAngleToReach(*helix, helixEnd.end, arcEnd.point());
  matched[0]->setEndParam(helixEnd.end, helix->getEndParam(helixEnd.end) + (helixEnd.end ? angle : -angle));
  const std::optional<CurveProjection> foot = arc->projectPoint(matched[0]->getEnd(helixEnd.end));
  if (!foot || foot->distance > vertexTolerance || !foot->within) return {};
  matched[1]->setEndParam(arcEnd.end, foot->param);
  return matched;
}

}  // namespace StairsSupportUtils
