#include "Tarvek/ADynamicLinkLibrary.h"

namespace {
TolvaneBackgroundLoaderInterface* backgroundLoader = nullptr;
}

TolvaneBackgroundLoaderInterface* ADynamicLinkLibrary::getBackgroundLoader() { return backgroundLoader; }
void ADynamicLinkLibrary::setBackgroundLoader(TolvaneBackgroundLoaderInterface* loader) { backgroundLoader = loader; }
