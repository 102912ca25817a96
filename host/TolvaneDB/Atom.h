#pragma once
#include <compare>

#include "Tarvek/Arr.h"
#include "Tarvek/ElementId.h"

// Something that can change: a kind number, an element, and a third number (a step, a parameter, another element).
// The empty atom (kind 0) is ignored as a parent.
struct Atom {
  int kind = 0;
  ElementId id;
  std::int64_t third = -1;

  constexpr Atom() = default;
  constexpr Atom(int kind, ElementId id, std::int64_t third = -1) : kind(kind), id(id), third(third) {}
  constexpr Atom(int kind, ElementId id, ElementId third) : Atom(kind, id, third.asInteger64()) {}

  constexpr ElementId getOtherElementId() const { return ElementId(third); }
  constexpr auto operator<=>(const Atom&) const = default;
};

// The kinds that mean something to the host. All others are plain numbers between the steps of a module.
namespace AtomKind {
inline constexpr int element = 1;     // the element as a whole; computed by its finish
inline constexpr int appearance = 2;  // no work follows
inline constexpr int geomStep = 3;    // third = number of the step
inline constexpr int parameter = 4;   // third = parameter id
inline constexpr int curve = 12;      // the curve of a curve element
inline constexpr int curveEnd = 13;   // third = 0 or 1
inline constexpr int type = 18;
inline constexpr int levelHeight = 20;
inline constexpr int curveDriven = 26;  // touched with `curve`, unless the curve keeps its place in its sketch
inline constexpr int sketchPlane = 25;
inline constexpr int instanceMovedByUser = 31;
inline constexpr int path3d = 115;
inline constexpr int sketch = 140;
inline constexpr int allOfElement = 175;  // with third = 2, as a parent: the same as `element`
inline constexpr int solidsDone = 166;    // as a parent: every solid step of the element
inline constexpr int solidsDone2 = 578;   // the same
inline constexpr int redoGeometry = 577;  // an unlisted parent of every geometry step of the element
inline constexpr int editedByUser = 763;
inline constexpr int groupMembers = 986;
// Touched with `levelHeight`; while a stairs is edited, only at the end of that mode.
inline constexpr int levelHeightForStairs = 2020;
}  // namespace AtomKind
