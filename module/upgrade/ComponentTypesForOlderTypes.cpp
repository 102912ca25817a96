// A document from before stairs of components gets their types: one for each of its older types, and then the basic
// variants that are still missing.
#include "Tarvek/Checks.h"
#include "TolvaneDB/AppInfo.h"
#include "Velkin/LeaderStyle.h"
#include "frame/DocumentTypes.h"
#include "frame/Warn.h"
#include "legacy/stairs/StairsAttributes.h"
#include "stairs/annotation/CutMarkType.h"
#include "stairs/annotation/StairsPathType.h"
#include "stairs/element/StairsType.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/landing/StairsLandingType.h"
#include "stairs/run/StairsRunType.h"
#include "stairs/support/StairsSupportType.h"
#include "upgrade/TypeValues.h"
#include "upgrade/Upgraders.h"

namespace {

// Works in an order that later steps rest on: cut marks and paths first, then the older types one
// by one, then the basic runs, landings and supports, and last the basic stairs types, which pick
// their parts from all that came before.
class ComponentTypeMaker {
 public:
  explicit ComponentTypeMaker(ADocument& document) : m_document(document) {}

  Err run() {
    addCutMarkTypesForUpgrade();
    addStairsPathTypesForUpgrade();
    if (!trackTypes(&m_document, TypeKinds::stairs)) return ErrCode::failed;
    if (getTrackedTypes(&m_document, TypeKinds::stairs).empty()) return warnAnd("Fail to get stairs type.");
    const Arr<StairsAttributes*> olderTypes = m_document.all<StairsAttributes>();
    // A document without older types gets the annotation types above, but none of the basic
    // variants.
    if (olderTypes.empty()) return ErrCode::ok;
    for (const StairsAttributes* older : olderTypes) {
      // Starts as false, so that a conversion that breaks off inside the guard counts as failed.
      // Such a type costs a warning, and the loop goes on with the next.
      bool isConverted = false;
      upgradeGuarded(*older, [&] { isConverted = convertOldStairsType(*older); });
      if (!isConverted) warn("Cannot create stairs type.");
    }
    // The stairs types come last because they look up a run, a landing and two support types by
    // id. What the first three calls could not supply is noticed there.
    addMissingDefaultRunTypes();
    addMissingDefaultLandingTypes();
    addMissingDefaultSupportTypes();
    addMissingDefaultStairsTypes();
    return ErrCode::ok;
  }

 private:
  // The two numbers are chosen separately and are no conversion of each other: the landing depth
  // pairs 7.0 / 12 feet, which is 7 inches or about 0.18 m, with 0.3 m.
  double length(double feet, double metres) const { return m_document.getAUnits_().getUniversalUnits_(feet, metres); }
  bool isImperial() const { return m_document.getDisplayUnitSystem_() == DisplayUnitSystem::Imperial; }

  // False both when the kind cannot be tracked and when it has no types yet.
  bool hasTypes(const TypeKind& kind) {
    return trackTypes(&m_document, kind) && !getTrackedTypes(&m_document, kind).empty();
  }
  // False also when element tracking is not to be had, so the callers then create nothing rather
  // than risk duplicates.
  bool needsTypes(const TypeKind& kind) {
    if (!getOrCreateElementTracking(&m_document, AppInfoType::elementTracking))
      return warnAnd("Fail to get ElementTracking", false);
    return !hasTypes(kind);
  }

  // -- The oldest type of a variant
  template <class Type>
  ElementId findByBody(const TypeKind& kind, bool isMonolithic) const {
    return findFirstType<Type>(&m_document, kind,
                               [&](const Type& type) { return type.getHasMonolithicSupport() == isMonolithic; });
  }
  // Any topside surface other than Open counts as closed, so the two calls with true and false
  // split the support types between them.
  ElementId findSupportType(bool isOpen) const {
    return findFirstType<StairsSupportType>(&m_document, TypeKinds::support, [&](const StairsSupportType& type) {
      return (type.getTopsideSurfaceType() == StairsSupportTopsideSurfaceType::Open) == isOpen;
    });
  }
  // Both properties are tested because the double cut mark made below has a zigzag too. Without a
  // match it warns and returns the invalid id, which callers must check.
  ElementId findSingleZigzag() const {
    const ElementId id = findFirstType<CutMarkType>(&m_document, TypeKinds::cutMark, [](const CutMarkType& type) {
      return type.getCutLineType() == CutLineType::SingleLine && type.getCutMarkSymbol() == CutMarkSymbol::Zigzag;
    });
    return id.isValid() ? id : warnAnd("Fail to get cut mark type.", id);
  }

  // -- What every stairs refers to

  void addCutMarkTypesForUpgrade() {
    // One existing cut mark type of any sort is enough to skip both. The search for a single
    // zigzag can therefore still come back empty later.
    if (!needsTypes(TypeKinds::cutMark)) return;
    // 0.0078125 feet is 1/128 foot or 3/32 inch; the metric size is 2.5 mm. The double mark also
    // uses it as the distance between its lines.
    const double size = length(0.0078125, 0.0025);
    for (const bool isDouble : {false, true}) {
      auto* type = createType<CutMarkType>(
          &m_document, {isDouble ? "String_Ascendra_CutMarkDoubleZigzag" : "String_Ascendra_CutMarkSingleZigzag"});
      if (!type) return;
      type->setCutLineType(isDouble ? CutLineType::DoubleLine : CutLineType::SingleLine);
      type->setRotationAngle(25 * pi / 180);
      type->setCutMarkSymbol(CutMarkSymbol::Zigzag);
      type->setCutMarkSymbolSize(size);
      if (isDouble) type->setDistanceBetweenTwoLines(size);
    }
  }

  void addStairsPathTypesForUpgrade() {
    if (!needsTypes(TypeKinds::stairsPath)) return;
    // One arrow serves both path types, so it has to exist before them; without it no path type is
    // made.
    auto* arrow =
        createType<LeaderStyle>(&m_document, {isImperial() ? "String_Ascendra_DefaultLeaderStyleForStairsPathImperial"
                                                           : "String_Ascendra_DefaultLeaderStyleForStairsPathMetric"});
    if (!arrow) return;
    arrow->setParameterValue(LeaderStyle::arrowWidthAngleParameter, DoubleParameterValue(pi / 2));
    // 1/192 foot is 1/16 inch, against 1.25 mm. The distance to the cut mark below is 1/96 foot or
    // 1/8 inch, against 3 mm.
    arrow->setParameterValue(LeaderStyle::tickSizeParameter, DoubleParameterValue(length(1.0 / 192, 0.00125)));
    arrow->postDocAdd();
    for (const auto direction : {StairsPathDirection::AlwaysUp, StairsPathDirection::AutomaticUpDown}) {
      StairsPathType* type = StairsPathType::create(&m_document, direction);
      if (!type) return;
      type->setName(AString::formatRes({"String_Ascendra_DefaultStairsPathTypeName"}));
      type->setStartSymbolTypeId(invalidElementId);
      type->setStartExtension(0);
      type->setFullStepArrow(false);
      type->setDistanceToCutMark(length(1.0 / 96, 0.003));
      type->setShowArrowheadToCutMark(true);
      type->setArrowheadTypeId(arrow->getId());
      type->setTextTypeId(StairsPathType::findDefaultTextTypeId(&m_document));
    }
  }

  // -- One older type

  bool convertOldStairsType(const StairsAttributes& older) {
    // Older types are compared by their values and not by name, so two that agree in all that
    // `matches` looks at share one new type, named after the first. Returns true when a suitable
    // type exists or was made.
    const StairsTypeValues wanted = StairsTypeValues::of(older);
    const auto isWanted = [&](const StairsType& type) { return wanted.matches(type); };
    if (findFirstType<StairsType>(&m_document, TypeKinds::stairs, isWanted).isValid()) return true;

    // An invalid id in `wanted` means that no fitting run type was found. Only then is one made,
    // and the same goes for the landing below.
    if (!wanted.runTypeId.isValid() && !RunTypeValues::of(older).create(m_document))
      return warnAnd("Cannot create run type.", false);
    if (!wanted.landingTypeId.isValid() && !LandingTypeValues::of(older).create(m_document))
      return warnAnd("Cannot create Landing type.", false);
    // Monolithic stairs get no support types; for the others each side is looked at separately, as
    // the sides may differ.
    if (!older.isMonolithicStairs())
      for (SupportSide side : {SupportSide::Left, SupportSide::Right, SupportSide::Middle})
        addSupportTypes(older, side);

    // Read a second time on purpose: `wanted` dates from before the component types were made and
    // may still hold invalid ids for them. The second reading finds the new ones.
    StairsTypeValues values = StairsTypeValues::of(older);
    // The older type has no say in the cut mark; every converted type gets the single zigzag, and
    // without one the conversion fails.
    values.cutMarkTypeId = findSingleZigzag();
    StairsType* type = values.cutMarkTypeId.isValid() ? values.create(m_document) : nullptr;
    if (type) type->setName(makeUniqueTypeName(*type, older.getName()));
    return type;
  }

  // A stringer and a carriage, so that the style of the side can be switched.
  void addSupportTypes(const StairsAttributes& older, SupportSide side) {
    // One matching type is enough to skip both, so sides with equal values do not fill the
    // document with copies.
    if (findMatchingSupportType(older, side, true).isValid()) return;
    SupportTypeValues values = SupportTypeValues::of(older, side);
    values.create(m_document);
    // The second type differs from the first in isOpen alone; the depths and other values stay as
    // the older side had them.
    values.isOpen = !values.isOpen;
    values.create(m_document);
  }

  // -- The basic variants

  double usualDepthOnRun() const { return length(2.5 / 12, 0.15); }
  double usualDepthOnLanding() const { return length(7.0 / 12, 0.3); }
  double usualThickness() const { return length(2.0 / 12, 0.05); }
  // In feet it is 0.75 inch for a monolithic body and 1 inch for the others; metric documents get
  // no nosing.
  double usualNosing(bool isMonolithic) const { return length(isMonolithic ? 0.0625 : 1.0 / 12, 0); }

  Err addMissingDefaultRunTypes() {
    // Only fills gaps beside types that the conversion has made: with no run type at all it warns
    // and adds nothing.
    if (!hasTypes(TypeKinds::run)) return warnAnd("Fail to get stairs run type.");
    for (const bool isMonolithic : {false, true}) {
      // A monolithic run has neither treads nor risers of its own. Its thicknesses are set all the
      // same, and its riser is slanted only in imperial documents.
      const RunTypeValues values{.structuralDepth = usualDepthOnRun(),
                                 .treadThickness = usualThickness(),
                                 .riserThickness = length(0.25 / 12, 0.0125),
                                 .nosingLength = usualNosing(isMonolithic),
                                 .hasMonolithicSupport = isMonolithic,
                                 .hasTread = !isMonolithic,
                                 .hasRiser = !isMonolithic,
                                 .riserIsSlanted = isMonolithic && isImperial()};
      if (!findByBody<StairsRunType>(TypeKinds::run, isMonolithic).isValid() && !values.create(m_document))
        return ErrCode::failed;
    }
    return ErrCode::ok;
  }

  Err addMissingDefaultLandingTypes() {
    // Follows the run types: at least one landing type must be there, and each body, monolithic or
    // not, is added only where it is missing.
    if (!hasTypes(TypeKinds::landing)) return warnAnd("Fail to get stairs Landing type.");
    for (const bool isMonolithic : {false, true}) {
      const LandingTypeValues values{.thickness = usualDepthOnLanding(),
                                     .treadThickness = usualThickness(),
                                     .nosingLength = usualNosing(isMonolithic),
                                     .hasMonolithicSupport = isMonolithic,
                                     .hasTread = !isMonolithic};
      if (!findByBody<StairsLandingType>(TypeKinds::landing, isMonolithic).isValid() && !values.create(m_document))
        return ErrCode::failed;
    }
    return ErrCode::ok;
  }

  Err addMissingDefaultSupportTypes() {
    // Unlike runs and landings, an empty list is fine here: a document whose older stairs are all
    // monolithic comes this far without support types.
    if (!trackTypes(&m_document, TypeKinds::support)) return ErrCode::failed;
    for (const bool isOpen : {false, true}) {
      // Filled by position, so a change in the order of the fields of SupportTypeValues would
      // silently mix up these lengths.
      const SupportTypeValues values{
          usualDepthOnRun(), usualDepthOnLanding(), length(1, 0.4), usualThickness(), {}, isOpen};
      if (!findSupportType(isOpen).isValid() && !values.create(m_document)) return ErrCode::failed;
    }
    return ErrCode::ok;
  }

  // Takes the last match in the order in which the document lists its types, or null when there is
  // none.
  const StairsType* findNewestStairsType(StairsConstructionMethod::Enum method) const {
    const StairsType* newest = nullptr;
    for (const StairsType* type : m_document.all<StairsType>())
      if (type->getConstructionMethod() == method) newest = type;
    return newest;
  }

  // Assembled stairs get one set of limits and cast ones another. The target has to stay between
  // the least and the greatest result: assembled, 25 inches lies between 23 and 25.5, and 0.63 m
  // between 0.585 and 0.645.
  StairsTypeValues usualRules(bool isAssembled) const {
    StairsTypeValues values;
    values.maxRiserHeight = length(7.0 / 12, isAssembled ? 0.19 : 0.18);
    values.minTreadDepth = isAssembled ? length(11.0 / 12, 0.25) : length(1, 0.28);
    values.minRunWidth = length(3, 1);
    values.calcRuleMaxResult = length(25.5 / 12, isAssembled ? 0.645 : 0.655);
    values.calcRuleMinResult = length(23.0 / 12, isAssembled ? 0.585 : 0.595);
    values.calcRuleTargetResult = length(25.0 / 12, isAssembled ? 0.63 : 0.64);
    return values;
  }

  // Starts from the rules of the cast-in-place type that the document has, which may be a
  // converted one with limits of its own, and adds only the notch at the ends.
  StairsTypeValues precastRules(const StairsType& castInPlace) const {
    StairsTypeValues values = StairsTypeValues::rulesOf(castInPlace);
    values.geomUnjoinedEndCutStyle = StairsGeomUnjoinedEndCutStyle::Notch;
    values.notchExtension = values.notchThickness = length(4.0 / 12, 0.1);
    values.notchCustomWidth = 0;
    // 0.03125 feet is 3/8 inch, against 10 mm.
    values.notchHorizontalGap = values.notchVerticalGap = length(0.03125, 0.01);
    return values;
  }

  Err addMissingDefaultStairsTypes() {
    using Method = StairsConstructionMethod;
    // CastInPlace must stand before Precast. The precast rules dereference the newest
    // cast-in-place type without a test; by then the turn before has found one, made one, or
    // returned with an error.
    static constexpr std::pair<Method::Enum, const char*> methods[] = {
        {Method::Assembled, "String_Ascendra_StairsTypeAssembled"},
        {Method::CastInPlace, "String_Ascendra_StairsTypeCastInPlace"},
        {Method::Precast, "String_Ascendra_StairsTypePrecast"}};
    for (const auto& [method, name] : methods) {
      if (findNewestStairsType(method)) continue;
      const bool isAssembled = method == Method::Assembled;
      StairsTypeValues values = method == Method::Precast ? precastRules(*findNewestStairsType(Method::CastInPlace))
                                                          : usualRules(isAssembled);
      values.constructionMethod = method;
      if (const Err err = pickComponentTypes(values, isAssembled)) return err;
      StairsType* type = values.create(m_document);
      if (!type) return ErrCode::failed;
      // Uses whichever entry is last in passiveTypeParameters, so appending to that list changes
      // the parameter set here.
      type->setParameterValue_(ElementId(passiveTypeParameters.back()), IntegerParameterValue(0));
      type->setName(AString::formatRes({name}));
    }
    return ErrCode::ok;
  }

  // Assembled stairs take run and landing types without monolithic support, the other methods
  // those with it. Fails if a part is missing, and may then have filled `values` in part.
  Err pickComponentTypes(StairsTypeValues& values, bool isAssembled) const {
    values.runTypeId = findByBody<StairsRunType>(TypeKinds::run, !isAssembled);
    if (!values.runTypeId.isValid()) return warnAnd("Fail to get stairs run type.");
    values.landingTypeId = findByBody<StairsLandingType>(TypeKinds::landing, !isAssembled);
    if (!values.landingTypeId.isValid()) return warnAnd("Fail to get stairs landing type.");
    // Both support types are demanded for every method, though only assembled stairs use them.
    // Otherwise the supports in `values` stay as they came in.
    const ElementId stringer = findSupportType(false), carriage = findSupportType(true);
    if (!stringer.isValid() || !carriage.isValid()) return warnAnd("Fail to get stairs support type.");
    if (isAssembled) {
      values.left = values.right = {StairsSupportStyle::Stringer, stringer};
      values.intermediateSupportTypeId = carriage;
    }
    values.cutMarkTypeId = findSingleZigzag();
    return values.cutMarkTypeId.isValid() ? ErrCode::ok : ErrCode::failed;
  }

  ADocument& m_document;
};

}  // namespace

// The second argument has no influence on the result.
Err StairsUtils::upgradeOldStairsTypes(ADocument* pADoc, bool) {
  checks(FUNCTION_ID).notNull(pADoc, "pADoc");
  return ComponentTypeMaker(*pADoc).run();
}
