// Definitions of the parameters that runs have of their own, and of those of treads and risers that no type answers.
#include "TolvaneDB/ParamTable.h"
#include "frame/BuiltInParameters.h"
#include "frame/StairsEnumerations.h"

static const ParamTableInit parameters([](ParamTable& table) {
  constexpr int most = std::numeric_limits<int>::max();
  table.add<ParamDefValue>({RunParameter::bottomElevation, RunParameter::topElevation,
                            RunParameter::extendBelowRiserBase, RunParameter::extendBelowTreadBase},
                           SpecTypeId::Length, AllowedValues::Any);
  table.addReadOnly<ParamDefValue>(
      {RunParameter::runHeight, RunParameter::actualRiserHeight, RunParameter::actualTreadDepth, -1151405},
      SpecTypeId::Length, AllowedValues::Positive);
  table.addReadOnly<ParamDefInt>({RunParameter::actualNumberOfRisers, RunParameter::actualNumberOfTreads}, 1, most);
  table.add<ParamDefValue>(RunParameter::actualRunWidth, SpecTypeId::Length, AllowedValues::Positive);
  using Justification = StairsRunLocationPathJustification;
  auto justification = makeOwner<ParamDefComboStatic>(ElementId(RunParameter::locationPathJustification));
  for (int side : {Justification::LeftExterior, Justification::Left, Justification::Center, Justification::Right,
                   Justification::RightExterior}) {
    const EnumMember& member = Justification::members[side];
    justification->addImpl(side,
                           {Enum::textName<Justification>(member).c_str(), Enum::textNumber<Justification>(member)});
  }
  table.addParam(std::move(justification));
  table.add<ParamDefYesNo>({RunParameter::centerMarkVisible, -1151314, -1151315, RunParameter::beginWithRiser,
                            RunParameter::endWithRiser, -1151319, -1151320, -1151321, -1151322});

  table.add<ParamDefYesNo>({-1152101, -1152155, -1152156, -1152157, -1152158});
  table.add<ParamDefInt>({NumberParameter::tread, NumberParameter::riser}, 1, most);
  table.add<ParamDefString>({-1152104, -1152105});
  table.addChoices<StairsRiserStyle>(-1152159);
});
