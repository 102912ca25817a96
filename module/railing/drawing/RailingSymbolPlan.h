#pragma once
#include "Orbisk/CurveLoop.h"

class BaseRailingSym;
class GGroup;
struct RailingCuttingParams;

// The non-continuous rails of a railing in plan, drawn from the outlines that its symbol keeps, two for each rail.

// Hidden, to be picked. With a height they lie there, within the limits.
void addCurvesToGRep(const BaseRailingSym& symbol, GGroup& group, std::optional<double> height, const Interval& limits,
                     ElementId style);
// Both sides of the cut on a stairs or ramp; either group may be null.
void cutCurvesAndAddToGRep(const BaseRailingSym& symbol, GGroup* below, GGroup* above,
                           const RailingCuttingParams& params, ElementId belowStyle, ElementId aboveStyle);
