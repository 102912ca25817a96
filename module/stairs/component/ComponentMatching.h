#pragma once
#include <optional>

#include "curves/DrawnCurves.h"
#include "stairs/component/StairsLogicJoin.h"

class FailureDefinitionId;
class StairsLanding;
class StairsRun;
class StairsRunAndLanding;

namespace DebugModes {
class DebugMode;
// On: components are neither joined by themselves nor are their joins checked.
extern DebugMode Stairs_DontSnapStairsComponent;
}  // namespace DebugModes

// Where runs and landings meet: an end of a run lies, at the landing's height, against one of its straight sides.

// In plan, and the distance of what cannot meet.
inline constexpr double joinDistance = drawingTolerance;
inline constexpr double noJoinDistance = 1e30;
constexpr bool isJoinDistance(double distance) { return distance <= joinDistance + almostZero; }

// From the end of the run to the nearest side, whose id `side` receives. With `onlyFree` ends and sides that are joined
// already are left out, with `wholeBoundary` the sides that are risers of runs count too.
double getRunEndToLandingDistance(const StairsRun* run, StairsLogicJoin::EndType end, const StairsLanding* landing,
                                  bool onlyFree, int* side, bool wholeBoundary);
// To one free side.
double getRunEndToLandingSideDistance(const StairsRun* run, StairsLogicJoin::EndType end, const StairsLanding* landing,
                                      int side);

struct RunLandingMatch {
  StairsRun* run = nullptr;
  StairsLanding* landing = nullptr;
  StairsLogicJoin::EndType runEnd = StairsComponentLogicJoinEndType::ET_Invalid;
  int landingSide = -1;
};
// The free end of the one and the free side of the other that meet; the run's start when both ends are equally near.
std::optional<RunLandingMatch> matchRunAndLanding(StairsRunAndLanding* a, StairsRunAndLanding* b);

// Whether the two still meet where they are joined; else the failure that says so.
bool isValidLogicJoin(const StairsRunAndLanding* a, StairsLogicJoin::EndType aEnd, const StairsRunAndLanding* b,
                      StairsLogicJoin::EndType bEnd, FailureDefinitionId* failureId);
