#include "TolvaneDB/ParamEditing.h"

#include "Tarvek/Validation.h"
#include "TolvaneDB/Command.h"
#include "TolvaneDB/Element.h"
#include "TolvaneDB/ElementType.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/ParamDefCombo.h"
#include "TolvaneDB/ParamTable.h"
#include "TolvaneDBCore/HostFailures.h"

Err Element::setParameterValue(ElementId id, const ParameterValue& value) {
  // No angle or factor is greater either. The setters of types refuse such numbers themselves, and say why.
  if (value.isDouble() && !DoubleValidation::isLength_(value.asDouble()) && !as<ElementType>(this))
    return ErrCode::badArgument;
  return setParameterValueImpl(id, value);
}

namespace {

bool isOfferedFor(const Element& element, const ParamDef& definition, const ParameterValue& value) {
  const auto* combo = dynamic_cast<const ParamDefCombo*>(&definition);
  if (!combo) return true;
  const Arr<ElementId> edited{element.getId()};
  ComboChoiceList choices;
  combo->getChoiceList(element.getDocument(), &edited, &choices);
  return std::ranges::count(choices.getIds(), value.asElementId()) > 0;
}

bool isGoodValue(const Element& element, const ParamDef& definition, const ParameterValue& value,
                 Owner<FailureMessage>* failure) {
  if (value.isElementId() && value.asElementId().isValid()) {
    const Element* named = element.getOtherElement(value.asElementId());
    if (!named || !definition.offers(*named)) return false;
  }
  // About a number the element is asked first, for it can say what is wrong.
  const bool isNumber = value.isDouble() && definition.getStorageType_() == ParamStorageType::Double;
  return (isNumber || definition.allows(value)) && isOfferedFor(element, definition, value) &&
         element.isValidParameterValue(definition.getId(), value, failure) && definition.allows(value);
}

}  // namespace

Err editParameter(Element& element, ElementId id, const ParameterValue& value, Owner<FailureMessage>* failure) {
  if (const Err err = catchUp(element)) return err;
  const ParamDef* definition = ParamTable::get().find(id);
  if (!definition) return ErrCode::missing;
  if (definition->isReadOnly() || !element.isParameterModifiable(id)) return ErrCode::notApplicable;
  const Err err =
      isGoodValue(element, *definition, value, failure) ? element.setParameterValue(id, value) : ErrCode::badArgument;
  if (err == ErrCode::ok) element.markAtomTouched(AtomKind::editedByUser);
  if (err == ErrCode::badArgument && failure && !*failure)
    *failure = makeOwner<FailureMessage>(ParameterFailures::ValueNotAllowed, element.getId());
  return err;
}
