/*
 * Describes the ramp type by its parameters, registers it with the host and brings types from
 * older documents up to date. One static table holds the rules of the parameters: the host's table
 * is filled from it, and the type hands out the same one through getProperties. The constructor
 * adds five of the seven parameters, while the text font and size are named as linked ones. The
 * upgrade steps build on each other: step 4 writes the baluster choices for which step 3 has
 * filled in defaults.
 */
#include "legacy/ramp/RampAttributes.h"

#include "TolvaneDB/SymbolIdMgrTable.h"
#include "frame/BuiltInParameters.h"
#include "frame/DLLAccess_AscendraDBImpl.h"

RUNTIME_CLASS_IMPL(RampAttributes, 8,
                   makeADDEntry<Self, Owner<LineAndTextAttr>>("m_pLineAndTextAttr", &Self::m_pLineAndTextAttr,
                                                              Slots::Filled),
                   step(1, &Self::upgrade_1_), step(2, &Self::upgrade_2_), step(3, &Self::upgrade_3_),
                   step(4, &Self::upgrade_4_), step(5, &Self::upgrade_5_), step(7, &Self::upgrade_7_))

namespace {

const ParamTableInit rampTypeParameters([](ParamTable& table) {
  RampAttributes::propertyTable().addDefinitions(table);
});
const SymbolIdMgrTableInit rampTypeNames(TypeKinds::ramp.group, "RampAttributes", rampName,
                                         RampAttributes::s_GetARunTimeClass());

}  // namespace

// The table is a local static, so it is built on the first call, even if an initialiser elsewhere
// asks for it before the globals of this file exist.
const TypeProperties& RampAttributes::propertyTable() {
  using Row = Property<RampAttributes>;
  const auto shapes = [](ElementId id) -> Owner<ParamDef> {
    auto definition = makeOwner<ParamDefComboStatic>(id);
    definition->addImpl(Slab, {"String_Ascendra_RampThick", 6017});
    definition->addImpl(Solid, {"String_Ascendra_RampConcreteFill", 6018});
    return definition;
  };
  // The rows marked as kept are the five that the constructor adds. Text size and font go without
  // the mark and appear in getLinkedParameters instead.
  static const TypeProperties table{
      Row(MaxInclineLength).kept<double>().length(AllowedValues::NotNegative),
      Row(RunPerRise).kept<double>().definedAs<ParamDefValue>(SpecTypeId::Number, AllowedValues::Positive),
      Row(Shape).kept<int>().definedBy(shapes),
      Row(Thickness).kept<double>().length(AllowedValues::Positive).modifiableIf([](const RampAttributes& type) {
        // A solid ramp is filled down to its base, and its geometry does not use the thickness, so
        // there is nothing to edit.
        return type.getShape() != Solid;
      }),
      Row(MaterialId).kept<ElementId>().definedAs<ParamDefMaterialBrowse>(),
      Row(TextSize).definedAs<ParamDefValue>(SpecTypeId::SheetLength, AllowedValues::Positive),
      Row(TextFont).definedAs<ParamDefFont>(),
  };
  return table;
}

RampAttributes::RampAttributes(const ControlledDocAccess& access, double maxInclineLength, double runPerRise, int shape,
                               double thickness, ElementId materialId)
    : LegacyTypeBase(access) {
  addParamDouble(ElementId(MaxInclineLength), maxInclineLength);
  addParamDouble(ElementId(RunPerRise), runPerRise);
  addParamInt(ElementId(Shape), shape);
  addParamDouble(ElementId(Thickness), thickness);
  addParamElementId(ElementId(MaterialId), materialId);
}

// -- Parameters

const LegacyTypeBase::LinkedParameters& RampAttributes::getLinkedParameters() const {
  static const LinkedParameters linked{TextFont, TextSize, {MaterialId}};
  return linked;
}

// The list is written out by hand, so a new parameter needs an entry here besides its row in the
// property table.
void RampAttributes::getAllAtoms(Arr<Atom>& atoms) const {
  appendParameterAtoms(atoms, {TextFont, TextSize, MaxInclineLength, RunPerRise, Shape, Thickness, MaterialId});
  LegacyTypeBase::getAllAtoms(atoms);
}

// -- What the host asks

std::optional<TypeWithProperties::Family> RampAttributes::getFamily() const { return Family{rampName, 34}; }

// Answers the number of the command and fills the preparer with the group and id of this very
// type.
int RampAttributes::getCreateInstanceCommand(const ADocument*, Owner<InstancePreparer>& preparer) const {
  constexpr int sketchRampCommand = 33316;
  preparer = makeOwner<InstancePreparer>(getKind().group, getId());
  return sketchRampCommand;
}

bool DLLAccess_AscendraDBImpl::isRampType(const Element* element) const { return as<RampAttributes>(element); }

// -- Older documents

void RampAttributes::upgrade_2_() {
  // Types from before this step become slabs of 0.25 feet, which is 3 inches.
  setShape(Slab);
  setThickness(0.25);
}

// The sizes of the railings that a ramp once made by itself.
void RampAttributes::upgrade_3_() {
  // The point after the 2 keeps this a division of doubles; with integers 2 / 12 would be 0.
  constexpr double twoInches = 2. / 12;
  constexpr std::pair<int, int> choices[] = {
      {OlderRailingValues::leftBalusters, 3},    {OlderRailingValues::rightBalusters, 3},
      {OlderRailingValues::hasLeft, 1},          {OlderRailingValues::hasRight, 1},
      {OlderRailingValues::choice1, 0},          {OlderRailingValues::balusterSpacingType, 0},
      {OlderRailingValues::balustersPerTread, 0}};
  constexpr std::pair<int, double> lengths[] = {{OlderRailingValues::height, 3.5},
                                                {OlderRailingValues::railWidth, twoInches},
                                                {OlderRailingValues::railThickness, twoInches},
                                                {OlderRailingValues::thickness1, twoInches},
                                                {OlderRailingValues::thickness2, twoInches},
                                                {OlderRailingValues::balusterSpacing, 11. / 12},
                                                {OlderRailingValues::offset1, 0},
                                                {OlderRailingValues::offset2, 0},
                                                {OlderRailingValues::offset3, 0},
                                                {OlderRailingValues::offset4, 0},
                                                {OlderRailingValues::offset5, 0},
                                                {OlderRailingValues::ofRampsOnly, 0}};
  // Values that the type already holds stay as they are; both loops fill only the gaps.
  for (const auto& [id, value] : choices)
    if (!getParamStore().get(ElementId(id))) addParamInt(ElementId(id), value);
  for (const auto& [id, value] : lengths)
    if (!getParamStore().get(ElementId(id))) addParamDouble(ElementId(id), value);
}

void RampAttributes::upgrade_4_() {
  using namespace RampParameter;
  // The unqualified names are the ids of RampParameter, not those of OlderRailingValues to which
  // the values move.
  const int left = read<int>(leftBalusters);
  write(OlderRailingValues::leftBalusters, left);
  // A type without a value for the right side takes that of the left: with 2 on the left and none
  // on the right, both sides become 2.
  write(OlderRailingValues::rightBalusters,
        getParamStore().get(ElementId(rightBalusters)) ? read<int>(rightBalusters) : left);
  // The old ids go last, since both values are read from them above.
  removeParam(ElementId(leftBalusters));
  removeParam(ElementId(rightBalusters));
}

void RampAttributes::upgrade_7_() {
  // Resets the value only where there is one, so that a type without this parameter does not gain
  // it.
  if (getParamStore().get(ElementId(ElementParameter::typeFunction))) write(ElementParameter::typeFunction, 0);
}
