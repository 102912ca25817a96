/*
 * Copies one parameter value from another element, with that element's own parameter as the single
 * parent, and lets a callback report an atom as touched to the document.
 */
#include "TolvaneDB/RegenStep.h"

#include "Tarvek/ADDTable.h"
#include "Tarvek/ParameterValue.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Element.h"

RUNTIME_CLASS_IMPL(RegenStep, 1)
RUNTIME_CLASS_IMPL(DoNothingStep, 1)
RUNTIME_CLASS_IMPL(RegenStepParameterMatchOtherElement, 1)

Err RegenStepParameterMatchOtherElement::execute(const ControlledDocAccess& access, Arr<Atom>* parents) {
  const ElementId parameter = getAtom().getOtherElementId();
  if (parents) {
    parents->append(Atom(AtomKind::parameter, m_other, parameter));
    return ErrCode::ok;
  }
  Element* element = access.getElement(getAtom().id);
  const Element* other = access.getElement(m_other);
  const Owner<ParameterValue> value = other ? other->getParameterValue(parameter) : Owner<ParameterValue>();
  // A missing element or value answers ok and sets the did-nothing mark, so the run need not count
  // as a change.
  if (!element || !value) {
    setDidNothing(true);
    return ErrCode::ok;
  }
  return element->setParameterValue(parameter, *value);
}

Err TouchAtomCallback::run(ADocument* document) {
  document->markAtomTouched(m_atom.kind, m_atom.id, m_atom.third);
  return ErrCode::ok;
}
