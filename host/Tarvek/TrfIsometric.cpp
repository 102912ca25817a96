/*
 * Enters the record's only field, its transform, in the field table.
 */
#include "Tarvek/TrfIsometric.h"

#include "Tarvek/ADDTable.h"

RUNTIME_CLASS_IMPL(TrfIsometric, 1, makeADDEntry("trf", &Self::trf))
