#include "frame/Keepsakes.h"

#include "TolvaneDB/ParamBindings.h"

ParamSet collectEnteredValues(const Element& element) {
  ParamSet values;
  for (ElementId id : getParamBindings(*element.getDocument(), element.getCategoryId()))
    if (const ParameterValue* value = element.getParamStore().get(id)) values.add(id, *value);
  return values;
}

void enterValues(const ParamSet& values, Element& element) {
  for (ElementId id : values.getIds()) element.setParameterValue(id, *values.get(id));
}
