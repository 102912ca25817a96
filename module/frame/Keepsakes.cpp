#include "frame/Keepsakes.h"

#include "Tarvek/ADDTable.h"
#include "TolvaneDB/ParamBindings.h"

RUNTIME_CLASS_IMPL(PartSettings, 1, makeADDEntry("m_typeId", &Self::m_typeId),
                   makeADDEntry("m_parameters", &Self::m_parameters), makeADDEntry("m_values", &Self::m_values))
RUNTIME_CLASS_IMPL(PartSettingsCell, 1, makeADDEntry("m_settings", &Self::m_settings))

PartSettings::PartSettings(const Element& part, ElementId ownTypeId)
    : m_typeId(ownTypeId), m_values(collectEnteredValues(part)) {}

void PartSettings::giveTo(Element& part) const {
  if (m_typeId.isValid()) part.changeTypeId(m_typeId);
  enterValues(m_parameters, part);
  enterValues(m_values, part);
}

ParamSet collectEnteredValues(const Element& element) {
  ParamSet values;
  for (ElementId id : getParamBindings(*element.getDocument(), element.getCategoryId()))
    if (const ParameterValue* value = element.getParamStore().get(id)) values.add(id, *value);
  return values;
}

void enterValues(const ParamSet& values, Element& element) {
  for (ElementId id : values.getIds()) element.setParameterValue(id, *values.get(id));
}
