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
