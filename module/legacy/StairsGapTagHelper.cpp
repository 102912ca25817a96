/*
 * Asks the generator for the id of a gap's curve, keyed by both neighbours with `after` first.
 */
#include "legacy/StairsGapTagHelper.h"

#include "Orbisk/GeomGenerator.h"

CurveId StairsGapTagHelper::getGapTag(CurveId before, CurveId after) const {
  constexpr int gapCurve = 17;
  return static_cast<CurveId>(
      m_generator.updateForCurve(nullptr, {gapCurve, static_cast<int>(after), static_cast<int>(before)}));
}
