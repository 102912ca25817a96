#pragma once
#include <array>

#include "Lumora/GCurve.h"
#include "Tarvek/CopyingOwner.h"

// One boundary curve of a stairs.
class BdryCurveInfo {
  RUNTIME_RECORD(BdryCurveInfo, NoBase)
 public:
  // Takes a copy of the curve with its bounds and period.
  void setCurve(const GCurve& curve);

  // Brings a parameter of a cyclic curve into its bounds by whole periods.
  static void normalizeParam(double& param, const BdryCurveInfo& info);

  CopyingOwner<GCurve> m_pCurve;
  std::array<double, 2> m_bds{};  // start and end parameter
  double m_period = 0;
  ElementId m_id;  // the sketch line
  bool m_cyclic = false;
};
