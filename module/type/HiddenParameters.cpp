/*
 * Hidden parameters show only while a debug mode is found and on; the element itself plays no
 * part.
 */
#include "type/HiddenParameters.h"

#include "Tarvek/DebugModes.h"

bool areHiddenParametersShown(const Element&) {
  const auto* mode = DebugModes::DebugMode::find("Stairs_ShowHiddenParameters");
  return mode && mode->isOn();
}
