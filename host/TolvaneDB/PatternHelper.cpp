#include "TolvaneDB/PatternHelper.h"

#include "Tarvek/ADDTable.h"

RUNTIME_CLASS_IMPL(PatternHelper, 0)
