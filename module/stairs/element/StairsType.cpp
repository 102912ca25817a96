#include "stairs/element/StairsType.h"

#include "Tarvek/ADumpContext.h"
#include "frame/BuiltInParameters.h"
#include "frame/DLLAccess_AscendraDBImpl.h"
#include "frame/DocumentTypes.h"
#include "frame/HiddenParameters.h"
#include "frame/StairsParamDefTypeCombo.h"
#include "frame/Warn.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/landing/StairsLandingType.h"
#include "stairs/run/StairsRunType.h"
#include "stairs/support/StairsSupportType.h"

RUNTIME_CLASS_IMPL(StairsType, 6, propertyTable().storedFields())

// -- Properties

const TypeProperties& StairsType::propertyTable() {
  using Row = Property<StairsType>;
  using Self = StairsType;
  using Reference = TypeProperty::Reference;
  constexpr int most = std::numeric_limits<int>::max();
  constexpr const char* noNotch =
      "The construction method of the stairs type is not \"Precast\" or the StairsEndConnectionType of the stairs type "
      "is not \"Notch\", so this related data cannot be set.";
  static constexpr auto isPrecast = [](const Self& type) {
    return type.m_constructionMethod == StairsConstructionMethod::Precast;
  };
  static constexpr auto isNotCastInPlace = [](const Self& type) {
    return type.m_constructionMethod != StairsConstructionMethod::CastInPlace;
  };
  static constexpr auto isEndNotched = [](const Self& type) {
    return type.m_geomUnjoinedEndCutStyle == StairsGeomUnjoinedEndCutStyle::Notch;
  };
  static constexpr auto hasOwnNotchWidth = [](const Self& type) {
    return isEndNotched(type) && type.m_notchWidthStyle == StairsNotchWidthStyle::Custom;
  };
  static constexpr auto canCountIntermediateSupports = [](const Self& type) {
    return type.m_hasIntermediateSupport && type.m_intermediateSupportTypeId.isValid();
  };
  const auto notchLength = [&](std::int64_t id, TypeField<Self, double> field) {
    return Row(id, field).applicableIf(&Self::canModifyNotchParams_, noNotch).modifiableIf(isEndNotched);
  };
  const auto calculatorResult = [](std::int64_t id, TypeField<Self, double> field) {
    return Row(id, field).notListed().definedAs<ParamDefValue>(SpecTypeId::Number, AllowedValues::Positive);
  };
  const auto typeId = [](std::int64_t id, TypeField<Self, ElementId> field, const TypeKind& kind) {
    return Row(id, field).definedAs<StairsParamDefTypeCombo>(kind.category, false);
  };

  static const TypeProperties table{
      Row(StairsTypeParameter::constructionMethod, TYPE_FIELD(m_constructionMethod))
          .oneOf<StairsConstructionMethod>("constructionMethod")
          .listedIf(areHiddenParametersShown),
      Row(StairsParameter::maxRiserHeight, TYPE_FIELD(m_maxRiserHeight))
          .within(&Checks::positiveLength, "maxRiserHeight"),
      Row(StairsParameter::minTreadDepth, TYPE_FIELD(m_minTreadDepth)).within(&Checks::positiveLength, "minTreadDepth"),
      Row(StairsParameter::minRunWidth, TYPE_FIELD(m_minRunWidth))
          .within(&Checks::positiveLength, "minRunWidth")
          .length(AllowedValues::Positive),
      Row(-1151206).definedAs<ParamDefButton>(),

      typeId(StairsTypeParameter::runType, TYPE_FIELD(m_runTypeId), TypeKinds::run)
          .acceptsIf(&Self::isElementRunType_, "runTypeId", "The specified runTypeId is not a valid run type.")
          .refersTo(Reference::DiesWith),
      typeId(StairsTypeParameter::landingType, TYPE_FIELD(m_landingTypeId), TypeKinds::landing)
          .acceptsIf(&Self::isElementLandingType_, "landingTypeId",
                     "The specified landingTypeId is not a valid landing type."),
      typeId(-1151234, TYPE_FIELD(m_cutMarkTypeId), TypeKinds::cutMark),

      // The parameter of a side's support type speaks of the one in effect.
      Row(StairsTypeParameter::rightSupportStyle, TYPE_FIELD(m_rightSupportStyle))
          .oneOf<StairsSupportStyle>("rightSupportStyle")
          .storedBy(&Self::setRightSupportStyle_),
      typeId(StairsTypeParameter::rightSupportType, TYPE_FIELD(m_rightSideSupportTypeId), TypeKinds::support)
          .shownAs(&Self::getRightSideSupportTypeId)
          .storedBy(&Self::setRightSideSupportTypeId_)
          .modifiableIf(&Self::hasRightSupport_),
      Row(StairsTypeParameter::rightSupportType, TYPE_FIELD(m_rightSideCarriageTypeId)).notAnswered(),
      Row(StairsTypeParameter::rightLateralOffset, TYPE_FIELD(m_rightSupportLateralOffset))
          .applicableIf(&Self::isRightSupportCarriage_,
                        "The right support style is not carriage(open), so this related data cannot be set.")
          .within(&Checks::nonnegativeLength, "offset")
          .shownAs(&Self::getRightSupportLateralOffset)
          .modifiableIf(&Self::isRightSupportCarriage_)
          .length(AllowedValues::NotNegative),
      Row(StairsTypeParameter::leftSupportStyle, TYPE_FIELD(m_leftSupportStyle))
          .oneOf<StairsSupportStyle>("leftSupportStyle")
          .storedBy(&Self::setLeftSupportStyle_),
      typeId(StairsTypeParameter::leftSupportType, TYPE_FIELD(m_leftSideSupportTypeId), TypeKinds::support)
          .shownAs(&Self::getLeftSideSupportTypeId)
          .storedBy(&Self::setLeftSideSupportTypeId_)
          .modifiableIf(&Self::hasLeftSupport_),
      Row(StairsTypeParameter::leftSupportType, TYPE_FIELD(m_leftSideCarriageTypeId)).notAnswered(),
      Row(StairsTypeParameter::leftLateralOffset, TYPE_FIELD(m_leftSupportLateralOffset))
          .applicableIf(&Self::isLeftSupportCarriage_,
                        "The left support style is not carriage(open), so this related data cannot be set.")
          .within(&Checks::nonnegativeLength, "offset")
          .shownAs(&Self::getLeftSupportLateralOffset)
          .modifiableIf(&Self::isLeftSupportCarriage_)
          .length(AllowedValues::NotNegative),

      Row(StairsTypeParameter::hasIntermediateSupport, TYPE_FIELD(m_hasIntermediateSupport))
          .storedBy(&Self::setHasIntermediateSupport)
          .yesNo(),
      typeId(StairsTypeParameter::intermediateSupportType, TYPE_FIELD(m_intermediateSupportTypeId), TypeKinds::support)
          .modifiableIf(&Self::m_hasIntermediateSupport),
      Row(StairsTypeParameter::numberOfIntermediateSupports, TYPE_FIELD(m_numberOfIntermediateSupports))
          .shownAs(&Self::getNumberOfMiddleSupportsForAPI)
          .modifiableIf(canCountIntermediateSupports)
          .definedAs<ParamDefInt>(0, most),

      Row(StairsTypeParameter::unjoinedEndCutStyle, TYPE_FIELD(m_geomUnjoinedEndCutStyle))
          .oneOf<StairsGeomUnjoinedEndCutStyle>("geomUnjoinedEndCutStyle")
          .listedIf(isPrecast)
          .modifiableIf(isNotCastInPlace),
      notchLength(StairsTypeParameter::notchExtension, TYPE_FIELD(m_notchExtension))
          .within(&Checks::length, "notchExtension")
          .listedIf(isPrecast)
          .length(AllowedValues::Any),
      notchLength(StairsTypeParameter::notchThickness, TYPE_FIELD(m_notchThickness))
          .within(&Checks::nonnegativeLength, "notchThickness")
          .listedIf(isPrecast)
          .length(AllowedValues::NotNegative),
      notchLength(StairsTypeParameter::notchHorizontalGap, TYPE_FIELD(m_notchHorizontalGap))
          .within(&Checks::nonnegativeLength, "notchHorizontalGap")
          .listedIf(isPrecast)
          .length(AllowedValues::NotNegative),
      notchLength(StairsTypeParameter::notchVerticalGap, TYPE_FIELD(m_notchVerticalGap))
          .within(&Checks::nonnegativeLength, "notchVerticalGap")
          .listedIf(isPrecast)
          .length(AllowedValues::NotNegative),
      notchLength(StairsTypeParameter::notchCustomWidth, TYPE_FIELD(m_notchCustomWidth))
          .within(&Checks::nonnegativeLength, "notchCustomWidth")
          .notAnswered()
          .modifiableIf(hasOwnNotchWidth)
          .length(AllowedValues::NotNegative),
      Row(StairsTypeParameter::notchWidthStyle, TYPE_FIELD(m_notchWidthStyle))
          .oneOf<StairsNotchWidthStyle>("notchWidthStyle")
          .notAnswered()
          .modifiableIf(isEndNotched),

      Row(-1151205, TYPE_FIELD(m_minTreadWidthOnInsideBoundary)).notListed().length(AllowedValues::Positive),
      Row(StairsTypeParameter::winderStepFrontMeasurement, TYPE_FIELD(m_winderStepFrontMeasurement))
          .oneOf<StairsWinderStepFrontMeasurement>("winderStepFrontMeasurement")
          .notListed(),
      Row(StairsParameter::useCalculator, TYPE_FIELD(m_useStairsCalculator)).notAnswered(),
      Row(StairsTypeParameter::calculatorRiserMultiplier, TYPE_FIELD(m_calcRuleRiserMultiplier))
          .notListed()
          .definedAs<ParamDefInt>(1, most),
      Row(StairsTypeParameter::calculatorTreadMultiplier, TYPE_FIELD(m_calcRuleTreadMultiplier))
          .notListed()
          .definedAs<ParamDefInt>(1, most),
      calculatorResult(StairsTypeParameter::calculatorMaxResult, TYPE_FIELD(m_calcRuleMaxResult))
          .measures(Measure::Quantity),
      calculatorResult(StairsTypeParameter::calculatorMinResult, TYPE_FIELD(m_calcRuleMinResult))
          .measures(Measure::Quantity),
      calculatorResult(StairsTypeParameter::calculatorTargetResult, TYPE_FIELD(m_calcRuleTargetResult))
          .measures(Measure::Quantity),

      Row(-1151203).notAnswered().length(AllowedValues::Positive),
      Row(-1151204).notAnswered().length(AllowedValues::Positive),
      Row(-1151212).notAnswered().yesNo(),
      Row(-1151213).notAnswered().yesNo(),
      Row(-1151214).notAnswered().yesNo(),
      Row(-1151218).notAnswered().yesNo(),
  };
  return table;
}

static const ParamTableInit typeParameters([](ParamTable& table) {
  StairsType::propertyTable().addDefinitions(table);
});

bool DLLAccess_AscendraDBImpl::isStairsType(const Element* element) const { return as<StairsType>(element); }

// -- Construction

bool StairsType::createNotch_() const {
  return m_constructionMethod == StairsConstructionMethod::Precast &&
         m_geomUnjoinedEndCutStyle == StairsGeomUnjoinedEndCutStyle::Notch;
}

bool StairsType::canModifyNotchParams_() const {
  return m_constructionMethod == StairsConstructionMethod::Precast ||
         m_geomUnjoinedEndCutStyle == StairsGeomUnjoinedEndCutStyle::Notch;
}

// -- Supports of the sides

namespace {

// What is in effect of the types that a side keeps for its styles.
ElementId inEffect(StairsSupportStyle::Enum style, ElementId stringer, ElementId carriage) {
  return style == StairsSupportStyle::Stringer   ? stringer
         : style == StairsSupportStyle::Carriage ? carriage
                                                 : invalidElementId;
}

bool fits(const StairsSupportType& type, StairsSupportStyle::Enum style) {
  const auto topside = type.getTopsideSurfaceType();
  return (style == StairsSupportStyle::Stringer && topside == StairsSupportTopsideSurfaceType::Closed) ||
         (style == StairsSupportStyle::Carriage && topside == StairsSupportTopsideSurfaceType::Open);
}

ElementId findSupportTypeFor(const ADocument* document, StairsSupportStyle::Enum style) {
  return findFirstType<StairsSupportType>(document, TypeKinds::support,
                                          [=](const StairsSupportType& type) { return fits(type, style); });
}

}  // namespace

ElementId StairsType::getLeftSideSupportTypeId() const {
  return inEffect(m_leftSupportStyle, m_leftSideSupportTypeId, m_leftSideCarriageTypeId);
}

ElementId StairsType::getRightSideSupportTypeId() const {
  return inEffect(m_rightSupportStyle, m_rightSideSupportTypeId, m_rightSideCarriageTypeId);
}

bool StairsType::doesSupportTypeMatchStyle_(ElementId id, bool right) const {
  const auto* type = getOther<StairsSupportType>(id);
  return type && fits(*type, right ? m_rightSupportStyle : m_leftSupportStyle);
}

void StairsType::setSupportStyle(Side side, StairsSupportStyle::Enum style) {
  if (style == side.style) return;
  put(side.style, style);
  if (style != StairsSupportStyle::None && !side.inEffect().isValid())
    setSupportTypeId(side, findSupportTypeFor(getDocAccess().getDocument(), style));
}

Err StairsType::setSupportTypeId(Side side, ElementId id) {
  if (side.style == StairsSupportStyle::None || id == side.inEffect()) return ErrCode::ok;
  const auto* type = getOther<StairsSupportType>(id);
  if (!type || !fits(*type, side.style)) return warnAnd("Support style and support type do not match.");
  put(side.inEffect(), id);
  return ErrCode::ok;
}

void StairsType::setLeftSideSupportType(ElementId leftSideStringerTypeId) {
  checks(FUNCTION_ID)
      .that(isElementValidSupportType_(leftSideStringerTypeId), "leftSideStringerTypeId",
            "leftSideStringerTypeId is not a valid support type.")
      .that<InvalidOperationException>(hasLeftSupport_(),
                                       "The left support style is none, so this related data cannot be set.")
      .that(doesLeftSupportTypeMatchStyle_(leftSideStringerTypeId), "leftSideStringerTypeId",
            "The specified leftSideStringerTypeId doesn't match the desired style of the left side support.");
  if (setLeftSideSupportTypeId_(leftSideStringerTypeId))
    throw InternalException(FUNCTION_ID, "Failed to change support type due to internal error.");
}

void StairsType::setRightSideSupportType(ElementId rightSideStringerTypeId) {
  checks(FUNCTION_ID)
      .that(isElementValidSupportType_(rightSideStringerTypeId), "rightSideStringerTypeId",
            "rightSideStringerTypeId is not a valid support type.")
      .that<InvalidOperationException>(hasRightSupport_(),
                                       "The right support style is none, so this related data cannot be set.")
      .that(doesRightSupportTypeMatchStyle_(rightSideStringerTypeId), "rightSideStringerTypeId",
            "The specified rightSideStringerTypeId doesn't match the desired style of the right side support.");
  if (setRightSideSupportTypeId_(rightSideStringerTypeId))
    throw InternalException(FUNCTION_ID, "Failed to change support type due to internal error.");
}

// -- Intermediate supports

void StairsType::setHasIntermediateSupport(bool has) {
  if (has == m_hasIntermediateSupport) return;
  if (has && !m_intermediateSupportTypeId.isValid()) {
    const ADocument* document = getDocAccess().getDocument();
    if (!areTypesTracked(document, TypeKinds::support)) return warn("Fail to get ElementTracking");
    setIntermediateSupportTypeId(findSupportTypeFor(document, StairsSupportStyle::Carriage));
  }
  put(m_hasIntermediateSupport, has);
}

ElementId StairsType::getMiddleSupportTypeForAPI() const {
  return m_hasIntermediateSupport ? m_intermediateSupportTypeId : invalidElementId;
}

constexpr const char* noMiddleSupport =
    "The stairs type has no middle support so the data being set is not applicable.";

void StairsType::setMiddleSupportTypeForAPI(ElementId supportType) {
  checks(FUNCTION_ID)
      .that(isElementValidSupportType_(supportType), "supportType", "supportType is not a valid support type.")
      .that<InvalidOperationException>(m_hasIntermediateSupport, noMiddleSupport);
  setIntermediateSupportTypeId(supportType);
}

void StairsType::setNumberOfMiddleSupportsForAPI(int supportsNumber) {
  checks(FUNCTION_ID)
      .that<InvalidOperationException>(m_hasIntermediateSupport, noMiddleSupport)
      .nonNegative(supportsNumber, "supportsNumber");
  setNumberOfIntermediateSupports(supportsNumber);
}

// -- Tests

bool StairsType::isElementRunType_(ElementId id) const { return getOther<StairsRunType>(id); }
bool StairsType::isElementLandingType_(ElementId id) const { return getOther<StairsLandingType>(id); }
bool StairsType::isElementValidSupportType_(ElementId id) const { return getOther<StairsSupportType>(id); }

bool StairsType::checkSanity() const {
  constexpr double least = std::numeric_limits<double>::epsilon();
  return (m_minTreadDepth > least && m_maxRiserHeight > least) || warnAnd("Sanity checking failed.", false);
}

// -- Creation

static StairsType* addStairsType(ADocument& document, Owner<StairsType> owned) {
  StairsType* const type = owned.get();
  return addType(document, std::move(owned), {"IDS_STAIR", 11099}) ? type
                                                                   : warnAnd<StairsType*>("Should not happen", nullptr);
}

StairsType* StairsType::create(ADocument* pADoc) {
  checks(FUNCTION_ID).notNull(pADoc, "pADoc");
  return create_(pADoc);
}

StairsType* StairsType::create_(ADocument* document) {
  if (!document) return warnAnd<StairsType*>("Should not happen.", nullptr);
  return create_(document, StairsUtils::getDefaultStairsRunTypeId(document),
                 StairsUtils::getDefaultStairsLandingTypeId(document), invalidElementId, invalidElementId,
                 invalidElementId);
}

StairsType* StairsType::create(ADocument* pADoc, ElementId runTypeId, ElementId landingTypeId,
                               ElementId leftSupportTypeId, ElementId rightSupportTypeId,
                               ElementId intermediateSupportTypeId) {
  checks(FUNCTION_ID).notNull(pADoc, "pADoc");
  return create_(pADoc, runTypeId, landingTypeId, leftSupportTypeId, rightSupportTypeId, intermediateSupportTypeId);
}

StairsType* StairsType::create_(ADocument* document, ElementId runTypeId, ElementId landingTypeId,
                                ElementId leftSupportTypeId, ElementId rightSupportTypeId,
                                ElementId intermediateSupportTypeId) {
  if (!document) return warnAnd<StairsType*>("Should not happen.", nullptr);
  auto type = makeOwner<StairsType>(ControlledDocAccess(document));
  type->setCutMarkTypeId(StairsUtils::getDefaultStairsCutMarkTypeId(document));
  type->setRunTypeId(runTypeId);
  type->setLandingTypeId(landingTypeId);
  const auto keepOnSide = [&](ElementId id, ElementId& stringer, ElementId& carriage) {
    if (const auto* support = document->get<StairsSupportType>(id))
      (fits(*support, StairsSupportStyle::Carriage) ? carriage : stringer) = id;
  };
  keepOnSide(leftSupportTypeId, type->m_leftSideSupportTypeId, type->m_leftSideCarriageTypeId);
  keepOnSide(rightSupportTypeId, type->m_rightSideSupportTypeId, type->m_rightSideCarriageTypeId);
  type->setIntermediateSupportTypeId(intermediateSupportTypeId);
  return addStairsType(*document, std::move(type));
}

// -- Default types

namespace {

// One type without and one with the property, such as a monolithic support. The newest of each kind up to the point
// where both are known.
struct TypePair {
  ElementId without, with;
  bool isComplete() const { return without.isValid() && with.isValid(); }
};

template <class T, class Test>
TypePair findTypePair(const ADocument* document, const TypeKind& kind, const Test& test) {
  TypePair pair;
  const ElementIdSet ids = getTrackedTypes(document, kind);
  if (ids.count() < 2) return pair;
  for (ElementId id : ids) {
    if (pair.isComplete()) break;
    if (const T* type = document->get<T>(id))
      if (const std::optional<bool> has = test(*type)) (*has ? pair.with : pair.without) = id;
  }
  return pair;
}

}  // namespace

void StairsType::addDefaultStairsTypes(ADocument* pADoc) {
  checks(FUNCTION_ID).notNull(pADoc, "pADoc");
  addDefaultStairsTypes_(pADoc);
}

void StairsType::addDefaultStairsTypes_(ADocument* document) {
  if (!document) return warn("Should not happen.");
  if (!trackTypes(document, TypeKinds::stairs)) return;
  const TypePair runs = findTypePair<StairsRunType>(document, TypeKinds::run,
                                                    [](const auto& type) { return type.getHasMonolithicSupport(); });
  const TypePair landings = findTypePair<StairsLandingType>(
      document, TypeKinds::landing, [](const auto& type) { return type.getHasMonolithicSupport(); });
  const TypePair supports =
      findTypePair<StairsSupportType>(document, TypeKinds::support, [](const auto& type) -> std::optional<bool> {
        if (fits(type, StairsSupportStyle::Carriage)) return true;
        if (type.getTopsideSurfaceType() == StairsSupportTopsideSurfaceType::Closed) return false;
        warn("Unexpected support type.");
        return std::nullopt;
      });
  if (!runs.isComplete()) return warn("Cannot get enough run types for stairs type creation.");
  if (!landings.isComplete()) return warn("Cannot get enough landing types for stairs type creation.");
  if (!supports.isComplete()) return warn("Cannot get enough support types for stairs type creation.");

  const struct {
    const char* name;
    StairsConstructionMethod::Enum method;
  } defaults[] = {{"Assembled Stair - Default", StairsConstructionMethod::Assembled},
                  {"Cast-In-Place Stair - Default", StairsConstructionMethod::CastInPlace},
                  {"Precast Stair - Default", StairsConstructionMethod::Precast}};
  for (const auto& [name, method] : defaults) {
    StairsType* type = create(document);
    if (!type) return warn("Cannot create default stairs type.");
    const bool isAssembled = method == StairsConstructionMethod::Assembled;
    type->setName(name);
    type->setConstructionMethod(method);
    type->setRunTypeId(isAssembled ? runs.without : runs.with);
    type->setLandingTypeId(isAssembled ? landings.without : landings.with);
    if (isAssembled) {
      type->setLeftSupportStyle(StairsSupportStyle::Stringer);
      type->setLeftSideSupportTypeId_(supports.without);
      type->setRightSupportStyle(StairsSupportStyle::Stringer);
      type->setRightSideSupportTypeId_(supports.without);
    }
    type->setParameterValue_(ElementId(ElementParameter::typeFunction), IntegerParameterValue(0));
  }
}

// -- What the host asks

Err StairsType::finishOrGetParents(Arr<Atom>* parents) {
  if (parents && m_cutMarkTypeId.isValid()) parents->append({AtomKind::element, m_cutMarkTypeId});
  return ElementType::finishOrGetParents(parents);
}

std::optional<TypeWithProperties::Family> StairsType::getFamily() const {
  switch (m_constructionMethod) {
    case StairsConstructionMethod::Assembled:
      return Family{{"String_Ascendra_StairsTypeAssembled", 6194}};
    case StairsConstructionMethod::CastInPlace:
      return Family{{"String_Ascendra_StairsTypeCastInPlace", 6192}};
    case StairsConstructionMethod::Precast:
      return Family{{"String_Ascendra_StairsTypePrecast", 6193}};
  }
  return warnAnd("Unexpected stairs construction method.", std::nullopt);
}

int StairsType::getCreateInstanceCommand(const ADocument*, Owner<InstancePreparer>& preparer) const {
  preparer = makeOwner<InstancePreparer>(TypeKinds::stairs.group, getId());
  return 32916;
}

void StairsType::getAllAtoms(Arr<Atom>& atoms) const {
  appendParameterAtoms(
      atoms, {StairsTypeParameter::constructionMethod, StairsTypeParameter::notchExtension,
              StairsTypeParameter::notchThickness, StairsTypeParameter::notchCustomWidth,
              StairsTypeParameter::notchHorizontalGap, StairsTypeParameter::notchVerticalGap,
              StairsTypeParameter::notchWidthStyle, StairsTypeParameter::unjoinedEndCutStyle,
              StairsParameter::useCalculator, StairsTypeParameter::calculatorMaxResult,
              StairsTypeParameter::calculatorMinResult, StairsTypeParameter::calculatorTargetResult,
              StairsTypeParameter::calculatorRiserMultiplier, StairsTypeParameter::calculatorTreadMultiplier});
  ElementType::getAllAtoms(atoms);
}

void StairsType::dumpElem(ADumpContext& context) const {
  TypeWithProperties::dumpElem(context);
  context.print("Max Riser Height: %f\n", m_maxRiserHeight);
  context.print("Min Tread Depth: %f\n", m_minTreadDepth);
  context.print("Min Tread Width: %f\n", m_minTreadWidthOnInsideBoundary);
  context.print("Min Run Width: %f\n", m_minRunWidth);
  context.print("Run Type: %I64d\n", m_runTypeId);
  context.print("Landing Type: %I64d\n", m_landingTypeId);
  context.print("Right Side Support Type: %I64d\n", getRightSideSupportTypeId());
  context.print("Left Side Support Type: %I64d\n", getLeftSideSupportTypeId());
  context.print("Intermediate Support Type: %I64d\n", m_intermediateSupportTypeId);
  context.print("Winder algorithm: %d\n", m_winderStepFrontMeasurement);
}
