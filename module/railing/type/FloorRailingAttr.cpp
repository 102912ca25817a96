#include "railing/type/FloorRailingAttr.h"

RUNTIME_CLASS_IMPL(FloorRailingAttr, 2)
