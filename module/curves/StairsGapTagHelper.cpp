#include "curves/StairsGapTagHelper.h"

#include "Orbisk/GeomGenerator.h"
#include "curves/CurveHistTypes.h"

CurveId StairsGapTagHelper::getGapTag(CurveId before, CurveId after) const {
  return static_cast<CurveId>(
      m_generator.updateForCurve(nullptr, {CurveHistType::gap, static_cast<int>(after), static_cast<int>(before)}));
}
