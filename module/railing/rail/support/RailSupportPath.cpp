/*
 * Turns the swept path of a rail into places for its supports, and finds the way back from a
 * placed support to the path. RailSupportPath::of flattens the curve loops into one run of curves,
 * on which a position is a curve index with a parameter. From a position comes a transform; from a
 * support's transform come the nearest position and its share of the total length. The curve
 * pointers refer to curves that the loops own, so the loops must live as long.
 */
#include "railing/rail/support/RailSupportPath.h"

#include "Lumora/CurveTools.h"
#include "Sorvik/FamilyInstance.h"
#include "Velkin/Path3d.h"
#include "Velkin/SketchPlane.h"
#include "frame/Warn.h"
#include "railing/element/BaseRailing.h"
#include "railing/element/RailingUtils.h"
#include "railing/rail/ContinuousRail.h"
#include "railing/rail/RailPathCurveData.h"
#include "railing/rail/RailPathOfRailing.h"
#include "railing/rail/RailPathQueries.h"
#include "sweep/ProfileLoops.h"
#include "sweep/SweepCurves.h"

namespace {

// On stairs a rail always runs upwards, whichever way its railing does.
bool isRailPathReversedToSystemPath(const ContinuousRail& rail) {
  // Generates the railing's own path again and compares its ends with the origin of the rail's
  // first extension plane. Whatever is missing gives a warning and counts as not reversed.
  RailPathLoops path;
  if (generateRailPath(*rail.getRailing(), *rail.getType(), !RailingUtils::isLeftRail(rail.getRailPos()), path) ||
      path.loops.empty())
    return warnAnd("invalid system rail path", false);
  const auto* plane = rail.getOther<SketchPlane>(rail.getExtensionSketchPlaneId(0));
  if (!plane) return warnAnd("invalid extension sketch planes in path3d", false);
  const GCurve* first = path.loops.front()->first();
  if (!first) return warnAnd("invalid first system rail path curve", false);
  // By the nearer end, since the path may be a round behind its railing.
  const XYZ start = plane->getOrigin_();
  // Equal distances count as not reversed, as when the ends of a closed path meet.
  return vecDist(path.loops.back()->last()->getEnd(1), start) < vecDist(first->getEnd(0), start) - almostZero;
}

}  // namespace

std::optional<RailSupportPath> RailSupportPath::of(const ContinuousRail& rail) {
  RailSupportPath path(rail);
  Arr<bool> flags;
  // The other methods use the railing without a check, relying on this test.
  if (!rail.getType() || !rail.getRailing() || computeRailSweepPathCurves(rail, *rail.getType(), path.m_loops, flags) ||
      path.m_loops.empty())
    return {};
  for (const Owner<CurveLoop>& loop : path.m_loops)
    for (const Owner<GCurve>& curve : loop->getCurveArray()) path.m_curves.push_back(curve.get());
  path.m_length = polycurveExactLengthSlowlyComputed(path.m_curves);
  // The lowest point of the profile: at -0.1, a support's origin lies 0.1 below the path.
  path.m_lift = ProfileBounds::of(rail.getProfileLoop().get()).minY;
  return path;
}

// A fillet belongs to the start extension before it, or to the end extension after it.
std::optional<int> RailSupportPath::findExtensionEnd(std::size_t curveIndex) const {
  const Path3d* path = m_rail->getPath3d();
  const bool isFillet = m_curves[curveIndex]->getId() == noCurveId;
  for (int end : {0, 1}) {
    // A fillet at index 1 is judged by curve 0 for the start and curve 2 for the end. At index 0
    // the subtraction wraps to a huge number, which the bounds test skips.
    const std::size_t named = !isFillet ? curveIndex : end ? curveIndex + 1 : curveIndex - 1;
    if (!path || named >= m_curves.size()) continue;
    const RailPathCurveData* data = Path3dRailPathProviderUtil::getIdentification(*path, *m_curves[named]);
    if (data && data->getType() == RailPathCurveData::StartExtension + end) return end;
  }
  return {};
}

// None on the path proper.
std::optional<XYZ> RailSupportPath::findLeftOfExtension(std::size_t curveIndex) const {
  const std::optional<int> end = findExtensionEnd(curveIndex);
  if (!end) return {};
  const auto* plane = m_rail->getOther<SketchPlane>(m_rail->getExtensionSketchPlaneId(*end));
  if (!plane) return warnAnd("no extension sketch plane", std::nullopt);
  return plane->getNormFromPlaneRef() * (*end ? -1 : 1);
}

// The profile of an extension that is upright or has turned back does not hang below the path.
XYZ RailSupportPath::getSupportOrigin(const PolycurveParam& position) const {
  const auto index = static_cast<std::size_t>(position.curveIndex);
  const std::optional<XYZ> left = findLeftOfExtension(index);
  // For an extension running along x, left is y and the cross product is -x, so the dot product is
  // -1 and the lift applies. An upright curve gives 0 and one turned back gives 1, so their
  // supports start on the path itself.
  const bool hangsBelowPath =
      !left || vecDot(vecCross(zAxis, *left), m_curves[index]->unitTangent(position.param)) < -almostZero;
  return m_curves[index]->evaluate(position.param) + zAxis * (hangsBelowPath ? m_lift : 0);
}

bool RailSupportPath::facesLeft() const {
  // Worked out once and kept, as it generates a path. A flipped railing, a right rail and a
  // reversed path each switch the side: flipped alone gives true, flipped with a right rail gives
  // false.
  if (!m_facesLeft)
    m_facesLeft = (m_rail->getRailing()->isFlipped() != RailingUtils::isRightRail(m_rail->getRailPos())) !=
                  isRailPathReversedToSystemPath(*m_rail);
  return *m_facesLeft;
}

std::optional<Trf> RailSupportPath::computeRailSupportTrf(const PolycurveParam& position) const {
  const auto index = static_cast<std::size_t>(position.curveIndex);
  if (index >= m_curves.size()) return warnAnd("Invalid curve index", std::nullopt);
  XYZ y;
  if (StairsRailingGeometryUtils::getPathPlaneNormalAtCurve(m_loops, m_curves[index], position.param, y)) return {};
  // On an extension the sign of the normal is first matched to its left side, so that the switch
  // below means the same there as on the rest of the path.
  if (const std::optional<XYZ> left = findLeftOfExtension(index); left && vecsAreParallel(y, *left) < 0) y = -y;
  if (!facesLeft()) y = -y;
  return Trf{vecCross(y, zAxis), y, zAxis, getSupportOrigin(position)};
}

std::optional<PolycurveParam> RailSupportPath::findPositionAt(double share) const {
  const PolycurveParam start{0, m_curves.front()->getEndParam(0)};
  PolycurveParam found = start;
  const double distance = share * m_length;
  // A share of zero or below gives the start of the path without a search.
  if (distance > almostZero && findNextParamGivenDistAlongCurves(m_curves, start, distance, true, true, found))
    return {};
  return found;
}

PolycurveParam RailSupportPath::findSideOfJoint(const PolycurveParam& position, const Trf& former) const {
  // Curves meeting in a corner give different x directions, and the one closest to the former x
  // wins. With a former x along the first curve, that side scores 1 and a square turn 0. A side
  // without a transform scores -1.
  const auto likeness = [&](const PolycurveParam& side) {
    const std::optional<Trf> place = computeRailSupportTrf(side);
    return place ? vecDot(place->x, former.x) : -1;
  };
  const XYZ point = m_curves[static_cast<std::size_t>(position.curveIndex)]->evaluate(position.param);
  PolycurveParam best = position;
  for (std::size_t i = 0; i < m_curves.size(); ++i)
    for (const int end : {0, 1}) {
      const PolycurveParam side{static_cast<int>(i), m_curves[i]->getEndParam(end)};
      if (vecDist(m_curves[i]->getEnd(end), point) < almostZero && likeness(side) > likeness(best) + almostZero)
        best = side;
    }
  return best;
}

PolycurveParam RailSupportPath::findPositionNearSupport(const XYZ& origin) const {
  PolycurveParam nearest{0, m_curves.front()->getEndParam(0)};
  double least = 1e30;
  // A support's origin may or may not include the lift, so both cases are tried and judged by the
  // origin the position would really give.
  for (std::size_t i = 0; i < m_curves.size(); ++i)
    for (const double lift : {m_lift, 0.0}) {
      const PolycurveParam position{static_cast<int>(i), m_curves[i]->closestPoint(origin - zAxis * lift, false).param};
      if (const double distance = vecDist(getSupportOrigin(position), origin); distance < least - almostZero) {
        least = distance;
        nearest = position;
      }
    }
  return nearest;
}

std::optional<double> RailSupportPath::findShareOfSupport(const Trf& support) const {
  constexpr double onPath = 1e-6;  // feet
  const PolycurveParam nearest = findPositionNearSupport(support.origin);
  if (vecDist(getSupportOrigin(nearest), support.origin) > onPath) return {};
  const PolycurveParam position = findSideOfJoint(nearest, support);
  const auto curve = m_curves.begin() + position.curveIndex;
  double length = (*curve)->exactLengthSlowlyComputed((*curve)->getEndParam(0), position.param);
  for (auto before = m_curves.begin(); before != curve; ++before) length += (*before)->exactLengthSlowlyComputed();
  // Both sides of a joint lie equally far along the path. A hair tells them apart.
  const auto standsAtEnd = [&](int end) { return std::abs(position.param - (*curve)->getEndParam(end)) < almostZero; };
  // For a joint 4 feet along, the second curve's start becomes 4.000001 and the first one's end
  // 3.999999, so a later search by distance lands on the same curve.
  if (standsAtEnd(0) && curve != m_curves.begin()) length += onPath;
  if (standsAtEnd(1) && std::next(curve) != m_curves.end()) length -= onPath;
  return m_length > almostZero ? length / m_length : 0;
}

bool computeSupportPositionOnRail(FamilyInstance& support, const ContinuousRail& rail) {
  const std::optional<RailSupportPath> path = RailSupportPath::of(rail);
  const auto place =
      path ? path->computeRailSupportTrf(path->findPositionNearSupport(support.getInstanceOrigin())) : std::nullopt;
  // Without a path or a transform the support stays where it is.
  if (place) placeRailSupport(support, *place);
  return place.has_value();
}

void placeRailSupport(FamilyInstance& support, const Trf& place) {
  if (place.isEqual(support.getTrf(), almostZero)) return;
  support.setRefDir(place.x);
  support.setZAxis(place.z);
  support.setInstanceOrigin(place.origin);
}
