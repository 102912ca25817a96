#include "railing/rail/ContinuousRailOverrides.h"

#include "Tarvek/ADDTable.h"

RUNTIME_CLASS_IMPL(ContinuousRailOverride, 1, makeADDEntry("m_bDeleted", &Self::m_bDeleted),
                   makeADDEntry("m_bLockToSystem", &Self::m_bLockToSystem))
RUNTIME_CLASS_IMPL(ContinuousRailSupportOverride, 1, makeADDEntry("m_dOffset", &Self::m_dOffset),
                   makeADDEntry("m_bLockToSystem", &Self::m_bLockToSystem),
                   makeADDEntry("m_bDeleted", &Self::m_bDeleted))
