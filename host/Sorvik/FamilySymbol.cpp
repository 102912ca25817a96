#include "Sorvik/FamilySymbol.h"

#include "Tarvek/ADDTable.h"

RUNTIME_CLASS_IMPL(FamilySymbol, 1, makeADDEntry("m_categoryId", &Self::m_categoryId),
                   makeADDEntry("m_profileUsage", &Self::m_profileUsage),
                   makeADDEntry("m_profileLoops", &Self::m_profileLoops))

void FamilySymbol::addProfileLoop(Owner<CurveLoop> loop) {
  preTouchElement();
  m_profileLoops.append(std::move(loop));
  markAtomTouched(AtomKind::element);
}
