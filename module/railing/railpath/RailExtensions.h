#pragma once
#include <functional>

#include "Orbisk/CurveLoop.h"
#include "frame/RailingEnumerations.h"

// How a rail goes on past the ends of its path. Lengths are in feet.
struct RailExtensionSettings {
  struct End {
    RailExtensionStyle::Enum style = RailExtensionStyle::None;
    double length = 0;  // of the level piece; without it the end gets nothing, unless it goes down a riser
    double trim = 0;    // off the outermost piece; a negative one lengthens it
  };
  std::array<End, 2> ends;
  double railingHeight = 0;
  double riserHeight = 0;  // by which the start first follows its slope
  double sideOffset = 0;   // to the wall, which lies to the right of the path
  bool flipSide = false;

  // Where a drop to the floor may end: on the host under a point, else at the bottom or top of a run.
  std::function<std::optional<XYZ>(const XYZ&)> hitHostBelow;
  Arr<double> runElevations;
};

namespace StairsRailingGeometryUtils {

// The id of a new curve at the start (0) or the end, from that of the path's first curve and the number of the piece:
// 0 down the slope, 1 level, 2 to the wall, floor or post, 3 back to the post.
using ExtensionIdGiver = std::function<CurveId(int end, CurveId firstCurve, int number)>;
// The pieces join the outer loops in the order in which they connect. 1 for an empty path.
Err addExtensionsToRailPath(OwnerArr<CurveLoop>& loops, const RailExtensionSettings& settings,
                            const ExtensionIdGiver& idOf = nullptr);

}  // namespace StairsRailingGeometryUtils
