#include "stairs/element/StairsElementPatternHelper.h"

#include "Tarvek/ADDTable.h"

RUNTIME_CLASS_IMPL(StairsElementPatternHelper, 0)
