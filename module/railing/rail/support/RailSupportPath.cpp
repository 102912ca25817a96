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
  return vecDist(path.loops.back()->last()->getEnd(1), start) < vecDist(first->getEnd(0), start) - almostZero;
}

}  // namespace

std::optional<RailSupportPath> RailSupportPath::of(const ContinuousRail& rail) {
  RailSupportPath path(rail);
  Arr<bool> flags;
  if (!rail.getType() || !rail.getRailing() || computeRailSweepPathCurves(rail, *rail.getType(), path.m_loops, flags) ||
      path.m_loops.empty())
    return {};
  for (const Owner<CurveLoop>& loop : path.m_loops)
    for (const Owner<GCurve>& curve : loop->getCurveArray()) path.m_curves.push_back(curve.get());
  path.m_length = polycurveExactLengthSlowlyComputed(path.m_curves);
  path.m_lift = ProfileBounds::of(rail.getProfileLoop().get()).minY;
  path.m_facesLeft = (rail.getRailing()->isFlipped() != RailingUtils::isRightRail(rail.getRailPos())) !=
                     isRailPathReversedToSystemPath(rail);
  return path;
}

// A fillet belongs to the start extension before it, or to the end extension after it.
std::optional<int> RailSupportPath::findExtensionEnd(std::size_t curveIndex) const {
  const Path3d* path = m_rail->getPath3d();
  const bool isFillet = m_curves[curveIndex]->getId() == noCurveId;
  for (int end : {0, 1}) {
    const std::size_t named = !isFillet ? curveIndex : end ? curveIndex + 1 : curveIndex - 1;
    if (!path || named >= m_curves.size()) continue;
    const RailPathCurveData* data = Path3dRailPathProviderUtil::getIdentification(*path, *m_curves[named]);
    if (data && data->getType() == RailPathCurveData::StartExtension + end) return end;
  }
  return {};
}

std::optional<Trf> RailSupportPath::computeRailSupportTrf(const PolycurveParam& position) const {
  const auto index = static_cast<std::size_t>(position.curveIndex);
  if (index >= m_curves.size()) return warnAnd("Invalid curve index", std::nullopt);
  const GCurve& curve = *m_curves[index];
  XYZ y;
  if (StairsRailingGeometryUtils::getPathPlaneNormalAtCurve(m_loops, &curve, position.param, y)) return {};
  const double side = m_facesLeft ? 1 : -1;
  y = y * side;
  bool hangsBelowPath = true;
  if (const std::optional<int> end = findExtensionEnd(index)) {
    const auto* plane = m_rail->getOther<SketchPlane>(m_rail->getExtensionSketchPlaneId(*end));
    if (!plane) return warnAnd("no extension sketch plane", std::nullopt);
    const XYZ leftOfPath = plane->getNormFromPlaneRef() * (*end ? -1 : 1);
    if (vecsAreParallel(y, leftOfPath * side) < 0) y = -y;
    hangsBelowPath = vecDot(vecCross(zAxis, leftOfPath), curve.unitTangent(position.param)) < -almostZero;
  }
  return Trf{vecCross(y, zAxis), y, zAxis, curve.evaluate(position.param) + zAxis * (hangsBelowPath ? m_lift : 0)};
}

PolycurveParam RailSupportPath::findPositionNearSupport(const XYZ& origin) const {
  PolycurveParam nearest;
  double least = 1e30;
  for (std::size_t i = 0; i < m_curves.size(); ++i)
    if (const CurveNearest foot = m_curves[i]->closestPoint(origin - zAxis * m_lift, false);
        foot.distance < least - almostZero) {
      least = foot.distance;
      nearest = {static_cast<int>(i), foot.param};
    }
  return nearest;
}

bool computeSupportPositionOnRail(FamilyInstance& support, const ContinuousRail& rail) {
  const std::optional<RailSupportPath> path = RailSupportPath::of(rail);
  const auto place =
      path ? path->computeRailSupportTrf(path->findPositionNearSupport(support.getInstanceOrigin())) : std::nullopt;
  if (place) placeRailSupport(support, *place);
  return place.has_value();
}

void placeRailSupport(FamilyInstance& support, const Trf& place) {
  if (place.isEqual(support.getTrf(), almostZero)) return;
  support.setRefDir(place.x);
  support.setZAxis(place.z);
  support.setInstanceOrigin(place.origin);
}
