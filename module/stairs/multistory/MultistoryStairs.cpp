#include "stairs/multistory/MultistoryStairs.h"

#include "Tarvek/ADDTable.h"

RUNTIME_CLASS_IMPL(MultistoryStairs, 1)
