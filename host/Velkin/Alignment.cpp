/*
 * Registers the runtime class of Alignment with no field entries of its own.
 */
#include "Velkin/Alignment.h"

#include "Tarvek/ADDTable.h"

RUNTIME_CLASS_IMPL(Alignment, 1)
