#include "frame/ModuleEntry.h"

#include <gtest/gtest.h>

#include "Tarvek/ADynamicLinkLibrary.h"

namespace {

TEST(ModuleEntry, BackgroundLoaderHearsOfLibrariesAboutToLoad) {
  struct Loader : TolvaneBackgroundLoaderInterface {
    void libraryIsNeeded(const char* fileName) override { needed += fileName; }
    std::string needed;
  } loader;
  const DelayLoadRecord record{"Drumvel.so"};

  EXPECT_EQ(delayLoadNotifyHook(libraryIsAboutToLoad, &record), nullptr);
  ADynamicLinkLibrary::setBackgroundLoader(&loader);
  EXPECT_EQ(delayLoadNotifyHook(libraryIsAboutToLoad + 1, &record), nullptr);
  EXPECT_EQ(loader.needed, "");
  EXPECT_EQ(delayLoadNotifyHook(libraryIsAboutToLoad, &record), nullptr);
  EXPECT_EQ(loader.needed, "Drumvel.so");
  ADynamicLinkLibrary::setBackgroundLoader(nullptr);
}

}  // namespace
