// Definitions of the parameters that runs have of their own, and of those of treads and risers that no type answers.
#include "TolvaneDB/ParamTable.h"
#include "frame/StairsEnumerations.h"

static const ParamTableInit parameters([](ParamTable& table) {
  constexpr int most = std::numeric_limits<int>::max();
  for (int id : {-1151301, -1151302, -1151304, -1151323})
    table.add<ParamDefValue>(id, SpecTypeId::Length, AllowedValues::Any);
  for (int id : {-1151303, -1151307, -1151308, -1151405})
    table.addReadOnly<ParamDefValue>(id, SpecTypeId::Length, AllowedValues::Positive);
  for (int id : {-1151305, -1151306}) table.addReadOnly<ParamDefInt>(id, 1, most);
  table.add<ParamDefValue>(-1151309, SpecTypeId::Length, AllowedValues::Positive);
  using Justification = StairsRunLocationPathJustification;
  auto justification = makeOwner<ParamDefComboStatic>(ElementId(-1151318));
  for (int side : {Justification::LeftExterior, Justification::Left, Justification::Center, Justification::Right,
                   Justification::RightExterior}) {
    const EnumMember& member = Justification::members[side];
    justification->addImpl(side,
                           {Enum::textName<Justification>(member).c_str(), Enum::textNumber<Justification>(member)});
  }
  table.addParam(std::move(justification));
  for (int id : {-1151313, -1151314, -1151315, -1151316, -1151317, -1151319, -1151320, -1151321, -1151322})
    table.add<ParamDefYesNo>(id);

  for (int id : {-1152101, -1152155, -1152156, -1152157, -1152158}) table.add<ParamDefYesNo>(id);
  for (int id : {-1152102, -1152103}) table.add<ParamDefInt>(id, 1, most);
  for (int id : {-1152104, -1152105}) table.add<ParamDefString>(id);
  table.addChoices<StairsRiserStyle>(-1152159);
});
