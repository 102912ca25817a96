// Railings break at the cut line of the sketched stairs or ramp on which they stand.
#include "curves/CurveLoopUtils.h"
#include "frame/Warn.h"
#include "legacy/drawing/SidesOfCutLine.h"
#include "legacy/stairs/OldStairsRailingHostHelper.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "legacy/symbol/StairsSym_Legacy.h"
#include "railing/drawing/RailCutting.h"
#include "railing/drawing/RailingCuttingParams.h"
#include "railing/element/BaseRailing.h"
#include "railing/type/BaseRailingAttr.h"
#include "sweep/HeightLine.h"
#include "sweep/SweepCurves.h"

namespace {

// On the slope over the risers; landings are level.
SideAtCutLine makeSideAtCut(const Stairs_Legacy& stairs, const PlanCutLine& cut, bool left) {
  // Cuts the boundary at the risers and at the end of the cut line, and pairs each level piece
  // with a sloped copy. The pieces run upstairs, as do the ways measured along them.
  const StairsSym_Legacy& symbol = *stairs.getStairsSym_Legacy();
  const Arr<BdryCurveInfo>& boundary = symbol.getBoundary(left);
  const BoundaryPlace& end = left ? cut.left : cut.right;
  std::vector<BoundaryPlace> places{end};
  HeightLine slope;
  const auto isFlat = [&](int tread) {
    const OwnerArr<StairsTreadInfo>& treads = symbol.getStairsTreadInfos();
    return treads.isValidIndex(tread) && treads[static_cast<std::size_t>(tread)]->m_runType == StairsRunInfoType::Flat;
  };
  for (int i = 0; const IntStairInfo* riser = symbol.getRiserByNum(i); ++i) {
    places.push_back(riser->getPlace(left));
    const double way = measureWayTo(boundary, places.back());
    // Repeats the last height at this riser, so that the line runs level over the landing and then
    // steps up. The test for i comes first because the slope is still empty at the first riser.
    if (i > 0 && isFlat(i - 1)) slope.push_back({way, slope.back().height});
    slope.push_back({way, stairs.getHeightAtRiserNew(i)});
  }
  CurveLoopPair side(makeOwner<CurveLoop>(), makeOwner<CurveLoop>());
  int numBefore = 0;
  const double wayToEnd = measureWayTo(boundary, end);
  // The boundary is stored from the top down, so the walk from the last index starts at the foot.
  for (int i = boundary.count(); i-- > 0;) {
    const GCurve& curve = *boundary[i].m_pCurve;
    std::vector<double> params{curve.getEndParam(0), curve.getEndParam(1)};
    for (const BoundaryPlace& place : places)
      if (place.index == i && curve.isParamWithin(place.param)) params.push_back(place.param);
    std::ranges::sort(params);
    for (std::size_t k = 1; k < params.size(); ++k) {
      // A riser at the end of a curve, or just where the cut line ends, gives the same param twice
      // and no piece.
      if (params[k] - params[k - 1] < almostZero) continue;
      Owner<GCurve> piece = curve.copy();
      piece->boundCurve(params[k - 1], params[k]);
      // The heights are read just inside both ends. Where the slope steps at one place, each piece
      // thus gets the height on its own side of the step.
      const double from = measureWayTo(boundary, {i, params[k - 1]}), to = measureWayTo(boundary, {i, params[k]});
      // About a post it climbs several risers at one place.
      Owner<GCurve> rising = StairsStringerRailUtil::makeSlopedCurve(
          piece.get(), getHeightAt(slope, from + vertexTolerance), getHeightAt(slope, to - vertexTolerance));
      if (!rising) continue;
      side.first->append(std::move(piece));
      side.second->append(std::move(rising));
      // The end of the line is itself a place to cut, so a piece lies wholly on one side and its
      // middle can decide.
      numBefore += (from + to) / 2 < wayToEnd;
    }
  }
  // Names the last piece before the cut and the end of it: 3 pieces before give index 2 and 1.
  // With none before, it is the start of piece 0.
  return {std::move(side), std::max(numBefore - 1, 0), numBefore > 0 ? 1. : 0.};
}

}  // namespace

Err OldStairsRailingHostHelper::getCuttingParams(const DBViewPlan& view, const BaseRailing& railing,
                                                 double maxRailOffset, Owner<RailingCuttingParams>& params) const {
  const Stairs_Legacy* stairs = getLegacyStairs();
  if (!stairs) return warnAnd("Invalid argument : pStairs");
  std::optional<PlanCutLine> cut = computeSharedCutline(*stairs, view, {.withNormals = true, .cutsRamp = true});
  if (!cut || !railing.getBaseRailingAttr()) return ErrCode::failed;

  const double bottom = stairs->getMinHeight(), height = stairs->getHeight();
  auto made = makeOwner<RailingCuttingParams>();
  made->cutPlaneHeight = cut->cutElevation;
  int instanceNumber = 1;
  made->elevationOffset = getAdjustedElevationOffset(*stairs, cut->cutElevation, &instanceNumber);
  // The cut height is measured without the offset of its flight: a cut at 24 with an offset of 20
  // gives 4.
  const double cutHeight = cut->cutElevation - made->elevationOffset;
  const auto makeSide = [&] {
    return RailingCutLevelParams{.instanceNumber = instanceNumber,
                                 .railHeight = bottom + height + railing.getBaseRailingAttr()->getTopRailHeight(),
                                 .elevationOffset = made->elevationOffset,
                                 .baseElevation = bottom,
                                 .cutHeight = cutHeight};
  };
  if (cut->isBelowCut) {
    RailingCutLevelParams& whole = made->top.emplace(makeSide());
    // The whole flight is one lower, and its cut height grows by what the offset loses. With a
    // height of 10, offset 20 and cut height 4 become 10 and 14, still 24 together.
    if (instanceNumber > 1) {
      whole.cutHeight += height;
      whole.elevationOffset -= height;
    }
  }
  if (cut->isCut) {
    RailingCutLevelParams& broken = made->bottom.emplace(makeSide());
    if (stairs->isARamp()) broken.cutHeight += height;
    if (cut->group) {
      broken.railHeight = updateCutlineHeight(*stairs, bottom, cut->left, false) - stairs->getRiserHeight();
      // Changes the curves of the group, so it must come before the two loops are made from them.
      boundGroupCurvesOfCategory(*stairs->getDocument(), *cut->group, correctRailOffset(maxRailOffset));
      Owner<CurveLoop> drawn = makeLoopFromCutlineGroup(cut->group.get(), false),
                       extended = makeLoopFromCutlineGroup(cut->group.get());
      if (!drawn || !extended) return ErrCode::failed;
      broken.cutLoops.emplace_back(
          StairsRunCutLines({std::move(drawn),
                             std::move(extended),
                             {makeSideAtCut(*stairs, *cut, true), makeSideAtCut(*stairs, *cut, false)}}));
      // Takes the cut height as first computed, without the height added for a ramp.
      broken.cutLoops.emplace_back(FloorsBesideStairs{{bottom, bottom + height}, cutHeight, maxRailOffset});
    }
  }
  // Handed over only here, so a failure above leaves the caller's params as they were.
  params = std::move(made);
  return ErrCode::ok;
}
