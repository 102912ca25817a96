/*
 * Defines the runtime classes of the two element-naming parameter definitions.
 */
#include "TolvaneDB/ParamDefCombo.h"

#include "Tarvek/ADDTable.h"

RUNTIME_CLASS_IMPL(ParamDefCombo, 1)
RUNTIME_CLASS_IMPL(ParamDefBrowseEdit, 1)
