// Definitions of the parameters that stairs have of their own.
#include "TolvaneDB/ParamTable.h"
#include "frame/BuiltInParameters.h"
#include "frame/StairsEnumerations.h"

static const ParamTableInit parameters([](ParamTable& table) {
  constexpr int least = std::numeric_limits<int>::min(), most = std::numeric_limits<int>::max();
  auto upTo = makeOwner<ParamDefLevel>(ElementId(-1151103)),
       levelOrNone = makeOwner<ParamDefLevel>(ElementId(-1151106));
  upTo->setNoneChoice({"IDS_EXPLICIT", 10180});
  upTo->setNameFormat({"String_Ascendra_UpTo", 6133});
  levelOrNone->setNoneChoice({"IDS_NONE", 10420});
  table.addParam(std::move(upTo));
  table.addParam(std::move(levelOrNone));
  table.add<ParamDefLevel>(-1151101);
  table.add<ParamDefValue>(StairsParameter::height, SpecTypeId::Length, AllowedValues::Positive);
  table.add<ParamDefInt>(StairsParameter::desiredNumberOfRisers, 0, most);
  table.addReadOnly<ParamDefInt>({-1151111, StairsParameter::totalNumberOfRisers, StairsParameter::totalNumberOfTreads},
                                 1, most);
  table.addChoices<StairsRunWidthMeasurement>(-1151116);
  table.add<ParamDefValue>(-1151117, SpecTypeId::Length, AllowedValues::Positive);
  table.add<ParamDefYesNo>(StairsParameter::yesOrNo);
  for (int id = -1151131; id >= -1151153; --id) table.add<ParamDefYesNo>(id);
  table.add<ParamDefInt>(StairsParameter::triserNumberBaseIndex, least, most);
});
