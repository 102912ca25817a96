#pragma once
#include "Orbisk/CurveLoop.h"

class BaseRailingSym;
class GGroup;
struct RailingCutLevelParams;
struct RailingCuttingParams;

// The non-continuous rails of a railing in plan, drawn from the outlines that its symbol keeps, two for each rail.

// Hidden, to be picked. With a height they lie there, within the limits.
void addCurvesToGRep(const BaseRailingSym& symbol, GGroup& group, std::optional<double> height, const Interval& limits,
                     ElementId style);
// One side of the cut on an older stairs or ramp.
void addCurvesToGRepOld(const BaseRailingSym& symbol, GGroup& group, const RailingCutLevelParams& side,
                        ElementId belowStyle, ElementId aboveStyle, bool drawAbove);
// Both sides of the cut on a component stairs; either group may be null.
void cutCurvesAndAddToGRep(const BaseRailingSym& symbol, GGroup* below, GGroup* above,
                           const RailingCuttingParams& params, ElementId belowStyle, ElementId aboveStyle);
// Fills each rail between those outlines in the group that have the style, and closes it where it ends on a cut line.
void addFacesToImitateRails(const BaseRailingSym& symbol, GGroup& group, const Arr<const CurveLoop*>& cutLines,
                            ElementId style);
