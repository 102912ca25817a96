#include "Corvast/MaterialElem.h"
#include "Lumora/Pick.h"
#include "Sorvik/FamilySymbol.h"
#include "TolvaneDB/CopyElements.h"
#include "TolvaneDB/Deletion.h"
#include "TolvaneDB/MoveElements.h"
#include "TolvaneDB/ParamDefCombo.h"
#include "TolvaneDB/ParamEditing.h"
#include "TolvaneDB/ParamTable.h"
#include "TolvaneDB/SubelementHelper.h"
#include "Velkin/Level.h"
#include "Velkin/PasteToLevel.h"
#include "frame/BuiltInParameters.h"
#include "frame/StairsParamDefTypeCombo.h"
#include "hard/Edits.h"

namespace {

ElementId chooseElement(User& user, const Element& element, const ParamDef& definition) {
  if (const auto* combo = dynamic_cast<const ParamDefCombo*>(&definition)) {
    const Arr<ElementId> edited{element.getId()};
    ComboChoiceList choices;
    combo->getChoiceList(&user.document, &edited, &choices);
    return ElementId(user.noted(user.oneOf(choices.getIds()).asInteger64()));
  }
  if (user.oneIn(5)) return invalidElementId;
  if (const auto* types = dynamic_cast<const StairsParamDefTypeCombo*>(&definition); types && !user.oneIn(10))
    return user
        .some<ElementType>([&](const ElementType& type) { return type.getCategoryId() == types->getCategoryId(); })
        .getId();
  if (dynamic_cast<const ParamDefLevel*>(&definition)) return user.idOf<Level>();
  if (dynamic_cast<const ParamDefMaterialBrowse*>(&definition)) return user.idOf<MaterialElem>();
  if (dynamic_cast<const ParamDefProfileFamily*>(&definition)) return user.idOf<FamilySymbol>();
  return user.idOf<ElementType>();
}

// Mostly near the present one.
ParameterValue chooseValue(User& user, const Element& element, const ParamDef& definition) {
  const Owner<ParameterValue> present = element.getParameterValue(definition.getId());
  if (!present) throw NothingToEdit();
  if (const auto* combo = dynamic_cast<const ParamDefComboStatic*>(&definition))
    return IntegerParameterValue(user.noted(user.oneOf(combo->getChoices()).value));
  if (dynamic_cast<const ParamDefYesNo*>(&definition) && present->isInteger())
    return IntegerParameterValue(user.noted(!present->asInteger()));
  if (present->isInteger()) {
    const int now = std::clamp(present->asInteger(), -100, 100);
    // Any number of middle supports is allowed, and each of them is built.
    const bool countsSolids = definition.getId() == ElementId(StairsTypeParameter::numberOfIntermediateSupports) ||
                              definition.getId() == ElementId(-1007260);
    return IntegerParameterValue(
        std::min(user.whole(now - 2, now + 2), countsSolids ? 5 : std::numeric_limits<int>::max()));
  }
  if (present->isDouble()) {
    const double now = present->asDouble();
    return DoubleParameterValue(std::abs(now) < 1e-6 ? user.number(-0.5, 0.5)
                                                     : user.number(now - std::abs(now) / 3, now + std::abs(now) / 2));
  }
  if (present->isElementId()) return ElementIdParameterValue(chooseElement(user, element, definition));
  return StringParameterValue(user.oneIn(2) ? "a text" : "");
}

}  // namespace

void enterParameter(User& user, Element& element) {
  Arr<ElementId> ids = element.listAllParams();
  std::erase_if(ids, [&](ElementId id) {
    const ParamDef* definition = ParamTable::get().find(id);
    return !definition || definition->isReadOnly() || !element.isParameterModifiable(id);
  });
  const ElementId id(user.noted(user.oneOf(ids).asInteger64()));
  refuseOn(editParameter(element, id, chooseValue(user, element, *ParamTable::get().find(id))));
}

void enterTypeParameter(User& user, Element& element) {
  Element* type = element.getOtherElement(element.getTypeId());
  if (!type) throw NothingToEdit();
  user.note(*type);
  enterParameter(user, *type);
}

void changeType(User& user, Element& element) {
  const auto* present = element.getOther<ElementType>(element.getTypeId());
  if (!present) throw NothingToEdit();
  const auto isOther = [&](const ElementType& type) { return &type != present && present->isSimilarType(type); };
  refuseOn(element.changeTypeId(user.oneIn(20) ? user.idOf<ElementType>() : user.some<ElementType>(isOther).getId()));
}

void moveElement(User& user, Element& element) {
  refuseOn(transformElements(user.document, {element.getId()}, user.motion()));
}

void pasteElement(User& user, Element& element) {
  crs::Map<ElementId, ElementId> copies;
  if (user.oneIn(3)) {
    const ElementId from = user.some<Level>().getId(), to = user.some<Level>().getId();
    refuseOn(pasteElementsToLevel(&user.document, {element.getId()}, from, to, copies));
  } else {
    refuseOn(pasteElements(&user.document, {element.getId()}, user.motion(), copies));
  }
}

void deleteElement(User& user, Element& element) { refuseUnless(deletePicks(user.document, {Pick(element.getId())})); }

void togglePin(User&, Element& element) { refuseUnless(setPositionLocked(element, !element.isLocked())); }

void editSubelement(User& user, Element& element) {
  Owner<SubelementHelper> helper = SubelementHelper::createHelper(&element);
  if (!helper) throw NothingToEdit();
  const int key = user.noted(user.oneOf(helper->getSubelementKeys()));
  const Owner<Pick> pick = helper->getPickForSubelementKey(key);
  switch (user.noted(user.pick(4))) {
    case 0:
      return refuseUnless(helper->canDeleteSubelement(key) && helper->deleteSubelement(key));
    case 1:
      return refuseUnless(helper->canCopySubelement(key) && helper->copySubelement(key) >= 0);
    case 2:
      return refuseUnless(pick && !transformPick(user.document, *pick, user.shift()));
    default:
      const auto fits = [&](const ElementType& type) { return helper->isValidTypeImpl(key, type); };
      refuseOn(helper->changeTypeId(key, user.some<ElementType>(fits).getId()));
  }
}
