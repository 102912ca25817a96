/*
 * Keeps the box that limits a 3D view and turns it into the view's cutter; an empty box gives no
 * cutter at all.
 */
#include "Velkin/DBView3d.h"

#include "Orbisk/ViewCutters.h"
#include "Tarvek/ADDTable.h"

RUNTIME_CLASS_IMPL(DBView3d, 1, makeADDEntry("m_sectionBox", &Self::m_sectionBox))

void DBView3d::setSectionBox(const Outline& box) {
  // An equal box returns before the element is touched.
  if (box.getMin() == m_sectionBox.getMin() && box.getMax() == m_sectionBox.getMax()) return;
  preTouchElement();
  m_sectionBox = box;
  markAtomTouched(AtomKind::element);
}

Owner<GenericCutterBase> DBView3d::getCutter() const {
  if (m_sectionBox.isEmpty()) return {};
  return makeOwner<GenericBoxCutter>(m_sectionBox);
}
