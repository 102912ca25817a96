/*
 * Registers the class with its category id as the stored field.
 */
#include "Drumvel/Mullion_OBSOLETE.h"

#include "Tarvek/ADDTable.h"

RUNTIME_CLASS_IMPL(Mullion_OBSOLETE, 1, makeADDEntry("m_categoryId", &Self::m_categoryId))
