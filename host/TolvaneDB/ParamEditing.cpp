#include "TolvaneDB/ParamEditing.h"

#include "TolvaneDB/Element.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/ParamDefCombo.h"
#include "TolvaneDB/ParamTable.h"

// The classes belong to higher libraries. Null: any.
static const char* classToBrowse(const ParamDef& definition) {
  if (dynamic_cast<const ParamDefMaterialBrowse*>(&definition)) return "MaterialElem";
  if (dynamic_cast<const ParamDefProfileFamily*>(&definition)) return "FamilySymbol";
  if (dynamic_cast<const ParamDefTextType*>(&definition)) return "TextElementAttributes";
  return dynamic_cast<const ParamDefLevel*>(&definition) ? "Level" : nullptr;
}

static bool canBeBrowsedTo(const Element& named, const ParamDef& definition) {
  if (const auto* browser = dynamic_cast<const ParamDefBrowseEdit*>(&definition)) {
    AString name;
    ElementId found;
    browser->formatStringImpl(named.getDocument(), named.getId(), &name);
    browser->scanStringImpl(named.getDocument(), name, &found, nullptr);
    const Element* namesake = named.getOtherElement(found);
    return namesake && namesake->getCategoryId() == named.getCategoryId();
  }
  const char* className = classToBrowse(definition);
  return !className || named.getRuntimeClass_()->isKindOf(ARuntimeClass::findByStoredName(className));
}

static bool isOfferedFor(const Element& element, const ParamDef& definition, const ParameterValue& value) {
  const Element* named = value.isElementId() ? element.getOtherElement(value.asElementId()) : nullptr;
  if (named && !canBeBrowsedTo(*named, definition)) return false;
  const auto* combo = dynamic_cast<const ParamDefCombo*>(&definition);
  if (!combo) return true;
  const Arr<ElementId> edited{element.getId()};
  ComboChoiceList choices;
  combo->getChoiceList(element.getDocument(), &edited, &choices);
  return std::ranges::count(choices.getIds(), value.asElementId()) > 0;
}

Err editParameter(Element& element, ElementId id, const ParameterValue& value, Owner<FailureMessage>* failure) {
  const ParamDef* definition = ParamTable::get().find(id);
  if (!definition) return ErrCode::missing;
  if (definition->isReadOnly() || !element.isParameterModifiable(id)) return ErrCode::notApplicable;
  if (value.isElementId() && value.asElementId().isValid()) {
    const Element* named = element.getOtherElement(value.asElementId());
    if (!named || !definition->offers(*named)) return ErrCode::badArgument;
  }
  // About a number the element is asked first, for it can say what is wrong.
  const bool isNumber = value.isDouble() && definition->getStorageType_() == ParamStorageType::Double;
  if ((!isNumber && !definition->allows(value)) || !isOfferedFor(element, *definition, value) ||
      !element.isValidParameterValue(id, value, failure) || !definition->allows(value))
    return ErrCode::badArgument;
  const Err err = element.setParameterValue(id, value);
  if (err == ErrCode::ok) element.markAtomTouched(AtomKind::editedByUser);
  return err;
}
