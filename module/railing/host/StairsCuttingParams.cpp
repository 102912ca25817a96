#include "Velkin/DBViewPlan.h"
#include "Velkin/Level.h"
#include "frame/Warn.h"
#include "railing/drawing/RailingCuttingParams.h"
#include "railing/element/BaseRailing.h"
#include "railing/host/KBZ_StairsRailingHostHelper.h"
#include "railing/type/BaseRailingAttr.h"
#include "stairs/drawing/StairsCutMarkInfoCache.h"
#include "stairs/element/StairsElement.h"
#include "stairs/run/StairsRun.h"

// What a component stairs tells its railings of its cut mark.

namespace {

// The repetition of a stairs through which a plan cuts.
struct CutStairsInstance {
  int key = 0;
  double offset = 0;
  bool standsOnAnother = false;
  double lowestOffset = 0;  // of all repetitions
};

CutStairsInstance findCutInstance(const StairsElement& stairs, double cutHeight, double bottom) {
  const double height = stairs.getStairsHeight();
  if (stairs.getLevelsOfInstances().empty()) {
    const int flight =
        static_cast<int>(std::clamp<double>((cutHeight - bottom) / height, -1e6, stairs.getNumberOfStories()));
    return {flight, flight * height, flight > 0};
  }
  const auto elevationOf = [&](ElementId id) {
    const auto* level = stairs.getOther<Level>(id);
    return level ? level->getElevation() : bottom;
  };
  const Arr<ElementId> levels = stairs.getSortedLevelsOfInstances(true);
  const double base = elevationOf(stairs.getBaseLevelId()), lowestOffset = elevationOf(levels.front()) - base;
  for (std::size_t i = 0; i < levels.size(); ++i)
    if (const double elevation = elevationOf(levels[i]); elevation <= cutHeight && cutHeight <= elevation + height)
      return {stairs.getGTagOfInstanceOnLevel(levels[i]), elevation - base,
              i > 0 && doublesAlmostEqual(elevation - elevationOf(levels[i - 1]), height), lowestOffset};
  return {.lowestOffset = lowestOffset};
}

}  // namespace

Err KBZ_StairsRailingHostHelper::getCuttingParams(const DBViewPlan& view, const BaseRailing& railing,
                                                  double maxRailOffset, Owner<RailingCuttingParams>& params) const {
  params = makeOwner<RailingCuttingParams>();
  const StairsElement* stairs = getStairsElement();
  if (!stairs) return warnAnd("Invalid stairs.");
  const StairsCutMarkInfoCache* marks = stairs->getOrCreateCachedCutMarkInfo(view);
  if (!marks) return warnAnd("Cannot get stair geometry information");
  const CutCondition condition = marks->getCutCondition();
  if (condition == CutCondition::NotDrawn) return ErrCode::failed;
  params->cutPlaneHeight = marks->getCutHeight();
  const double height = stairs->getStairsHeight();
  if (std::abs(height) <= almostZero) return warnAnd("The height of stairs is 0.");

  const CutStairsInstance instance = findCutInstance(*stairs, marks->getCutHeight(), getHostBaseElevation());
  params->instanceNumber = instance.key + 1;
  params->elevationOffset = instance.offset;
  const double base = getHostBaseElevation() + instance.lowestOffset, cut = marks->getCutHeight() - instance.offset;
  double lowestCut = cut, highestCut = cut;

  if (condition != CutCondition::WhollyBelow) {
    RailingCutLevelParams& bottom = params->bottom.emplace(0, instance.offset, base, cut);
    for (const auto& [runId, mark] : marks->getCutMarkInfos()) {
      const auto* run = stairs->getOther<StairsRun>(runId);
      if (!run) return warnAnd("Invalid stairs run element.");
      bottom.cutLoops.append(makeOwner<StairsRunCutLines>(*run, mark, maxRailOffset));
      lowestCut = std::min(lowestCut, bottom.cutLoops.back()->getLowestCutElevation());
      highestCut = std::max(highestCut, bottom.cutLoops.back()->getLowestCutElevation());
    }
    const BaseRailingAttr* type = railing.getBaseRailingAttr();
    const double top = getHostBaseElevation() + height + (type ? type->getRailingHeight() : 0);
    bottom.railHeight = bottom.cutLoops.empty() ? top : lowestCut;
  }
  if (condition != CutCondition::Cut) {
    const double down = instance.standsOnAnother ? height : 0;
    params->top.emplace(highestCut, instance.offset - down, base, cut + down);
  }
  return ErrCode::ok;
}
