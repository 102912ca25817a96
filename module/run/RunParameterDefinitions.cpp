// Definitions of the parameters that runs have of their own.
#include "TolvaneDB/ParamTable.h"
#include "frame/StairsEnumerations.h"

namespace {

using Make = Owner<ParamDef> (*)(ElementId);

Owner<ParamDef> nonNegativeLength(ElementId id) {
  return makeOwner<ParamDefValue>(id, SpecTypeId::Length, AllowedValues::NotNegative);
}
Owner<ParamDef> positiveLength(ElementId id) {
  return makeOwner<ParamDefValue>(id, SpecTypeId::Length, AllowedValues::Positive);
}
// The bounds are 1 and the largest int, so zero is outside them.
Owner<ParamDef> count(ElementId id) { return makeOwner<ParamDefInt>(id, 1, std::numeric_limits<int>::max()); }
Owner<ParamDef> yesNo(ElementId id) { return makeOwner<ParamDefYesNo>(id); }
Owner<ParamDef> text(ElementId id) { return makeOwner<ParamDefString>(id); }

// The factory to wrap is a template argument, not a captured value, so each instance remains a
// plain function that fits the Make pointer of the table below.
template <Make make>
Owner<ParamDef> readOnly(ElementId id) {
  Owner<ParamDef> definition = make(id);
  definition->setReadOnly(true);
  return definition;
}

void addRunParameters(ParamTable& table) {
  // From the first id down to the last one.
  const struct {
    // Both ends are included, and first must not be less than last. A single parameter repeats its
    // id.
    int first, last;
    Make make;
  } definitions[] = {
      {-1151301, -1151302, nonNegativeLength},
      {-1151303, -1151303, readOnly<positiveLength>},
      {-1151304, -1151304, nonNegativeLength},
      {-1151305, -1151306, readOnly<count>},
      {-1151307, -1151308, readOnly<positiveLength>},
      {-1151309, -1151309, positiveLength},
      {-1151313, -1151317, yesNo},
      {-1151319, -1151322, yesNo},
      {-1151323, -1151323, nonNegativeLength},
      {-1151405, -1151405, readOnly<positiveLength>},
      {-1152101, -1152101, yesNo},
      {-1152102, -1152103, count},
      {-1152104, -1152105, text},
      {-1152155, -1152158, yesNo},
      {-1152159, -1152159, makeEnumParamDef<StairsRiserStyle>},
  };
  // The ids are negative, so the loop counts down: the row from -1151313 to -1151317 adds five
  // definitions. A row with its ends swapped would add none, without any message.
  for (const auto& [first, last, make] : definitions)
    for (int id = first; id >= last; --id) table.addParam(make(ElementId(id)));
}

// Constructing this object hands the function over during static initialisation; no other code
// here refers to it.
const ParamTableInit parameters(addRunParameters);

}  // namespace
