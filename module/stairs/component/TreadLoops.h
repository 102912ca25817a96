#pragma once
#include "layout/StairsRunLayoutInfo.h"

class CurveLoop;
class GapTagHelper;
class GeomGenerator;
class StairsRunAndLanding;

// Outlines of treads in plan, counter-clockwise: down the left boundary, along the front riser, up the right boundary
// and back along the back riser. Positive offsets move a curve outwards.
//
// A curve's id tells its side: by the generator's key (curve type, side, index, position of the front riser), without a
// generator by side + 10 * index. The sides are those of StairsLoopCurveType; on a mirrored run left and right change
// places.
namespace StairsRailingGRepConstructionUtils {
using RiserIterator = StairsRunLayoutInfo::RiserIterator;

// A whole riser.
Err addBoundaryChainToLoop(const CurveChain* chain, CurveLoop* loop, GeomGenerator* generator, int curveType,
                           bool frontRiser, bool reversed, double offset, int subIndex = -1);
// A piece of a boundary, in either direction; the extension comes before or after it, at its height. With
// `extensionFirst` it is the left side.
Err addBoundaryChainPartToLoop(const CurveChain* chain, CurveLoop* loop, GeomGenerator* generator, int curveType,
                               bool extensionFirst, int startIndex, double startParam, int endIndex, double endParam,
                               double offset, int subIndex = -1, const CurveLoop* extension = nullptr);

// The tread between two risers of the layout. The back riser moves up the run by the shift; with a run the boundaries
// follow it into the component above. With `trim` the curves are made to meet, and the helper, which may be null, names
// the lines that close gaps. Too short curves give a warning with the run. After an error the loop holds what was done.
Err makeComponentTreadLoopFromLayout(GeomGenerator* generator, int curveType, CurveLoop* loop,
                                     const StairsRunLayoutInfo& layout, const RiserIterator& frontRiser,
                                     const RiserIterator& backRiser, double frontRiserOffset, double backShift,
                                     const GapTagHelper* gapTags, const StairsRunAndLanding* run,
                                     double firstBoundaryOffset, double secondBoundaryOffset, bool trim);
Err makeComponentTreadLoop(CurveLoop* loop, const StairsRunLayoutInfo& layout, const RiserIterator& frontRiser,
                           const RiserIterator& backRiser);
}  // namespace StairsRailingGRepConstructionUtils
