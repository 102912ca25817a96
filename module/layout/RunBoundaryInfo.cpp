#include "layout/RunBoundaryInfo.h"

#include "Tarvek/ADDTable.h"

RUNTIME_CLASS_IMPL(RunBoundaryInfo, 5, makeADDEntry("m_actualTreadLength", &Self::m_actualTreadLength),
                   makeADDEntry("m_runLength", &Self::m_runLength), makeADDEntry("m_runId", &Self::m_runId),
                   makeADDEntry("m_leftBdryId", &Self::m_leftBdryId),
                   makeADDEntry("m_rightBdryId", &Self::m_rightBdryId),
                   makeADDEntry("m_orderedRiserIds", &Self::m_orderedRiserIds),
                   makeADDEntry("m_landingCenterLineIds", &Self::m_landingCenterLineIds),
                   makeADDEntry("m_landingCenterLine", &Self::m_landingCenterLine))
RUNTIME_CLASS_IMPL(StringerCurveOverrides, 1, makeADDEntry("m_height", &Self::m_height),
                   makeADDEntry("m_slopeType", &Self::m_slopeType), makeADDEntry("m_curveElemId", &Self::m_curveElemId))

int StairsStringerCurveUtils::findStringerCurveOverride(const Arr<StringerCurveOverrides>& overrides, ElementId line) {
  const auto at = std::ranges::find(overrides, line, &StringerCurveOverrides::m_curveElemId);
  return at == overrides.end() ? -1 : static_cast<int>(at - overrides.begin());
}

Err StairsStringerCurveUtils::getStringerCurveOverride(const Arr<StringerCurveOverrides>& overrides, ElementId line,
                                                       int* slopeType, double* height) {
  const int index = findStringerCurveOverride(overrides, line);
  if (slopeType) *slopeType = index < 0 ? 0 : overrides[index].m_slopeType;
  if (height) *height = index < 0 ? 0 : overrides[index].m_height;
  return index < 0 ? ErrCode::missing : ErrCode::ok;
}

void StairsStringerCurveUtils::setStringerCurveOverride(Arr<StringerCurveOverrides>& overrides, ElementId line,
                                                        int slopeType, double height) {
  const int index = findStringerCurveOverride(overrides, line);
  StringerCurveOverrides& entry = index < 0 ? overrides.emplace_back() : overrides[index];
  entry.m_curveElemId = line;
  entry.m_slopeType = slopeType;
  entry.m_height = height;
}
