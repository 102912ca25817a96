#pragma once
#include "Tarvek/Arr.h"
#include "Tarvek/ElementId.h"
#include "Tarvek/Err.h"

class ADocument;
class CurveLoop;
class Sketch;

namespace StairsRunAndLandingUtils {
// Adds the curves to the sketch as lines of that type, one of StairsCurveData::Type, and appends their ids. What was
// added before a failure stays.
Err createCurveElemsFromGCurves(const CurveLoop& curves, ADocument* document, Sketch* sketch, int curveType,
                                Arr<ElementId>* ids = nullptr);
}  // namespace StairsRunAndLandingUtils
