#pragma once
#include <optional>

#include "Tarvek/Arr.h"
#include "Tarvek/Owner.h"
#include "curves/CurveLoopPosition.h"
#include "curves/CurveLoopRange.h"

class GLine;
struct CurveLoopPair;

// Where cut lines meet boundaries that are given as a plan loop and a 3D loop. Everything is found in plan and carried
// to the 3D loop along the vertical.

// Index of the position whose elevation is nearest, the first of equally near ones; -1 for an empty list.
int findPositionNearestElevation(const Arr<CurveLoopPosition>& positions, double elevation);

// The place above or below a position on the plan loop, on the curve of the same index of the 3D loop; of several turns
// of a helix the one nearest to one of its ends. A position beyond the plan curve's bounds may lie beyond those of the
// 3D curve.
std::optional<CurveLoopPosition> liftPositionTo3DLoop(const CurveLoopPosition& onPlanLoop, const CurveLoop& loop3D);

// On every turn of a helix. Positions that could not be lifted are left out.
struct LiftedPositions {
  Arr<CurveLoopPosition> positions;
  Arr<int> planIndexes;  // for each one, the index of the plan position it comes from
};
LiftedPositions liftPositionsTo3DLoop(const Arr<CurveLoopPosition>& onPlanLoop, const CurveLoop& loop3D);

// One crossing: its index among the plan positions and its place on the 3D loop.
struct LiftedCrossing {
  int planIndex = -1;
  CurveLoopPosition on3DLoop;
};
std::optional<LiftedCrossing> findPlanPositionNearestElevation(const Arr<CurveLoopPosition>& onPlanLoop,
                                                               const CurveLoop& loop3D, double elevation);

// The range over or under one of the pair's plan loop; not valid when an end has no counterpart.
CurveLoopRange liftRangeTo3DLoop(const CurveLoopRange& range, const CurveLoopPair& pair);

// The crossing of a loop with a boundary that lies nearest to the loop's height.
struct LoopPairCrossing {
  CurveLoopPosition onLoop, onPlanLoop, on3DLoop;
  Arr<CurveLoopPosition> allOn3DLoop;  // every crossing, along the loop
  int index = -1;                      // of this one among them
};
// A loop or boundary that is not bounded reaches beyond its ends and must be open.
std::optional<LoopPairCrossing> intersectLoopWithLoopPair(const CurveLoop& loop, const CurveLoopPair& pair,
                                                          bool loopBounded, bool pairBounded);

// The line cut or lengthened to both boundaries, in its own direction; none when it misses one.
Owner<GLine> trimCutLineToRunBoundaries(const GLine& line, const CurveLoopPair& first, const CurveLoopPair& second);

// The shape at that elevation with its first and last curve cut or lengthened, so that it runs from one boundary to the
// other; none when that is impossible.
Owner<CurveLoop> fitShapeToBoundaries(const CurveLoop& shape, double elevation, const CurveLoopPair& left,
                                      const CurveLoopPair& right);
