/*
 * Turns a pick into the element's id and a part's key, leaving it to the element's
 * SubelementHelper to read the key.
 */
#include "TolvaneDB/Subelement.h"

#include "Lumora/Pick.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Element.h"
#include "TolvaneDB/SubelementHelper.h"

std::optional<Subelement> Subelement::create(const ADocument& document, const Pick& pick) {
  Element* element = pick.first() ? document.getElement(pick.first()->getElementId()) : nullptr;
  const Owner<SubelementHelper> helper = SubelementHelper::createHelper(element);
  const int key = helper ? helper->getSubelementKeyFromPick(&pick) : -1;
  // Without a helper the key is -1 too, so element is not null below.
  if (key == -1) return {};
  return Subelement{element->getId(), key};
}
