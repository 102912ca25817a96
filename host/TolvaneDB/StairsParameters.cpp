// Definitions of the stairs parameters that belong to the host itself.
#include "TolvaneDB/ParamTable.h"

static const ParamTableInit parameters([](ParamTable& table) {
  table.addParam(makeOwner<ParamDefValue>(ElementId(-1007202), SpecTypeId::Length, AllowedValues::Positive));
  table.addParam(makeOwner<ParamDefValue>(ElementId(-1007203), SpecTypeId::Length, AllowedValues::Positive));
  table.addParam(makeOwner<ParamDefYesNo>(ElementId(-1007254)));
  // Base, top and multistory level; their offsets and the actual tread depth; actual riser height and count.
  for (int id : {-1007200, -1007201, -1007235}) table.add<ParamDefLevel>(id);
  for (int id : {-1007218, -1007219, -1007250}) table.add<ParamDefValue>(id, SpecTypeId::Length, AllowedValues::Any);
  table.addReadOnly<ParamDefValue>(-1007206, SpecTypeId::Length, AllowedValues::Positive);
  table.addReadOnly<ParamDefInt>(-1007246, 0, std::numeric_limits<int>::max());
});
