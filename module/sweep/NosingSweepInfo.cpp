#include "sweep/NosingSweepInfo.h"

#include "curves/CurveLoopUtils.h"
#include "curves/GeneratedIds.h"
#include "frame/StairsRailsWarningsTable.h"
#include "sweep/StairsSweepPath.h"

namespace {

// A sweep goes past a cylinder that is thin beside its profile.
bool meetsWholeProfile(const CylSurf& cylinder, const XYZ& point, const XYZ& pathTangent,
                       const ProfileBounds& profile) {
  const double axis = vecDot(cylinder.getBasePnt() - point, vecCross(pathTangent, zAxis));
  const auto isMet = [&](double x) { return std::abs(x - axis) < cylinder.getRadius() - vertexTolerance; };
  return isMet(profile.minX) && isMet(profile.maxX);
}

}  // namespace

NosingSweepInfo::NosingSweepInfo(const Surface* startSurface, const Surface* endSurface, const CurveLoop& profile,
                                 int firstCurveId, Geometry& target, ElementId materialId, bool isClosed)
    : m_target(target),
      m_surfaces{startSurface, endSurface},
      m_profile(profile),
      m_bounds(ProfileBounds::of(&profile)),
      m_firstCurveId(firstCurveId),
      m_materialId(materialId),
      m_isClosed(isClosed) {}

Owner<StairsSweepInfo> NosingSweepInfo::clone() const { return makeOwner<NosingSweepInfo>(*this); }

Owner<CurveLoop> NosingSweepInfo::getProfileLoop(int loopIndex, Geometry*) const {
  Owner<CurveLoop> profile = m_profile.copy();
  profile->setIsOpen(false);
  auto id = static_cast<CurveId>(loopIndex * getCurveIdsPerSegment() + m_firstCurveId);
  for (Owner<GCurve>& curve : profile->getCurveArray()) curve->setId(id++);
  return profile;
}

Owner<Surface> NosingSweepInfo::getProperStartEndTrimPlane(const SweepLoopEnd& at) {
  const Surface* surface = m_surfaces[at.end != 0];
  const GCurve* curve = StairsGRepUtils::getCurveLoopEndCurve(at.loop, at.end);
  if (!surface || !curve || !at.isEndOfPath()) return nullptr;
  const XYZ point = curve->getEnd(at.end);
  const SurfaceProjection foot = surface->projectPntToSurf(point);
  const XYZ normal = surface->evaluate(foot.uv).normal, tangent = curve->unitTangent(at.end, true);
  constexpr double flattestCap = 0.526783;  // the cosine between its normal and the path
  if (vecDist(foot.point, point) > vertexTolerance || std::abs(vecDot(normal, tangent)) < flattestCap) return nullptr;
  const auto* round = as<CylSurf>(surface);
  if (!round) return makeOwner<Plane>(point, normal);
  if (!meetsWholeProfile(*round, point, tangent, m_bounds)) return nullptr;

  constexpr double anyHeight = 100000;
  Envelope nearHalf;
  nearHalf.grow({foot.uv.u - pi / 2, foot.uv.v - anyHeight});
  nearHalf.grow({foot.uv.u + pi / 2, foot.uv.v + anyHeight});
  Owner<Surface> cylinder = surface->copy();
  cylinder->limitTo(nearHalf);
  return cylinder;
}

Err sweepNosingProfile(const CurveLoop& path, const NosingSweep& sweep, Geometry& target) {
  Geometry swept(target.getTessEpsCntrl());
  swept.setGeomGenerator(target.getGeomGenerator());
  StairsSweepPath sweepPath(makeOwner<NosingSweepInfo>(sweep.startSurface, sweep.endSurface, sweep.profile, 0, swept,
                                                       sweep.materialId, !path.isOpen()));
  sweepPath.appendCurveLoop(path);
  if (const Err err = sweepPath.makeSweepGeometry()) return err;
  target.transferContent(swept);
  return ErrCode::ok;
}

bool StairsRailingGRepConstructionUtils::sweepAndTrySafelyAddGeom(GeomGenerator* generator, CurveLoop& path,
                                                                  int curveType, unsigned curveIndex, double elevation,
                                                                  const NosingSweep& sweep, BooleanKind kind,
                                                                  int warningIndex, StairsRailsWarningsTable* warnings,
                                                                  Geometry& target) {
  assignGeomGeneratorCurveIds(generator, &path, curveType, curveIndex);
  StairsGRepUtils::moveCurveLoopToElevation(&path, elevation);
  Geometry swept(target.getTessEpsCntrl());
  swept.setGeomGenerator(target.getGeomGenerator());
  if (sweepNosingProfile(path, sweep, swept) == ErrCode::ok) {
    if (booleanSolidsAbsorbSecondOperand(target, swept, kind) == ErrCode::ok) return true;
    // A Boolean that fails leaves both bodies as they were.
    if (kind == BooleanKind::Union) {
      target.transferContent(swept);
      return true;
    }
  }
  if (warnings) warnings->setWarning(warningIndex, true);
  return false;
}
