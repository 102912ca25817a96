// Switches for the diagnosis of multistory stairs.
#include "Tarvek/DebugModes.h"
#include "stairs/element/StairsUtils.h"

namespace {
const DebugModes::DebugMode alignment("AllowAlignmentInMultistoryStairs", 1,
                                      "Allow stairs alignment when create/edit Multistory Stairs.");
const DebugModes::DebugMode levelLandings("AllowLevelLandingCreation", 1,
                                          "Allow users to create level landings in multistory stairs.");
const DebugModes::DebugMode multiSelection("ImprovedMultiSelectionForMS", 1,
                                           "When connecting levels for multistory stairs, user doesn't need to press "
                                           "control key to add levels.");
}  // namespace

bool StairsUtils::allowAlignmentInMultistoryStairs() { return alignment.isOn(); }
bool StairsUtils::allowLevelLandingCreation() { return levelLandings.isOn(); }
bool StairsUtils::improvedMultiSelection() { return multiSelection.isOn(); }
