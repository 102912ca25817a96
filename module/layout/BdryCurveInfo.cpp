/*
 * Records a copy of a boundary curve with its end parameters and period, and uses these to shift
 * parameters by whole turns.
 */
#include "layout/BdryCurveInfo.h"

#include "Tarvek/ADDTable.h"

RUNTIME_CLASS_IMPL(BdryCurveInfo, 1, makeADDEntry("m_pCurve", &Self::m_pCurve),
                   makeADDEntry("m_bds", &Self::m_bds, Measure::Place), makeADDEntry("m_period", &Self::m_period),
                   makeADDEntry("m_id", &Self::m_id), makeADDEntry("m_cyclic", &Self::m_cyclic))

void BdryCurveInfo::setCurve(const GCurve& curve) {
  m_pCurve = curve.copy();
  m_cyclic = curve.isParamCyclic(&m_period);
  m_bds = {curve.getEndParam(0), curve.getEndParam(1)};
}

void BdryCurveInfo::normalizeParam(double& param, const BdryCurveInfo& info) {
  const double period = info.m_period;
  if (!info.m_cyclic || !(period > almostZero)) return;  // a stored record may have no period
  const auto [start, end] = info.m_bds;
  if (param > end + almostZero) param -= std::ceil((param - end - almostZero) / period) * period;
  // With bounds 1 to 4 and a period of 6, 9 becomes 3. But 5 first drops to -1 and is lifted to 5
  // again: no turn of it lies inside.
  if (param < start - almostZero) param += std::ceil((start - almostZero - param) / period) * period;
}
