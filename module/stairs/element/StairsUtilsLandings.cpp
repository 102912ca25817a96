// Automatic landings between two runs.
#include "frame/Warn.h"
#include "stairs/component/StairsRunAndLanding.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/landing/DrivingRuns.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/run/StairsRun.h"

using JoinEnd = StairsComponentLogicJoinEndType;

namespace {
// The ends of a run that nothing joins yet.
struct FreeEnds {
  bool start, end;

  explicit FreeEnds(const StairsRun& run)
      : start(!run.getLogicJoinInfo().findAtEnd(JoinEnd::ET_RunStart)),
        end(!run.getLogicJoinInfo().findAtEnd(JoinEnd::ET_RunEnd)) {}
};

// On the bottom of its stairs a run needs no landing.
bool startsAbove(const StairsRun& run, const StairsElement* stairs) {
  return stairs && run.getMinHeight() - stairs->getStairsBottomElevation() > almostZero;
}

// Two runs of one stairs whose ends lie at one height.
bool areRunsValidToCreateAutomaticLanding(const DrivingRun& previous, const DrivingRun& current) {
  const auto isRunEnd = [](JoinEnd::Enum end) { return end == JoinEnd::ET_RunStart || end == JoinEnd::ET_RunEnd; };
  if (!isRunEnd(previous.end) || !isRunEnd(current.end)) return false;
  if (previous.end == JoinEnd::ET_RunStart && current.end == JoinEnd::ET_RunEnd)
    return warnAnd("unsupported situation", false);
  if (previous.run == current.run) return false;
  if (previous.run->getStairsId() != current.run->getStairsId() && !StairsUtils::allowLevelLandingCreation())
    return false;
  const auto elevation = [](const DrivingRun& at) {
    return at.end == JoinEnd::ET_RunStart ? at.run->getMinHeight() : at.run->getTopElevation();
  };
  return doublesAlmostEqual(elevation(previous), elevation(current));
}
}  // namespace

bool StairsUtils::canCreateAutomaticLanding(const StairsRun* run1, JoinEnd::Enum end1, const StairsRun* run2,
                                            JoinEnd::Enum end2) {
  const StairsElement* stairs = run1 && run2 ? run1->getStairs() : nullptr;
  if (!stairs || !getStairsLandingTypeId(stairs).isValid()) return false;
  const DrivingRun previous{run1, end1}, current{run2, end2};
  if (!areRunsValidToCreateAutomaticLanding(previous, current)) return false;
  const auto params = LandingCurvesCreationParams::create(run1, end1, run2, end2);
  return params &&
         !StairsLanding::calculateLandingBoundary(*params, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr);
}

bool StairsUtils::canCreateAutomaticLanding(const StairsRun* run1, const StairsRun* run2) {
  if (!run1 || !run2) return warnAnd("Bad arguments.", false);
  const FreeEnds free1(*run1), free2(*run2);
  const StairsElement* stairs = run1->getStairs();
  return (free1.end && free2.start &&
          canCreateAutomaticLanding(run1, JoinEnd::ET_RunEnd, run2, JoinEnd::ET_RunStart)) ||
         (free1.start && free2.end &&
          canCreateAutomaticLanding(run2, JoinEnd::ET_RunEnd, run1, JoinEnd::ET_RunStart)) ||
         (free1.start && free2.start && startsAbove(*run1, stairs) && startsAbove(*run2, stairs) &&
          canCreateAutomaticLanding(run1, JoinEnd::ET_RunStart, run2, JoinEnd::ET_RunStart)) ||
         (free1.end && free2.end && canCreateAutomaticLanding(run1, JoinEnd::ET_RunEnd, run2, JoinEnd::ET_RunEnd));
}

Arr<ElementId> StairsUtils::createAutomaticLanding(ADocument* document, StairsRun* run1, StairsRun* run2) {
  if (!run1 || !run2) return warnAnd("Bad arguments.", Arr<ElementId>());
  const double bottom = run1->getMinHeight(), top = run1->getTopElevation();
  if (!doublesAlmostEqual(run2->getMinHeight(), top) && !doublesAlmostEqual(run2->getTopElevation(), top) &&
      !doublesAlmostEqual(run2->getMinHeight(), bottom))
    return {};

  const FreeEnds free1(*run1), free2(*run2);
  const struct {
    bool applies;
    JoinEnd::Enum end1, end2;
    double elevation;
  } cases[] = {
      {free1.end && free2.start, JoinEnd::ET_RunEnd, JoinEnd::ET_RunStart, top},
      {free1.end && free2.end, JoinEnd::ET_RunEnd, JoinEnd::ET_RunEnd, top},
      {free1.start && free2.start && startsAbove(*run1, run1->getStairs()), JoinEnd::ET_RunStart, JoinEnd::ET_RunStart,
       bottom},
  };
  Arr<ElementId> ids;
  for (const auto& [applies, end1, end2, elevation] : cases) {
    if (!applies || !canCreateAutomaticLanding(run1, end1, run2, end2)) continue;
    StairsLanding* landing = StairsLanding::createAutomaticLanding(document, run1, run2, end1, end2);
    if (!landing) return warnAnd("create the automatic landing failed!", Arr<ElementId>());
    ids.append(landing->getId());
    landing->setBaseElevation_(elevation);
  }
  return ids;
}
