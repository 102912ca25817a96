/*
 * Defines how the values of a landing type are stored and shown as parameters, and which types are
 * added by default. One property table feeds both the class registration, which takes the stored
 * fields from it, and the parameter table, which takes the definitions. Static objects enter the
 * type into the parameter, symbol name and naming helper tables when the program loads. Creation
 * comes in pairs: the plain function checks the document and hands over to the one with the
 * underscore.
 */
#include "stairs/landing/StairsLandingType.h"

#include "Tarvek/ADumpContext.h"
#include "TolvaneDB/NamingHelper.h"
#include "TolvaneDB/SymbolIdMgrTable.h"
#include "frame/BuiltInParameters.h"
#include "frame/DocumentTypes.h"
#include "frame/HiddenParameters.h"
#include "frame/Warn.h"

RUNTIME_CLASS_IMPL(StairsLandingType, 1, propertyTable().storedFields())

// The parameters of treads and nosings are those of run types, which define them.
const TypeProperties& StairsLandingType::propertyTable() {
  using Row = Property<StairsLandingType>;
  using Self = StairsLandingType;
  // The next two conditions build on this one, so a type that shares the treads of the run has
  // none of its own tread or nosing values open to change.
  static constexpr auto hasOwnTreads = [](const Self& type) { return !type.m_useSameTriserAsRun; };
  static constexpr auto hasOwnTread = [](const Self& type) { return hasOwnTreads(type) && type.m_hasTread; };
  // A nosing needs a tread or a slab to sit on. With own treads, m_hasTread false and
  // m_hasMonolithicSupport true, the nosing profile can be changed while the tread thickness is
  // listed but locked.
  static constexpr auto canHaveOwnNosing = [](const Self& type) {
    return hasOwnTreads(type) && (type.m_hasTread || type.m_hasMonolithicSupport);
  };
  // Built at the first call, so the static objects that use it get a complete table in whatever
  // order they are initialised.
  static const TypeProperties table{
      Row(LandingTypeParameter::hasMonolithicSupport, TYPE_FIELD(m_hasMonolithicSupport))
          .listedIf(areHiddenParametersShown)
          .yesNo(),
      Row(-1151602).notAnswered().definedAs<ParamDefButton>(),
      Row(LandingTypeParameter::thickness, TYPE_FIELD(m_thickness))
          .shownAs(&Self::getThickness)
          .listedIf(&Self::m_hasMonolithicSupport)
          .length(AllowedValues::Positive),
      Row(LandingTypeParameter::sameTreadAsRun, TYPE_FIELD(m_useSameTriserAsRun)).yesNo(),
      Row(TreadParameter::hasTread, TYPE_FIELD(m_hasTread)).listedIf(hasOwnTreads).modifiableIf(hasOwnTreads),
      Row(TreadParameter::treadThickness, TYPE_FIELD(m_treadThickness))
          .shownAs(&Self::getTreadThickness)
          .listedIf(hasOwnTreads)
          .modifiableIf(hasOwnTread),
      Row(TreadParameter::nosingLength, TYPE_FIELD(m_nosingLength)).listedIf(hasOwnTreads).modifiableIf(hasOwnTreads),
      Row(TreadParameter::nosingProfile, TYPE_FIELD(m_nosingProfileTypeId))
          .listedIf(hasOwnTreads)
          .modifiableIf(canHaveOwnNosing),
      Row(TreadParameter::nosingPlacement, TYPE_FIELD(m_nosingPlacement))
          .oneOf<StairsNosingPlacement>("nosingPlacement")
          .listedIf(hasOwnTreads)
          .modifiableIf(canHaveOwnNosing),
      Row(TreadParameter::treadMaterial, TYPE_FIELD(m_treadMaterialId))
          .listedIf(hasOwnTreads)
          .modifiableIf(hasOwnTread),
      Row(LandingTypeParameter::landingMaterial, TYPE_FIELD(m_landingMaterialId))
          .listedIf(&Self::m_hasMonolithicSupport)
          .definedAs<ParamDefMaterialBrowse>(),
      Row(TreadParameter::treadProfile, TYPE_FIELD(m_treadProfileTypeId)).notAnswered(),
  };
  return table;
}

namespace {

const ParamTableInit typeParameters([](ParamTable& table) {
  StairsLandingType::propertyTable().addDefinitions(table);
});
const SymbolIdMgrTableInit typeNames(TypeKinds::landing.group, "KBZ_StairsLandingType",
                                     {"String_Tolvane_StairsLandingType", 13761},
                                     StairsLandingType::s_GetARunTimeClass());
const HelperImpl::HelperFactory<ElementTypeNamingHelper, NamingHelper::FactorySlot> naming(
    StairsLandingType::s_GetARunTimeClass());

}  // namespace

// Without a slab getThickness answers 0 whatever is stored, so a value set here would not show;
// the call is refused instead. The plain setThickness has no such check and can be used for both
// kinds.
void StairsLandingType::setThicknessForAPI(double thickness) {
  checks(FUNCTION_ID)
      .that<InvalidOperationException>(m_hasMonolithicSupport, "The landing type doesn't have monolithic support.")
      .positiveLength(thickness, "thickness");
  setThickness(thickness);
}

// Tests the stored field and not getThickness, which is 0 for a type without a slab. So the
// thickness must be positive even where it is not in use.
bool StairsLandingType::checkSanity() const {
  return m_thickness > std::numeric_limits<double>::epsilon() || warnAnd("Sanity checking failed.", false);
}

// -- Creation

StairsLandingType* StairsLandingType::create(ADocument* pADoc) {
  checks(FUNCTION_ID).notNull(pADoc, "pADoc");
  return create_(pADoc);
}

StairsLandingType* StairsLandingType::create_(ADocument* document) {
  return createType<StairsLandingType>(document, {"IDS_STAIRS_LANDINGS", 50023});
}

void StairsLandingType::addDefaultStairsLandingTypes(ADocument* pADoc) {
  checks(FUNCTION_ID).notNull(pADoc, "pADoc");
  addDefaultStairsLandingTypes_(pADoc);
}

void StairsLandingType::addDefaultStairsLandingTypes_(ADocument* document) {
  if (!document) return warn("Should not happen.");
  if (!trackTypes(document, TypeKinds::landing)) return;

  const struct {
    const char* name;
    bool isMonolithic;
  } defaults[] = {{"Concrete Landing", true}, {"Wood Landing", false}};
  for (const auto& [name, isMonolithic] : defaults) {
    StairsLandingType* type = create(document);
    // Types made in earlier rounds stay in the document when a later one fails.
    if (!type) return warn("Cannot create default stairs landing type.");
    type->setName(name);
    type->setHasMonolithicSupport(isMonolithic);
    // Lengths in feet: 0.5 is 6 inches, and below 2.0 / 12 is 2 inches and 1.0 / 12 is 1 inch. The
    // wood type stores the slab thickness too, though getThickness gives 0 for it.
    type->setThickness(0.5);
    type->postDocAdd();
    type->setTreadThickness(2.0 / 12);
    type->setNosingLength(1.0 / 12);
    type->setNosingPlacement(StairsNosingPlacement::FrontOnly);
  }
}

// -- What the host asks

std::optional<TypeWithProperties::Family> StairsLandingType::getFamily() const {
  // The family follows from m_hasMonolithicSupport alone, so changing that flag moves the type to
  // the other family.
  const ResourceId monolithic{"String_Ascendra_LandingTypeMonolithic", 6197};
  const ResourceId nonMonolithic{"String_Ascendra_LandingTypeNonMonolithic", 6198};
  return Family{m_hasMonolithicSupport ? monolithic : nonMonolithic};
}

void StairsLandingType::getAllAtoms(Arr<Atom>& atoms) const {
  atoms.append({981, getId()});
  // This list is separate from propertyTable: a row added there does not appear here by itself.
  appendParameterAtoms(atoms,
                       {LandingTypeParameter::hasMonolithicSupport, LandingTypeParameter::thickness,
                        LandingTypeParameter::landingMaterial, TreadParameter::hasTread, TreadParameter::treadThickness,
                        TreadParameter::nosingLength, TreadParameter::nosingProfile, TreadParameter::nosingPlacement,
                        TreadParameter::treadMaterial});
  ElementType::getAllAtoms(atoms);
}

void StairsLandingType::dumpElem(ADumpContext& context) const {
  TypeWithProperties::dumpElem(context);
  // Prints the stored thickness, so a type without a slab can show 0.5 here while getThickness
  // answers 0.
  context.print("Default Thickness: %f\n", m_thickness);
  context.print("Monolithic Support: %d\n", m_hasMonolithicSupport);
  context.print("Same as Run: %d\n", m_useSameTriserAsRun);
}
