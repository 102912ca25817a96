#include "designs/portraits/OpenBends.h"

#include "Lumora/CurveTools.h"
#include "Orbisk/Plane.h"
#include "Tarvek/Vectors.h"
#include "curves/DrawnCurves.h"
#include "railing/element/BaseRailing.h"
#include "railing/host/SketchOnStairs.h"
#include "railing/path/RailingSweepPath.h"
#include "railing/symbol/BaseRailingSym.h"
#include "stairs/component/StairsComponentElevationData.h"
#include "stairs/element/StairsElement.h"
#include "stairs/run/StairsRun.h"
#include "stairs/run/winder/StairsWinderRunCell.h"
#include "stairs/run/winder/WinderSupportPaths.h"
#include "stairs/support/StairsSupportUtils.h"
#include "sweep/StairsSweepPath.h"
#include "sweep/StringerSweepInfos.h"

namespace {

// The nosings that the curve crosses, and the places where it comes to the run or leaves it between two of them.
HeightLine findNosings(const StairsRun& run, const GCurve& curve) {
  const StairsComponentElevationData data(run);
  std::vector<TreadOutline> outlines;
  data.computeTreadOutlines(outlines);
  const TreadWalk treads(std::move(outlines));
  HeightLine nosings;
  for (const TreadWalk::Stay& stay : treads.findStays(curve)) {
    const auto progress = treads.findProgress(curve, stay);
    for (const int end : {0, 1}) {
      const double height =
          std::lerp(data.getRiserElevation(stay.tread), data.getRiserElevation(stay.tread + 1), progress[end]);
      if (height < run.getTopElevation() + almostZero)
        nosings.push_back({end ? stay.params.end : stay.params.start, height});
    }
  }
  std::ranges::sort(nosings, {}, &HeightKnot::height);
  const auto same = std::ranges::unique(nosings, doublesAlmostEqual, &HeightKnot::height);
  nosings.erase(same.begin(), same.end());
  if (!nosings.empty() && nosings.front().param > nosings.back().param) std::ranges::reverse(nosings);
  return nosings;
}

bool isOpen(HeightLine nosings, double slack, double moved) {
  const HeightLine bends = simplifyHeightLine(nosings, slack);
  for (HeightKnot& nosing : nosings)
    for (const double by : {-moved, moved}) {
      const double param = std::exchange(nosing.param, nosing.param + by);
      const HeightLine others = simplifyHeightLine(nosings, slack);
      nosing.param = param;
      if (!std::ranges::equal(bends, others, {}, &HeightKnot::height, &HeightKnot::height)) return true;
    }
  return false;
}

// By the ends of each curve of a side of a sketched run, when it is drawn so far beside its place.
std::vector<std::array<double, 2>> computeSideHeights(const StairsRun& run, int side, const XYZ& beside) {
  std::array<Owner<CurveLoop>, 2> sides;
  run.getLeftAndRightBndryCurves(sides[0], sides[1]);
  StairsSweepPath path(makeOwner<StairsBoundarySweepInfo>(nullptr, createSweepInfoData(run, side).value()));
  for (const Owner<GCurve>& curve : sides[side]->getCurveArray()) {
    Owner<GCurve> moved = curve->copy();
    moved->move(beside);
    path.appendSegment(*moved);
  }
  const StairsComponentElevationData treads(run);
  path.initSegmentHeights(&treads);
  std::vector<std::array<double, 2>> heights;
  for (const Owner<StairsSweepSegment>& segment : path.getSegments())
    heights.push_back({segment->getHeight(0), segment->getHeight(1)});
  return heights;
}

}  // namespace

OwnerArr<GCurve> findOpenBends(const BaseRailing& railing, double moved) {
  OwnerArr<GCurve> open;
  const StairsElement* stairs = railing.getHostingStairsElement();
  const RailingSweepPath* path = railing.getBaseRailingSym()->getRailingSweepPath();
  if (!stairs || !path) return open;
  const double slack = SketchOnStairs::nosingSlack * stairs->getActualRiserHeight();
  for (const Owner<RailingSweepSegment>& segment : path->getSegments()) {
    Owner<GCurve> curve = projectCurveOnToPlane(*segment->getFlatCurve(), Plane());
    const double byParam = moved / vecLength(curve->firstDerivative(curve->getEndParam(0)));
    const auto isOpenOver = [&](ElementId id) {
      const auto* run = stairs->getOther<StairsRun>(id);
      return run && isOpen(findNosings(*run, *curve), slack, byParam);
    };
    if (std::ranges::any_of(stairs->getStairsRunsAndLandings(), isOpenOver)) open.append(std::move(curve));
  }
  return open;
}

OwnerArr<GCurve> findOpenSupportPaths(const StairsRun& winder, double moved) {
  const double nearness = vertexTolerance + 5 * moved;  // a path that only rises steeply is no other one
  OwnerArr<GCurve> open;
  const auto addOthers = [&](const OwnerArr<GCurve>& path, const OwnerArr<GCurve>& other) {
    for (const Owner<GCurve>& curve : path) {
      const auto isSame = [&](const Owner<GCurve>& each) {
        return vecDist(each->getEnd(0), curve->getEnd(0)) < nearness &&
               vecDist(each->getEnd(1), curve->getEnd(1)) < nearness;
      };
      if (std::ranges::none_of(other, isSame)) open.append(projectCurveOnToPlane(*curve, Plane()));
    }
  };
  for (const int side : {0, 1}) {
    const bool isOuter = side == winder.getWinderRunCell()->whichSideIsWinderRunOuterSide();
    Arr<BoundaryCurveRiserInfo> curves;
    if (generateBoundaryCurveRiserInfos(winder, side, curves)) continue;
    const auto path = makeWinderSupportPath(curves, isOuter);
    for (int i = 0; path && i < path->count(); ++i)
      if (std::abs((*path)[i]->approxLength() - drawingTolerance) < moved)
        for (const int at : {i - 1, i, i + 1})
          if (path->isValidIndex(at)) open.append(projectCurveOnToPlane(*(*path)[at], Plane()));
    for (BoundaryCurveRiserInfo& curve : curves)
      for (BoundaryRiserPoint& riser : curve.risers)
        for (const double by : {-moved, moved}) {
          const BoundaryRiserPoint present = riser;
          riser.param = std::clamp(riser.param + by / vecLength(curve.boundaryCurve->firstDerivative(riser.param)),
                                   curve.boundaryCurve->getEndParam(0), curve.boundaryCurve->getEndParam(1));
          riser.point = atHeight(curve.boundaryCurve->evaluate(riser.param), riser.height);
          const auto other = makeWinderSupportPath(curves, isOuter);
          riser = present;
          if (path && other) addOthers(*path, *other), addOthers(*other, *path);
        }
  }
  return open;
}

OwnerArr<GCurve> findOpenSides(const StairsRun& sketchedRun, double moved) {
  const double nearness = vertexTolerance + 5 * moved;  // no more than a steep side rises over that
  std::array<Owner<CurveLoop>, 2> sides;
  sketchedRun.getLeftAndRightBndryCurves(sides[0], sides[1]);
  OwnerArr<GCurve> open;
  for (const int side : {0, 1}) {
    const auto heights = computeSideHeights(sketchedRun, side, {});
    std::vector<std::vector<std::array<double, 2>>> others;
    for (const XYZ& way : {XYZ(1, 0, 0), XYZ(-1, 0, 0), XYZ(0, 1, 0), XYZ(0, -1, 0)})
      others.push_back(computeSideHeights(sketchedRun, side, way * moved));
    for (std::size_t i = 0; i < heights.size(); ++i)
      if (std::ranges::any_of(others, [&](const auto& other) {
            return std::abs(other[i][0] - heights[i][0]) > nearness || std::abs(other[i][1] - heights[i][1]) > nearness;
          }))
        open.append(projectCurveOnToPlane(*sides[side]->getCurveArray()[i], Plane()));
  }
  return open;
}
