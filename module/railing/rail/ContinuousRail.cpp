#include "railing/rail/ContinuousRail.h"

#include "Tarvek/ADDTable.h"

RUNTIME_CLASS_IMPL(ContinuousRail, 1, makeADDEntry("m_symbolId", &Self::m_symbolId),
                   makeADDEntry("m_systemGenerated", &Self::m_systemGenerated))
