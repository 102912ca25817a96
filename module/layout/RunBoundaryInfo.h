#pragma once
#include "Lumora/GCurve.h"
#include "Tarvek/CopyingOwner.h"
#include "Tarvek/Set.h"

// A point beside a run, which keeps its place whatever length and width the run has.
struct PlaceBesideRun {
  static constexpr bool storedAsNumbers = true;
  double end = 0, treads = 0;  // so many behind the start (0) or the end (1) of the run line
  double side = 0, aside = 0;  // so far to the left of the run line (0), its left side (1) or its right one (-1)
};

// What a sketched stairs knows of one of its runs. Lengths in feet; the ids name sketch lines.
class RunBoundaryInfo {
  RUNTIME_RECORD(RunBoundaryInfo, NoBase)
 public:
  double m_actualTreadLength = 0;
  double m_runLength = 0;
  ElementId m_runId, m_leftBdryId, m_rightBdryId;
  Arr<ElementId> m_orderedRiserIds;
  // Centre line of the landing that follows the run.
  Arr<ElementId> m_landingCenterLineIds;
  Arr<CopyingOwner<GCurve>> m_landingCenterLine;
  double m_treadDepth = 0;  // of the stairs, which the run line follows
  // Start, middle and end of each line that follows the run line.
  crs::Map<ElementId, Arr<PlaceBesideRun>> m_linesBeside;
};

// Height and slope of the stringer along one sketch line, in place of those of the stairs.
class StringerCurveOverrides {
  RUNTIME_RECORD(StringerCurveOverrides, NoBase)
 public:
  double m_height = 0;
  int m_slopeType = 0;
  ElementId m_curveElemId;
};

namespace StairsStringerCurveUtils {
int findStringerCurveOverride(const Arr<StringerCurveOverrides>& overrides, ElementId line);  // -1 without one
// 11, and both outputs 0, without one. The outputs may be null.
Err getStringerCurveOverride(const Arr<StringerCurveOverrides>& overrides, ElementId line, int* slopeType,
                             double* height);
void setStringerCurveOverride(Arr<StringerCurveOverrides>& overrides, ElementId line, int slopeType, double height);
}  // namespace StairsStringerCurveUtils
