#include "sweep/SupportPathJunctions.h"

#include "Orbisk/Relations.h"
#include "Tarvek/Vectors.h"
#include "curves/DrawnCurves.h"
#include "frame/Warn.h"

// Two supports meet in the first of these ways in which they can:
// - Where only their slope changes, or they turn on a level: on the plane through the crossings of their edges.
// - Where they bend slightly, or one turns back beside the other: upright, where their paths end.
// - At any other corner one runs through to the far side of the other one, which ends at its near side.
// - Where that one would miss it, or neither comes first, both end on the upright plane through the crossings of their
//   sides.
// - Where one of them does not reach that, it ends upright where it was drawn, and gives way to the other one.
// This is found from the joint as a whole, in one order, so that both end on one surface.
//
// It would be simpler to cut each corner by the plane that halves it. But a support that climbs and a level one are cut
// by it at different heights, and the carriage of a flight has to reach on under the next treads.

ProfileBounds getSupportBounds(int side, bool isCarriage, double width, double depth) {
  const double left = side >= 2 ? -width / 2 : (side == 0) != isCarriage ? -width : 0;
  return {left, left + width, -depth, 0};
}

XYZ SupportCurveEnd::planDirection() const { return asUnitOrZero(atHeight(tangent(), 0)); }

namespace StairsSupportUtils {
namespace {

double slopeAngleOf(const XYZ& direction) { return std::atan2(std::abs(direction.z), vecLength2d(direction)); }

// An edge of the body: that far to the right of the path, and below it when measured square to the path.
Owner<GCurve> copyEdge(const SupportCurveEnd& at, double right, double below) {
  Owner<GCurve> edge = at.curve->offset(right);
  if (edge) edge->move(zAxis * (-below / std::cos(slopeAngleOf(at.tangent()))));
  return edge;
}

// From the first support into the other one.
XYZ walkingDirection(const SupportCurveEnd& at, bool isFirst) {
  return at.planDirection() * ((at.end == 1) == isFirst ? 1 : -1);
}

// The next treads lie a riser higher, so that a carriage meets what follows only under them: so far beyond its end,
// where behind the riser half of its width is left.
double reachUnderNextTreads(const SupportCurveEnd& at) {
  return at.nextTreads && at.end == 1 ? std::max(at.body.width(), *at.nextTreads + at.body.width() / 2) : 0;
}

// By how much a surface that the support reaches there is too near for that.
double lengthLackingUnderNextTreads(const SupportCurveEnd& at, const XYZ& reached) {
  const double reach = reachUnderNextTreads(at);
  return reach > 0 ? std::max(0., reach - vecDot(reached - at.point(), at.planDirection())) : 0;
}

// Of two supports that meet, always the same one.
bool leadsAtJoint(const SupportCurveEnd& self, const SupportCurveEnd& other) {
  return self.isOnRun != other.isOnRun ? self.isOnRun : self.end == 0;
}

// The round curve on the circle of the other one; none when it was not drawn there. A short arc tells its circle far
// less exactly than its points.
Owner<GCurve> copyOntoCircle(const GCurve& guide, const GCurve& curve) {
  const XYZ centre = guide.formulaOrigin(), cosine = asUnitOrZero(curve.formulaCosine()),
            sine = asUnitOrZero(curve.formulaSine());
  const double radius = vecLength(guide.formulaCosine());
  Interval range = curve.getEndParams();
  const XYZ start = curve.evaluate(range.start);
  const double rise = curve.evaluate(range.end).z - start.z;
  for (const double param : {range.start, (range.start + range.end) / 2, range.end})
    if (std::abs(vecLength2d(curve.evaluate(param) - centre) - radius) > drawingTolerance) return nullptr;
  for (double* end : {&range.start, &range.end}) {
    const XYZ out = curve.evaluate(*end) - centre;
    *end += std::remainder(std::atan2(vecDot(out, sine), vecDot(out, cosine)) - *end, twoPi);
  }
  const double slope = rise / range.length();
  return GCurve::fromFormula(curve.curveType(), atHeight(centre, start.z - slope * range.start), zAxis * slope,
                             cosine * radius, sine * radius, range.start, range.end);
}

// Supports that are drawn in line or on one circle but for a hair miss each other in space, or cross far away. So the
// one that does not lead is turned into the direction of the other one, and moved a hair into its line or circle.
Owner<GCurve> copySettled(const SupportCurveEnd& leader, const SupportCurveEnd& follower) {
  const GCurve &guide = *leader.curve, &curve = *follower.curve;
  if (follower.is(CurveType::Line))
    return findSupportSense(leader, follower)
               ? makeOwner<GLine>(settleInto(leader.point(), leader.planDirection(), curve, follower.end))
               : nullptr;
  return leader.is(CurveType::Line) ? nullptr : copyOntoCircle(guide, curve);
}

// At a corner the one with the higher rank runs through. Of two carriages on a way up that is the lower one, as it must
// reach on under the next treads, of two stringers the upper one.
int rankAtCorner(const SupportCurveEnd& at) {
  if (!at.isOnRun) return 1;
  return at.end == 0 ? 2 : at.isCarriage ? 3 : 0;
}
bool runsThroughCorner(const SupportCurveEnd& self, const SupportCurveEnd& other) {
  return rankAtCorner(self) > rankAtCorner(other);
}

// The plane through the crossings of the edges of two supports that turn on a level, or change their slope without
// turning. One of them may be measured for its room, which may end beyond its far end.
Owner<Plane> makeMitrePlane(const SupportCurveEnd& leader, const SupportCurveEnd& follower,
                            const SupportCurveEnd* measured) {
  using enum CurveType;
  const bool goesStraightOn = findSupportSense(leader, follower);
  if (!goesStraightOn && !vecsAreParallel(vecCross(leader.tangent(), follower.tangent()), zAxis)) return nullptr;
  if ((leader.is(CylindricalHelix) || follower.is(CylindricalHelix)) &&
      (!goesStraightOn || leader.is(Line) || follower.is(Line)))
    return nullptr;
  const std::optional<CurveMeeting> meeting = intersectCurvesNearPnt(*leader.curve, *follower.curve, leader.point());
  // Two that turn meet at the corner of their sides, also where one is shorter than the other is set in. A post is
  // short in plan, and its edges lie beside its path.
  const bool meetsPost = isPost(*leader.curve) || isPost(*follower.curve);
  const auto reachesOn = [&](const SupportCurveEnd& at, double param) {
    return !goesStraightOn || meetsPost || &at == measured ||
           isParamInsideRangeAtEnd(at.curve->getEndParams(), at.end, param);
  };
  if (!meeting || !reachesOn(leader, meeting->paramA) || !reachesOn(follower, meeting->paramB)) return nullptr;
  // Over uneven treads two lines of a run may end at heights that are far apart, or have bodies that differ in depth,
  // and cross far from there.
  const auto isNear = [&](const XYZ& crossing) {
    return !leader.isOnRun || !follower.isOnRun || vecLength2d(crossing - leader.point()) <= leader.body.height();
  };
  if (!isNear(meeting->point)) return nullptr;

  // Two curves that meet with the same end have their sides the other way round.
  const bool isReversed = leader.end == follower.end;
  const auto crossEdges = [&](bool right, bool below, const XYZ& near) -> std::optional<XYZ> {
    const double side = right ? leader.body.maxX : leader.body.minX;
    double otherSide = right != isReversed ? follower.body.maxX : follower.body.minX;
    if (goesStraightOn) otherSide = isReversed ? -side : side;  // the bodies may differ in width
    const Owner<GCurve> edge = copyEdge(leader, side, below ? -leader.body.minY : 0),
                        otherEdge = copyEdge(follower, otherSide, below ? -follower.body.minY : 0);
    const auto crossing = edge && otherEdge ? intersectCurvesNearPnt(*edge, *otherEdge, near) : std::nullopt;
    return crossing ? std::optional(crossing->point) : std::nullopt;
  };
  const std::optional<XYZ> left = crossEdges(false, false, leader.point()),
                           right = crossEdges(true, false, leader.point());
  if (!left || !right) return nullptr;
  // Bodies that wind are twisted: below it is the edge on the inside of the bend.
  const bool isBelowRight =
      vecCross2d(leader.curve->firstDerivative(leader.end, true), leader.curve->secondDerivative(leader.end, true)) < 0;
  const XYZ& above = isBelowRight ? *right : *left;
  const std::optional<XYZ> below = crossEdges(isBelowRight, true, above);
  XYZ normal;
  if (!below || !isNear(*below) || !vecCrossUnit(*right - *left, *below - above, normal)) return nullptr;
  return makeOwner<Plane>(*left, normal);
}

// Two supports that end apart have a short one between them.
bool endApart(const SupportCurveEnd& self, const SupportCurveEnd& other) {
  return vecLength2d(other.point() - self.point()) > drawingTolerance;
}

// So far from their ends such two go on to where their paths cross.
double reachToCrossing(const SupportCurveEnd& self, const SupportCurveEnd& other) {
  return vecLength2d(other.point() - self.point()) + self.body.width() + other.body.width();
}

// Where the paths end. Behind a short support one goes on to the end of the other that lies in its line, or both to
// where they cross.
Owner<Plane> makeBendPlane(const SupportCurveEnd& leader, const SupportCurveEnd& follower, bool forRoom) {
  XYZ origin = leader.point();
  if (endApart(leader, follower)) {
    const XYZ apart = follower.point() - origin;
    if (leader.is(CurveType::Line) && std::abs(vecCross2d(apart, leader.planDirection())) <= drawingTolerance)
      origin = follower.point();
    else if (const auto crossing = findDrawnCornerInPlan(*leader.curve, *follower.curve, origin);
             crossing && !findSupportSense(leader, follower) &&
             vecLength2d(crossing->point - origin) <= reachToCrossing(leader, follower))
      origin = crossing->point;
  }
  // Where a landing turns inwards too soon for that, its carriage reaches down to the last tread instead, but still
  // needs room behind the riser.
  for (const auto& [at, next] : {std::pair(&leader, &follower), std::pair(&follower, &leader)})
    if (forRoom || std::ranges::max(getWidthLackingBehindRiser(*at, *next)) <= vertexTolerance)
      origin += at->planDirection() * lengthLackingUnderNextTreads(*at, origin);
  return makeOwner<Plane>(origin, leader.planDirection());
}

// A side of the support as the line with which it begins, or ends, at the joint.
GLine straightenSide(const SupportCurveEnd& at, double right) {
  const XYZ ahead = at.planDirection(), end = at.point() + vecCross(ahead, zAxis) * right;
  return {end, end + ahead};
}

// Whether the first one is a carriage that winds and runs through a corner: it goes on past the second one as a line.
bool goesOnStraight(const SupportCurveEnd& self, const SupportCurveEnd& other) {
  return self.isCarriage && leadsIntoCircle(self, other) && runsThroughCorner(self, other);
}

// The top of the side of the second support that lies towards the first one, or of the far one. Behind a short support
// the first one would cross a far round side twice or pass it by, so that counts as a line.
Owner<GCurve> copySideAtCorner(const SupportCurveEnd& self, const SupportCurveEnd& other, bool isFar) {
  const bool turnsLeft = vecCross2d(walkingDirection(self, true), walkingDirection(other, false)) > 0;
  const double right = (isFar == turnsLeft) != (other.end == 1) ? other.body.maxX : other.body.minX;
  const bool countsAsStraight =
      !other.is(CurveType::Line) && ((isFar && endApart(self, other)) || goesOnStraight(other, self));
  return countsAsStraight ? makeOwner<GLine>(straightenSide(other, right)) : copyEdge(other, right, 0);
}

Owner<Surface> makeUprightSurface(const GCurve& through) {
  return createSurfaceFromCurves(through, GLine({}, zAxis), false, false);
}

// With both sides, and by more than a hair.
bool reaches(const SupportCurveEnd& at, const Surface& cut) {
  return std::ranges::all_of(std::array{at.body.minX - drawingTolerance, at.body.maxX + drawingTolerance},
                             [&](double right) {
                               const Owner<GCurve> side = copyEdge(at, right, 0);
                               return side && intersectSurfWithCurveNearEnd(cut, *side, at.end);
                             });
}

// It may pass a round side by, or behind a short support come to the wrong half of it. And where two flights turn back
// at a sharp corner they have parted in height, so that one may end above or below the side of the other.
bool missesSide(const SupportCurveEnd& butting, const SupportCurveEnd& through) {
  const Owner<GCurve> side = copySideAtCorner(butting, through, false);
  if (!side || !reaches(butting, *makeUprightSurface(*side))) return true;
  const auto heightOf = [](const SupportCurveEnd& at) {
    return at.body.height() / std::cos(slopeAngleOf(at.tangent()));
  };
  return std::ranges::none_of(std::array{butting.body.minX, butting.body.maxX}, [&](double right) {
    const Owner<GCurve> edge = copyEdge(butting, right, 0);
    const auto meeting = findDrawnCornerInPlan(*edge, *side, butting.point()),
               atJoint = findDrawnCornerInPlan(*edge, *side, through.point());
    if (!meeting || std::abs(meeting->paramA - atJoint->paramA) > almostZero) return false;
    const double above = meeting->point.z - side->evaluate(meeting->paramB).z;
    return above < heightOf(butting) - leastSupportContact &&
           butting.depthInTreads - above < heightOf(through) - leastSupportContact;
  });
}

bool canButt(const SupportCurveEnd& butting, const SupportCurveEnd& through) {
  return runsThroughCorner(through, butting) && butting.hasFlatSides && through.hasFlatSides &&
         (butting.isCarriage || !missesSide(butting, through));
}

// None where one of them does not reach it.
Owner<Plane> makeUprightMitre(const SupportCurveEnd& self, const SupportCurveEnd& other) {
  const auto crossSides = [&](bool right) {
    const bool otherRight = right != (self.end == other.end);
    return findDrawnCornerInPlan(straightenSide(self, right ? self.body.maxX : self.body.minX),
                                 straightenSide(other, otherRight ? other.body.maxX : other.body.minX), self.point());
  };
  const auto left = crossSides(false), right = crossSides(true);
  XYZ normal;
  if (!left || !right || !vecCrossUnit(right->point - left->point, zAxis, normal)) return nullptr;
  auto mitre = makeOwner<Plane>(left->point, normal);
  return reaches(self, *mitre) && reaches(other, *mitre) ? std::move(mitre) : nullptr;
}

// The support that runs through ends at the far side of the other one, and that at its near side.
Owner<Surface> makeCornerCut(const SupportCurveEnd& self, const SupportCurveEnd& other, bool runsThrough) {
  Owner<GCurve> side = copySideAtCorner(self, other, runsThrough);
  if (!side) return nullptr;
  if (const auto end = runsThrough ? findDrawnCornerInPlan(*self.curve, *side, other.point()) : std::nullopt)
    side->move(self.planDirection() * lengthLackingUnderNextTreads(self, end->point));
  return makeUprightSurface(*side);
}

// Behind a short support a straight one goes on to where the other one begins, and one that winds begins a hair early,
// so that they touch.
Owner<Plane> makeUprightEnd(const SupportCurveEnd& self, const SupportCurveEnd& other) {
  const XYZ ahead = self.planDirection() * (self.end ? 1 : -1);
  const double farther = !endApart(self, other)      ? 0
                         : !self.is(CurveType::Line) ? drawingTolerance
                                                     : std::max(0., vecDot(other.point() - self.point(), ahead));
  return makeOwner<Plane>(self.point() + ahead * farther, ahead);
}

// Whether the carriage of a flight falls below that of a landing, or climbs into the treads, before it comes there.
bool missesLandingCarriage(const SupportCurveEnd& run, const SupportCurveEnd& landing) {
  return run.isCarriage && run.isOnRun && !landing.isOnRun && run.is(CurveType::Line) && missesSide(landing, run);
}

// `forRoom`: as far as the first one has its room for itself, which ends before a corner.
SupportJoin join(const SupportCurveEnd& self, const SupportCurveEnd& other, bool forRoom) {
  using enum SupportJoin::Kind;
  const bool leads = leadsAtJoint(self, other);
  SupportCurveEnd leader = leads ? self : other, follower = leads ? other : self;
  const SupportCurveEnd &own = leads ? leader : follower, &next = leads ? follower : leader;
  const Owner<GCurve> settled = copySettled(leader, follower);
  if (settled) follower.curve = settled.get();

  if (Owner<Plane> mitre = makeMitrePlane(leader, follower, forRoom ? &own : nullptr)) return {Mitre, std::move(mitre)};
  if (!formCorner(leader, follower)) return {Bend, makeBendPlane(leader, follower, forRoom)};
  const bool runsThrough = runsThroughCorner(own, next);
  if (!(runsThrough ? canButt(next, own) : canButt(own, next))) {
    if (Owner<Plane> mitre = makeUprightMitre(leader, follower)) return {UprightMitre, std::move(mitre)};
    if (!forRoom) return {GivesWay, makeUprightEnd(own, next)};
  }
  SupportJoin corner{Corner, makeCornerCut(own, next, !forRoom && runsThrough)};
  if (goesOnStraight(own, next))
    corner.way = SupportJoin::Straight;
  else if (missesLandingCarriage(own, next))
    corner.way = SupportJoin::SweptAndLevel;
  return corner;
}

// The room of another one, parallel to the support, in the coordinates of its profile.
Interval findSidesBeside(const SupportCurveEnd& self, const SupportCurveEnd& other) {
  const XYZ ahead = self.planDirection();
  const double apart = vecDot(other.point() - self.point(), vecCross(ahead, zAxis));
  return vecDot(ahead, other.planDirection()) > 0 ? Interval{apart + other.body.minX, apart + other.body.maxX}
                                                  : Interval{apart - other.body.maxX, apart - other.body.minX};
}

// By more than a hair.
bool overlapSideways(const SupportCurveEnd& self, const SupportCurveEnd& other) {
  const Interval sides = findSidesBeside(self, other);
  return sides.start < self.body.maxX - drawingTolerance && sides.end > self.body.minX + drawingTolerance;
}

// What the second one, which follows on the same landing, leaves of the first one. Without room for the edge between
// them two that run back have none beside each other: their bodies lie towards that edge. Then the one that reaches
// farther goes on alone.
double computeLengthBeside(const SupportCurveEnd& self, const SupportCurveEnd& other) {
  if (self.isOnRun || self.component != other.component || !runsBack(self, other)) return HUGE_VAL;
  const Interval sides = findSidesBeside(self, other);
  const bool isPast = self.body.minX + self.body.maxX > 0 ? sides.start > self.body.maxX - drawingTolerance
                                                          : sides.end < self.body.minX + drawingTolerance;
  return isPast ? HUGE_VAL : vecDot(other.opposite().point() - self.opposite().point(), walkingDirection(self, true));
}

// What the cuts at its ends leave of the shortest edge; below zero where they cross.
double computeLengthBetween(const SupportCurveEnd& start, const SupportCurveEnd& previous, const SupportCurveEnd& next,
                            bool mitresSlopesOfWinders) {
  std::array<Owner<Surface>, 2> cuts;
  std::array<bool, 2> isAlongLeg{};
  const auto cutAt = [&](const SupportCurveEnd& own, const SupportCurveEnd& neighbour) {
    if (!neighbour.curve) return;
    isAlongLeg[own.end] = own.isOnRun && own.component == neighbour.component && findSupportSense(own, neighbour);
    if (mitresSlopesOfWinders || !own.isOnWinder || !isAlongLeg[own.end])
      cuts[own.end] = join(own, neighbour, true).surface;
  };
  cutAt(start, previous);
  cutAt(start.opposite(), next);
  const double length = start.curve->approxLength();
  double shortest = length;
  for (const double right : {start.body.minX, start.body.maxX})
    for (const double below : {0., -start.body.minY}) {
      const Owner<GCurve> edge = copyEdge(start, right, below);
      if (!edge) continue;
      const Interval present = edge->getEndParams();
      Interval range = present;
      if (cuts[0]) range.start = intersectSurfWithCurveNearEnd(*cuts[0], *edge, 0).value_or(range.start);
      if (cuts[1]) range.end = intersectSurfWithCurveNearEnd(*cuts[1], *edge, 1).value_or(range.end);
      // The mitre of two slopes is a place on the support itself.
      const double from = isAlongLeg[1] ? std::max(range.start, present.start) : range.start,
                   to = isAlongLeg[0] ? std::min(range.end, present.end) : range.end;
      shortest = std::min(shortest, (to - from) / present.length() * length);
    }
  return shortest;
}

}  // namespace

double getLineSlope(const GLine& line) { return std::tan(pi / 2 - vecAngle(line.getDirVec(), zAxis)); }
bool isPost(const GCurve& path) {
  const auto* line = as<GLine>(&path);
  return line && getLineSlope(*line) > steepestAlongTreads;
}
double getLineSlopeAngle(const GLine& line) { return slopeAngleOf(line.getDirVec()); }
double getHelixSlopeAngle(const GCylindricalHelix& helix) { return slopeAngleOf(helix.unitTangent(0, true)); }

std::optional<double> getSlopeAngle(const GCurve* curve) {
  if (!as<GLine>(curve) && !as<GArc>(curve) && !as<GCylindricalHelix>(curve)) return {};
  return slopeAngleOf(curve->unitTangent(0, true));
}

GLine settleInto(const XYZ& point, const XYZ& direction, const GCurve& line, int end) {
  const XYZ right = vecCross(direction, zAxis), joint = line.getEnd(end), along = line.getEnd(1 - end) - joint;
  const double aside = vecDot(point - joint, right);
  const XYZ near = std::abs(aside) <= drawingTolerance ? joint + right * aside : joint,
            far = near + direction * vecDot(along, direction) + zAxis * along.z;
  return end ? GLine(far, near) : GLine(near, far);
}

bool isParamInsideRangeAtEnd(const Interval& range, int end, double param) {
  if (range.start >= range.end + almostZero || (end != 0 && end != 1)) return warnAnd("Invalid input.", false);
  return end == 0 ? param < range.end + almostZero : param > range.start - almostZero;
}

SupportJoin joinSupports(const SupportCurveEnd& self, const SupportCurveEnd& other) { return join(self, other, false); }

bool formCorner(const SupportCurveEnd& self, const SupportCurveEnd& other) {
  constexpr double slightBend = 0.85;
  return vecDot(walkingDirection(self, true), walkingDirection(other, false)) <= slightBend && !runsBack(self, other);
}

std::array<double, 2> getWidthLackingBehindRiser(const SupportCurveEnd& run, const SupportCurveEnd& landing) {
  if (!run.nextTreads || run.end == 0 || !landing.isCarriage || landing.isOnRun) return {};
  const double needed = leastSupportContact + (formCorner(run, landing) ? *run.nextTreads : reachUnderNextTreads(run));
  const XYZ behind = run.point() + run.planDirection() * needed, across = vecCross(run.planDirection(), zAxis);
  const CurveNearest foot = landing.curve->closestPoint(atHeight(behind, landing.point().z), true);
  const XYZ right = asUnitOrZero(vecCross(landing.curve->firstDerivative(foot.param), zAxis));
  const auto placeOf = [&](double side) { return vecDot(behind + across * side - foot.point, right); };
  const auto [first, last] = std::minmax({placeOf(run.body.minX), placeOf(run.body.maxX)});
  // Ahead it comes nearer to the one side of the landing's carriage and leaves the other one behind. One that goes
  // straight on beside it may lie towards the edge of the landing.
  const bool goesStraightOn = landing.is(CurveType::Line) && findSupportSense(run, landing);
  return !goesStraightOn && vecDot(run.planDirection(), right) < 0
             ? std::array{std::max(0., landing.body.minX - last), 0.}
             : std::array{0., std::max(0., first - landing.body.maxX)};
}

bool hasRoomInBend(const GCurve& path, const ProfileBounds& body) {
  if (!as<GArc>(&path) && !as<GCylindricalHelix>(&path)) return true;
  return std::ranges::all_of(std::array{body.minX, body.maxX}, [&](double right) {
    const Owner<GCurve> side = path.offset(right);
    return side && !side->isTooShort();
  });
}

bool isSupportPathCurveTooShort(const SupportCurveEnd& self, const SupportCurveEnd& previous,
                                const SupportCurveEnd& next) {
  return (previous.curve || next.curve) && computeLengthBetween(self, previous, next, true) < drawingTolerance;
}

// The one with the least room goes first: without it there may be room for its neighbours.
std::vector<bool> findShortSupports(const std::vector<SupportInRow>& row, bool isRing) {
  const int count = static_cast<int>(row.size());
  std::vector<bool> isShort(row.size());
  const auto findNeighbour = [&](int from, int step) {
    for (int i = from + step; isRing || (i >= 0 && i < count); i += step) {
      const int at = (i + count) % count;
      if (at == from) break;
      if (!isShort[at]) return at;
    }
    return -1;
  };
  constexpr double unlimited = 1e30;  // and less than any of those that have no room anywhere
  const auto measure = [&](int at) {
    const int previous = findNeighbour(at, -1), next = findNeighbour(at, 1);
    if (!row[at].canBeShort || (previous < 0 && next < 0)) return unlimited;
    if (!hasRoomInBend(*row[at].start.curve, row[at].start.body)) return -unlimited;
    const SupportCurveEnd before = previous < 0 ? SupportCurveEnd() : row[previous].start.opposite(),
                          after = next < 0 ? SupportCurveEnd() : row[next].start;
    double length = computeLengthBetween(row[at].start, before, after, false);
    if (before.curve) length = std::min(length, computeLengthBeside(row[at].start, before));
    if (after.curve) length = std::min(length, computeLengthBeside(row[at].start.opposite(), after));
    // Two that lie beside each other never meet without it, however little it fills.
    const bool fillsGap = length > -vertexTolerance && before.curve && after.curve && findSupportSense(before, after) &&
                          !overlapSideways(before, after);
    return fillsGap ? unlimited : length;
  };
  std::vector<double> lengths;
  for (int i = 0; i < count; ++i) lengths.push_back(measure(i));
  for (;;) {
    const auto least = std::ranges::min_element(lengths);
    if (least == lengths.end() || *least >= drawingTolerance) return isShort;
    const int worst = static_cast<int>(least - lengths.begin());
    isShort[worst] = true;
    *least = unlimited;
    for (const int step : {-1, 1})
      if (const int beside = findNeighbour(worst, step); beside >= 0) lengths[beside] = measure(beside);
  }
}

// Where a short one leads is known no better than its ends, however large the angle that these make.
int findSupportSense(const SupportCurveEnd& self, const SupportCurveEnd& other) {
  return findDrawnSense(self.planDirection(), other.planDirection(),
                        std::min(self.curve->approxLength(), other.curve->approxLength()), HUGE_VAL);
}

// Two that end apart, such as beside a narrow well, may cross far beyond their ends though they turn a little less.
bool runsBack(const SupportCurveEnd& self, const SupportCurveEnd& other) {
  constexpr double wayBack = -0.995, almostBack = -0.95;
  const double turn = vecDot(walkingDirection(self, true), walkingDirection(other, false));
  if (turn < wayBack || turn >= almostBack || !endApart(self, other)) return turn < wayBack;
  const auto crossing = findDrawnCornerInPlan(straightenSide(self, 0), straightenSide(other, 0), self.point());
  return crossing && std::max(vecLength2d(crossing->point - self.point()),
                              vecLength2d(crossing->point - other.point())) > reachToCrossing(self, other);
}

bool coverEachOther(const SupportCurveEnd& self, const SupportCurveEnd& other) {
  return runsBack(self, other) && overlapSideways(self, other);
}

std::vector<XYZ> findWaysPastSides(const SupportCurveEnd& self, const SupportCurveEnd& other) {
  if (!runsBack(self, other)) {
    // Not across its side, at which the first one was cut.
    const XYZ apart = atHeight(self.point() - other.point(), 0), ahead = other.planDirection();
    const XYZ way = vecLength(apart) <= drawingTolerance ? ahead * vecDot(apart, ahead) : XYZ();
    // Where it slopes down past its end, nothing that comes from below stays on top of it.
    return self.end == 1 ? std::vector{way, way + zAxis * (other.body.height() / 2)} : std::vector{way};
  }
  // Past each side that the two have in common.
  const Interval sides = findSidesBeside(self, other);
  const auto reachPast = [](double side, double own) {
    return std::abs(side - own) <= drawingTolerance ? 1.5 * drawingTolerance : 0;
  };
  const XYZ right = vecCross(self.planDirection(), zAxis);
  const double pastLeft = reachPast(sides.start, self.body.minX), pastRight = reachPast(sides.end, self.body.maxX);
  if (pastLeft + pastRight == 0) return {XYZ()};
  return {right * -pastLeft, right * pastRight};
}

bool leadsIntoCircle(const SupportCurveEnd& self, const SupportCurveEnd& other) {
  const auto* helix = as<GCylindricalHelix>(self.curve);
  return helix && !(self.end == 1 && other.is(CurveType::CylindricalHelix)) && formCorner(self, other) &&
         vecDot(helix->getBasePnt() - self.point(), other.planDirection() * (other.end ? -1 : 1)) > 0;
}

Owner<Plane> makeSupportJoinTrimPlane(const SupportCurveEnd& self, const SupportCurveEnd& other) {
  const std::optional<double> angle = getSlopeAngle(self.curve), otherAngle = getSlopeAngle(other.curve);
  if (!angle || !otherAngle) return warnAnd("Unsupported case.", nullptr);
  const double cosine = std::cos(*otherAngle);
  if (1 - std::cos(*angle) < almostZero || cosine <= almostZero) return nullptr;
  XYZ end = other.point();
  // A carriage that is set in from its side goes no further than to the far side of the next one.
  if (self.end == 0 && self.isOnRun && formCorner(self, other) && runsThroughCorner(other, self))
    if (const Owner<GCurve> side = copySideAtCorner(other, self, true))
      if (const auto corner = findDrawnCornerInPlan(*other.curve, *side, end))
        end.z = std::min(end.z, other.curve->evaluate(corner->paramA).z);
  XYZ origin = end + zAxis * ((self.end ? other.body.maxY : other.body.minY) / cosine);
  if (1 - cosine > almostZero && coverEachOther(self, other)) {
    const auto& [lower, upper] = self.end ? std::tie(self, other) : std::tie(other, self);
    const double bottom = upper.point().z + upper.body.minY / std::cos(self.end ? *otherAngle : *angle);
    origin = atHeight(origin, (lower.point().z + bottom) / 2);
  }
  return makeOwner<Plane>(origin, self.end ? -zAxis : zAxis);
}

}  // namespace StairsSupportUtils
