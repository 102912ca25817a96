#pragma once
#include "Tarvek/Engine.h"
#include "TolvaneDB/Element.h"

// What the user sets for a support, a rail, or a support of a rail.
struct PartSettings {
  RUNTIME_RECORD(PartSettings, NoBase)
 public:
  PartSettings() = default;
  PartSettings(const Element& part, ElementId ownTypeId);
  bool operator==(const PartSettings&) const = default;
  bool isEmpty() const { return *this == PartSettings(); }
  void giveTo(Element& part) const;

  ElementId m_typeId;     // of a part that has one of its own
  ParamSet m_parameters;  // that he changed
  ParamSet m_values;      // that the project lets him enter, such as a mark
};

// The settings of parts that go by themselves, such as a support with its edge of a landing, stand in a cell of their
// host: in a run or landing by the tags of the curves on which its supports hang, in a railing by the places of its
// rails, in a rail by the positions of its supports. What is made there takes them out. The host has the cell while
// there is something in it. Elements that are deleted meanwhile are forgotten.
class PartSettingsCell : public Cell {
  RUNTIME_CLASS(PartSettingsCell, Cell)
 public:
  static void keep(Element& host, int key, PartSettings settings) {
    if (settings.isEmpty()) return;
    if (!host.getCell<PartSettingsCell>()) host.addCell(makeOwner<PartSettingsCell>());
    host.getCellForWrite<PartSettingsCell>()->m_settings[key] = std::move(settings);
  }
  static const PartSettings* find(const Element& host, int key) {  // null for none
    const auto* cell = host.getCell<PartSettingsCell>();
    return cell ? cell->m_settings.lookup(key) : nullptr;
  }
  static std::optional<PartSettings> take(Element& host, int key) {
    if (!find(host, key)) return {};
    auto& settings = host.getCellForWrite<PartSettingsCell>()->m_settings;
    std::optional<PartSettings> taken = std::move(settings.extract(key).mapped());
    if (settings.empty()) host.removeCell(s_GetARunTimeClass());
    return taken;
  }

  void addDeletionParents(const DeletionParentsArgs&, ElementIdSet*, DependencySets*,
                          ElementIdSet* weak) const override {
    readValues(*this, ElementId::s_GetARunTimeClass(), [&](const void* value) {
      if (const auto id = *static_cast<const ElementId*>(value); weak && id.isValid()) weak->insert(id);
    });
  }
  void updateForDeletion(UpdateForDeletionArgs*, const ElementIdPredicate& isDeleted, ADocument*) override {
    visitValues(*this, ElementId::s_GetARunTimeClass(), [&](void* value) {
      auto& id = *static_cast<ElementId*>(value);
      return id.isValid() && isDeleted(id) && changeField(id, invalidElementId);
    });
  }

 private:
  crs::Map<int, PartSettings> m_settings;
};

ParamSet collectEnteredValues(const Element& element);
void enterValues(const ParamSet& values, Element& element);
