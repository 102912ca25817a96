/*
 * Gives access to the path stored in a landing's cell; writers must call getLandingPathFW, which
 * runs preTouchElement before handing out the reference.
 */
#include "stairs/landing/StairsLandingCellBase.h"

#include "Tarvek/ADDTable.h"
#include "stairs/landing/StairsLanding.h"

RUNTIME_CLASS_IMPL(StairsLandingCellBase, 1, makeADDEntry("m_oLandingPath", &Self::m_oLandingPath))

StairsLanding* StairsLandingCellBase::getStairsLanding() const { return as<StairsLanding>(getElement()); }

Owner<CurveLoop>& StairsLandingCellBase::getLandingPathFW() {
  preTouchElement();
  return m_oLandingPath;
}
