#pragma once
#include "Velkin/DBViewPlan.h"

// How a plan meets a stairs or ramp: by its own range, unless the stairs reaches into exactly one plan region, and that
// one cuts it or looks down on it.
PlanCut findPlanCut(const DBViewPlan& plan, const Element& stairs);

// Whether a cut so far above the foot of a storey passes through it. One on the joint of two storeys, or on the top
// floor, passes through none, however their heights were added up.
constexpr bool passesThroughStorey(double aboveFoot, double height) {
  return aboveFoot > almostZero && height - aboveFoot > almostZero;
}
