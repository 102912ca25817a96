#include "Velkin/DBView.h"

#include "Tarvek/ADDTable.h"

RUNTIME_CLASS_IMPL(DBView, 1, makeADDEntry("m_kind", &Self::m_kind), makeADDEntry("m_right", &Self::m_right),
                   makeADDEntry("m_up", &Self::m_up), makeADDEntry("m_scale", &Self::m_scale))

DBView::DBView(const ControlledDocAccess& access, DBViewKind kind, const XYZ& right, const XYZ& up)
    : Element(access), m_kind(kind), m_right(right), m_up(up) {}

void DBView::getViewDirections(XYZ& right, XYZ& up, XYZ& view) const {
  right = m_right;
  up = m_up;
  view = vecCross(m_right, m_up);
}
