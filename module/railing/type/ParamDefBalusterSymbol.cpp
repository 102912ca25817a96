/*
 * Builds the choices for a baluster family and the text that a choice shows. The list starts with
 * none, which is the sole choice without a document, and goes on with the symbols that are the
 * primary ones of their families.
 */
#include "railing/type/ParamDefBalusterSymbol.h"

#include "Sorvik/FamilySymbol.h"
#include "Sorvik/FamilySymbolLists.h"
#include "TolvaneDB/ADocument.h"
#include "railing/type/BaseRailingAttr.h"

RUNTIME_CLASS_IMPL(ParamDefBalusterSymbol, 1)

void ParamDefBalusterSymbol::getChoiceList(const ADocument* document, const Arr<ElementId>* edited,
                                           ComboChoiceList* list) const {
  list->clear();
  list->add(invalidElementId);
  if (!document) return;
  const auto hasClassicBaluster = [&](ElementId id) {
    const auto* type = document->get<BaseRailingAttr>(id);
    return type && type->getAttrVersion() < 2;
  };
  // The classic baluster stands in the list as the id of a railing type, here the last edited one;
  // storeBalusterFamily() turns it into the id of the type that stores it.
  if (edited && !edited->empty() && std::ranges::all_of(*edited, hasClassicBaluster)) list->add(edited->back());
  for (ElementId id : getAllFamSymsOfType(document, TypeKinds::baluster.category))
    if (document->get<FamilySymbol>(id)->getPrimarySymbolId() == id) list->add(id);
}

bool ParamDefBalusterSymbol::getChoiceText(const ControlledConstDocAccess& access, ElementId id, AString* text) const {
  if (id == invalidElementId) {
    text->loadString({"IDS_NONE", 10420});
  } else if (const auto* symbol = as<FamilySymbol>(access.getElement(id))) {
    *text = AString::format("%s : %s", symbol->getFamilyName(), symbol->getName());
  }
  return true;
}
