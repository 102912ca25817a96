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
// Fills each rail between those outlines in the group that have the style, and closes it where it ends on a cut line.
void addFacesToImitateRails(const BaseRailingSym& symbol, GGroup& group, const Arr<const CurveLoop*>& cutLines,
                            ElementId style);
