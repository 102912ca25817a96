#pragma once
#include "legacy/drawing/PlanCutLine.h"

// The run lines of a sketched stairs in a floor plan, from its bottom or its top up to the cut line, with an arrowhead.
struct WalkingArrow {
  bool isDown = false;
  const GCurve* cutLine = nullptr;
  // The lines climb over the flight that starts at this elevation; without one they are flat, and moved by the lift.
  std::optional<double> baseElevation;
  XYZ lift;
};
void addWalkingArrow(const Stairs_Legacy& stairs, GGroup& target, const WalkingArrow& arrow);

// Where a line ends that meets the cut line at a parameter: whole steps from its start, at least half a step away.
double findArrowEndParam(double start, double atCut, double step, bool isDown);
