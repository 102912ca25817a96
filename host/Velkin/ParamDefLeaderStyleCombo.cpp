#include "Velkin/ParamDefLeaderStyleCombo.h"

#include "TolvaneDB/ADocument.h"
#include "Velkin/LeaderStyle.h"

void ParamDefLeaderStyleCombo::getChoiceList(const ADocument* document, const Arr<ElementId>*,
                                             ComboChoiceList* list) const {
  list->clear();
  list->add(invalidElementId);
  for (ElementId id : document->idsOf(LeaderStyle::s_GetARunTimeClass())) list->add(id);
}

bool ParamDefLeaderStyleCombo::getChoiceText(const ControlledConstDocAccess& access, ElementId id,
                                             AString* text) const {
  const auto* style = as<LeaderStyle>(access.getElement(id));
  if (!style && id.isValid()) return false;
  if (text) *text = style ? style->getName() : AString();
  return true;
}
