#pragma once
#include "Orbisk/CurveLoop.h"
#include "Orbisk/Geometry.h"

class FailureDefinitionId;
class GGroup;
class StairsAttributes;
class StairsRailsWarningsTable;
class StairsSym_Legacy;
class Stairs_Legacy;

// The stringers of the oldest sketched stairs, which must have a symbol and a type. Feet.

// Of the side stringers in the plane of the sketch: left, then right; empty for a side without one. Each chain runs
// upstairs, and the far one begins and ends with the lines across.
struct StringerOutlines {
  std::array<OwnerArr<GCurve>, 2> boundarySide, farSide;
};
// None when a boundary cannot be offset.
std::optional<StringerOutlines> makeStringerOutlines(const Stairs_Legacy& stairs);

// The solids, and the outlines as hidden curves. `lastId` is where the running numbers of the other faces ended.
Err generateStringer(const Stairs_Legacy& stairs, Geometry& geometry, GGroup* curves, int lastId,
                     StairsRailsWarningsTable* warnings, FailureDefinitionId* failure);

// -- What the builders share
namespace OlderStringerWarning {
inline constexpr int frontProfileNotFollowed = 1, pieceMissing = 3;
}

struct StringerBuild {
  const Stairs_Legacy& stairs;
  const StairsSym_Legacy& symbol;
  const StairsAttributes& type;
  Geometry& target;
  StairsRailsWarningsTable* warnings;
  int version;
  double base, riserHeight, treadThickness;
  double thickness, height, carriage;
  ElementId style, material;
  int id;  // the running number of curves and faces

  CurveId nextId() { return static_cast<CurveId>(++id); }
  void setWarning(int index, bool on) const;
  bool hasSide(bool left) const;
};

// Copies that run upstairs, from the bottom.
CurveLoop getBoundaryChain(const StairsSym_Legacy& symbol, bool left);

// A rectangle that hangs from the corner against `up` and reaches along `across`; both have the lengths of its sides.
OwnerArr<CurveLoop> makeStringerSectionLoop(StringerBuild& build, const XYZ& corner, const XYZ& up, const XYZ& across);
