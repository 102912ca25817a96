#pragma once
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
  static void keep(Element& host, int key, PartSettings settings);
  static const PartSettings* find(const Element& host, int key);  // null for none
  static std::optional<PartSettings> take(Element& host, int key);

  void addDeletionParents(const DeletionParentsArgs&, ElementIdSet*, DependencySets*,
                          ElementIdSet* weak) const override;
  void updateForDeletion(UpdateForDeletionArgs*, const ElementIdPredicate& isDeleted, ADocument*) override;

 private:
  crs::Map<int, PartSettings> m_settings;
};

ParamSet collectEnteredValues(const Element& element);
void enterValues(const ParamSet& values, Element& element);
