/*
 * Registers the fields of the annotation nodes, moves the nodes and measures points and texts.
 * Positions go through a transform as points, while directions go as vectors, without the shift,
 * and are brought back to unit length. Groups move their own point and leave their nodes to
 * GGroup; controls build on GControl in the same way.
 */
#include "Lumora/Annotations.h"

#include "Tarvek/ADDTable.h"
#include "Tarvek/Trf.h"
#include "Tarvek/Vectors.h"

RUNTIME_CLASS_IMPL(GPoint, 1, makeADDEntry("position", &Self::position))
RUNTIME_CLASS_IMPL(GText, 1, makeADDEntry("text", &Self::text), makeADDEntry("size", &Self::size),
                   makeADDEntry("viewScale", &Self::viewScale), makeADDEntry("position", &Self::position),
                   makeADDEntry("right", &Self::right), makeADDEntry("up", &Self::up),
                   makeADDEntry("fontId", &Self::fontId), makeADDEntry("align", &Self::align),
                   makeADDEntry("hasFixedScreenSize", &Self::hasFixedScreenSize),
                   makeADDEntry("widthFactor", &Self::widthFactor))
RUNTIME_CLASS_IMPL(GGTag, 1, makeADDEntry("modelTestPoint", &Self::modelTestPoint))
RUNTIME_CLASS_IMPL(GConditionInt, 1, makeADDEntry("type", &Self::type), makeADDEntry("comparison", &Self::comparison),
                   makeADDEntry("value", &Self::value))
RUNTIME_CLASS_IMPL(GConditionDir, 1, makeADDEntry("type", &Self::type), makeADDEntry("direction", &Self::direction),
                   makeADDEntry("flag", &Self::flag))
RUNTIME_CLASS_IMPL(GFilter, 1, makeADDEntry("intConditions", &Self::intConditions),
                   makeADDEntry("dirConditions", &Self::dirConditions))
RUNTIME_CLASS_IMPL(GScreenPlacer, 1, makeADDEntry("position", &Self::position), makeADDEntry("mode", &Self::mode))
RUNTIME_CLASS_IMPL(GControl, 1, makeADDEntry("position", &Self::position), makeADDEntry("command", &Self::command))
RUNTIME_CLASS_IMPL(GFlipControl, 1, makeADDEntry("direction", &Self::direction),
                   makeADDEntry("arrowStyle", &Self::arrowStyle), makeADDEntry("size", &Self::size),
                   makeADDEntry("size2", &Self::size2))
RUNTIME_CLASS_IMPL(GBiFlipControl, 1)
RUNTIME_CLASS_IMPL(GBitmap, 1, makeADDEntry("bitmapType", &Self::bitmapType))

Err GPoint::transform(const Trf& trf) {
  position = trf.transformPoint(position);
  return ErrCode::ok;
}

// The box has no extent, but still marks where the point lies.
Outline GPoint::computeOwnOutline(const Trf& placement) const {
  const XYZ placed = placement.transformPoint(position);
  return {placed, placed};
}

Err GText::transform(const Trf& trf) {
  position = trf.transformPoint(position);
  // Because the length is normalized, a transform that scales does not change the size of the
  // letters; a vector that collapses to zero stays zero.
  right = asUnitOrZero(trf.transformVector(right));
  up = asUnitOrZero(trf.transformVector(up));
  return ErrCode::ok;
}

// Estimates the box from the count of letters, without a font. Five letters of size 2 with width
// factor 1 give 0.6 * 1 * 2 * 5 = 6 wide and 2 high, drawn from the position along right and up.
Outline GText::computeOwnOutline(const Trf& placement) const {
  constexpr double widthOfLetter = 0.6;  // of its height
  // In UTF-8 the bytes that continue a character start with the bits 10. Skipping them counts a
  // two-byte letter once.
  const auto isFirstByte = [](char c) { return (c & 0xC0) != 0x80; };
  const auto letters = std::count_if(text.utf8().begin(), text.utf8().end(), isFirstByte);
  const XYZ width = right * (widthOfLetter * widthFactor * size * static_cast<double>(letters)), height = up * size;
  Outline box;
  // All four corners are placed, since under a rotation two opposite ones no longer span the box.
  for (const XYZ& corner : {position, position + width, position + height, position + width + height})
    box.grow(placement.transformPoint(corner));
  return box;
}

Err GGTag::transform(const Trf& trf) {
  // The test point is a field and no node of the group, so the group's transform would leave it
  // behind.
  modelTestPoint = trf.transformPoint(modelTestPoint);
  return GGroup::transform(trf);
}

Err GScreenPlacer::transform(const Trf& trf) {
  // As with GGTag, the group does not know of this point.
  position = trf.transformPoint(position);
  return GGroup::transform(trf);
}

// Also serves GBitmap, which has nothing further to move.
Err GControl::transform(const Trf& trf) {
  position = trf.transformPoint(position);
  return ErrCode::ok;
}

GFlipControl::GFlipControl(const XYZ& origin, const XYZ& direction, ElementId style, int command, int arrowStyle,
                           double size, double size2)
    : direction(direction), arrowStyle(arrowStyle), size(size), size2(size2) {
  // Position and command belong to the base, so they are assigned here and not in the initializer
  // list; the parameter hides the member command, hence this.
  position = origin;
  this->command = command;
  setGStyleId(style);
}

Err GFlipControl::transform(const Trf& trf) {
  direction = asUnitOrZero(trf.transformVector(direction));
  return GControl::transform(trf);
}
