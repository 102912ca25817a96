#pragma once

// Prepares libraries before somebody needs them.
class TolvaneBackgroundLoaderInterface {
 public:
  virtual void libraryIsNeeded(const char* fileName) = 0;

 protected:
  ~TolvaneBackgroundLoaderInterface() = default;
};

struct ADynamicLinkLibrary {
  // Null while the host loads nothing in the background.
  static TolvaneBackgroundLoaderInterface* getBackgroundLoader();
  static void setBackgroundLoader(TolvaneBackgroundLoaderInterface* loader);
};
