#pragma once
#include "Orbisk/CurveLoop.h"
#include "Tarvek/ElementId.h"

class ControlledDocAccess;
class GeomGenerator;

// A profile is a closed loop in the plane z = 0, in feet: x runs across the path, y up. Null is "no profile".

struct ProfileBounds {
  double minX = 0, maxX = 0, minY = 0, maxY = 0;

  static ProfileBounds of(const CurveLoop* profile);  // all 0 without a profile
  double width() const { return maxX - minX; }
  double height() const { return maxY - minY; }
  double size() const { return std::max(width(), height()); }
};

// Lines through the corners and back to the first, with ids that count up from `firstId`.
Owner<CurveLoop> makePolygonProfile(std::initializer_list<UV> corners, CurveId firstId = 0);

namespace StairsRailingGeometryUtils {
// Hangs below its origin, centred, clockwise. Ids 0 to 3, from the top edge.
Owner<CurveLoop> makeRectangularProfileLoop(double width, double height);
// The first loop of a family symbol, clockwise; none unless it is closed and valid.
Owner<CurveLoop> getProfileLoopFromProfileFamily(const ControlledDocAccess& access, ElementId symbolId);
// The first loop of a sketch in the coordinates of its plane, as it was drawn.
Owner<CurveLoop> getProfileLoopFromSketch(const ControlledDocAccess& access, ElementId sketchId);

Err getProfileLoopSize(const CurveLoop* loop, double* width, double* height);
bool isCircularProfileLoop(const CurveLoop* loop);
bool isSquareProfileLoop(const CurveLoop* loop);
bool hasFlatSides(const CurveLoop& profile);  // on the left and on the right
// Multiplies coordinate 0, 1 or 2. Every curve becomes its chord.
void scaleProfileLoop(Owner<CurveLoop>& loop, int axis, double factor);

constexpr double positiveOrDefaultLength(double value) { return value > 0 ? value : vertexTolerance; }
}  // namespace StairsRailingGeometryUtils

// The profiles of stairs parts. Triangles have the ids 0 to 2.
namespace StairsRailingGRepConstructionUtils {
// The wedge behind a slanted riser, which hangs down by thickness - previousThickness - riserHeight.
Owner<CurveLoop> makeFillerProfileLoop(double thickness, double previousThickness, double riserHeight, double slant);
Owner<CurveLoop> makeSlantProfileLoop(double depth, double slant);
// The same below a nosing profile that reaches down to the point; none when that covers the whole depth.
Owner<CurveLoop> makeSlantedTreadProfileLoop(const CurveLoop* treadLoop, const XYZ& point, double depth, double slant);
// To the left of and below its origin, with ids from the generator.
Owner<CurveLoop> makeStringerProfileLoop(GeomGenerator* generator, double width, double depth, unsigned index);
}  // namespace StairsRailingGRepConstructionUtils
