/*
 * Describes m_materials, the category table's one field, to its runtime class.
 */
#include "TolvaneDB/StyleSettings.h"

#include "Tarvek/ADDTable.h"

RUNTIME_CLASS_IMPL(CategoryTable, 1, makeADDEntry("m_materials", &Self::m_materials))
