#pragma once
#include "frame/NotBuiltYet.h"

class ADocument;

namespace RailingUtils {

// Makes the type that new railings take.
inline void addDefaultNewRailingSystemType(ADocument*) { notBuiltYet("addDefaultNewRailingSystemType"); }

}  // namespace RailingUtils
