#pragma once
#include "Velkin/DBViewPlan.h"

// How a plan meets a stairs or ramp: by its own range, unless the stairs reaches into exactly one plan region, and that
// one cuts it or looks down on it.
PlanCut findPlanCut(const DBViewPlan& plan, const Element& stairs);
