#pragma once
#include <optional>

#include "Tarvek/Err.h"
#include "frame/StairsEnumerations.h"
#include "stairs/landing/LandingCurvesCreationParams.h"

class StairsLanding;
class StairsRunAndLanding;

// A run and the end by which it joins a landing.
struct DrivingRun {
  const StairsRunAndLanding* run = nullptr;
  StairsComponentLogicJoinEndType::Enum end = StairsComponentLogicJoinEndType::ET_Invalid;

  // What the layout of the landing reads of it; none without a path.
  std::optional<RunAtLanding> read() const;
};

// The two runs between which an automatic landing lies: one walks over it from the previous to the current one.
struct DrivingRuns {
  DrivingRun previous, current;

  // Of the landing's first two joins.
  static std::optional<DrivingRuns> find(const StairsLanding& landing);
};

namespace StairsRunAndLandingUtils {
using EndType = StairsComponentLogicJoinEndType::Enum;

// The run from which one walks onto an automatic landing, or the one onto which one leaves it, and its end there.
const StairsRunAndLanding* getPrevOrNextRunFromAutomaticLanding(const StairsLanding* landing, bool previous,
                                                                EndType* end = nullptr);
// The same by the id of the line with which the user drags the landing's edge at that run. Every output may be null.
Err getConnectedRun(const StairsLanding* landing, int edgeCurveId, ElementId* runId, bool* previous, EndType* end);
// Of the curve in the landing's raw boundary over which that side face stands; -1.
int findCurveIndexInCurveLoopFromFaceTag(const StairsLanding* landing, int faceTag);
}  // namespace StairsRunAndLandingUtils
