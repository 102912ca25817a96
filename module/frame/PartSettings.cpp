#include "frame/PartSettings.h"

#include "Tarvek/ADDTable.h"
#include "Tarvek/Engine.h"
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

void PartSettingsCell::keep(Element& host, int key, PartSettings settings) {
  if (settings.isEmpty()) return;
  if (!host.getCell<PartSettingsCell>()) host.addCell(makeOwner<PartSettingsCell>());
  host.getCellForWrite<PartSettingsCell>()->m_settings[key] = std::move(settings);
}

const PartSettings* PartSettingsCell::find(const Element& host, int key) {
  const auto* cell = host.getCell<PartSettingsCell>();
  return cell ? cell->m_settings.lookup(key) : nullptr;
}

std::optional<PartSettings> PartSettingsCell::take(Element& host, int key) {
  if (!find(host, key)) return {};
  auto& settings = host.getCellForWrite<PartSettingsCell>()->m_settings;
  std::optional<PartSettings> taken = std::move(settings.extract(key).mapped());
  if (settings.empty()) host.removeCell(s_GetARunTimeClass());
  return taken;
}

void PartSettingsCell::addDeletionParents(const DeletionParentsArgs&, ElementIdSet*, DependencySets*,
                                          ElementIdSet* weak) const {
  readValues(*this, ElementId::s_GetARunTimeClass(), [&](const void* value) {
    if (const auto id = *static_cast<const ElementId*>(value); weak && id.isValid()) weak->insert(id);
  });
}

void PartSettingsCell::updateForDeletion(UpdateForDeletionArgs*, const ElementIdPredicate& isDeleted, ADocument*) {
  visitValues(*this, ElementId::s_GetARunTimeClass(), [&](void* value) {
    auto& id = *static_cast<ElementId*>(value);
    return id.isValid() && isDeleted(id) && changeField(id, invalidElementId);
  });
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
