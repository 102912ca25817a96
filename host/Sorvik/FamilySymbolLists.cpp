/*
 * Scans a document for family symbols of one category and narrows profiles by usage; a profile
 * parameter offers what is in that narrowed list.
 */
#include "Sorvik/FamilySymbolLists.h"

#include "Sorvik/FamilySymbol.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/ParamDef.h"

Arr<ElementId> getAllFamSymsOfType(const ADocument* document, ElementId category) {
  Arr<ElementId> ids;
  if (!document) return ids;
  for (const FamilySymbol* symbol : document->all<FamilySymbol>())
    if (symbol->getCategoryId() == category) ids.append(symbol->getId());
  return ids;
}

Arr<ElementId> getProfileFamSymbolIds(const ADocument* document, int usage) {
  Arr<ElementId> ids = getAllFamSymsOfType(document, FamilySymbol::profileCategory);
  // For usage 2, profiles of 0 and 2 stay and 3 goes; for usage 0, only 0 stays.
  std::erase_if(ids, [&](ElementId id) {
    // A null document gave no ids, so it isn't read here.
    const int own = document->get<FamilySymbol>(id)->getProfileUsage();
    return own != 0 && own != usage;
  });
  return ids;
}

bool ParamDefProfileFamily::offers(const Element& element) const {
  return std::ranges::count(getProfileFamSymbolIds(element.getDocument(), m_usage), element.getId()) > 0;
}
