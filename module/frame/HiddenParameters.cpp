#include "frame/HiddenParameters.h"

#include "Tarvek/DebugModes.h"

static const DebugModes::DebugMode showHiddenParameters("Stairs_ShowHiddenParameters", 3,
                                                        "Show hidden internal parameters that are invisible to users.");

bool areHiddenParametersShown(const Element&) { return showHiddenParameters.isOn(); }
