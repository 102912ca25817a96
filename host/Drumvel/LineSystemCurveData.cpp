/*
 * Registers the runtime class, which names no stored field of its own.
 */
#include "Drumvel/LineSystemCurveData.h"

#include "Tarvek/ADDTable.h"

RUNTIME_CLASS_IMPL(LineSystemCurveData, 1)
