#pragma once
#include "Tarvek/DebugModes.h"

namespace DebugModes {
extern DebugMode ForceVer8Railings;
extern DebugMode ForceVer9RailingsSketchMerge;
}  // namespace DebugModes
