#include "designs/changes/Changes.h"

#include "Tarvek/ParameterValue.h"
#include "TolvaneDB/ParamDefCombo.h"
#include "TolvaneDB/ParamEditing.h"
#include "TolvaneDB/ParamTable.h"
#include "designs/changes/ChangeTools.h"
#include "frame/BuiltInParameters.h"

namespace {

ParameterValue chooseOtherValue(const ParamDef& definition, const ParameterValue& present, int choice) {
  if (const auto* combo = dynamic_cast<const ParamDefComboStatic*>(&definition)) {
    std::vector<int> others;
    for (const auto& each : combo->getChoices())
      if (each.value != present.asInteger()) others.push_back(each.value);
    if (others.empty()) return present;
    return IntegerParameterValue(others[static_cast<std::size_t>(choice) % others.size()]);
  }
  if (dynamic_cast<const ParamDefYesNo*>(&definition)) return IntegerParameterValue(!present.asInteger());
  if (present.isInteger()) return IntegerParameterValue(present.asInteger() + 1);
  const double now = present.asDouble();
  return DoubleParameterValue(std::abs(now) < 1e-6 ? 0.1 : now * 1.1);
}

// Limits of a type count only when something else changes next. The number of risers has its own change.
Arr<ElementId> findValues(const Element& element) {
  Arr<ElementId> ids = element.listAllParams();
  std::erase_if(ids, [&](ElementId id) {
    for (const std::int64_t limit :
         {StairsParameter::maxRiserHeight, StairsParameter::minTreadDepth, StairsParameter::minRunWidth,
          StairsParameter::useCalculator, StairsParameter::desiredNumberOfRisers})
      if (id == ElementId(limit)) return true;
    const ParamDef* definition = ParamTable::get().find(id);
    if (!definition || definition->isReadOnly() || !element.isParameterModifiable(id)) return true;
    const Owner<ParameterValue> value = element.getParameterValue(id);
    return !value || !(value->isDouble() || value->isInteger());
  });
  return ids;
}

}  // namespace

MaybeChange changeAnyValue(const Element* element, int choice, const Finder& find) {
  if (!element) return {};
  const Arr<ElementId> ids = findValues(*element);
  if (ids.empty()) return {};
  const ElementId id = ids[choice % ids.count()];
  const ParameterValue old = *element->getParameterValue(id);
  const ParameterValue other = chooseOtherValue(*ParamTable::get().find(id), old, choice / ids.count());
  const auto enter = [=, itsId = element->getId()](const ParameterValue& value) {
    return [=](ADocument& document) {
      Element* found = find ? find(document) : document.getElement(itsId);
      if (!found) throw RefusedDesign("it is gone");
      refuseOn(editParameter(*found, id, value));
    };
  };
  return Change{enter(other), enter(old)};
}

const std::vector<ChangeKind>& allChangeKinds() {
  static const std::vector<ChangeKind> all = [] {
    std::vector<ChangeKind> kinds;
    for (const auto& topic : {stairsChanges(), partChanges(), handleChanges(), floorChanges(), olderChanges(),
                              railingChanges(), railingTypeChanges(), railChanges(), storeyChanges()})
      kinds.insert(kinds.end(), topic.begin(), topic.end());
    return kinds;
  }();
  return all;
}
