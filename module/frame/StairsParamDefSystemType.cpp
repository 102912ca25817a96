#include "frame/StairsParamDefSystemType.h"

#include "Sorvik/FamilySymbol.h"
#include "Sorvik/FamilySymbolLists.h"
#include "Tarvek/ADDTable.h"
#include "TolvaneDB/ADocument.h"
#include "frame/Warn.h"

RUNTIME_CLASS_IMPL(StairsParamDefSystemType, 1, makeADDEntry("m_categoryId", &Self::m_categoryId),
                   makeADDEntry("m_bHasNoneChoice", &Self::m_bHasNoneChoice))

void StairsParamDefSystemType::getChoiceList(const ADocument* document, const Arr<ElementId>*,
                                             ComboChoiceList* list) const {
  list->clear();
  if (m_bHasNoneChoice) list->add(invalidElementId);
  for (ElementId id : getAllFamSymsOfType(document, m_categoryId))
    if (!document->get<FamilySymbol>(id)->isInplaceFamSym()) list->add(id);
}

bool StairsParamDefSystemType::getChoiceText(const ControlledConstDocAccess& access, ElementId id,
                                             AString* text) const {
  if (id.isValid()) {
    if (const auto* type = as<ElementType>(access.getElement(id))) *text = type->getName();
    return true;
  }
  if (!m_bHasNoneChoice) return warnAnd("invalidElementId is not allowed!", false);
  return text->loadString({"IDS_NONE", 10420});
}
