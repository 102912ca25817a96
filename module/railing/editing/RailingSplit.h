#pragma once
#include "Velkin/SplitHelper.h"

class BaseRailing;
class CurveElem;

// The curve of the sketch that a pick on the railing means. Null without one, and where it can neither be cut nor
// parted from the next one.
const CurveElem* findSketchCurveToSplit(const BaseRailing& railing, const XYZ& point, double tolerance);

// The railing keeps its path up to the pick, and a copy gets the rest; neither stays registered. A pick near a joint
// splits there. On an error nothing is changed.
Err splitRailingElem(BaseRailing& railing, const SplitRequest& request, ElementId* newId);
