#pragma once
#include <optional>

#include "Tarvek/Err.h"
#include "frame/StairsEnumerations.h"
#include "stairs/landing/LandingCurvesCreationParams.h"

class StairsLanding;
class StairsLogicJoin;
class StairsRun;

// A run and the end by which it joins a landing.
struct DrivingRun {
  const StairsRun* run = nullptr;
  StairsComponentLogicJoinEndType::Enum end = StairsComponentLogicJoinEndType::ET_Invalid;

  static DrivingRun of(const StairsLanding& landing, const StairsLogicJoin& join);
  // What the layout of the landing reads of it; none without a path.
  std::optional<RunAtLanding> read() const;
};

// The two runs between which an automatic landing lies, those of its first joins: one walks over it from the previous
// to the current one.
inline constexpr int numDrivingRuns = 2;
struct DrivingRuns {
  DrivingRun previous, current;
};

// The layout makes room for a third one too. Whatever else is joined takes the landing as it is.
inline constexpr int numRunsRead = 3;
