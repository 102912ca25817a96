#pragma once
#include <array>

#include "Orbisk/CurveLoop.h"
#include "Tarvek/CopyingOwner.h"
#include "frame/StairsEnumerations.h"

class LandingCurvesCreationParams;
struct LandingOffsets;
struct RunEndRecord;

// What an automatic landing reads of a run that it joins, in the run's own direction and place. The caller fills it.
struct RunAtLanding {
  CopyingOwner<GCurve> centerLine;                   // the path curve at the joined end
  CopyingOwner<GCurve> leftBoundary, rightBoundary;  // the boundary curves there; sketched runs only
  CopyingOwner<CurveLoop> firstRiser, lastRiser;     // sketched runs only
  double width = 0;                                  // feet
};

// One run at an automatic landing, as one walks over it: the previous run's curves end at the landing, the current
// run's start at it.
struct LandingRunData {
  using EndType = StairsComponentLogicJoinEndType::Enum;
  static constexpr int previousRun = 0, currentRun = 1;

  int runIndex = previousRun;
  EndType joinType = StairsComponentLogicJoinEndType::ET_Invalid;  // the end of the run that touches the landing
  double width = 0;                                                // at the landing
  double leftOffset = 0, rightOffset = 0;                          // of the landing's edges there, outwards
  CopyingOwner<GCurve> centerLine, leftBoundary, rightBoundary;
  CopyingOwner<CurveLoop> firstRiser, lastRiser;
  CopyingOwner<GLine> endTangentLine;  // in plan along the centre line's tangent, as long as its curve

  // The offsets and the run's transform come from the parameters. None without a usable centre line.
  static std::optional<LandingRunData> create(const LandingCurvesCreationParams& params, RunAtLanding run, int runIndex,
                                              EndType joinType);
  // A run still being drawn, its path starting at the landing.
  static std::optional<LandingRunData> create(const LandingCurvesCreationParams& params, const GCurve& pathCurve,
                                              double width, int runIndex, EndType joinType);

  // The end of a curve of this run at the landing.
  int endAtLanding() const { return runIndex == previousRun ? 1 : 0; }
  bool hasBoundaries() const { return leftBoundary && rightBoundary; }
  void takeOffsets(const LandingOffsets& offsets);
  // Left and right, at elevation 0; none when one cannot be made.
  std::optional<std::array<Owner<GCurve>, 2>> getOffsetBoundaryCurves() const;
  bool isArcRun() const;
  // Where the landing meets the run, in plan from left to right: the drawn riser, prolonged to the edges of the landing
  // that stand off from the run. Without a drawn riser, and with a straight one in their line, it is one line. Only the
  // lines that prolong it have ids, which are the same after every drag.
  OwnerArr<GCurve> makeEndLine(const RunEndRecord& end) const;

 private:
  bool makeEndTangentLine();
};
