#pragma once
#include "Velkin/SplitHelper.h"

class BaseRailing;

// The curve of the sketch that a pick on the railing means; invalid without one.
ElementId findSketchCurveAtPick(const BaseRailing& railing, const XYZ& point, bool liesOnRail);

// The railing keeps its path up to the pick, and a copy gets the rest; neither stays registered. A pick near a joint
// splits there. On an error nothing is changed.
Err splitRailingElem(BaseRailing& railing, const SplitRequest& request, ElementId* newId);
