/*
 * Ties transient controls to the element they serve through the owner id, and computes where a
 * curve end handle and a lock pin stand.
 */
#include "Velkin/Controls.h"

#include "Tarvek/ADDTable.h"
#include "Velkin/CurveElem.h"
#include "Velkin/DBView.h"

RUNTIME_CLASS_IMPL(ControlElem, 1)
RUNTIME_CLASS_IMPL(DragCtrlElem, 1)
RUNTIME_CLASS_IMPL(CurveElemEndControl, 1, makeADDEntry("m_end", &Self::m_end))
RUNTIME_CLASS_IMPL(DimLockControl, 1)

ControlElem::ControlElem(const ControlledDocAccess& access, ElementId elementId) : Element(access) {
  setOwnerElemId(elementId);
  setTransientBeforeAddingToDocument();
}

std::optional<XYZ> CurveElemEndControl::getPosition() const {
  const auto* element = as<CurveElem>(getElement());
  // The curve is looked up at each call, so the handle follows its changes.
  if (!element || !element->getGeomCurve()) return {};
  return element->getGeomCurve()->getEnd(m_end);
}

XYZ DimLockControl::computePosition(const DBView& view, const Outline& box) {
  constexpr double pixelsAway = 16;
  XYZ right, up, towardsEye;
  view.getViewDirections(right, up, towardsEye);
  const XYZ half = (box.getMax() - box.getMin()) / 2;
  XYZ position = box.getMin() + half;
  // The sum is the reach of the box along the axis: half sizes (2, 1, 0) along (1, 0, 0) give 2,
  // and the 16 pixels come on top.
  for (const XYZ& axis : {right, up})
    position += axis * (std::abs(axis.x) * half.x + std::abs(axis.y) * half.y + std::abs(axis.z) * half.z +
                        view.convertPixelSizeIntoPhisical(pixelsAway));
  return position;
}
