/*
 * Describes the type of a stairs run through one property table, which ties each listed parameter
 * to a stored field and to the conditions under which it is shown or can be changed. The API
 * setters check first that a value applies to this type and then that it is good, and pass it to
 * the plain setters of the header, which do the storing. The rest creates the two default types,
 * repairs a document's default type and answers the host about family, atoms and dumps. The
 * monolithic, tread and riser flags steer nearly all of this.
 */
#include "stairs/run/StairsRunType.h"

#include "Corvast/MaterialElem.h"
#include "Tarvek/ADumpContext.h"
#include "TolvaneDB/NamingHelper.h"
#include "TolvaneDB/SymbolIdMgr.h"
#include "TolvaneDB/SymbolIdMgrTable.h"
#include "frame/BuiltInParameters.h"
#include "frame/DLLAccess_AscendraDBImpl.h"
#include "frame/DocumentTypes.h"
#include "frame/HiddenParameters.h"
#include "frame/Warn.h"
#include "stairs/element/StairsUtils.h"

// The stored fields are taken from the property table, so a row added or removed there changes
// what is stored as well as what is shown.
RUNTIME_CLASS_IMPL(StairsRunType, 4, propertyTable().storedFields())

const TypeProperties& StairsRunType::propertyTable() {
  using Row = Property<StairsRunType>;
  using Self = StairsRunType;
  // A nosing lies on a tread or on the monolithic body.
  static constexpr auto canHaveNosing = [](const Self& type) { return type.m_hasTread || type.m_hasMonolithicSupport; };
  // Static like the lambda above, which lets this one use it without a capture and lets both be
  // handed to the table as plain conditions. A placement can be changed only when there is
  // something to carry a nosing and a profile is chosen.
  static constexpr auto hasNosingProfile = [](const Self& type) {
    return canHaveNosing(type) && type.m_nosingProfileTypeId.isValid();
  };
  // Built on the first call, so it is ready for whichever user asks first, even during static
  // initialization. Values of the monolithic body leave the list without such a body, while those
  // of treads and risers stay listed and only become fixed. The thicknesses are shown through
  // their getters, so they read 0 without a tread or riser although the field keeps its number.
  // The row of m_totalDepth has a field and no parameter; the last row has a parameter and no
  // field.
  static const TypeProperties table{
      Row(RunTypeParameter::hasMonolithicSupport, TYPE_FIELD(m_hasMonolithicSupport))
          .listedIf(areHiddenParametersShown)
          .yesNo(),
      Row(RunTypeParameter::undersideSurfaceType, TYPE_FIELD(m_undersideSurfaceType))
          .oneOf<StairsUndersideSurfaceType>("undersideSurfaceType")
          .listedIf(&Self::m_hasMonolithicSupport),
      Row(RunTypeParameter::structuralDepth, TYPE_FIELD(m_structuralDepth))
          .listedIf(&Self::m_hasMonolithicSupport)
          .length(AllowedValues::NotNegative),
      Row(RunTypeParameter::runMaterial, TYPE_FIELD(m_runMaterialId))
          .listedIf(&Self::m_hasMonolithicSupport)
          .definedAs<ParamDefMaterialBrowse>(),
      Row(TreadParameter::hasTread, TYPE_FIELD(m_hasTread)).yesNo(),
      Row(TreadParameter::treadThickness, TYPE_FIELD(m_treadThickness))
          .shownAs(&Self::getTreadThickness)
          .modifiableIf(&Self::m_hasTread)
          .length(AllowedValues::NotNegative),
      Row(TreadParameter::treadProfile, TYPE_FIELD(m_treadProfileTypeId))
          .definedAs<ParamDefProfileFamily>(ResourceId{"IDS_DEFAULT", 10544}, true, ParamDefProfileFamily::Tread)
          .modifiableIf(&Self::m_hasTread),
      Row(TreadParameter::nosingLength, TYPE_FIELD(m_nosingLength)).length(AllowedValues::NotNegative),
      Row(TreadParameter::nosingProfile, TYPE_FIELD(m_nosingProfileTypeId))
          .definedAs<ParamDefProfileFamily>(ResourceId{"IDS_DEFAULT", 10544}, true, ParamDefProfileFamily::Nosing)
          .modifiableIf(canHaveNosing),
      Row(TreadParameter::nosingPlacement, TYPE_FIELD(m_nosingPlacement))
          .oneOf<StairsNosingPlacement>("nosingPlacement")
          .modifiableIf(hasNosingProfile),
      Row(RunTypeParameter::hasRiser, TYPE_FIELD(m_hasRiser)).yesNo(),
      Row(RunTypeParameter::riserIsSlanted, TYPE_FIELD(m_riserIsSlanted)).yesNo(),
      Row(RunTypeParameter::riserThickness, TYPE_FIELD(m_riserThickness))
          .shownAs(&Self::getRiserThickness)
          .modifiableIf(&Self::m_hasRiser)
          .length(AllowedValues::NotNegative),
      Row(RunTypeParameter::riserProfile, TYPE_FIELD(m_riserProfileTypeId))
          .definedAs<ParamDefProfileFamily>(ResourceId{"IDS_DEFAULT", 10544}, true, ParamDefProfileFamily::Riser)
          .modifiableIf(&Self::m_hasRiser),
      Row(RunTypeParameter::riserToTreadConnection, TYPE_FIELD(m_riserTreadConnection))
          .oneOf<StairsRiserToTreadConnection>("riserTreadConnection")
          .modifiableIf(&Self::m_hasRiser),
      Row(TreadParameter::treadMaterial, TYPE_FIELD(m_treadMaterialId))
          .modifiableIf(&Self::m_hasTread)
          .definedAs<ParamDefMaterialBrowse>(),
      Row(RunTypeParameter::riserMaterial, TYPE_FIELD(m_riserMaterialId))
          .modifiableIf(&Self::m_hasRiser)
          .definedAs<ParamDefMaterialBrowse>(),
      Row(TYPE_FIELD(m_totalDepth)),
      Row(-1151403).notAnswered().definedAs<ParamDefButton>(),
  };
  return table;
}

namespace {

// This constant and the two after it exist for their constructors, which register the parameters,
// the type name and the naming helper when the module is initialized.
const ParamTableInit parameters([](ParamTable& table) { StairsRunType::propertyTable().addDefinitions(table); });
const SymbolIdMgrTableInit typeNames(TypeKinds::run.group, "KBZ_StairsRunType", {"String_Tolvane_StairsRunType"},
                                     StairsRunType::s_GetARunTimeClass());
const HelperImpl::HelperFactory<ElementTypeNamingHelper, NamingHelper::FactorySlot> naming(
    StairsRunType::s_GetARunTimeClass());

}  // namespace

// -- Derived values

double StairsRunType::getTotalDepth() const {
  // A depth of 0.5 with a tread of 0.25 gives 0.75. Without a tread getTreadThickness() is 0 and
  // the result is 0.5; without a monolithic body it is 0, whatever depth is stored.
  return m_hasMonolithicSupport ? m_structuralDepth + getTreadThickness() : 0;
}

// -- For the API: whether the value applies, and whether it is good

namespace {

constexpr const char* notMonolithic =
    "The stairs run type is not a monolithic type so the data being set is not applicable.";
constexpr const char* noTread = "The run type has no tread so the data being set is not applicable.";
constexpr const char* noRiser = "The run type has no riser so the data being set is not applicable.";

// What the checks of all profiles have in common.
void checkProfile(const FunctionId& operation, bool applies, const char* reason, const Element& type, ElementId profile,
                  bool isValidProfile, const char* refusal) {
  // Whether the type can have such a profile is tested first, then whether the element exists,
  // then whether it suits. The callers work out isValidProfile before this call, so that test also
  // runs for a type to which the profile doesn't apply. The invalid id skips the lookup, since it
  // stands for no profile.
  checks(operation)
      .that<InvalidOperationException>(applies, reason)
      .that(!profile.isValid() || type.getOtherElement(profile), "profile",
            "The profile is neither a valid element id nor invalidElementId.")
      .that(isValidProfile, "profile", refusal);
}

}  // namespace

// A depth of 0 is accepted here, unlike the thicknesses of treads and risers, which must be
// positive.
void StairsRunType::setStructuralDepthForAPI(double structuralDepth) {
  checks(FUNCTION_ID)
      .that<InvalidOperationException>(m_hasMonolithicSupport, notMonolithic)
      .nonnegativeLength(structuralDepth, "structuralDepth");
  setStructuralDepth(structuralDepth);
}

void StairsRunType::setRunMaterialIdForAPI(ElementId materialId) {
  // The invalid id passes isValidMaterial(), so a caller can use it to take the material away
  // again.
  checks(FUNCTION_ID)
      .that<InvalidOperationException>(m_hasMonolithicSupport, notMonolithic)
      .that(isValidMaterial(materialId), "materialId", "The materialId is not a valid material element.");
  setRunMaterialId(materialId);
}

void StairsRunType::setUndersideSurfaceTypeForAPI(StairsUndersideSurfaceType::Enum undersideSurfaceStyle) {
  // The enum value is checked before the applicability, so a value out of range is reported as
  // such even for a type without a monolithic body.
  checks(FUNCTION_ID)
      .inEnum<StairsUndersideSurfaceType>(undersideSurfaceStyle, "undersideSurfaceStyle")
      .that<InvalidOperationException>(m_hasMonolithicSupport, notMonolithic);
  setUndersideSurfaceType(undersideSurfaceStyle);
}

void StairsRunType::setTreadThicknessForAPI(double thickness) {
  // Stricter than the row in the property table, which also takes 0. A type without a tread is
  // expressed by the flag and not by a thickness of 0.
  checks(FUNCTION_ID).that<InvalidOperationException>(m_hasTread, noTread).positiveLength(thickness, "thickness");
  setTreadThickness(thickness);
}

void StairsRunType::setTreadProfileForAPI(ElementId profile) {
  checkProfile(FUNCTION_ID, m_hasTread, noTread, *this, profile, isValidTreadProfile(profile),
               "The profile is not a valid tread profile symbol.");
  setTreadProfileTypeId(profile);
}

void StairsRunType::setNosingProfileForAPI(ElementId profile) {
  checkProfile(FUNCTION_ID, m_hasTread, noTread, *this, profile, isValidNosingProfile(profile),
               "The profile is not a valid nosing profile symbol.");
  setNosingProfileTypeId(profile);
}

void StairsRunType::setRiserProfileForAPI(ElementId profile) {
  checkProfile(FUNCTION_ID, m_hasRiser, noRiser, *this, profile, isValidRiserProfile(profile),
               "The profile is not a valid riser profile symbol.");
  setRiserProfileTypeId(profile);
}

void StairsRunType::setTreadNosingPositionForAPI(StairsNosingPlacement::Enum nosingPosition) {
  checks(FUNCTION_ID)
      .inEnum<StairsNosingPlacement>(nosingPosition, "nosingPosition")
      .that<InvalidOperationException>(m_hasTread, noTread);
  setNosingPlacement(nosingPosition);
}

void StairsRunType::setNosingLengthForAPI(double length) {
  // There is no test for a tread or a riser: the length can be set on any type, just as its row in
  // the table has no condition.
  checks(FUNCTION_ID).nonnegativeLength(length, "length");
  setNosingLength(length);
}

void StairsRunType::setRiserThicknessForAPI(double length) {
  // As with the tread, the thickness must be above 0, and the flag has to be on before it can be
  // set.
  checks(FUNCTION_ID).that<InvalidOperationException>(m_hasRiser, noRiser).positiveLength(length, "length");
  setRiserThickness(length);
}

void StairsRunType::setRiserToTreadConnectForAPI(StairsRiserToTreadConnection::Enum connect) {
  checks(FUNCTION_ID)
      .inEnum<StairsRiserToTreadConnection>(connect, "connect")
      .that<InvalidOperationException>(m_hasRiser, noRiser);
  setRiserTreadConnection(connect);
}

// -- Tests

bool StairsRunType::isValidMaterial(ElementId id) const { return id == invalidElementId || getOther<MaterialElem>(id); }

// This test and the two below differ only in the kind of profile they ask for, so a rule meant for
// all profiles belongs in StairsUtils::isValidProfile.
bool StairsRunType::isValidNosingProfile(ElementId id) const {
  return StairsUtils::isValidProfile(getDocAccess(), id, true, ParamDefProfileFamily::Nosing, true);
}

bool StairsRunType::isValidTreadProfile(ElementId id) const {
  return StairsUtils::isValidProfile(getDocAccess(), id, true, ParamDefProfileFamily::Tread, true);
}

bool StairsRunType::isValidRiserProfile(ElementId id) const {
  return StairsUtils::isValidProfile(getDocAccess(), id, true, ParamDefProfileFamily::Riser, true);
}

bool StairsRunType::checkSanity() const {
  // Only the underside is examined. A new value of that enum has to be added here too, or types
  // that use it will fail the check.
  const bool isKnown = m_undersideSurfaceType == StairsUndersideSurfaceType::Stepped ||
                       m_undersideSurfaceType == StairsUndersideSurfaceType::Smooth;
  return isKnown || warnAnd("Sanity checking failed.", false);
}

// -- Creation

StairsRunType* StairsRunType::create(ADocument* pADoc) {
  // The names without an underscore check the document and pass it on; those with one do the work.
  // Code that calls create_ directly has to bring a valid document.
  checks(FUNCTION_ID).notNull(pADoc, "pADoc");
  return create_(pADoc);
}

StairsRunType* StairsRunType::create_(ADocument* document) {
  return createType<StairsRunType>(document, {"IDS_STAIRS_RUNS", 50022});
}

void StairsRunType::addDefaultStairsRunTypes(ADocument* pADoc) {
  checks(FUNCTION_ID).notNull(pADoc, "pADoc");
  addDefaultStairsRunTypes_(pADoc);
}

void StairsRunType::addDefaultStairsRunTypes_(ADocument* document) {
  // Tested again because this function is public and can be called without the check above.
  if (!document) return warn("Null parameter.");
  // When trackTypes() returns false, no default types are added.
  if (!trackTypes(document, TypeKinds::run)) return;

  const struct {
    const char* name;
    bool isMonolithic;
  } defaults[] = {{"Monolithic Run", true}, {"Wood Run", false}};
  for (const auto& [name, isMonolithic] : defaults) {
    StairsRunType* type = create_(document);
    // A failure ends the whole function, so a type created in an earlier pass stays in the
    // document.
    if (!type) return warn("Cannot create default stairs type.");
    type->postDocAdd();
    type->setHasMonolithicSupport(isMonolithic);
    // Both types get this depth. In the wood run it has no effect on getTotalDepth(), which
    // returns 0 there, but it comes into force once the monolithic flag is turned on.
    type->setStructuralDepth(0.5);
    type->setUndersideSurfaceType(StairsUndersideSurfaceType::Smooth);
    type->setName(name);
    type->setHasRiser(true);
    // Lengths are in feet, so dividing by 12 lets them be written in inches: the tread is 2 inches
    // thick, the riser half an inch, and the nosing 1 inch long.
    type->setTreadThickness(2.0 / 12);
    type->setRiserThickness(0.5 / 12);
    type->setNosingLength(1.0 / 12);
    type->setNosingPlacement(StairsNosingPlacement::FrontOnly);
  }
}

void StairsRunType::correctDefaultStairsRunType(ADocument* document) {
  // A missing document is passed over without a warning.
  if (!document) return;
  const Arr<StairsRunType*> types = document->all<StairsRunType>();
  // Nothing changes while the default id still leads to a run type, or when there is no run type
  // to put in its place. The test comes before write access to the symbol table is asked for, so a
  // document in order is left untouched.
  if (types.empty() || document->get<StairsRunType>(StairsUtils::getDefaultStairsRunTypeId(document))) return;
  getSymbolIdMgrForWrite(document)->setDefaultElementTypeId(TypeKinds::run.group, types.front()->getId());
}

// Lets code that knows only the DLLAccess_AscendraDBImpl interface reach the repair.
void DLLAccess_AscendraDBImpl::correctDefaultStairsRunType(ADocument* document) {
  StairsRunType::correctDefaultStairsRunType(document);
}

// -- What the host asks

std::optional<TypeWithProperties::Family> StairsRunType::getFamily() const {
  const ResourceId monolithic{"String_Ascendra_RunTypeMonolithic", 6195};
  const ResourceId nonMonolithic{"String_Ascendra_RunTypeNonMonolithic", 6196};
  // The family isn't stored but follows the flag, so switching the monolithic support also moves
  // the type to the other family.
  return Family{m_hasMonolithicSupport ? monolithic : nonMonolithic};
}

void StairsRunType::getAllAtoms(Arr<Atom>& atoms) const {
  // Only the four values of the monolithic body are added here, ahead of the atoms of the base
  // class.
  appendParameterAtoms(atoms, {RunTypeParameter::hasMonolithicSupport, RunTypeParameter::undersideSurfaceType,
                               RunTypeParameter::structuralDepth, RunTypeParameter::runMaterial});
  ElementType::getAllAtoms(atoms);
}

void StairsRunType::dumpElem(ADumpContext& context) const {
  TypeWithProperties::dumpElem(context);
  context.print("Monolithic Support: %d\n", m_hasMonolithicSupport);
  context.print("Structural Depth: %f\n", m_structuralDepth);
  // The computed depth is printed, not the stored m_totalDepth, so the two can differ.
  context.print("Total Depth: %f\n", getTotalDepth());
  context.print("Material: %I64d\n", m_runMaterialId);
  context.print("Underside surface type: %d\n", m_undersideSurfaceType);
}
