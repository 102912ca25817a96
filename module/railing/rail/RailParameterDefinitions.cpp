// The definitions of the parameters of continuous rails and of their supports.
#include "TolvaneDB/ParamTable.h"
#include "frame/BuiltInParameters.h"
#include "frame/RailingEnumerations.h"

namespace {

// Each choice tells the editor its position.
Owner<ParamDef> defineRailJoinOption() {
  auto definition = makeOwner<ParamDefComboStatic>(ElementId(RailParameter::joinOption));
  definition->setEnumVersion({1, 0, 0});
  for (const EnumMember& option : RailJoinOption::members) {
    // Made anew for each option, so that no choice carries the position of another.
    ParamDefComboNestedParams nested;
    nested.addParamInt(ElementId(-1010016), 1);
    // The count is read before the choice is added, so the first option gets 0 and the second gets
    // 1.
    nested.addParamInt(ElementId(-1010017), definition->getChoices().count());
    definition->addImpl(option.value,
                        {Enum::textName<RailJoinOption>(option).c_str(), Enum::textNumber<RailJoinOption>(option)},
                        nested);
  }
  return definition;
}

const ParamTableInit railParameters([](ParamTable& table) {
  table.addParam(defineRailJoinOption());
  // A length below zero is refused here, while the three support lengths below take any sign.
  table.add<ParamDefValue>(RailParameter::length, SpecTypeId::Length, AllowedValues::NotNegative);
  for (int ofSupport :
       {RailPartParameter::supportReach, RailPartParameter::supportHeight, RailPartParameter::terminationLength})
    table.add<ParamDefValue>(ofSupport, SpecTypeId::Length, AllowedValues::Any);
});

}  // namespace
