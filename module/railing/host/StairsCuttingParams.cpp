#include "Velkin/DBViewPlan.h"
#include "frame/Warn.h"
#include "railing/drawing/RailingCuttingParams.h"
#include "railing/host/KBZ_StairsRailingHostHelper.h"
#include "stairs/drawing/StairsCutMarkInfoCache.h"
#include "stairs/element/StairsElement.h"
#include "stairs/run/StairsRun.h"

// What a component stairs tells its railings of its cut mark.
Err KBZ_StairsRailingHostHelper::getCuttingParams(const DBViewPlan& view, const BaseRailing&, double maxRailOffset,
                                                  Owner<RailingCuttingParams>& params) const {
  params = makeOwner<RailingCuttingParams>();
  const StairsElement* stairs = getStairsElement();
  if (!stairs) return warnAnd("Invalid stairs.");
  const StairsCutMarkInfoCache* marks = stairs->getOrCreateCachedCutMarkInfo(view);
  if (!marks) return warnAnd("Cannot get stair geometry information");
  const CutCondition condition = marks->getCutCondition();
  if (condition == CutCondition::NotDrawn) return ErrCode::failed;
  params->cutPlaneHeight = marks->getCutHeight();
  if (std::abs(stairs->getStairsHeight()) <= almostZero) return warnAnd("The height of stairs is 0.");

  const crs::Map<int, Trf> placements = getInstanceTransforms();
  const auto makeSide = [&](int tag) {
    const Trf* placement = placements.lookup(tag + 1);
    const double offset = placement ? placement->origin.z : 0;
    return RailingCutLevelParams{.instanceNumber = tag + 1,
                                 .elevationOffset = offset,
                                 .baseElevation = getHostBaseElevation(),
                                 .cutHeight = marks->getCutHeight() - offset};
  };
  RailingCutLevelParams cut = makeSide(marks->getCutInstanceTag());
  params->elevationOffset = cut.elevationOffset;
  if (condition != CutCondition::WhollyBelow) {
    RailingCutLevelParams& bottom = params->bottom.emplace(std::move(cut));
    for (const ElementId id : stairs->getStairsRunsAndLandings()) {
      const auto* component = stairs->getOther<StairsRunAndLanding>(id);
      if (!component) return warnAnd("Invalid run or landing.");
      const StairsCutMarkInfo* mark = marks->findCutMarkInfo(id);
      if (mark)
        bottom.cutLoops.emplace_back(
            StairsRunCutLines(static_cast<const StairsRun&>(*component), *mark, maxRailOffset));
      else
        bottom.cutLoops.emplace_back(StairsPartBesideCut(*component, bottom.cutHeight));
    }
    bottom.cutLoops.emplace_back(FloorsBesideStairs{
        {stairs->getStairsBottomElevation(), stairs->getStairsTopElevation()}, bottom.cutHeight, maxRailOffset});
  }
  if (condition != CutCondition::Cut)
    params->top.emplace(makeSide(marks->getTagOfInstanceBeneath().value_or(marks->getCutInstanceTag())));
  return ErrCode::ok;
}
