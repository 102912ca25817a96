#pragma once
#include "legacy/drawing/PlanCutLine.h"

// The plans of the oldest sketched stairs and ramps, which are drawn from the lines of their sketch.

// By which what lies before and behind the cut line is moved from the plane of the sketch.
struct PlanLifts {
  XYZ below, above;
};

// Run lines show while the stairs is highlighted. With a counter, boundaries and risers are added too, invisible, and
// each line gets the next tag, counting down.
void createHilitedAndInvisibleCurves(const Stairs_Legacy& stairs, GGroup& target, int* tagCounter);
void addSketchCurvesToPlan(const Stairs_Legacy& stairs, GGroup& target, const PlanCutLine& cut, const PlanLifts& lifts);
void addOlderStringersToPlan(const Stairs_Legacy& stairs, GGroup& target, const PlanCutLine& cut,
                             const PlanLifts& lifts);
