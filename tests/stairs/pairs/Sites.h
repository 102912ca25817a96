#pragma once
#include <array>
#include <functional>

#include "fixtures/House.h"

// An operation that answers with an error instead of an exception.
struct Refused {};

// What it sets is fixed when it is made, so that it means the same whatever came before.
struct Edit {
  const char* name;
  std::function<void()> apply;
};

// An impossible value that is taken back, or mended by a second one: what stands at the end is sound.
struct Detour {
  const char* name;
  std::function<void()> there, back;
  std::function<void()> alone = [] {};  // leads to the same end without passing through anything impossible
  bool givesLevels = false;
};

constexpr int numSites = 10, numEdits = 61, numDetours = 7;

// A finished stairs with railings from 0 to 10, with risers of 0.5 and treads of 1, and what may be done to it.
class Site {
 public:
  explicit Site(int shape);

  const char* name = "";
  ADocument document;
  ElementId ground, upper, roof, cellar, attic, sky, stairsId;
  Arr<ElementId> runs, landings;
  std::array<Edit, numEdits> edits;
  std::array<Detour, numDetours> detours;

 private:
  void build(int shape);
  ElementId addRun(const XYZ& from, const XYZ& to);
  void goOnAfter(const StairsRun& run, int numTreads);  // with a landing and a straight run
  std::array<Edit, numEdits> makeEdits();
  std::array<Detour, numDetours> makeDetours();

  StairsElement& stairs() const { return *document.get<StairsElement>(stairsId); }
  StairsRun& run(int i) const { return find<StairsRun>(runs[i]); }
  StairsLanding& landing() const { return find<StairsLanding>(landings.empty() ? invalidElementId : landings[0]); }
  template <class T>
  T& find(ElementId id) const {
    if (T* element = document.get<T>(id)) return *element;
    throw Refused();
  }
};
