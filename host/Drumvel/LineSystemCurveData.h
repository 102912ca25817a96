#pragma once
#include "Velkin/UserElemCurveData.h"

// The base of what an element that runs along a line keeps with a curve of that line.
class LineSystemCurveData : public UserElemCurveData {
  RUNTIME_CLASS(LineSystemCurveData, UserElemCurveData)
};
