/*
 * Chooses between the plan's own range and a single collected region, which loses out when its
 * condition is NotShown or Above.
 */
#include "stairs/drawing/PlanCut.h"

PlanCut findPlanCut(const DBViewPlan& plan, const Element& stairs) {
  Arr<PlanCut> regions;
  // getViewCondition also fills `regions`, so it has to run before their number is looked at.
  const PlanCut own{plan.getViewCondition(stairs, &regions), plan.getCutPlaneElev_(), plan.getTopClipElev_()};
  if (regions.size() != 1) return own;
  const ViewCondition condition = regions[0].condition;
  return condition == ViewCondition::NotShown || condition == ViewCondition::Above ? own : regions[0];
}
