#pragma once
#include "Lumora/GCurve.h"
#include "Tarvek/CopyingOwner.h"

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
