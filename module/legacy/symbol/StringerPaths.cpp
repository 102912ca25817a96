#include "legacy/symbol/StringerPaths.h"

#include "TolvaneDB/HeightHelper.h"
#include "frame/Warn.h"
#include "legacy/stairs/StairsAttributes.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "legacy/symbol/StairsSym_Legacy.h"
#include "stairs/drawing/StairsCategories.h"

SideStringer getSideStringer(const StairsAttributes& type, bool left) {
  const auto kind = static_cast<SideStringer>(left ? type.getLeftSideStringerType() : type.getRightSideStringerType());
  return kind == SideStringer::None || kind == SideStringer::Open ? kind : SideStringer::Closed;
}

bool hasCarriages(const StairsAttributes& type) {
  return getSideStringer(type, true) == SideStringer::Open || getSideStringer(type, false) == SideStringer::Open ||
         type.getNumMidStringers() > 0;
}

std::optional<SweepInfoData> createSweepInfoData(const Stairs_Legacy& stairs) {
  const StairsSym_Legacy* symbol = stairs.getStairsSym_Legacy();
  if (!symbol) return warnAnd("No StairsSym.", std::nullopt);
  SweepInfoData data{.treadThickness = stairs.getTreadThickness(),
                     .riserHeight = stairs.getRiserHeight(),
                     .landingTreadThickness = stairs.getTreadThickness(),
                     .treadRearOffset = symbol->getTreadRearOffset(),
                     .subcategoryId = getStyleOfCategory(stairs, StairsCategory::supports.below),
                     .isRamp = stairs.isARamp()};
  if (const StairsAttributes* type = symbol->getStairsAttributes()) {
    data.stringerThickness = type->getStringerThickness();
    data.stringerHeight = type->getStringerHeight();
    data.landingCarriageHeight = type->getLandingCarriage();
    data.stringerCarriageHeight = type->getStringerCarriage();
    data.materialId = type->getStringerMaterialId();
  }
  data.findCurveOverride = [&stairs](ElementId line) -> std::optional<StringerCurveOverride> {
    int slope = 0;
    double height = 0;
    if (stairs.getStringerCurveOverride(line, &slope, &height)) return {};
    return StringerCurveOverride{static_cast<SketchedCurveSlopeOption::Enum>(slope), height};
  };
  if (stairs.isARamp() && stairs.getStairsVersion() < 6)
    data.findHeightsOnOldRamp = [symbol](const GCurve& curve) -> std::optional<std::array<double, 2>> {
      Arr<std::pair<double, double>> heights;
      if (HeightHelper::createHelper(symbol->getStairs())->getHeightsAlongCurve(curve, heights, 0) || heights.empty())
        return {};
      return std::array{heights.front().second, heights.back().second};
    };
  return data;
}

Owner<StairsSweepPath> makeSweepPathFromBoundary(Owner<StairsSweepInfo> info, const Arr<BdryCurveInfo>& boundary) {
  auto path = makeOwner<StairsSweepPath>(std::move(info));
  for (auto record = boundary.rbegin(); record != boundary.rend(); ++record) {
    Owner<GCurve> curve = record->m_pCurve->copy();
    curve->setId(static_cast<CurveId>(GNode::uniqueTagFromElementId(record->m_id)));
    path->getSweepInfo().setTagValue(curve->getId(), record->m_id);
    path->appendSegment(*curve);
  }
  return path;
}
