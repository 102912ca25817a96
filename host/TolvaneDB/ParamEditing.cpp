#include "TolvaneDB/ParamEditing.h"

#include "TolvaneDB/Element.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/ParamTable.h"

Err editParameter(Element& element, ElementId id, const ParameterValue& value, Owner<FailureMessage>* failure) {
  const ParamDef* definition = ParamTable::get().find(id);
  if (!definition) return ErrCode::missing;
  if (definition->isReadOnly() || !element.isParameterModifiable(id)) return ErrCode::notApplicable;
  if (!definition->allows(value) || !element.isValidParameterValue(id, value, failure)) return ErrCode::badArgument;
  const Err err = element.setParameterValue(id, value);
  if (err == ErrCode::ok) element.markAtomTouched(AtomKind::editedByUser);
  return err;
}
