#pragma once
#include "Tarvek/DebugModes.h"

namespace DebugModes {
extern DebugMode ForceVer8Railings;
extern DebugMode ForceVer9RailingsSketchMerge;
}  // namespace DebugModes

// While it is on, a railing whose sketch is being drawn is generated and shown already.
class RailingCreationOptions {
 public:
  static bool displayRailingSystemOnCreation() { return s_displayOnCreation; }
  static void enableDisplayRailingSystemOnCreation(bool on) { s_displayOnCreation = on; }

 private:
  static inline bool s_displayOnCreation = false;
};
