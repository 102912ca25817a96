/*
 * Carries a value entered by the user to the element. editParameter brings the element up to date,
 * then editParameter_ looks up the definition, asks it and the element about the value, and sets
 * it. Error codes and application exceptions both end as an Err, with a message if the caller
 * wants one.
 */
#include "TolvaneDB/ParamEditing.h"

#include "Tarvek/Validation.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Command.h"
#include "TolvaneDB/Element.h"
#include "TolvaneDB/ElementType.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/ParamDefCombo.h"
#include "TolvaneDB/ParamTable.h"
#include "TolvaneDB/UndoStack.h"
#include "TolvaneDBCore/HostFailures.h"

Err Element::setParameterValue(ElementId id, const ParameterValue& value) {
  // No angle or factor is greater either. The setters of types refuse such numbers themselves, and say why.
  if (value.isDouble() && !DoubleValidation::isLength_(value.asDouble()) && !as<ElementType>(this))
    return ErrCode::badArgument;
  return setParameterValueImpl(id, value);
}

namespace {

// Only list definitions restrict the choice here. The list is built anew for this element, so an
// id that has left it is refused.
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
  // An invalid id, meaning no element, skips this lookup and is left to the later checks.
  if (value.isElementId() && value.asElementId().isValid()) {
    const Element* named = element.getOtherElement(value.asElementId());
    if (!named || !definition.offers(*named)) return false;
  }
  // About a number the element is asked first, for it can say what is wrong.
  const bool isNumber = value.isDouble() && definition.getStorageType_() == ParamStorageType::Double;
  // For a Double, the definition's first check is skipped so that the element can fill in the
  // failure; the last check still applies. Thus -1 for a Positive length reaches the element first
  // and is refused at the end even if the element accepts it.
  return (isNumber || definition.allows(value)) && isOfferedFor(element, definition, value) &&
         element.isValidParameterValue(definition.getId(), value, failure) && definition.allows(value);
}

}  // namespace

static Err editParameter_(Element& element, ElementId id, const ParameterValue& value, Owner<FailureMessage>* failure) {
  const ParamDef* definition = ParamTable::get().find(id);
  if (!definition) return ErrCode::missing;
  if (definition->isReadOnly() || !element.isParameterModifiable(id)) return ErrCode::notApplicable;
  // What stands there may be typed again, wherever limits have gone since.
  if (!isParameterValueEqual(element.getParameterValue(id).get(), &value) &&
      !isGoodValue(element, *definition, value, failure))
    return ErrCode::badArgument;
  // An unchanged value is set too, and counts as an edit by the user.
  const Err err = element.setParameterValue(id, value);
  if (err == ErrCode::ok) element.markAtomTouched(AtomKind::editedByUser);
  return err;
}

Err editParameter(Element& element, ElementId id, const ParameterValue& value, Owner<FailureMessage>* failure) {
  // Stands outside the try block, so what it throws reaches the caller instead of becoming a
  // refusal.
  if (const ADocument* document = element.getDocument()) document->undoStack().checkWritable();
  const ElementId elementId = element.getId();
  AString reason;
  // This result remains if an exception ends the try block before the assignment.
  Err err = ErrCode::badArgument;
  try {
    catchUp(element);
    err = editParameter_(element, id, value, failure);
  } catch (const ApplicationException& refusal) {
    reason = refusal.getMessage();
  }
  // A failure that the element has already supplied is kept, being more exact than the general
  // one.
  if (err != ErrCode::ok && failure && !*failure) {
    const bool isFixed = err == ErrCode::notApplicable;
    *failure = makeOwner<FailureMessage>(
        isFixed ? CommandFailures::NotPossibleHere : ParameterFailures::ValueNotAllowed, elementId);
    if (!reason.isEmpty()) (*failure)->setDescriptionText(reason);
  }
  return err;
}
