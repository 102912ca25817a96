// The paths along which the supports of a sketched run are swept.
#include "frame/Warn.h"
#include "stairs/component/StairsComponentElevationData.h"
#include "stairs/run/StairsRun.h"
#include "stairs/run/sketched/StairsSketchedRunCell.h"
#include "stairs/support/StairsSupportUtils.h"
#include "sweep/MiddleSweepPath.h"
#include "sweep/StringerSweepInfos.h"

namespace {

// The sketch line from which that curve of the boundary comes.
ElementId findSketchLine(const BoundaryChain& boundary, const GCurve& curve) {
  for (int i = 0; i < boundary.numSegments(); ++i)
    if (boundary.getCurve(i) && boundary.getCurve(i)->getId() == curve.getId())
      return ElementId(boundary.curveElems.getCurveData(i)->curveElemId());
  return invalidElementId;
}

// The boundary at the heights of the treads, and level where the user wants it so. The path is never swept, so that its
// information needs no profile.
Owner<StairsSweepPath> makeSideSupportSweepPath(const StairsRun& run, int side) {
  if (side != 0 && side != 1) return warnAnd("Invalid input.", nullptr);
  auto data = createSweepInfoData(run, side);
  if (!data) return warnAnd("Cannot create SweepInfoData.", nullptr);
  Owner<CurveLoop> loops[2];
  run.getLeftAndRightBndryCurves(loops[0], loops[1]);
  const StairsRunLayoutInfo& layout = run.getCompatibleCrvInfo();
  const BoundaryChain* boundary = side == 0 ? layout.getLeftBdryPtr() : layout.getRightBdryPtr();
  if (!boundary || !loops[side] || loops[side]->isEmpty()) return warnAnd("No boundary curve loop.", nullptr);

  auto path = makeOwner<StairsSweepPath>(makeOwner<StairsBoundarySweepInfo>(nullptr, std::move(*data)));
  for (const Owner<GCurve>& curve : loops[side]->getCurveArray()) {
    const ElementId line = curve ? findSketchLine(*boundary, *curve) : invalidElementId;
    if (!line.isValid()) return warnAnd("Invalid curve element id.", nullptr);
    path->getSweepInfo().setTagValue(curve->getId(), line);
    path->appendSegment(*curve);
  }
  const StairsComponentElevationData treads(run);
  path->initSegmentHeights(&treads);
  if (path->getHeightFlag()) warn("Boundary curve not split.", 5);
  path->applyFlatSlopeOption();
  return path;
}

}  // namespace

Err StairsSketchedRunCell::generateRunSupportPathCurveLoopOneSide(int side, Owner<CurveLoop>& loop) const {
  if (!getStairsRun()) return ErrCode::failed;
  const Owner<StairsSweepPath> path = makeSideSupportSweepPath(*getStairsRun(), side);
  if (!path) return ErrCode::ok;
  loop = makeOwner<CurveLoop>();
  for (const auto& segment : path->getSegments()) {
    Owner<GCurve> curve = StairsRailingGRepConstructionUtils::makeSweepSegment3DCurve(*segment);
    if (!curve) return warnAnd("No boundary curve.");
    loop->append(std::move(curve));
  }
  return ErrCode::ok;
}

// The first one lies next to the left side.
Err StairsSketchedRunCell::generateMiddleSupportPathLoop(GeomGenerator& generator, int count, int index,
                                                         Owner<CurveLoop>& loop) const {
  using namespace StairsRailingGRepConstructionUtils;
  if (!getStairsRun()) return ErrCode::failed;
  const Owner<StairsSweepPath> left = makeSideSupportSweepPath(*getStairsRun(), 0),
                               right = makeSideSupportSweepPath(*getStairsRun(), 1);
  const Owner<StairsSweepPath> path =
      left && right ? makeMiddleSupportSweepPath(nullptr, nullptr, *left, *right, index, count) : nullptr;
  if (!path) return ErrCode::ok;
  loop = makeOwner<CurveLoop>();
  for (const auto& segment : path->getSegments()) {
    Owner<GCurve> curve = makeSweepSegment3DCurve(*segment);
    if (!curve) return warnAnd("No boundary curve.");
    if (const Err err = appendMiddleSupportCurve(generator, index, std::move(curve), *loop, count)) return err;
  }
  return ErrCode::ok;
}
