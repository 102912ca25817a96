#include "Velkin/DBViewSection.h"

#include "Orbisk/ViewCutters.h"
#include "Tarvek/ADDTable.h"

RUNTIME_CLASS_IMPL(DBViewSection, 1, makeADDEntry("m_point", &Self::m_point))

Owner<GenericCutterBase> DBViewSection::getCutter() const {
  return makeOwner<GenericPlaneCutter>(getProjectionPlane());
}
