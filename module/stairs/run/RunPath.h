#pragma once
#include "Lumora/GCurve.h"
#include "frame/StairsEnumerations.h"
#include "layout/SpiralLayout.h"

class StairsRun;

// Between the centre line of a run and the line along which the user draws it.
// Positive to the right of the walking direction; 0 for widths that are none.
double getRunLocationLineOffsetFromCenterLine(double runWidth, double leftStringerWidth, double rightStringerWidth,
                                              StairsRunLocationPathJustification::Enum justification);
double getRunLocationLineOffsetFromCenterLine(const StairsRun& run);
// Seen from above. An axis that is not upright gives a warning.
bool isSpiralRunCCW(const GCylindricalHelix* helix);
// Moves the path of a run sideways; the curves meet again. A spiral keeps its axis. A failure leaves the path as it
// was.
Err offsetRunPath(OwnerArr<GCurve>& path, double offset);
// How a place on a path has moved and turned in plan, from 0 at the start to 1 at the end. None after a warning.
std::optional<Trf> findWayOnRunPath(const GCurve& before, const GCurve& after, double place);
