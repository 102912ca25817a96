#include "stairs/drawing/PlanCut.h"

PlanCut findPlanCut(const DBViewPlan& plan, const Element& stairs) {
  DBViewPlan::RegionConditions regions;
  const PlanCut own{plan.getViewCondition(stairs, &regions), plan.getCutPlaneElev_(), plan.getTopClipElev_()};
  if (regions.size() != 1) return own;
  const auto& [id, condition] = *regions.begin();
  const auto* region = plan.getOther<PlanRegion>(id);
  if (!region || condition == ViewCondition::NotShown || condition == ViewCondition::Above) return own;
  return {condition, region->getCutPlaneElev_(), region->getTopClipElev_()};
}
