// How the support paths of runs and landings go on from one component to the next.
#include "Tarvek/DebugLog.h"
#include "TolvaneDB/GeomStep.h"
#include "curves/CurveHistTypes.h"
#include "stairs/component/StairsRunAndLanding.h"

namespace {
constexpr auto fail = [](const char* text) { return dbgWarnAnd(ErrCode::failed, __FILE__, __LINE__, text, 5); };
}  // namespace

Err StairsRunAndLanding::getLogicJoinedSupportCrvInfo(int tag, int end, const StairsRunAndLanding** pComp, int* pTag,
                                                      int* pEnd, const StairsSupport** pSupport) const {
  SupportPathEnd next;
  Err err = ErrCode::ok;
  CurveHist history;
  const GeomStep* paths = getSupportPathGStep();
  if (tag < 0 || end < 0 || end > 1)
    err = dbgWarnAnd(ErrCode::badArgument, __FILE__, __LINE__, "Invalid input.", 5);
  else if (isRun())
    err = findNextPathOfRun(tag, end, next);
  else if (!paths)
    err = fail("No support path gstep.");
  else if (!(err = paths->getCurveHistForIdAndType(tag, CurveHistType::landingSupportPath, history)))
    err = findNextPathOfLanding(history.first, end, next);

  if (pComp) *pComp = next.component;
  if (pTag) *pTag = next.tag;
  if (pEnd) *pEnd = next.end;
  if (pSupport) *pSupport = next.component ? next.component->getSupportFromTag(next.tag) : nullptr;
  return err;
}

Err StairsRunAndLanding::findNextPathOfRun(int tag, int end, SupportPathEnd& next) const {
  if (const int adjacent = getAdjacentSupportGeomRefTag(tag, end); adjacent >= 0) {
    next = {this, adjacent, 1 - end};
    return ErrCode::ok;
  }
  const GeomStep* paths = getSupportPathGStep();
  if (!paths) return fail("No support path gstep.");
  CurveHist history;
  if (paths->getCurveHistForIdAndType(tag, CurveHistType::runSupportPath, history) != ErrCode::ok)
    return ErrCode::failed;
  const int side = getSideIdxFromBdryCrvTag(history.first);
  if (side != 0 && side != 1) return fail("Invalid side idx.");

  const StairsRunAndLanding* joined = getJoinedStairsComponent(end);
  if (!joined) return ErrCode::ok;
  if (joined->isRun()) return joined->findPathOfJoinedRun(side, end == 1, next);
  int landingEnd = 0;
  if (const int path = joined->getLandingSupportRefCrvTagJoinedToRun(getId(), side, &landingEnd); path >= 0) {
    next = {joined, path, landingEnd};
    return ErrCode::ok;
  }
  const int riser = joined->getRiserCrvTagJoinedToRunAtEnd(getId(), side, &landingEnd);
  if (riser < 0 || landingEnd < 0 || landingEnd > 1) return fail("Invalid landing riser curve tag/end idx.");
  return joined->findNextPathOfLanding(riser, landingEnd, next);
}

// Along the landing's boundary, or up or down the run whose riser comes next there.
Err StairsRunAndLanding::findNextPathOfLanding(int boundaryTag, int end, SupportPathEnd& next) const {
  const int connected = getConnectedCurveTag(boundaryTag, end);
  if (connected < 0) return ErrCode::failed;
  ElementId runId;
  bool atRunStart = false;
  if (isRiserCrv(connected, &runId, &atRunStart, nullptr)) {
    const auto* run = getOther<StairsRunAndLanding>(runId);
    return run && run->isRun() ? run->findPathOfJoinedRun(atRunStart == (end == 1), atRunStart, next) : ErrCode::ok;
  }
  const GeomStep* paths = getSupportPathGStep();
  if (!paths) return ErrCode::failed;
  const int path = paths->getCurveId({CurveHistType::landingSupportPath, connected});
  if (path >= 0) next = {this, path, 1 - end};
  return ErrCode::ok;
}

// Of this run, on that side, at its start or its end.
Err StairsRunAndLanding::findPathOfJoinedRun(int side, bool atStart, SupportPathEnd& next) const {
  if (m_oSupportPathCurveLoops.count() != 2) return ErrCode::ok;
  const auto& loop = m_oSupportPathCurveLoops[static_cast<std::size_t>(side)];
  const GCurve* curve = !loop ? nullptr : atStart ? loop->first() : loop->last();
  if (curve && curve->getId() != noCurveId) next = {this, static_cast<int>(curve->getId()), atStart ? 0 : 1};
  return ErrCode::ok;
}
