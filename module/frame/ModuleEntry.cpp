#include "frame/ModuleEntry.h"

#include "Tarvek/ADynamicLinkLibrary.h"

constinit DllRoots ascendraRoots;

namespace {

constinit const DllStatics moduleStatics{"AscendraDB", &ascendraRoots};

// Made before all other objects of the module, and so destroyed after them.
struct SingletonTeardown {
  ~SingletonTeardown() { Singleton::_nukeAllFromOneDll(ascendraRoots); }
};
[[gnu::init_priority(101)]] const SingletonTeardown singletonTeardown;

}  // namespace

DebugModes::DebugMode DebugModes::ECO_AllowRunBottomLowerStairsBottom("ECO_AllowRunBottomLowerStairsBottom", 3, "");

int DllMain(void* module, int reason, void*) { return DllStatics::DllMainFunc(moduleStatics, module, reason); }

void* delayLoadNotifyHook(unsigned notification, const DelayLoadRecord* record) {
  if (notification == libraryIsAboutToLoad)
    if (auto* loader = ADynamicLinkLibrary::getBackgroundLoader()) loader->libraryIsNeeded(record->fileName);
  return nullptr;
}
