/*
 * Registers the stored fields of a riser's meeting with a boundary, and of the list of such
 * meetings.
 */
#include "layout/RiserIntersectionInfo.h"

#include "Tarvek/ADDTable.h"

RUNTIME_CLASS_IMPL(RiserIntersectionInfo, 0, makeADDEntry("boundaryParam", &Self::boundaryParam, Measure::Place),
                   makeADDEntry("boundarySegId", &Self::boundarySegId), makeADDEntry("riserIdx", &Self::riserIdx))
RUNTIME_CLASS_IMPL(RiserIntersectionInfos, 0, makeADDEntry("arr", &Self::arr))
