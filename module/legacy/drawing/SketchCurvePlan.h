#pragma once
#include "legacy/drawing/PlanCurveCutter.h"

// The plans of the oldest sketched stairs and ramps, which are drawn from the lines of their sketch.

Owner<GCurve> copySketchCurveWithTag(const Stairs_Legacy& stairs, ElementId line);  // null without the line

// Run lines show while the stairs is highlighted. With a counter, boundaries and risers are added too, invisible, and
// each line gets the next tag, counting down.
void createHilitedAndInvisibleCurves(const Stairs_Legacy& stairs, GGroup& target, int* tagCounter);
// With the outlines of the stringers.
void addSketchCurvesToPlan(const Stairs_Legacy& stairs, GGroup& target, const PlanCutLine& cut, const PlanLifts& lifts);
