/*
 * Translates the attributes of older stairs into values for the newer run, landing, support and
 * stairs types. Each group of values follows the same path: "of" reads the older attributes,
 * "matches" compares the values with an existing type, and "create" makes a new type from them.
 * The findMatching functions only search, so the ids they put into the stairs values must belong
 * to types that exist by then. Thus the run, landing and support types have to be in place before
 * the stairs values are read. What "of" reads, "matches" and "create" must treat alike, or a type
 * will not be found again.
 */
#include "upgrade/TypeValues.h"

#include "Corvast/MaterialElem.h"
#include "TolvaneDB/FormatLength.h"
#include "TolvaneDB/NamingHelper.h"
#include "frame/DocumentTypes.h"
#include "frame/Warn.h"
#include "legacy/stairs/StairsAttributes.h"
#include "stairs/element/StairsType.h"
#include "stairs/landing/StairsLandingType.h"
#include "stairs/run/StairsRunType.h"
#include "stairs/support/StairsSupportType.h"

namespace {

// Compares with a tolerance instead of exact zero, so a tiny remainder of either sign also counts
// as absent.
bool isNoLength(double length) { return std::abs(length) <= almostZero; }

// Takes the same default in feet and in metres and lets the units of the element's document
// choose. The element must be in a document.
double lengthByUnits(const Element& element, double feet, double metres) {
  return element.getDocument()->getAUnits_().getUniversalUnits_(feet, metres);
}

// A missing tread still gets a usable thickness, 2/12 ft or 0.05 m, so it can be switched on
// later. Whether there is a tread is recorded separately, from the older thickness and not from
// this result.
double treadThicknessOf(const StairsAttributes& older) {
  return isNoLength(older.getTreadThickness()) ? lengthByUnits(older, 2.0 / 12, 0.05) : older.getTreadThickness();
}

// Codes 0 to 3 are cast directly, so the order of the enumeration must keep agreeing with the
// older codes. Any other code, such as -1 or 4, becomes FrontOnly.
StairsNosingPlacement::Enum nosingPlacementOf(const StairsAttributes& older) {
  const int code = older.getNosingPlacement();
  return code >= 0 && code <= 3 ? StairsNosingPlacement::Enum(code) : StairsNosingPlacement::FrontOnly;
}

// The older attributes hold a stringer type for the left and right sides but only a number for the
// middle. Two middle stringers therefore give OpenStringer, and none gives NoStringer.
int stringerTypeOf(const StairsAttributes& older, SupportSide side) {
  if (side == SupportSide::Left) return older.getLeftSideStringerType();
  if (side == SupportSide::Right) return older.getRightSideStringerType();
  return older.getNumMidStringers() != 0 ? StairsAttributes::OpenStringer : StairsAttributes::NoStringer;
}

// -- Names

AString lengthInName(const Element& type, double length) {
  return formatLength(length, type.getDocument()->getAUnits_());
}

// An id that leads to no material gives an empty text, which the run name below treats as having
// no material.
AString getMaterialName(const Element& type, ElementId materialId) {
  const auto* material = type.getOther<MaterialElem>(materialId);
  return material ? material->getName() : AString();
}

// Passes each text as a separate argument, because the formatting call takes no list. Four is the
// limit: a fifth text would be ignored, so a longer name format needs another case here.
AString formatTypeName(const std::string& resource, const Arr<AString>& texts) {
  const ResourceId id{resource.c_str()};
  switch (texts.count()) {
    case 0:
      return AString::formatRes(id);
    case 1:
      return AString::formatRes(id, texts[0]);
    case 2:
      return AString::formatRes(id, texts[0], texts[1]);
    case 3:
      return AString::formatRes(id, texts[0], texts[1], texts[2]);
    default:
      return AString::formatRes(id, texts[0], texts[1], texts[2], texts[3]);
  }
}

// The name of the resource says which of the three lengths the text lists.
AString makeRunTypeName(const StairsRunType& type) {
  // Indexed by a bit mask: 1 for the tread, 2 for the nosing, 4 for the riser. Tread and nosing
  // give 3, hence "NoRiser"; all three give 7, hence no suffix. Entry 0 is null and must not be
  // appended to a string; the early return below keeps it from being reached.
  static constexpr const char* suffixes[] = {nullptr,     "OnlyTread", "OnlyNosing", "NoRiser",
                                             "OnlyRiser", "NoNosing",  "NoTread",    ""};
  // The order fixes both the bits of the mask and the order of the texts, so it must agree with
  // the suffixes and with the placeholders in the resources.
  const double lengths[] = {type.getTreadThickness(), type.getNosingLength(), type.getRiserThickness()};
  Arr<AString> texts;
  unsigned present = 0;
  for (unsigned i = 0; i < 3; ++i) {
    // A length of zero adds neither a bit nor a text, which keeps the number of texts in step with
    // the suffix.
    if (isNoLength(lengths[i])) continue;
    present |= 1u << i;
    texts.append(lengthInName(type, lengths[i]));
  }
  const std::string kind = type.getHasMonolithicSupport() ? "Monolithic" : "NonMonolithic", prefix = "String_Ascendra_";
  // Without any length the resource name is put together in a different order, with the kind at
  // the end, and neither suffix nor material is used.
  if (present == 0) return formatTypeName(prefix + "RunType" + kind, {});
  std::string resource = prefix + kind + "RunTypeNameFormat";
  // The material goes in front of the lengths. A non-monolithic type with a material, a tread and
  // a riser has mask 5 and ends up with String_Ascendra_NonMonolithicRunTypeNameFormatNoNosing and
  // the texts material, tread, riser. With a nosing as well there are four texts, the most that
  // formatTypeName passes on.
  if (!type.getHasMonolithicSupport()) {
    if (const AString material = getMaterialName(type, type.getTreadMaterialId()); material.isEmpty())
      resource += "NoMaterial";
    else
      texts.insertAt(0, material);
  }
  return formatTypeName(resource + suffixes[present], texts);
}

// Only the monolithic name contains the thickness. Non-monolithic landing types all start from the
// same name and are told apart by the number that makeUniqueTypeName appends.
AString makeLandingTypeName(const StairsLandingType& type) {
  if (!type.getHasMonolithicSupport()) return formatTypeName("String_Ascendra_NonMonolithicLandingTypeNameFormat", {});
  return formatTypeName("String_Ascendra_MonolithicLandingTypeNameFormat", {lengthInName(type, type.getThickness())});
}

// An open topside makes the support a carriage in the name, any other topside a stringer. The
// resource depends on whether the material id is valid, not on whether the material is found.
AString makeSupportTypeName(const StairsSupportType& type) {
  const bool isOpen = type.getTopsideSurfaceType() == StairsSupportTopsideSurfaceType::Open;
  const AString width = lengthInName(type, type.getWidth());
  if (!type.getMaterialId().isValid())
    return formatTypeName(isOpen ? "String_Ascendra_CarriageTypeNameFormatWithoutMaterial"
                                 : "String_Ascendra_StringerTypeNameFormatWithoutMaterial",
                          {width});
  // The material comes before the width, unlike the formats without material, which take the width
  // alone.
  return formatTypeName(isOpen ? "String_Ascendra_CarriageTypeNameFormatWithMaterial"
                               : "String_Ascendra_StringerTypeNameFormatWithMaterial",
                        {getMaterialName(type, type.getMaterialId()), width});
}

template <class Type, class Values>
ElementId findMatching(const StairsAttributes& older, const TypeKind& kind, const Values& values) {
  // When the kind cannot be tracked there is nothing to search, and the caller gets an invalid id.
  if (!trackTypes(older.getDocument(), kind)) return invalidElementId;
  // If several types match, the first one found is taken.
  return findFirstType<Type>(older.getDocument(), kind, [&](const Type& type) { return values.matches(type); });
}

}  // namespace

// Tries the base name, then "base (1)" up to "base (99)". When all hundred are taken, or there is
// no naming helper, the base name itself comes back, so the result is not guaranteed to be unique.
// The helper is made for the given type, which must therefore exist before it is named.
AString makeUniqueTypeName(ElementType& type, const AString& base) {
  const Owner<NamingHelper> helper = NamingHelper::FactorySlot::createHelper(&type);
  if (!helper) return warnAnd("No Element Type.", base);
  for (int number = 0; number < 100; ++number)
    if (const AString name = number == 0 ? base : AString::format("%s (%d)", base, number); helper->isNameUnique(name))
      return name;
  return base;
}

// -- Runs

RunTypeValues RunTypeValues::of(const StairsAttributes& older) {
  // Both flags look at the older thicknesses, before defaults are filled in. A riser needs a
  // tread, a riser type other than 0 and a real thickness. With a riser thickness of 0 the values
  // hold 0.25/12 ft or 0.0125 m, yet hasRiser is false. The slant is taken over even then.
  const bool hasTread = !isNoLength(older.getTreadThickness()), isThin = isNoLength(older.getRiserThickness());
  return {.structuralDepth = older.getStringerCarriage(),
          .treadThickness = treadThicknessOf(older),
          .riserThickness = isThin ? lengthByUnits(older, 0.25 / 12, 0.0125) : older.getRiserThickness(),
          .nosingLength = older.getNosingLength(),
          .runMaterialId = older.getBodyMaterialId(),
          .nosingProfileTypeId = older.getTreadFrontProfileId(),
          .treadMaterialId = older.getTreadMaterialId(),
          .riserMaterialId = older.getRiserMaterialId(),
          .riserTreadConnection = older.shouldExtendTreadUnderRiser() ? StairsRiserToTreadConnection::TreadUnderRiser
                                                                      : StairsRiserToTreadConnection::RiserBehindTread,
          .nosingPlacement = nosingPlacementOf(older),
          .hasMonolithicSupport = older.isMonolithicStairs(),
          .hasTread = hasTread,
          .hasRiser = hasTread && older.getRiserType() != 0 && !isThin,
          .riserIsSlanted = older.getRiserType() == 2};
}

// Compares only what has an effect: the structural depth counts for monolithic runs alone, and the
// thickness of a tread or riser only when it is present. A default thickness thus does not prevent
// a match. Types with a tread or riser profile, or an underside that is not smooth, are refused,
// because these values cannot express them.
bool RunTypeValues::matches(const StairsRunType& type) const {
  return type.getHasMonolithicSupport() == hasMonolithicSupport && type.getHasTread() == hasTread &&
         type.getHasRiser() == hasRiser && type.getRiserIsSlanted() == riserIsSlanted &&
         (!hasMonolithicSupport || doublesAlmostEqual(type.getStructuralDepth(), structuralDepth)) &&
         (!hasTread || doublesAlmostEqual(type.getTreadThickness(), treadThickness)) &&
         (!hasRiser || doublesAlmostEqual(type.getRiserThickness(), riserThickness)) &&
         doublesAlmostEqual(type.getNosingLength(), nosingLength) && type.getRunMaterialId() == runMaterialId &&
         type.getNosingProfileTypeId() == nosingProfileTypeId && !type.getTreadProfileTypeId().isValid() &&
         !type.getRiserProfileTypeId().isValid() && type.getTreadMaterialId() == treadMaterialId &&
         type.getRiserMaterialId() == riserMaterialId &&
         type.getUndersideSurfaceType() == StairsUndersideSurfaceType::Smooth &&
         type.getRiserTreadConnection() == riserTreadConnection && type.getNosingPlacement() == nosingPlacement;
}

// Returns null after a warning when the document yields no new type, so callers must check the
// result.
StairsRunType* RunTypeValues::create(ADocument& document) const {
  StairsRunType* type = StairsRunType::create(&document);
  if (!type) return warnAnd("Should not happen", nullptr);
  type->setStructuralDepth(structuralDepth);
  type->setTreadThickness(treadThickness);
  type->setRiserThickness(riserThickness);
  type->setNosingLength(nosingLength);
  type->setRunMaterialId(runMaterialId);
  type->setNosingProfileTypeId(nosingProfileTypeId);
  type->setTreadMaterialId(treadMaterialId);
  type->setRiserMaterialId(riserMaterialId);
  type->setUndersideSurfaceType(StairsUndersideSurfaceType::Smooth);
  type->setRiserTreadConnection(riserTreadConnection);
  type->setNosingPlacement(nosingPlacement);
  type->setHasMonolithicSupport(hasMonolithicSupport);
  type->setHasTread(hasTread);
  type->setHasRiser(hasRiser);
  type->setRiserIsSlanted(riserIsSlanted);
  // The name is built from what the type reports and not from these values, so it has to come
  // after all the setters.
  type->setName(makeUniqueTypeName(*type, makeRunTypeName(*type)));
  return type;
}

// Searches without creating; the older values are computed afresh for each call.
ElementId findMatchingRunType(const StairsAttributes& older) {
  return findMatching<StairsRunType>(older, TypeKinds::run, RunTypeValues::of(older));
}

// -- Landings

LandingTypeValues LandingTypeValues::of(const StairsAttributes& older) {
  // The thickness comes from the landing carriage, whereas a run takes its structural depth from
  // the stringer carriage. The tread flag again looks at the older thickness, since treadThickness
  // may hold the default.
  return {.thickness = older.getLandingCarriage(),
          .treadThickness = treadThicknessOf(older),
          .nosingLength = older.getNosingLength(),
          .landingMaterialId = older.getBodyMaterialId(),
          .nosingProfileTypeId = older.getTreadFrontProfileId(),
          .treadMaterialId = older.getTreadMaterialId(),
          .nosingPlacement = nosingPlacementOf(older),
          .hasMonolithicSupport = older.isMonolithicStairs(),
          .hasTread = !isNoLength(older.getTreadThickness())};
}

// A type that takes its tread and riser from the run is matched without comparing its own tread,
// nosing or tread material. Thickness and landing material count only for monolithic landings, so
// any non-monolithic type that follows the run will do.
bool LandingTypeValues::matches(const StairsLandingType& type) const {
  return type.getUseSameTriserAsRun() && type.getHasMonolithicSupport() == hasMonolithicSupport &&
         (!hasMonolithicSupport ||
          (doublesAlmostEqual(type.getThickness(), thickness) && type.getLandingMaterialId() == landingMaterialId));
}

// Fills in the tread values even though the type is set to follow the run, so they are there if
// that setting is later turned off.
StairsLandingType* LandingTypeValues::create(ADocument& document) const {
  StairsLandingType* type = StairsLandingType::create(&document);
  if (!type) return warnAnd("Should not happen", nullptr);
  type->setThickness(thickness);
  type->setTreadThickness(treadThickness);
  type->setNosingLength(nosingLength);
  type->setLandingMaterialId(landingMaterialId);
  type->setNosingProfileTypeId(nosingProfileTypeId);
  type->setTreadMaterialId(treadMaterialId);
  type->setNosingPlacement(nosingPlacement);
  type->setHasMonolithicSupport(hasMonolithicSupport);
  type->setUseSameTriserAsRun(true);
  type->setHasTread(hasTread);
  // Comes last because the monolithic name reads the thickness back from the type.
  type->setName(makeUniqueTypeName(*type, makeLandingTypeName(*type)));
  return type;
}

ElementId findMatchingLandingType(const StairsAttributes& older) {
  return findMatching<StairsLandingType>(older, TypeKinds::landing, LandingTypeValues::of(older));
}

// -- Supports

SupportTypeValues SupportTypeValues::of(const StairsAttributes& older, SupportSide side) {
  // The values are given by position, so their order must follow the members of SupportTypeValues;
  // four neighbouring lengths could be swapped without an error from the compiler. A middle
  // support is open whatever the number of middle stringers.
  return {older.getStringerCarriage(),
          older.getLandingCarriage(),
          older.getStringerHeight(),
          older.getStringerThickness(),
          older.getStringerMaterialId(),
          side == SupportSide::Middle || stringerTypeOf(older, side) == StairsAttributes::OpenStringer};
}

// A type with a section profile is refused because these values have none. Every topside other
// than Open counts as closed, which agrees with what create sets.
bool SupportTypeValues::matches(const StairsSupportType& type) const {
  return doublesAlmostEqual(type.getStructuralDepthOnRun(), structuralDepthOnRun) &&
         doublesAlmostEqual(type.getStructuralDepthOnLanding(), structuralDepthOnLanding) &&
         doublesAlmostEqual(type.getTotalDepth(), totalDepth) && doublesAlmostEqual(type.getWidth(), width) &&
         !type.getSectionProfileId().isValid() && type.getMaterialId() == materialId &&
         (type.getTopsideSurfaceType() == StairsSupportTopsideSurfaceType::Open) == isOpen &&
         type.getUndersideSurfaceType() == StairsUndersideSurfaceType::Smooth;
}

StairsSupportType* SupportTypeValues::create(ADocument& document) const {
  StairsSupportType* type = StairsSupportType::create(&document);
  if (!type) return warnAnd("Should not happen", nullptr);
  type->setStructuralDepthOnRun(structuralDepthOnRun);
  type->setStructuralDepthOnLanding(structuralDepthOnLanding);
  type->setTotalDepth(totalDepth);
  type->setWidth(width);
  type->setMaterialId(materialId);
  type->setTopsideSurfaceType(isOpen ? StairsSupportTopsideSurfaceType::Open : StairsSupportTopsideSurfaceType::Closed);
  type->setUndersideSurfaceType(StairsUndersideSurfaceType::Smooth);
  // Width, material and topside all enter the name, so they must be set by now.
  type->setName(makeUniqueTypeName(*type, makeSupportTypeName(*type)));
  return type;
}

// Normally a monolithic stairs, or a side without a stringer, gives an invalid id without a
// search. With ignorePresence the search takes place regardless; a left or right side without a
// stringer is then looked up as a closed support.
ElementId findMatchingSupportType(const StairsAttributes& older, SupportSide side, bool ignorePresence) {
  if (!ignorePresence && (older.isMonolithicStairs() || stringerTypeOf(older, side) == StairsAttributes::NoStringer))
    return invalidElementId;
  return findMatching<StairsSupportType>(older, TypeKinds::support, SupportTypeValues::of(older, side));
}

// -- Stairs

static void readPassiveParameters(const Element& type, StairsTypeValues& values) {
  // The position in parameterValues is the position in passiveTypeParameters. Comparing and
  // applying rely on the same pairing.
  for (std::size_t i = 0; i < passiveTypeParameters.size(); ++i)
    values.parameterValues[i] = type.getParameterValue(ElementId(passiveTypeParameters[i]));
}

// Both kinds of types answer the rules by the same names.
template <class Type>
static StairsTypeValues readStairsRules(const Type& type) {
  // Fills only the rules that can be read from both kinds of types; all other fields keep their
  // defaults. The minimum run width is left to the callers, as each gets it in its own way.
  StairsTypeValues values;
  values.maxRiserHeight = type.getMaxRiserHeight();
  values.minTreadDepth = type.getMinTreadDepth();
  values.calcRuleMaxResult = type.getCalcRuleMaxResult();
  values.calcRuleMinResult = type.getCalcRuleMinResult();
  values.calcRuleTargetResult = type.getCalcRuleTargetResult();
  values.calcRuleRiserMultiplier = type.getCalcRuleRiserMultiplier();
  values.calcRuleTreadMultiplier = type.getCalcRuleTreadMultiplier();
  values.useStairsCalculator = type.getUseStairsCalculator();
  return values;
}

// Gives a partial set: just the calculation rules and minimum sizes, without component types,
// supports or passive parameters. It is the first step of reading a whole type further down.
StairsTypeValues StairsTypeValues::rulesOf(const StairsType& type) {
  StairsTypeValues values = readStairsRules(type);
  values.minRunWidth = type.getMinRunWidth();
  return values;
}

// Reads a complete set from the older attributes. It creates nothing: the ids of run, landing and
// support types come from searches and depend on matching types being in the document already.
StairsTypeValues StairsTypeValues::of(const StairsAttributes& older) {
  StairsTypeValues values = readStairsRules(older);
  readPassiveParameters(older, values);
  // The minimum run width is a fixed 3 ft or 1 m instead of a value from the older attributes.
  values.minRunWidth = lengthByUnits(older, 3, 1);
  values.runTypeId = findMatchingRunType(older);
  values.landingTypeId = findMatchingLandingType(older);
  // There is one older offset for both sides. It is stored even for sides that turn out to have no
  // support.
  values.left.lateralOffset = values.right.lateralOffset = older.getStringerOffset();
  // Monolithic stairs leave here, so their side supports and intermediate supports keep the
  // defaults of StairsTypeValues.
  if (older.isMonolithicStairs()) {
    values.constructionMethod = StairsConstructionMethod::CastInPlace;
    return values;
  }
  // Pairs a pointer to each side with its place, so that the loop writes into the values
  // themselves and not into copies.
  for (const auto& [side, where] : {std::pair(&values.left, SupportSide::Left), {&values.right, SupportSide::Right}}) {
    const int stringer = stringerTypeOf(older, where);
    // Any stringer type other than closed or open leaves the default style and support id of that
    // side in place.
    if (stringer != StairsAttributes::ClosedStringer && stringer != StairsAttributes::OpenStringer) continue;
    side->style =
        stringer == StairsAttributes::OpenStringer ? StairsSupportStyle::Carriage : StairsSupportStyle::Stringer;
    side->supportTypeId = findMatchingSupportType(older, where, false);
  }
  values.intermediateSupportTypeId = findMatchingSupportType(older, SupportSide::Middle, false);
  values.hasIntermediateSupport = older.getNumMidStringers() != 0;
  // With two middle stringers the number becomes 2. With none the default number stays, and
  // hasIntermediateSupport alone says that there are no such supports.
  if (values.hasIntermediateSupport) values.numberOfIntermediateSupports = older.getNumMidStringers();
  return values;
}

// Reads everything that matches compares. A new field must be read here, compared in matches and
// written when a type is created; otherwise a difference in it goes unnoticed or is lost.
StairsTypeValues StairsTypeValues::of(const StairsType& type) {
  StairsTypeValues values = rulesOf(type);
  readPassiveParameters(type, values);
  values.minTreadWidthOnInsideBoundary = type.getMinTreadWidthOnInsideBoundary();
  values.notchExtension = type.getNotchExtension();
  values.notchThickness = type.getNotchThickness();
  values.notchCustomWidth = type.getNotchCustomWidth();
  values.notchHorizontalGap = type.getNotchHorizontalGap();
  values.notchVerticalGap = type.getNotchVerticalGap();
  values.runTypeId = type.getRunTypeId();
  values.landingTypeId = type.getLandingTypeId();
  values.intermediateSupportTypeId = type.getIntermediateSupportTypeId();
  values.cutMarkTypeId = type.getCutMarkTypeId();
  values.left = {type.getLeftSupportStyle(), type.getLeftSideSupportTypeId(), type.getLeftSupportLateralOffset()};
  values.right = {type.getRightSupportStyle(), type.getRightSideSupportTypeId(), type.getRightSupportLateralOffset()};
  values.numberOfIntermediateSupports = type.getNumberOfIntermediateSupports();
  values.winderStepFrontMeasurement = type.getWinderStepFrontMeasurement();
  values.geomUnjoinedEndCutStyle = type.getGeomUnjoinedEndCutStyle();
  values.notchWidthStyle = type.getNotchWidthStyle();
  values.constructionMethod = type.getConstructionMethod();
  values.hasIntermediateSupport = type.getHasIntermediateSupport();
  return values;
}

// Reads the type into a second set of values and compares field by field, in three groups with
// different ideas of equality: lengths and rule results with a tolerance, ids, counts and styles
// exactly, and passive parameters by their own comparison.
bool StairsTypeValues::matches(const StairsType& type) const {
  const auto lengths = [](const StairsTypeValues& v) {
    return std::array{v.maxRiserHeight,       v.minTreadDepth,      v.minTreadWidthOnInsideBoundary,
                      v.minRunWidth,          v.calcRuleMaxResult,  v.calcRuleMinResult,
                      v.calcRuleTargetResult, v.notchExtension,     v.notchThickness,
                      v.notchCustomWidth,     v.notchHorizontalGap, v.notchVerticalGap,
                      v.left.lateralOffset,   v.right.lateralOffset};
  };
  // The tuple refers to the members and does not copy them, so the values passed in must outlive
  // the comparison. Both sets here do. The two rule multipliers are in this group and must be
  // exactly equal.
  const auto others = [](const StairsTypeValues& v) {
    return std::tie(v.runTypeId, v.landingTypeId, v.intermediateSupportTypeId, v.cutMarkTypeId, v.left.style,
                    v.left.supportTypeId, v.right.style, v.right.supportTypeId, v.numberOfIntermediateSupports,
                    v.calcRuleRiserMultiplier, v.calcRuleTreadMultiplier, v.winderStepFrontMeasurement,
                    v.geomUnjoinedEndCutStyle, v.notchWidthStyle, v.constructionMethod, v.hasIntermediateSupport,
                    v.useStairsCalculator);
  };
  const StairsTypeValues own = of(type);
  return others(own) == others(*this) &&
         std::ranges::equal(lengths(own), lengths(*this),
                            [](double a, double b) { return doublesAlmostEqual(a, b); }) &&
         std::ranges::equal(own.parameterValues, parameterValues, [](const auto& ofType, const auto& wanted) {
           // The test is one-sided: a special value on the existing type is accepted whatever is
           // wanted, while a special value on the wanted side goes through the ordinary
           // comparison.
           return (ofType && ofType->isSpecial()) || isParameterValueEqual(ofType.get(), wanted.get());
         });
}

// The style is written in any case, the measurements only when the ends are notched. For another
// style the type keeps the notch measurements it was created with.
static void applyNotchValues(const StairsTypeValues& values, StairsType& type) {
  type.setGeomUnjoinedEndCutStyle(values.geomUnjoinedEndCutStyle);
  if (values.geomUnjoinedEndCutStyle != StairsGeomUnjoinedEndCutStyle::Notch) return;
  type.setNotchExtension(values.notchExtension);
  type.setNotchThickness(values.notchThickness);
  type.setNotchCustomWidth(values.notchCustomWidth);
  type.setNotchHorizontalGap(values.notchHorizontalGap);
  type.setNotchVerticalGap(values.notchVerticalGap);
  type.setNotchWidthStyle(values.notchWidthStyle);
}

// Writes the values onto a type that was just created. Run, landing and intermediate support types
// are missing here because create passes their ids to StairsType::create.
static void applyStairsTypeValues(const StairsTypeValues& values, StairsType& type) {
  type.setMaxRiserHeight(values.maxRiserHeight);
  type.setMinTreadDepth(values.minTreadDepth);
  type.setMinTreadWidthOnInsideBoundary(values.minTreadWidthOnInsideBoundary);
  type.setMinRunWidth(values.minRunWidth);
  type.setCalcRuleMaxResult(values.calcRuleMaxResult);
  type.setCalcRuleMinResult(values.calcRuleMinResult);
  type.setCalcRuleTargetResult(values.calcRuleTargetResult);
  type.setCutMarkTypeId(values.cutMarkTypeId);
  type.setNumberOfIntermediateSupports(values.numberOfIntermediateSupports);
  type.setCalcRuleRiserMultiplier(values.calcRuleRiserMultiplier);
  type.setCalcRuleTreadMultiplier(values.calcRuleTreadMultiplier);
  type.setWinderStepFrontMeasurement(values.winderStepFrontMeasurement);
  type.setLeftSupportStyle(values.left.style);
  type.setRightSupportStyle(values.right.style);
  type.setConstructionMethod(values.constructionMethod);
  // End cuts and notches are written for precast stairs only; other construction methods leave the
  // type's own settings alone.
  if (values.constructionMethod == StairsConstructionMethod::Precast) applyNotchValues(values, type);
  type.setHasIntermediateSupport(values.hasIntermediateSupport);
  type.setUseStairsCalculator(values.useStairsCalculator);
  // The offset of a side is written only if the type then says that the side has a carriage. The
  // question is asked after the style and the support type have been set, so keep that order for
  // both sides.
  type.setRightSideSupportTypeId_(values.right.supportTypeId);
  if (type.isRightSupportCarriage_()) type.setRightSupportLateralOffset(values.right.lateralOffset);
  type.setLeftSideSupportTypeId_(values.left.supportTypeId);
  if (type.isLeftSupportCarriage_()) type.setLeftSupportLateralOffset(values.left.lateralOffset);
  // Null and special values are skipped, and the type keeps what it has for that parameter.
  for (std::size_t i = 0; i < passiveTypeParameters.size(); ++i)
    if (const auto& value = values.parameterValues[i]; value && !value->isSpecial())
      type.setParameterValue(ElementId(passiveTypeParameters[i]), *value);
}

// Makes the type from the ids already found and then fills in the rest. Unlike the other create
// methods it assigns no name, so naming is left to the caller.
StairsType* StairsTypeValues::create(ADocument& document) const {
  StairsType* type = StairsType::create(&document, runTypeId, landingTypeId, left.supportTypeId, right.supportTypeId,
                                        intermediateSupportTypeId);
  if (!type) return warnAnd("Should not happen", nullptr);
  try {
    applyStairsTypeValues(*this, *type);
  } catch (...) {
    // If a setter throws, the half-filled type is deleted before the exception goes on, so the
    // document does not keep it.
    document.deleteElementAndChildren(type->getId());
    throw;
  }
  return type;
}
