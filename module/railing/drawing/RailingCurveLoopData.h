#pragma once
#include "Orbisk/CurveLoop.h"

// An outline of a rail in plan, kept so that plans can be drawn without making the rail again.
struct RailingCurveLoopData {
  RUNTIME_RECORD(RailingCurveLoopData, NoBase)
 public:
  // The curves then carry their own elevations.
  bool hasNoHeights() const;

  Owner<CurveLoop> m_loop;  // may be absent
  Arr<double> m_heights;    // in feet, at the start and the end of each curve; or none
};
