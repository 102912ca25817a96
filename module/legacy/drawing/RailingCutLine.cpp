// Railings break at the cut line of the sketched stairs or ramp on which they stand.
#include "frame/Warn.h"
#include "legacy/drawing/SidesOfCutLine.h"
#include "legacy/stairs/OldStairsRailingHostHelper.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "legacy/symbol/StairsSym_Legacy.h"
#include "railing/drawing/RailCutting.h"
#include "railing/drawing/RailingCuttingParams.h"
#include "railing/element/BaseRailing.h"
#include "railing/type/BaseRailingAttr.h"
#include "stairs/drawing/StairsCategories.h"

namespace {

// Where the line meets a boundary, on the slope over the risers.
StairsRunCutLines::SidePoint findSidePoint(const Stairs_Legacy& stairs, const PlanCutLine& cut, bool left) {
  const StairsSym_Legacy& symbol = *stairs.getStairsSym_Legacy();
  const Arr<BdryCurveInfo>& boundary = left ? symbol.getLeftBdry() : symbol.getRightBdry();
  const BoundaryPlace& place = left ? cut.left : cut.right;
  const double way = measureWayTo(boundary, place);
  double height = stairs.getHeightAtRiserNew(0), wayBefore = way;
  for (int i = 0; const IntStairInfo* riser = symbol.getRiserByNum(i); ++i) {
    const double top = stairs.getHeightAtRiserNew(i);
    const double wayToRiser = measureWayTo(boundary, left ? BoundaryPlace{riser->m_leftInt, riser->m_leftParam}
                                                          : BoundaryPlace{riser->m_rightInt, riser->m_rightParam});
    if (wayToRiser > way) {
      if (way > wayBefore) height = std::lerp(height, top, (way - wayBefore) / (wayToRiser - wayBefore));
      break;
    }
    height = top;
    wayBefore = wayToRiser;
  }
  const GCurve& crossed = *boundary[place.index].m_pCurve;
  return {atHeight(crossed.evaluate(place.param), height), crossed.unitTangent(place.param)};
}

Owner<StairsRunCutLines> makeCutLinesForRails(const Stairs_Legacy& stairs, PlanCutLine& cut, double reach,
                                              double cutHeight) {
  boundGroupCurvesOfCategory(*stairs.getDocument(), *cut.group, reach);
  Owner<CurveLoop> outline = makeOutlineBelowCutline(stairs, cut, reach);
  // Just behind an inner corner the boundary cannot be moved out so far; the line alone does for the rails.
  if (!outline) outline = makeLoopFromCutlineGroup(cut.group.get());
  if (!outline) return nullptr;
  return makeOwner<StairsRunCutLines>(std::move(outline), makeLoopFromCutlineGroup(cut.group.get()),
                                      makeSideBelowCutline(stairs, cut, false, reach),
                                      makeSideBelowCutline(stairs, cut, true, reach),
                                      std::array{findSidePoint(stairs, cut, true), findSidePoint(stairs, cut, false)},
                                      reach, stairs.getMinHeight(), cutHeight);
}

}  // namespace

Err OldStairsRailingHostHelper::getCuttingParams(const DBViewPlan& view, const BaseRailing& railing,
                                                 double maxRailOffset, Owner<RailingCuttingParams>& params) const {
  constexpr double beyondRails = 0.01;
  const Stairs_Legacy* stairs = getLegacyStairs();
  if (!stairs) return warnAnd("Invalid argument : pStairs");
  if (maxRailOffset < -almostZero) dbgWarn(__FILE__, __LINE__, "Invalid value : maxRailOffset must >= 0");
  std::optional<PlanCutLine> cut = computeSharedCutline(*stairs, view, {.withNormals = true, .cutsRamp = true});
  if (!cut || !railing.getBaseRailingAttr()) return ErrCode::failed;

  const double bottom = stairs->getMinHeight(), height = stairs->getHeight();
  auto made = makeOwner<RailingCuttingParams>();
  made->cutPlaneHeight = cut->cutElevation;
  int instanceNumber = 1;
  made->elevationOffset = getAdjustedElevationOffset(*stairs, cut->cutElevation, &instanceNumber);
  const double cutHeight = cut->cutElevation - made->elevationOffset;
  const auto makeSide = [&] {
    return RailingCutLevelParams{.instanceNumber = instanceNumber,
                                 .railHeight = bottom + height + railing.getBaseRailingAttr()->getRailingHeight(),
                                 .elevationOffset = made->elevationOffset,
                                 .baseElevation = bottom,
                                 .cutHeight = cutHeight};
  };
  if (cut->isBelowCut) {
    RailingCutLevelParams& whole = made->top.emplace(makeSide());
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
      broken.cutLoops.append(makeCutLinesForRails(*stairs, *cut, std::abs(maxRailOffset) + beyondRails, cutHeight));
      if (!broken.cutLoops.back()) return ErrCode::failed;
    }
  }
  params = std::move(made);
  return ErrCode::ok;
}
