#pragma once
#include <array>
#include <optional>

#include "Tarvek/Arr.h"
#include "Tarvek/XYZ.h"
#include "frame/StairsEnumerations.h"

class CurveLoop;
class GArc;
class GLine;

// The shape of the line that a plan draws along a stairs, and the places of what sits on it. Loops lie level. End 0 is
// the start of a loop, end 1 its end.
namespace WalkingLine {

// The path of a run, and the same at its offset.
struct OffsetRunPath {
  const CurveLoop* original;
  Owner<CurveLoop> offset;
};
// The path over a landing at the same offset, with its ends on those of the runs. Between more than two runs it stays.
Owner<CurveLoop> connectLandingPathToRunPaths(const CurveLoop& landingPath, const std::vector<OffsetRunPath>& runs,
                                              double offset);

// Neighbouring lines meet in a sharp corner or an arc of that radius, in place of the arcs that lay between them. A
// copy where that cannot be.
Owner<CurveLoop> applyLineShapeAtCorner(const CurveLoop& loop, LineShape::Enum shape, double radius);
// Rounds the corner, more tightly when a line is too short, and shortens the lines to the arc. None leaves them.
Owner<GArc> createCornerArc(GLine& line1, GLine& line2, double radius);

// The level unit vector out of the loop at an end: along the chord of that length, or the tangent without one.
XYZ getSymbolDirection(const CurveLoop& loop, int end, double size);
// The ends of the nosing to which the wings of an arrow reach: the nearest that does not pass through its tip.
std::optional<std::array<XYZ, 2>> getFullStepArrowEnd(const Arr<const CurveLoop*>& nosings, const CurveLoop& loop,
                                                      const XYZ& tip, int end);
// The point of the nosing that lies square to the middle of its chord.
XYZ getTextAnchorOnNosing(const CurveLoop& nosing, const XYZ& viewDirection);

}  // namespace WalkingLine
