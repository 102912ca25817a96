#pragma once
#include "Tarvek/DebugModes.h"
#include "Tarvek/DllStatics.h"

// The anchor of the module's singletons. They go last when the module is unloaded, so that every other teardown may
// still use them.
extern DllRoots ascendraRoots;

namespace DebugModes {
// On: the bottom of a run may lie below the bottom of its stairs.
extern DebugMode ECO_AllowRunBottomLowerStairsBottom;
}  // namespace DebugModes

// What the loader of delayed imports tells about a library.
struct DelayLoadRecord {
  const char* fileName;
};
inline constexpr unsigned libraryIsAboutToLoad = 1;

extern "C" {
// The module's entry function; the reasons are those of DllStatics. The host calls it after the library is loaded, when
// all static registrations have run, and before it is unloaded. 0: the module must be unloaded again.
int DllMain(void* module, int reason, void* reserved);

// Tells the host's background loader which library is about to be loaded. Always null: the loader goes on as usual.
void* delayLoadNotifyHook(unsigned notification, const DelayLoadRecord* record);
}
