// Definitions of the stairs parameters that belong to the host itself: greatest riser height, least tread depth, and
// whether the calculator is used.
#include "TolvaneDB/ParamTable.h"

static const ParamTableInit parameters([](ParamTable& table) {
  table.addParam(makeOwner<ParamDefValue>(ElementId(-1007202), SpecTypeId::Length, AllowedValues::Positive));
  table.addParam(makeOwner<ParamDefValue>(ElementId(-1007203), SpecTypeId::Length, AllowedValues::Positive));
  table.addParam(makeOwner<ParamDefYesNo>(ElementId(-1007254)));
});
