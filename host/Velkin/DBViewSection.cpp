/*
 * Cuts the model at the view's projection plane and recognises elements that do not reach past it.
 */
#include "Velkin/DBViewSection.h"

#include "Lumora/GRep.h"
#include "Lumora/GVisitor.h"
#include "Orbisk/Plane.h"
#include "Orbisk/ViewCutters.h"
#include "Tarvek/ADDTable.h"

RUNTIME_CLASS_IMPL(DBViewSection, 1, makeADDEntry("m_point", &Self::m_point))

Owner<GenericCutterBase> DBViewSection::getCutter() const {
  return makeOwner<GenericPlaneCutter>(getProjectionPlane());
}

bool DBViewSection::isCutAway(const Element& element) const {
  const auto box = element.getGRep() ? GOutliner::computeOutline(*element.getGRep()) : std::nullopt;
  if (!box) return false;
  const XYZ ahead = getLookingDirection(), low = box->getMin(), high = box->getMax();
  // Takes the box corner farthest ahead. Looking along +y from y = 5, a box from y = 1 to 4 gives
  // 4 - 5 = -1, so it is cut away.
  const XYZ farthest(ahead.x > 0 ? high.x : low.x, ahead.y > 0 ? high.y : low.y, ahead.z > 0 ? high.z : low.z);
  return vecDot(farthest - m_point, ahead) < almostZero;
}
