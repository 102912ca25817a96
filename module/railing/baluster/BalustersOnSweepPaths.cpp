/*
 * Finds where a baluster stands on the bottom path, how tall it is and at which angles its ends
 * are cut. A plane square to the path in plan cuts the bottom or the upper path for each end. Each
 * end may then move onto a rail, and a bottom on stairs or a ramp onto the surface of the host.
 * The top is settled first, because a foot found on the host counts only when it lies below the
 * top.
 */
#include "railing/baluster/BalustersOnSweepPaths.h"

#include "Orbisk/Plane.h"
#include "frame/Warn.h"
#include "railing/host/StairsRailingHostHelper.h"
#include "railing/type/BalusterInfo.h"
#include "railing/type/BaseRailingAttr.h"

namespace {
// Between -pi/2 and pi/2, whichever way the direction runs.
double getRiseAngleAlong(const XYZ& along, const XYZ& direction) {
  // The remainder folds the full turn of atan2 into half a turn: run -1 and rise 1 give 3pi/4,
  // which becomes -pi/4, the same as run 1 and rise -1.
  return std::remainder(std::atan2(direction.z, vecDot(direction, along)), pi);
}
// An end at or beyond the limit becomes level; it is not held at the limit.
double getEndAngle(double riseAngle) { return std::abs(riseAngle) < BalusterShape::steepestEnd ? riseAngle : 0; }
}  // namespace

// The end stays when the rail is not there, or cannot be cut.
void BalustersOnSweepPaths::moveOntoRail(End& end, int referenceId, bool underside, const RailingSweepSegment& upper,
                                         const Plane& plane) const {
  // A negative index would turn into a huge one in this cast, so the comparison with the size
  // refuses it as well.
  const auto index = static_cast<std::size_t>(m_type.findRailIdxById(referenceId));
  if (index >= m_rails.size() || !m_rails[index].underside) return;
  for (const auto& segment : (underside ? m_rails[index].underside : m_rails[index].topSide)->getSegments())
    if (segment->getFlatCurveId() == upper.getFlatCurveId()) {
      segment->getCutPointEvaluatedParams(&plane, end.point, end.direction);
      return;
    }
}

Err BalustersOnSweepPaths::findStanding(const BalusterPlace& place, const Family& family, Standing& standing) {
  const BalusterInfo& baluster = place.baluster;
  const RailingSweepSegment &lower = *m_bottom.getSegment(place.segment), &upper = *m_upper.getSegment(place.segment);
  const double param = place.getParamOn(*lower.getFlatCurve());
  const XYZ point = lower.getFlatCurve()->evaluate(param, true), along = lower.getFlatCurve()->unitTangent(param, true);
  const Plane plane(point, along);
  End top{point, along}, bottom = top;
  if (!(baluster.getTopFromHost() ? lower : upper).getCutPointEvaluatedParams(&plane, top.point, top.direction) ||
      !(baluster.getBottomFromHost() ? lower : upper)
           .getCutPointEvaluatedParams(&plane, bottom.point, bottom.direction))
    return ErrCode::noLoops;
  // Taken before the bottom moves to a rail or the host, so that the slope handed on is that of
  // the path.
  const double slope = getRiseAngleAlong(along, bottom.direction);

  // Without an offset the top stops beneath a rail: at its underside, or below the path of the top
  // rail by the profile's depth, measured upright. A depth of 0.1 at 45 degrees takes off 0.1 /
  // cos 45 = 0.141. With an offset, the offset counts from the rail's top side or the top rail's
  // path instead.
  const bool topHasOffset = std::abs(baluster.getTopOffset()) > almostZero;
  if (baluster.getTopReferenceId() != BalusterInfo::getReferenceIdForTopRail())
    moveOntoRail(top, baluster.getTopReferenceId(), !topHasOffset, upper, plane);
  else if (const double angle = getRiseAngleAlong(along, top.direction);
           !family.isPost && !topHasOffset && std::abs(angle) < BalusterShape::steepestEnd)
    top.point.z -= m_topRailDepth / std::cos(angle);
  top.point.z += baluster.getTopOffset();

  if (!baluster.getBottomFromHost()) moveOntoRail(bottom, baluster.getBaseReferenceId(), false, upper, plane);
  SurfaceHeight foot{bottom.point.z, getRiseAngleAlong(along, bottom.direction)};
  if (baluster.getBottomFromHost() && isStairsOrRampHost(*m_host)) {
    const Outline box = lower.computeProjectionData();
    if (box.isEmpty()) return warnAnd("Cannot compute the bounding box for the railing segment.");
    Interval heights{box.getMin().z, box.getMax().z};
    double besideHost = foot.elevation;
    if (const auto* stairs = StairsRailingHostHelper::from(*m_host)) {
      // Where winders meet in a post, several risers lie between the two sides of a corner, round which treads reach.
      const double riser = stairs->getRiserHeight();
      const auto reachTo = [&](double behind) {
        // The range comes to start no higher than the neighbour's end and to stop no lower than a
        // riser beneath it. With 3 to 5 and a riser of 0.5, a neighbour at 7 gives 3 to 6.5, and
        // one at 2 gives 2 to 5.
        heights = {std::min(heights.start, behind), std::max(heights.end, behind - riser)};
      };
      if (const auto* before = m_bottom.getSegment(place.segment - 1)) reachTo(before->getEndElevation(1));
      const auto* after = m_bottom.getSegment(place.following.value_or(place.segment + 1));
      if (after) reachTo(after->getEndElevation(0));
      if (place.following) {
        const double behind = after->getEndElevation(0);
        // Beside the edge of a landing that ends before the side of its flight, the corner may lie beyond the riser.
        if (!stairs->getStairsHeightAtPoint(bottom.point, {heights.start - riser, heights.end + riser / 2}))
          heights.end = std::max(heights.end, behind);
        // Should the host not be found at a corner, the foot goes down to the lower of the two
        // sides.
        besideHost = std::min(besideHost, behind);
      }
      // Aside of a path that begins on a steep part, among askew winders, lies a tread below its start.
      constexpr double farthest = 2;  // risers
      // The rise over half a tread: a slope of 0.6, a tread of 1 and a riser of 0.5 open the range
      // by 0.3. The limit keeps a nearly upright piece from opening it without end.
      const double below = std::min(std::abs(std::tan(foot.angle)) * stairs->getTreadDepth() / 2, farthest * riser);
      heights.start = std::min(heights.start, foot.elevation - below);
    }
    const auto findFoot = [&](const XYZ& direction, double angle) {
      return askHost([&](const Geometry* solids) {
        return m_host->getBalusterElevationAtPoint(bottom.point, direction, angle, heights, solids);
      });
    };
    std::optional<SurfaceHeight> onHost = findFoot(bottom.direction, foot.angle);
    // A corner is the end of both its sides.
    if (!onHost && place.following)
      onHost = findFoot(-m_bottom.getSegment(*place.following)->getFlatCurve()->unitTangent(0, true), 0);
    if (!onHost) onHost = {besideHost, 0};
    // The height below is an absolute value, so a surface above the top would yield a baluster
    // standing on its head. The foot on the path stays then.
    if (onHost->elevation < top.point.z - almostZero) foot = *onHost;
  }
  foot.elevation += baluster.getBaseOffset();

  standing = {
      atHeight(point, foot.elevation), along, {.height = std::abs(top.point.z - foot.elevation), .slopeAngle = slope}};
  if (!family.isPost) {
    standing.shape.topAngle = getEndAngle(getRiseAngleAlong(along, top.direction));
    // This angle may come from the host and is folded again before the limit is tested.
    standing.shape.bottomAngle = getEndAngle(std::remainder(foot.angle, pi));
  }
  return ErrCode::ok;
}
