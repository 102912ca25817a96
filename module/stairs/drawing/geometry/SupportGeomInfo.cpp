#include "stairs/drawing/geometry/SupportGeomInfo.h"

#include "Orbisk/Geometry.h"
#include "Orbisk/Relations.h"
#include "curves/CurveLoopCrossings.h"
#include "curves/CurveLoopUtils.h"
#include "curves/CutLineCrossings.h"
#include "curves/DrawnCurves.h"
#include "frame/Warn.h"
#include "stairs/drawing/StairsGRepUtils.h"
#include "stairs/drawing/geometry/RunGeomInfo.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/run/StairsRun.h"
#include "stairs/support/StairsSupport.h"
#include "stairs/support/StairsSupportGeomSteps.h"
#include "stairs/support/StairsSupportType.h"

using namespace StairsGRepUtils;

SupportGeomInfo::SupportGeomInfo(const StairsSupport& support) : StairsCompGeomInfo(support), m_support(support) {
  double lowest = 1e30;
  for (int i = 0; i < SupportBoundary::Total; ++i) {
    const CurveLoop* spatial = support.getBoundaryCurveLoop3d(i);
    if (!spatial || spatial->isEmpty()) continue;
    CurveLoopPair& side = m_sides[static_cast<std::size_t>(i)];
    side = {support.getBoundaryCurveLoop2d(i), spatial->copy()};
    if (side.first)
      for (const XYZ& end : getCurveLoopEndXYZs(*side.first)) lowest = std::min(lowest, end.z);
  }
  for (CurveLoopPair& side : m_sides)
    if (side.first) moveCurveLoopToElevation(side.first.get(), lowest);
}

ElementId SupportGeomInfo::getStairsId() const { return m_support.getHostStairsId(); }
const StairsRunAndLanding* SupportGeomInfo::getHostComponent() const { return m_support.getHostComponent(); }
int SupportGeomInfo::getSideIndex() const { return m_support.getSideIdxFromInternalPerspective(); }
bool SupportGeomInfo::isShort() const { return m_support.getIsShort(); }
bool SupportGeomInfo::hasType() const { return m_support.getStairsSupportType(); }
const CurveLoop* SupportGeomInfo::getSupportPathCurveLoop() const { return m_support.getSupportPathCurveLoop(); }

const StairsSupport* SupportGeomInfo::getJoinedSupportAtEnd(int end) const {
  return m_support.getNonShortJoinedSupportAtEnd(end).support;
}

bool SupportGeomInfo::isJoinedTo(ElementId supportId) const {
  return std::ranges::any_of(std::array{0, 1}, [&](int end) {
    const StairsSupport* joined = getJoinedSupportAtEnd(end);
    return joined && joined->getId() == supportId;
  });
}

bool SupportGeomInfo::climbsBackFrom(const SupportGeomInfo& joined) const {
  return std::ranges::any_of(std::array{0, 1}, [&](int end) {
    const JoinedSupport at = m_support.getNonShortJoinedSupportAtEnd(end);
    if (at.support != &joined.m_support) return false;
    const SupportCurveEnd own = m_support.getPathEnd(end), other = at.support->getPathEnd(at.end);
    return own.curve && other.curve && StairsSupportUtils::runsBack(own, other) &&
           own.opposite().point().z > other.opposite().point().z;
  });
}

StairsSupportTopsideSurfaceType::Enum SupportGeomInfo::getTopsideSurfaceType() const {
  const StairsSupportType* type = m_support.getStairsSupportType();
  return type ? type->getTopsideSurfaceType() : StairsSupportTopsideSurfaceType::Closed;
}

double SupportGeomInfo::getSupportTypeWidth() const {
  const StairsSupportType* type = m_support.getStairsSupportType();
  return type ? type->getWidth() : 0;
}

double SupportGeomInfo::getGapToHost() const {
  return m_support.isSideSupport() && !m_support.isOpenCarriage() ? m_support.getHorizontalOffset() : 0;
}

Owner<CurveLoop> SupportGeomInfo::getOutlineLoops() const {
  const auto plan = [&](SupportBoundary::Enum side) { return m_sides[side].first.get(); };
  return makeOutlineBetweenSides(plan(SupportBoundary::Left), plan(SupportBoundary::Right),
                                 plan(SupportBoundary::Front), plan(SupportBoundary::End));
}

Arr<const Face*> SupportGeomInfo::getUpwardFaces() const {
  Arr<const Face*> faces = StairsGRepUtils::getUpwardFaces(m_support.getGeometry());
  for (const int end : {0, 1})
    if (const StairsSupportJoinEndGStep* join = m_support.getSupportJoinEndGStep(end))
      std::erase_if(faces, [&](const Face* face) {
        FaceHist history;
        return join->getFaceHistForIdAndType(face->getTag(), FaceHistType::sameAs, history) == ErrCode::ok;
      });
  return faces;
}

Interval SupportGeomInfo::getElevations() const {
  if (const auto* landing = as<StairsLanding>(getHostComponent()))
    return {landing->getBaseElevation(), landing->getBaseElevation()};
  const auto* host = as<StairsRun>(getHostComponent());
  if (!host) return warnAnd("Unknown host for the support.", Interval());

  const RunGeomInfo run(*host);
  const Interval ofRun{run.getBottomElevation(), run.getTopElevation()};
  const CurveLoopPair& boundary = run.getBoundary(getSideIndex());
  const CurveLoop* side = m_sides[getSideFacingRun()].first.get();
  if (!isClosed() || !side || !boundary.isValid()) return ofRun;
  const Arr<CurveLoopPosition> common =
      collectIntersectionsOnCurveLoop(intersectCurveLoopsInPlan(*boundary.first, *side, true, true, true),
                                      *boundary.first)
          .onLoop;
  if (common.empty()) return ofRun;
  const auto first = liftPositionTo3DLoop(common.front(), *boundary.second);
  const auto last = liftPositionTo3DLoop(common.back(), *boundary.second);
  if (!first || !last) return ofRun;
  const double a = first->getPoint().z, b = last->getPoint().z;
  return {std::min(a, b), std::max(a, b)};
}

static bool supportLiesAlong(const SupportGeomInfo& support, const GCurve& curve, double elevation) {
  const CurveLoop *left = support.getLeftSideCurves().first.get(), *right = support.getRightSideCurves().first.get();
  if (!left || !right) return false;
  for (const CurveLoop* side : {left, right})
    for (const Owner<GCurve>& edge : copyCurveLoopAtElevation(*side, elevation)->relinquishCurves())
      if (edge && !findDrawnOverlaps(curve, *edge).empty()) return true;
  return false;
}

Owner<CurveLoop> widenBySupports(const CurveLoop& boundary, const Arr<const SupportGeomInfo*>& supports, int sign) {
  Owner<CurveLoop> widened = boundary.copy();
  if (supports.empty() || boundary.isEmpty()) return widened;
  const double elevation = getCurveLoopHeight(boundary);
  for (Owner<GCurve>& curve : widened->getCurveArray()) {
    double width = 0;
    for (const SupportGeomInfo* support : supports) {
      const double inner = support->getGapToHost(), outer = inner + std::abs(support->getSupportTypeWidth());
      if (!curve || outer <= width + almostZero) continue;
      const Owner<GCurve> edge = curve->offset(sign * inner);
      if (edge && supportLiesAlong(*support, *edge, elevation)) width = outer;
    }
    Owner<GCurve> moved = width > 0 ? curve->offset(sign * width) : nullptr;
    if (!moved) continue;
    moved->setId(curve->getId());
    curve = std::move(moved);
  }
  widened->trimCurvesToNbrs({.joinWhatCannotMeet = true}, nullptr, !boundary.isOpen());
  return widened;
}
