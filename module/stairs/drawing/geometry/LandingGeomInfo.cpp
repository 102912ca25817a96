/*
 * Supplies the drawing code with the shape of one landing, partly handed through from the element
 * and partly computed here. The constructor collects the closed supports, and these later widen
 * the boundary into an outline. That outline is closed, turned counterclockwise and numbered
 * before the outlines of joined runs are taken away from it. The face made from the result is
 * built on first demand and then kept, with the landing's top face as the fallback.
 */
#include "stairs/drawing/geometry/LandingGeomInfo.h"

#include "Orbisk/Face.h"
#include "curves/CurveLoopUtils.h"
#include "curves/cut/SubtractOutline.h"
#include "frame/Warn.h"
#include "stairs/drawing/geometry/RunGeomInfo.h"
#include "stairs/drawing/geometry/SupportGeomInfo.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/run/StairsRun.h"

using namespace StairsGRepUtils;

LandingGeomInfo::LandingGeomInfo(const StairsLanding& landing) : RunAndLandingGeomInfo(landing), m_landing(landing) {
  for (const Owner<CurveLoop>& path : landing.getAllSupportPathCurveLoops())
    for (Owner<SupportGeomInfo>& support : viewClosedSupports(path.get())) m_supports.append(std::move(support));
}

LandingGeomInfo::~LandingGeomInfo() = default;

const CurveLoop* LandingGeomInfo::getBoundaryCurves() const { return m_landing.getBoundaryCurvesRef(); }
const CurveLoop* LandingGeomInfo::getLandingPath() const { return m_landing.getLandingPath(); }
const Face* LandingGeomInfo::getTopFace() const { return m_landing.getTopFace(); }
double LandingGeomInfo::getBaseElevation() const { return m_landing.getBaseElevation(); }
bool LandingGeomInfo::isAutomaticLanding() const { return m_landing.getIsAutomatic(); }

// Inserts a line wherever a curve does not start where the one before it ends; for curve 0 that is
// the last one. With a gap before curve 2 the line takes index 2 and the curve moves to 3. The
// `i++` follows it there, so the next round goes on with 4.
static bool closeGapsByLines(CurveLoop& loop) {
  for (int i = 0; i < loop.numCurves(); ++i) {
    const GCurve *before = i == 0 ? loop.last() : loop.getCurve(i - 1), *curve = loop.getCurve(i);
    if (!before || !curve) return warnAnd("Invalid Curve.", false);
    if (vecDist(before->getEnd(1), curve->getEnd(0)) > vertexTolerance + almostZero)
      loop.insertBefore(i++, makeOwner<GLine>(before->getEnd(1), curve->getEnd(0)));
  }
  loop.updateOpenStatus();
  return !loop.isOpen();
}

// Null means that there is no boundary or that its gaps could not be closed.
Owner<CurveLoop> LandingGeomInfo::getOutlineLoops() const {
  if (!getBoundaryCurves()) return nullptr;
  Owner<CurveLoop> outline = widenBySupports(*getBoundaryCurves(), getSupportGeomInfos(), 1);
  outline->aggregateAdjacentCurves();
  outline->updateOpenStatus();
  if (outline->isOpen() && !closeGapsByLines(*outline)) return nullptr;
  makeCounterClockwise(*outline);
  // The ids continue from the outline into each run, so no two curves share one while the loops
  // are combined.
  CurveId nextId = numberCurves(*outline);
  for (const ElementId id : getLogicJoinedElemIds()) {
    const auto* run = m_landing.getOther<StairsRun>(id);
    Owner<CurveLoop> covered = run ? RunGeomInfo(*run).getOutlineLoops() : nullptr;
    if (!covered || covered->isOpen()) continue;
    // The run's outline has its own height; both loops must lie in one plane before one is
    // subtracted from the other.
    moveCurveLoopToElevation(covered.get(), getCurveLoopHeight(*outline));
    nextId = numberCurves(*covered, nextId);
    // If the subtraction yields nothing, the outline stays as it was and the next run is tried.
    if (Owner<CurveLoop> rest = subtractOutline(*outline, *covered)) outline = std::move(rest);
  }
  return outline;
}

const Face* LandingGeomInfo::getOutlineFace() const {
  if (m_outlineFace) return m_outlineFace.get();
  if (Owner<CurveLoop> outline = getOutlineLoops()) {
    // Subtracting runs may have left curves from several loops with scattered ids, so direction
    // and numbering are set again before the face is made.
    makeCounterClockwise(*outline);
    numberCurves(*outline);
    m_outlineFace = createFaceByCurveLoop(*outline);
  }
  // A failure is not remembered: the top face is returned, and the next call tries again. The
  // outline face belongs to this object, so the pointer must not outlive it.
  if (!m_outlineFace) return getTopFace();
  if (getTopFace()) m_outlineFace->setRenderStyleId(getTopFace()->getRenderStyleId());
  return m_outlineFace.get();
}
