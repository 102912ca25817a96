#pragma once
#include "curves/CurveLoopUtils.h"
#include "layout/StairsRunLayoutInfo.h"

class StairsRunAndLanding;

// Where risers meet the boundaries of a stairs. Parameters are raw; every output may be null where nothing else is
// said.
namespace StairsRailingGRepConstructionUtils {
// In parameters of the curve, on a circle the shorter way. `nearerEnd` gets 0 or 1, 0 when both are equally near.
double distanceToNearestEndParam(const GCurve& curve, double param, int& nearerEnd);

// On each side whose riser parameter is asked for: the meeting nearest to an end of the riser. 1, with the outputs
// untouched, when a side has none. Unless `bounded`, the riser reaches beyond its ends; `extend` then also finds where
// it touches the end of a boundary curve on its own carrier.
Err intersectRiserWithBoundaries(const GCurve* riserCurve, const Arr<BdryCurveInfo>& leftBoundary,
                                 const Arr<BdryCurveInfo>& rightBoundary, int* leftIndex, int* rightIndex,
                                 double* leftRiserParam, double* rightRiserParam, double* leftBoundaryParam,
                                 double* rightBoundaryParam, bool bounded, bool extend);

// Moves a place where a riser meets a boundary on to where the riser, moved up the run, meets it. The shift is
// negative. Where they do not meet the place stays and `found` is false.
Err findBackShiftedRiserIntersection(const RiserChain* riser, int* boundaryIndex, double* boundaryParam, double shift,
                                     bool firstSide, const BoundaryChain* boundary, bool goesUpstairs,
                                     const StairsRunAndLanding* run, bool& found);

struct SidePlace {
  int curve = 0;
  double param = 0;
  bool isMet = false;  // else the nearest place
};
// Where a riser that was moved up the run meets a side with that end. The side is given from the curve on which the
// riser ended, at `param`, upstairs; `upperEnd` says which end of its curves is the upper one.
SidePlace findMovedRiserUpTheSide(const GCurve& moved, int end, OwnerArr<GCurve> side, double param, int upperEnd);
}  // namespace StairsRailingGRepConstructionUtils
