#include "railing/element/RailingSwitches.h"

namespace DebugModes {
DebugMode ForceVer8Railings("ForceVer8Railings", 3, "Disable all ver 9 railings behavior");
DebugMode ForceVer9RailingsSketchMerge("ForceVer9RailingsSketchMerge", 1,
                                       "Make new railing on stairs stairs to be merged if possible");
}  // namespace DebugModes
