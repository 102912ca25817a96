// How the support paths of runs and landings go on from one component to the next.
#include "TolvaneDB/GeomStep.h"
#include "curves/CurveHistTypes.h"
#include "frame/Warn.h"
#include "stairs/component/StairsRunAndLanding.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/run/StairsRun.h"

namespace {
// For states that should not occur: it warns and returns failed. Where the code returns
// ErrCode::failed directly, no warning is given.
constexpr auto fail = [](const char* text) { return warnAnd(text, ErrCode::failed, 5); };

// Where a path goes on: the component, the tag of its curve and the end at which that curve is
// entered, 0 for its start and 1 for its end. If the component stays null, the path simply stops
// there, which is not an error.
struct SupportPathEnd {
  const StairsRunAndLanding* component = nullptr;
  int tag = -1, end = -1;
};

// On that side of the run, at its start or its end.
Err findPathOfJoinedRun(const StairsRun& run, int side, bool atStart, SupportPathEnd& next) {
  const OwnerArr<CurveLoop>& loops = run.getAllSupportPathCurveLoops();
  // The side serves as an index, so a run without exactly one loop for each of its two sides has
  // nothing to go on with.
  if (loops.count() != 2) return ErrCode::ok;
  const auto& loop = loops[static_cast<std::size_t>(side)];
  const GCurve* curve = !loop ? nullptr : atStart ? loop->first() : loop->last();
  // At the start of the run the first curve is entered at its end 0, at the end of the run the
  // last one at its end 1.
  if (curve && curve->getId() != noCurveId) next = {&run, static_cast<int>(curve->getId()), atStart ? 0 : 1};
  return ErrCode::ok;
}

// Along the landing's boundary, or up or down the run whose riser comes next there.
Err findNextPathOfLanding(const StairsLanding& landing, int boundaryTag, int end, SupportPathEnd& next) {
  const int connected = landing.getConnectedCurveTag(boundaryTag, end);
  if (connected < 0) return ErrCode::failed;
  ElementId runId;
  bool atRunStart = false;
  if (landing.isRiserCrv(connected, &runId, &atRunStart)) {
    const auto* run = landing.getOther<StairsRun>(runId);
    // The side depends on both the end of the boundary curve and the end of the run. Leaving at
    // end 1 onto the start of a run gives side 1, onto the end of a run side 0; leaving at end 0
    // swaps the two.
    return run ? findPathOfJoinedRun(*run, atRunStart == (end == 1), atRunStart, next) : ErrCode::ok;
  }
  const int path = landing.getSupportPathTagOfEdge(connected);
  // Neighbouring edges follow head to tail, so leaving one at end 1 enters the next at end 0.
  if (path >= 0) next = {&landing, path, 1 - end};
  return ErrCode::ok;
}

Err findNextPathOfRun(const StairsRun& run, int tag, int end, SupportPathEnd& next) {
  // A neighbour within the same run comes first; only at the last curve of a side is the joined
  // component asked.
  if (const int adjacent = run.getAdjacentSupportGeomRefTag(tag, end); adjacent >= 0) {
    next = {&run, adjacent, 1 - end};
    return ErrCode::ok;
  }
  const GeomStep* paths = run.getSupportPathGStep();
  if (!paths) return fail("No support path gstep.");
  CurveHist history;
  if (paths->getCurveHistForIdAndType(tag, CurveHistType::runSupportPath, history) != ErrCode::ok)
    return ErrCode::failed;
  // The history leads from the path curve back to the boundary curve it was made from, and that
  // tells the side.
  const int side = run.getSideIdxFromBdryCrvTag(history.first);
  if (side != 0 && side != 1) return fail("Invalid side idx.");

  const StairsRunAndLanding* joined = run.getJoinedStairsComponent(end);
  // The side stays the same from run to run. Leaving at end 1 enters the other run at its start,
  // leaving at end 0 at its end.
  if (const auto* other = as<StairsRun>(joined)) return findPathOfJoinedRun(*other, side, end == 1, next);
  const auto* landing = as<StairsLanding>(joined);
  // A new landing has no edges yet, and one that was just joined has not found the riser of the run.
  if (!landing || !landing->dataAreReady()) return ErrCode::ok;
  int firstOfRiser = -1, lastOfRiser = -1;
  landing->getFromToIdxForRun(run.getId(), &firstOfRiser, &lastOfRiser);
  if (firstOfRiser < 0) return ErrCode::ok;
  int landingEnd = 0;
  // A landing path that meets the run directly is preferred to the way round by the riser.
  if (const int path = landing->getLandingSupportRefCrvTagJoinedToRun(run.getId(), side, &landingEnd); path >= 0) {
    next = {landing, path, landingEnd};
    return ErrCode::ok;
  }
  const int riser = landing->getRiserCrvTagJoinedToRunAtEnd(run.getId(), side, &landingEnd);
  if (riser < 0 || landingEnd < 0 || landingEnd > 1) return fail("Invalid landing riser curve tag/end idx.");
  // Without such a path, the search goes on from the riser's end on this side to the next boundary
  // curve. That may be the riser of another run, so the path can pass from run to run across the
  // landing.
  return findNextPathOfLanding(*landing, riser, landingEnd, next);
}
}  // namespace

// Every output may be null. Those given are written even on failure, then with null and -1,
// because next is filled only on the way to success. A null component with ok means that the path
// ends here.
Err StairsRunAndLanding::getLogicJoinedSupportCrvInfo(int tag, int end, const StairsRunAndLanding** pComp, int* pTag,
                                                      int* pEnd, const StairsSupport** pSupport) const {
  SupportPathEnd next;
  Err err = ErrCode::ok;
  CurveHist history;
  const GeomStep* paths = getSupportPathGStep();
  if (tag < 0 || end < 0 || end > 1)
    err = warnAnd("Invalid input.", ErrCode::badArgument, 5);
  else if (const auto* run = as<StairsRun>(this))
    err = findNextPathOfRun(*run, tag, end, next);
  else if (!paths)
    err = fail("No support path gstep.");
  else if (!(err = paths->getCurveHistForIdAndType(tag, CurveHistType::landingSupportPath, history)))
    err = findNextPathOfLanding(*as<StairsLanding>(this), history.first, end, next);

  if (pComp) *pComp = next.component;
  if (pTag) *pTag = next.tag;
  if (pEnd) *pEnd = next.end;
  if (pSupport) *pSupport = next.component ? next.component->getSupportFromTag(next.tag) : nullptr;
  return err;
}
