#include "railing/rail/symbol/ContinuousRailSweepInfo.h"

#include "Orbisk/Plane.h"
#include "Velkin/CurveElem.h"
#include "Velkin/Path3d.h"
#include "Velkin/SketchPlane.h"
#include "curves/CurveHistTypes.h"
#include "frame/Warn.h"
#include "railing/element/RailingErrorHandling.h"
#include "railing/rail/ContinuousRail.h"
#include "railing/rail/RailPathCurveData.h"
#include "railing/railpath/RailPathLoops.h"
#include "stairs/component/AscendraBasicWarning.h"

using namespace StairsRailingGeometryUtils;

namespace {

// The cut of one loop at its joint with the next.
class RailLoopCut {
 public:
  RailLoopCut(const SweepLoopEnd& at, const ContinuousRailSweepInfo::Profile& profile, const RailJoint& joint)
      : m_at(at),
        m_profile(profile),
        m_joint(joint),
        m_own(joint.ends[static_cast<std::size_t>(1 - at.end)]),
        m_other(joint.ends[static_cast<std::size_t>(at.end)]),
        m_curve(at.end ? *at.loop.last() : *at.loop.first()) {}

  Owner<Surface> cut() {
    // Between a level piece and a sloped one no mitre fits both sides.
    if (!m_profile.isCircular && meetsNeighbour() && m_joint.isSquareOnSlope())
      return trimTo(getPlaneAlongNeighbour(), false);
    if (isMitred()) return trimTo(getMitrePlane());
    if (isUprightLineAtHelix())
      return trimTo({m_other.point, asUnitOrZero(vecCross(vecCross(zAxis, m_other.tangent), m_other.tangent))}, false);
    constexpr double steepest = 0.1;  // cosine; there an upright cut is ten times as long as the rail is thick
    if (vecLength2d(m_own.tangent) < steepest) return nullptr;
    return makeOwner<Plane>(m_own.point, asUnitOrZero(atHeight(m_own.tangent, 0)));
  }

 private:
  bool meetsNeighbour() const { return m_joint.meetsWithin(m_profile.bounds); }

  // The level piece fills the corner, and the sloped one ends on its side.
  Plane getPlaneAlongNeighbour() const {
    const XYZ left = asUnitOrZero(vecCross(zAxis, m_other.tangent)), outwards = m_own.tangent * (m_at.end ? 1 : -1);
    const bool onLeft = (vecDot(outwards, left) > 0) == m_own.isLevel;
    return {m_other.point + left * (onLeft ? m_profile.bounds.maxX : m_profile.bounds.minX), onLeft ? left : -left};
  }

  bool isMitred() const {
    return meetsNeighbour() && (!m_at.isEndOfPath() || (m_joint.meets() && m_joint.turn != RailJoint::Back)) &&
           (m_profile.isCircular || (m_at.isPlain && m_at.neighbourIsPlain));
  }

  // The two may come to their corner at different heights, and one plane cuts both.
  XYZ findMiddleOfCorner() const {
    XYZ sum;
    for (const std::size_t end : {0, 1})
      sum += m_joint.findMitredCorner(m_profile.bounds, end).value_or(m_joint.ends[end].point);
    return sum / 2;
  }

  Plane getMitrePlane() const {
    const XYZ &own = m_own.tangent, &other = m_other.tangent;
    XYZ origin = findMiddleOfCorner();
    if (m_joint.isStraight()) return {origin, own};
    // An upright piece is centred on the path, while its neighbour hangs below it: their axes meet lower.
    if ((m_profile.isCircular || m_profile.isSquare) && m_joint.hasUprightEnd())
      origin.z -= m_profile.bounds.size() / 2 / std::sin(vecAngle(own, other));
    if (m_at.isPlain != m_at.neighbourIsPlain) return {origin, m_at.isPlain ? own : other};
    return {origin, asUnitOrZero(own + other)};
  }

  bool isUprightLineAtHelix() const {
    return as<GLine>(&m_curve) && m_own.isUpright && !m_at.isEndOfPath() && m_at.isPlain && !m_at.neighbourIsPlain;
  }

  Owner<Surface> trimTo(const Plane& plane, bool checkCut = true) {
    const auto square = [&] { return makeOwner<Plane>(m_own.point, m_own.tangent); };
    const std::optional<double> param = intersectSurfWithCurveNearEnd(plane, m_curve, m_at.end);
    if (!param) return warnAnd("intersectSurfWithCurve failure in computeNewOrigin", square());
    Owner<GCurve> trimmed = m_curve.copy();
    trimmed->setEndParam(m_at.end, *param);
    if (trimmed->getEndParam(0) > trimmed->getEndParam(1) - almostZero) return square();
    if (checkCut && isBadCut(*trimmed)) return warnAnd("We met the bad cut case, just return", nullptr);
    m_curve.setEndParam(m_at.end, *param);
    return plane.copy();
  }

  // The mitres at both ends of the curve leave nothing of it.
  bool isBadCut(const GCurve& trimmed) const {
    constexpr double anyLength = 100;
    const int count = m_at.loop.numCurves();
    if (count < 2) return false;
    const XYZ tip = trimmed.getEnd(m_at.end), along = m_other.tangent * anyLength;
    const GLine beyond = m_at.end ? GLine(tip, tip + along) : GLine(tip - along, tip);
    const GCurve* inner = m_at.loop.getCurve(m_at.end ? count - 2 : 1);
    return !findCurvesConsumedByJoins({m_at.end ? inner : &beyond, &trimmed, m_at.end ? &beyond : inner},
                                      m_profile.bounds)
                .empty();
  }

  const SweepLoopEnd& m_at;
  const ContinuousRailSweepInfo::Profile& m_profile;
  const RailJoint& m_joint;
  const RailJoint::End &m_own, &m_other;
  GCurve& m_curve;
};

}  // namespace

ContinuousRailSweepInfo::ContinuousRailSweepInfo(const ControlledDocAccess& access, ElementId railId, bool closed)
    : m_railId(railId), m_access(access), m_isClosed(closed) {
  const Owner<CurveLoop> loop = ContinuousRailSweepInfo::getProfileLoop(0, nullptr);
  if (loop)
    m_profile = {ProfileBounds::of(loop.get()), isCircularProfileLoop(loop.get()), isSquareProfileLoop(loop.get())};
}

Owner<StairsSweepInfo> ContinuousRailSweepInfo::clone() const {
  return makeOwner<ContinuousRailSweepInfo>(m_access, m_railId, m_isClosed);
}

const ContinuousRail* ContinuousRailSweepInfo::getRail() const {
  const auto* rail = as<ContinuousRail>(m_access.getElement(m_railId));
  return rail ? rail : warnAnd("Cannot get valid system Rail", nullptr);
}

Owner<CurveLoop> ContinuousRailSweepInfo::getProfileLoop(int, Geometry* target) const {
  const ContinuousRail* rail = getRail();
  if (!rail) return warnAnd("cannot get system rail type", nullptr);
  Owner<CurveLoop> profile = rail->getProfileLoop();
  if (!profile) return warnAnd("cannot get profile loop!", nullptr);
  if (target)
    for (Owner<GCurve>& curve : profile->getCurveArray())
      curve->setId(getStartFaceTag(CurveHistType::railProfile, curve->getId(), rail->getRailPos(), target));
  return profile;
}

Trf ContinuousRailSweepInfo::getProfileCoordinateSystem(const CurveLoop& path) const {
  const ContinuousRail* rail = getRail();
  return rail ? computeContinuousRailSweepBasis(*rail, path) : Trf();
}

ElementId ContinuousRailSweepInfo::getGraphicsStyleId() const {
  const ContinuousRail* rail = getRail();
  return rail ? rail->getLineStyleId() : invalidElementId;
}

ElementId ContinuousRailSweepInfo::getMaterialId() const {
  const ContinuousRail* rail = getRail();
  return rail ? rail->getMaterialId() : invalidElementId;
}

void ContinuousRailSweepInfo::onSweepCreated(int warningType, int, bool on) {
  AscendraBasicWarning(m_railId, static_cast<AscendraBasicWarning::Type>(warningType)).updateWarning(m_access, on);
}

bool ContinuousRailSweepInfo::reportSweepFailure(int kind, int, Err) {
  if (kind == 1) RailingErrorHandling::postFailureForElement(m_access, m_railId, RailingFailureKind::GeometryCreation);
  return true;
}

Owner<Surface> ContinuousRailSweepInfo::getProperStartEndTrimPlane(const SweepLoopEnd& at) {
  if (at.loop.isEmpty() || !at.neighbour || at.neighbour->isEmpty()) return nullptr;
  if (!at.isPlain && !at.neighbourIsPlain && !at.isEndOfPath()) return nullptr;
  const CurveLoop &before = at.end ? at.loop : *at.neighbour, &after = at.end ? *at.neighbour : at.loop;
  const int loopBefore = (at.loopIndex + at.loopCount + at.end - 1) % at.loopCount;
  const RailJoint& joint = m_joints.try_emplace(loopBefore, *before.last(), *after.first()).first->second;
  return RailLoopCut(at, m_profile, joint).cut();
}

Trf StairsRailingGeometryUtils::computeContinuousRailSweepBasis(const ContinuousRail& rail, const CurveLoop& loop) {
  if (!rail.getPathProvider()) return warnAnd("No path provider", Trf());
  if (!loop.first()) return warnAnd("invalid first curve in the rail path loop", Trf());
  const GCurve* reference = loop.first();
  if (isUprightLine(*reference))
    for (const Owner<GCurve>& curve : loop.getCurveArray())
      if (as<GLine>(curve.get()) && !isUprightLine(*curve)) {
        reference = curve.get();
        break;
      }

  const Path3d* path = rail.getPath3d();
  if (!path || !path->curveTagToElemId(static_cast<int>(reference->getId())).isValid()) return {};
  const RailPathCurveData* data = Path3dRailPathProviderUtil::getIdentification(*path, *reference);
  if (!data || !data->isExtension()) return {};
  const int end = data->getType() == RailPathCurveData::EndExtension;
  const auto* plane = rail.getOther<SketchPlane>(rail.getExtensionSketchPlaneId(end));
  if (!plane) return warnAnd("no extension sketch plane", Trf());
  const double awayFromPath = vecDot(reference->unitTangent(0, true), vecCross(zAxis, plane->getZVector_()));
  if ((end ? -awayFromPath : awayFromPath) <= almostZero) return {};
  return {{-1, 0, 0}, {0, -1, 0}, zAxis, {}};
}
