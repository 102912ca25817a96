#include "Corvast/MaterialElem.h"

#include "Tarvek/ADDTable.h"

RUNTIME_CLASS_IMPL(MaterialElem, 1, makeADDEntry("m_name", &Self::m_name))
