/*
 * Registers the floor railing type, with upgrade_1_ as its step 1.
 */
#include "railing/type/FloorRailingAttr.h"

RUNTIME_CLASS_IMPL(FloorRailingAttr, 2, step(1, &Self::upgrade_1_))
