#pragma once
#include "Tarvek/Engine.h"
#include "TolvaneDB/Element.h"

// What the user gave to parts that go by themselves, such as a support with its edge of a landing, stands in a cell of
// their host, by the key of the place. What is made there takes it out. The host has the cell while there is something
// in it. `Self` is the stored class. Elements that are deleted meanwhile are forgotten.
template <class Self, class Key, class Keepsake>
class KeepsakesCell : public Cell {
 public:
  static void keep(Element& host, const Key& key, Keepsake keepsake) {
    if (keepsake.isEmpty()) return;
    if (!host.getCell<Self>()) host.addCell(makeOwner<Self>());
    host.getCellForWrite<Self>()->m_keepsakes[key] = std::move(keepsake);
  }
  static const Keepsake* find(const Element& host, const Key& key) {  // null for none
    const auto* cell = host.getCell<Self>();
    return cell ? cell->m_keepsakes.lookup(key) : nullptr;
  }
  static std::optional<Keepsake> take(Element& host, const Key& key) {
    if (!find(host, key)) return {};
    auto& keepsakes = host.getCellForWrite<Self>()->m_keepsakes;
    std::optional<Keepsake> taken = std::move(keepsakes.extract(key).mapped());
    if (keepsakes.empty()) host.removeCell(Self::s_GetARunTimeClass());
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

 protected:
  crs::Map<Key, Keepsake> m_keepsakes;
};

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

// In a run or landing by the tags of the curves on which its supports hang, in a railing by the places of its rails, in
// a rail by the positions of its supports.
class PartSettingsCell : public KeepsakesCell<PartSettingsCell, int, PartSettings> {
  RUNTIME_CLASS(PartSettingsCell, Cell)
};

ParamSet collectEnteredValues(const Element& element);
void enterValues(const ParamSet& values, Element& element);
