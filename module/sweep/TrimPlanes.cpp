/*
 * Finds the plane on which a swept stringer or rail ends, moves the end of its path curve there,
 * and cuts and styles solids. getProperStartEndTrimPlane checks its input and passes the curves to
 * getProperStartEndTrimPlaneLow, where a LoopCorner picks a plane from the frames of both ends and
 * endCurveOnPlane changes the curve. The frames copy point and tangent, so those taken before the
 * change still describe the uncut curve. The level planes are derived from the slope of a loop and
 * change no loop. The last functions work on solids alone.
 */
#include "sweep/TrimPlanes.h"

#include "curves/CurveLoopUtils.h"
#include "curves/DrawnCurves.h"
#include "frame/Warn.h"

namespace StairsStringerRailUtil {
namespace {

// An end of a loop: its point, the direction in which the loop runs there, and that in plan (zero when upright).
struct LoopEndFrame {
  XYZ point, tangent, inPlan;
  double length;  // of its curve

  LoopEndFrame(const GCurve& curve, int end, const XYZ& normal, double tolerance)
      : point(curve.getEnd(end)), tangent(curve.unitTangent(end, true)), length(curve.approxLength()) {
    const XYZ across = vecDecompose(tangent, normal).across;
    // The tolerance is compared with the sine of the angle between the unit tangent and the
    // normal. Below it a direction in plan would be mostly rounding, so the vector keeps the exact
    // zero that isUpright tests.
    if (vecLength(across) >= tolerance) inPlan = asUnitOrZero(across);
  }
  bool isUpright() const { return inPlan == XYZ(); }
};

// The end of one loop at the facing end of its neighbour.
struct LoopCorner {
  LoopEndFrame self, other;
  int end;
  XYZ normal;
  double tolerance;

  // A loop runs from end 0 to end 1, so its tangent leads out at end 1 but inwards at end 0, where
  // the sign must change.
  XYZ outwards(const XYZ& vector) const { return end ? vector : -vector; }
  Plane planeFacingOut(const XYZ& origin, const XYZ& direction) const {
    return {origin, vecDot(direction, outwards(self.tangent)) < 0 ? -direction : direction};
  }

  // The higher of the two, else the sloped one, else the earlier one runs through the corner.
  bool isOtherAbove() const {
    // Asked from the other loop, each test gives the opposite answer: the rise changes its sign,
    // the slopes swap and the end differs. So one of the two ends gets true and the other false,
    // as long as both look at the same uncut curves.
    const double rise = vecDot(other.point - self.point, normal);
    if (std::abs(rise) > tolerance) return rise > 0;
    const bool slopes = std::abs(vecDot(self.tangent, normal)) >= tolerance,
               otherSlopes = std::abs(vecDot(other.tangent, normal)) >= tolerance;
    return slopes != otherSlopes ? slopes : end == 1;
  }

  // Where the two paths cross in plan, at the height of the own end. With the own end at (0, 0)
  // running along x and the other at (2, 3) running along y, the gap is (2, 3), the sine 1 and the
  // way along x 2, which gives (2, 0).
  XYZ computeNewOrigin() const {
    const XYZ gap = vecDecompose(other.point - self.point, normal).across;
    if (vecLength(gap) < tolerance) return self.point;
    const double sine = tripleProduct(self.inPlan, other.inPlan, normal);
    if (std::abs(sine) < almostZero) return warnAnd("Unexpectes intersection failure in computeNewOrigin", self.point);
    return self.point + self.inPlan * (tripleProduct(gap, other.inPlan, normal) / sine);
  }

  // None where the plane across the own path serves.
  std::optional<Plane> findPlane(const ProfileBounds& bounds) const {
    // An upright end has no direction in plan, so the corner rules below cannot serve it. Its top
    // stops at the underside of the neighbour; its foot gets no plane here.
    if (self.isUpright()) return end == 1 ? std::optional(planeUnderOther(bounds)) : std::nullopt;
    if (other.isUpright() || vecsAreParallel(self.inPlan, other.inPlan)) return {};
    // Bodies that touch need one plane, whereas across a gap a piece would grow towards one in its line.
    const bool isApart = vecLength(vecDecompose(other.point - self.point, normal).across) > tolerance;
    if (isApart && findDrawnSense(self.inPlan, other.inPlan, std::max(self.length, other.length))) return {};

    constexpr double nearlyAligned = 0.85;
    // Both loops must choose the same point and direction, so each takes those of the loop that
    // starts at the corner. The limit is a cosine: a bend of 30 degrees (0.87) ends on this shared
    // plane, one of 45 degrees (0.71) on a side of the neighbour.
    const LoopEndFrame& later = end ? other : self;
    if (std::abs(vecDot(self.inPlan, other.inPlan)) > nearlyAligned) return planeFacingOut(later.point, later.inPlan);

    const XYZ left = vecCross(normal, other.inPlan);
    // The side is measured to the right of the neighbour. Take level paths at one height, the
    // first along x, the second along y, and a profile from -0.1 to 0.1. The first gets maxX and
    // ends 0.1 beyond the corner; the second gets minX and starts 0.1 after it, at the side of the
    // first.
    const double side = isOtherAbove() == (vecDot(left, outwards(self.tangent)) > 0) ? bounds.minX : bounds.maxX;
    return planeFacingOut(computeNewOrigin() - left * side, left);
  }

  Plane planeUnderOther(const ProfileBounds& bounds) const {
    // This is the normal without its part along the neighbour, so its length is the cosine of the
    // neighbour's slope. Dividing by it turns a distance square to the path into an upright one:
    // with a cosine of 0.8, a minY of -0.4 lies 0.5 lower. A neighbour that is upright itself
    // would divide by zero and gets a level plane.
    const XYZ up = vecCross(vecCross(other.tangent, normal), other.tangent);
    const double sine = vecLength(up);
    if (sine < almostZero) return {other.point + normal * bounds.minY, normal};
    return {other.point + normal * (bounds.minY / sine), up};
  }
};

bool endCurveOnPlane(GCurve& curve, int end, const Plane& plane) {
  const std::optional<double> param = intersectSurfWithCurveNearEnd(plane, curve, end);
  if (!param) return warnAnd("intersectSurfWithCurve failure in getProperStartEndTrimPlaneLow", false);
  // The new parameter must stay on its own side of the opposite end, or the curve would vanish or
  // run backwards. On false the curve is unchanged.
  if ((*param - curve.getEndParam(1 - end)) * (end ? 1 : -1) < almostZero) return false;
  curve.setEndParam(end, *param);
  return true;
}

// A neighbour must come with its curve, since its bounds are read whenever there is one. If the
// corner gives no plane or the curve cannot reach it, the end stays in place and the plane stands
// across the own path. Null is left for an upright end.
Owner<Plane> getProperStartEndTrimPlaneLow(GCurve& curve, int end, const GCurve* otherCurve,
                                           const TrimNeighbour* neighbour, const XYZ& normal, double tolerance) {
  const LoopEndFrame self(curve, end, normal, tolerance);
  if (otherCurve) {
    const LoopCorner corner{self, {*otherCurve, 1 - end, normal, tolerance}, end, normal, tolerance};
    const std::optional<Plane> plane = corner.findPlane(neighbour->bounds);
    if (plane && endCurveOnPlane(curve, end, *plane)) return makeOwner<Plane>(*plane);
  }
  return self.isUpright() ? nullptr : makeOwner<Plane>(self.point, end ? self.inPlan : -self.inPlan);
}

bool pointsUp(const XYZ& normal) { return normal.z > almostZero; }

}  // namespace

std::optional<LoopEndSlope> getOriginAndSlopeFactorFromLoop(const CurveLoop& loop, int end, bool isPlain,
                                                            const XYZ& normal) {
  // A loop that is not plain has its heights in the last curve, whichever end is asked for.
  const GCurve* curve = isPlain && end == 0 ? loop.first() : loop.last();
  if (!curve || !loop.first()) return warnAnd("Empty This Loop in getOriginAndSlopeFactorFromLoop", std::nullopt);
  const double length = (isPlain ? curve : loop.first())->approxLength();
  if (length < almostZero) return warnAnd("zero length curve in getOriginAndSlopeFactorFromLoop", std::nullopt);
  const double slope = vecDot(curve->getEnd(1) - curve->getEnd(0), normal) / length;
  // The slope of a plain curve is rise over its own length, a sine; over a flat arc it is a
  // tangent. A rise of 3 on a line of 5 gives sqrt(1 - 0.36), on an arc of 4 it gives 1 / 1.25,
  // both 0.8. The max keeps rounding from asking for the root of a negative number.
  return LoopEndSlope{curve->getEnd(end),
                      isPlain ? std::sqrt(std::max(0., 1 - slope * slope)) : 1 / std::hypot(1, slope)};
}

Owner<Plane> getHorizontalTrimPlane(const CurveLoop* loop, int end, bool isPlain,
                                    const std::array<double, 2>& distances, double slopeFactor, const XYZ& normal,
                                    const CurveLoop* otherLoop, bool otherIsPlain) {
  if (!loop || (end != 0 && end != 1) || slopeFactor < almostZero)
    return warnAnd("Invalid call of getHorizontalTrimPlane", nullptr);
  const XYZ up = asUnitOrZero(normal);
  std::optional<LoopEndSlope> at = getOriginAndSlopeFactorFromLoop(*loop, end, isPlain, up);
  // This must be asked of the own loop before the neighbour replaces the values. The given factor
  // then serves only when there is no neighbour.
  if (!at || std::abs(1 - at->factor) < almostZero) return nullptr;
  at->factor = slopeFactor;
  if (otherLoop) at = getOriginAndSlopeFactorFromLoop(*otherLoop, 1 - end, otherIsPlain, up);
  if (!at || at->factor < almostZero) return nullptr;  // an upright neighbour has no level edge
  // With distances of -0.4 and 0.6 and a factor of 0.8, the plane lies 0.5 below the origin at end
  // 0 and 0.75 above it at end 1.
  return makeOwner<Plane>(at->origin + up * (distances[static_cast<std::size_t>(end)] / at->factor), end ? -up : up);
}

Owner<Plane> getProperStartEndTrimPlane(CurveLoop* loop, int end, const TrimNeighbour* neighbour,
                                        CurveLoop* profileToCarry, const XYZ& normal, double tolerance) {
  if (!loop || (end != 0 && end != 1)) return warnAnd("Invalid call of getProperStartEndTrimPlane", nullptr);
  GCurve* curve = end ? loop->last() : loop->first();
  if (!curve) return warnAnd("Empty This Loop in getProperStartEndTrimPlane", nullptr);
  const GCurve* other = neighbour ? StairsGRepUtils::getCurveLoopEndCurve(neighbour->loop, 1 - end) : nullptr;
  if (neighbour && !other) return warnAnd("Empty Other Loop in getProperStartEndTrimPlane", nullptr);

  const XYZ up = asUnitOrZero(normal);
  tolerance = StairsRailingGeometryUtils::positiveOrDefaultLength(tolerance);
  // Both frames are taken at the start, where the profile stands, and this one before the curve is
  // changed. Cutting an arc also turns its tangent, so the profile may need a rotation as well as
  // a shift.
  const LoopEndFrame before(*curve, 0, up, tolerance);
  Owner<Plane> plane = getProperStartEndTrimPlaneLow(*curve, end, other, neighbour, up, tolerance);
  const LoopEndFrame after(*curve, 0, up, tolerance);
  const bool hasMoved =
      vecDist(before.point, after.point) > tolerance || vecDist(before.tangent, after.tangent) > tolerance;
  if (Trf motion; end == 0 && profileToCarry && hasMoved &&
                  findRigidBodyTrf(before.point, before.tangent, up, after.point, after.tangent, up, motion))
    profileToCarry->transformLoop(motion);
  return plane;
}

Err cutGeometryWithPlane(Geometry& geometry, const Plane& plane, ElementId styleId, ElementId materialId,
                         const FaceHist* history, bool keepSide) {
  GeomGenerator* generator = geometry.getGeomGenerator();
  // Without a generator or a history no id is given, and only the cap that the cut reports is
  // styled below.
  const int tag = generator && history ? generator->updateForFace(nullptr, *history) : noGeomId;
  Face* cap = nullptr;
  if (const Err err = geometry.cutWithPlaneInPlace(plane, {tag, true, keepSide}, &cap)) return err;
  // No cap means that the plane made no new face, which counts as success.
  if (!cap) return ErrCode::ok;
  for (Face* face : geometry.getFaces()) {
    if (face != cap && (tag == noGeomId || face->getTag() != tag)) continue;  // each solid has a cap of its own
    face->setRenderStyleId(materialId);
    face->setGStyleId(styleId);
    // Without a style the edges around the cap keep the one they have.
    if (styleId == invalidElementId) continue;
    for (Edge* edge : geometry.getEdgesOfFace(*face)) edge->setGStyleId(styleId);
  }
  return ErrCode::ok;
}

void setStringerEdgeVisibility(Geometry& geometry, bool visible, ElementId styleId, bool onlyTopEdges) {
  constexpr std::uint32_t hasOwnStyle = 0x2000000;
  for (Face* face : geometry.getFaces()) face->setVisibleType(visible ? VisibleType::Shown : VisibleType::Hidden);
  for (Edge* edge : geometry.getAllEdges()) {
    edge->setGStyleId(styleId);
    edge->setFlag(hasOwnStyle, true);
    if (!onlyTopEdges) continue;
    // An edge with a single face has no second normal to compare, so it is reported and its
    // visibility left alone.
    if (edge->isSingleSided())
      warn("Invalid GFace index on GEdge. Most probably GEdge does not have any GFace.");
    else if (pointsUp(edge->getFaceNormal(0)) == pointsUp(edge->getFaceNormal(1)))
      edge->setVisibleType(VisibleType::Hidden);
  }
}

// One normal at the centre decides for the whole face, also for a curved one. A face that cannot
// be evaluated there is deactivated too.
void deactivateNonUpwardFaces(Geometry& geometry) {
  for (Face* face : geometry.getFaces())
    if (const std::optional<SurfacePoint> centre = face->evaluateAtCenterOfEnvelope();
        !centre || !pointsUp(centre->normal))
      face->setInactive();
}

}  // namespace StairsStringerRailUtil
