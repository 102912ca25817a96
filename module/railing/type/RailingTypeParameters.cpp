// The parameters of railing types.
#include "Sorvik/FamilyInstance.h"
#include "Sorvik/FamilySymbol.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Command.h"
#include "TolvaneDB/FailureMessage.h"
#include "frame/AscendraFailures.h"
#include "frame/AtomKinds.h"
#include "frame/BuiltInParameters.h"
#include "frame/StairsParamDefTypeCombo.h"
#include "railing/type/HandRailType.h"
#include "railing/type/ParamDefBalusterSymbol.h"
#include "railing/type/StairsRailingAttr.h"

namespace {

// A list whose choices count from 0.
auto choicesNamed(std::vector<const char*> resources) {
  // Captured by value, since the returned function is called after the argument is gone. A choice
  // gets the count of those before it as its number, so three names become 0, 1 and 2.
  return [resources](ElementId id) -> Owner<ParamDef> {
    auto definition = makeOwner<ParamDefComboStatic>(id);
    for (const char* name : resources) definition->addImpl(definition->getChoices().count(), {name});
    return definition;
  };
}

auto isVersionIn(int first, int last) {
  return [=](const BaseRailingAttr& type) { return type.getAttrVersion() >= first && type.getAttrVersion() <= last; };
}

}  // namespace

// Describes the parameters and fields of a railing type as rows of one table, from which the
// parameter definitions are added below. A row starts from an id, a field or both and chains the
// rules for its value, such as its initial value, when it is listed or can be changed, and which
// method stores it. Many of the conditions test the attribute version, so types of different
// versions list different parameters.
const TypeProperties& BaseRailingAttr::propertyTable() {
  using Row = Property<BaseRailingAttr>;
  using Self = BaseRailingAttr;
  namespace Id = RailingTypeParameter;
  // Open ends: isVersionIn(first, 0) takes every version up to 0, and isVersionIn(1, last) every
  // one from 1 on.
  constexpr int first = std::numeric_limits<int>::min(), last = std::numeric_limits<int>::max();
  constexpr const char *rectangle = "String_Ascendra_StairsBalusterRectangle",
                       *circle = "String_Ascendra_StairsBalusterCircle", *flatVertical = "String_Ascendra_FlatVertical",
                       *gap = "String_Ascendra_Gap";
  // Static, because the lambdas below name hasSpacing without capturing it and are called after
  // this function has returned. The ranges overlap: a version 3 type has a rail structure and a
  // baluster spacing, while version 4 has patterns in place of the spacing.
  static const auto hasShapes = isVersionIn(first, 0), hasRailStructure = isVersionIn(1, last),
                    hasSpacing = isVersionIn(first, 3), hasPatterns = isVersionIn(4, last),
                    isSystem = isVersionIn(railingSystemVersion, railingSystemVersion);
  static constexpr auto countsPerTread = [](const Self& type) {
    return hasSpacing(type) && as<StairsRailingAttr>(&type);
  };
  // Once the pattern is no longer the default one, storeBalusterSpacing() does not rebuild it, so
  // changing the spacing would leave the balusters' pattern as it is.
  static constexpr auto followsSpacing = [](const Self& type) {
    return hasSpacing(type) && type.m_balusterPatternIsDefault;
  };

  // Sizes are in feet: 0.25 is 3 inches and 1.0 / 6 is 2 inches.
  const auto size = [](std::int64_t id, double initial) {
    return Row(id).kept(initial).listedIf(hasShapes).length(AllowedValues::Positive);
  };
  const auto railType = [](std::int64_t id, TypeField<Self, ElementId> field, const TypeKind& kind) {
    return Row(id, field)
        .refersTo(TypeProperty::Reference::None)  // stands in the walk over all references
        .listedIf(isSystem)
        .definedAs<StairsParamDefTypeCombo>(kind.category, true);
  };
  const auto handRailType = [&](std::int64_t id, TypeField<Self, ElementId> field) {
    return railType(id, field, TypeKinds::handRail)
        .acceptsIf(&Self::isValidHandRailType, "handRailTypeId", "The handRailTypeId is not a valid hand rail type.");
  };
  // Shows a value that belongs to the hand rail type, which is why it cannot be modified here. The
  // hand rail type is looked up at each reading through the member pointer, so the value follows a
  // change of type; without a hand rail there is no value.
  const auto ofHandRail = [](std::int64_t id, ElementId Self::*typeId, double (HandRailType::*get)() const) {
    const auto read = [=](const Self& type) {
      const auto* rail = type.getOther<HandRailType>(type.*typeId);
      return rail ? std::optional((rail->*get)()) : std::nullopt;
    };
    return Row(id).shownAs(read).listedIf(isSystem).notModifiable().length(AllowedValues::NotNegative);
  };

  // Static, so the rows are built once, at the first call, and the returned reference stays valid.
  // Some rows depend on others: the thickness cannot be changed while the rail shape is Circle, a
  // height shift needs a height adjustment other than 0, and hasTopRail can be changed only if the
  // type has a top rail or a top rail type can be found. The last three rows hold fields and carry
  // no parameter id.
  static const TypeProperties table{
      Row(Id::railingHeight).kept<double>().modifiableIf(isVersionIn(first, 1)).length(AllowedValues::Positive),

      ofHandRail(-1150336, &Self::m_secondaryHandRailTypeId, &HandRailType::getOffset),
      ofHandRail(-1150335, &Self::m_secondaryHandRailTypeId, &HandRailType::getHeight),
      Row(Id::secondaryHandRailPosition, TYPE_FIELD(m_secondaryHandRailPos))
          .oneOf<HandRailPosition>("secondaryHandRailPosition")
          .applicableIf(&Self::hasSecondaryHandRail, noSecondaryHandRail)
          .listedIf(isSystem)
          .modifiableIf(&Self::hasSecondaryHandRail),
      handRailType(Id::secondaryHandRailType, TYPE_FIELD(m_secondaryHandRailTypeId))
          .storedBy(&Self::setSecondaryHandRailTypeId_),
      ofHandRail(-1150332, &Self::m_primaryHandRailTypeId, &HandRailType::getOffset),
      ofHandRail(-1150331, &Self::m_primaryHandRailTypeId, &HandRailType::getHeight),
      Row(Id::primaryHandRailPosition, TYPE_FIELD(m_primaryHandRailPos))
          .oneOf<HandRailPosition>("primaryHandRailPosition")
          .applicableIf(&Self::hasPrimaryHandRail, noPrimaryHandRail)
          .listedIf(isSystem)
          .modifiableIf(&Self::hasPrimaryHandRail),
      handRailType(Id::primaryHandRailType, TYPE_FIELD(m_primaryHandRailTypeId))
          .storedBy(&Self::setPrimaryHandRailTypeId_),

      Row(Id::hasTopRail)
          .kept(false)
          .shownAs(&Self::getHasTopRail)
          .storedBy(&Self::setHasTopRail)
          .listedIf(isSystem)
          .modifiableIf([](const Self& type) { return type.getHasTopRail() || type.findOldestTopRailType().isValid(); })
          .yesNo(),
      Row(Id::topRailHeight, TYPE_FIELD(m_topRailHeight))
          .within(&Checks::nonnegativeLength, "height")
          .storedBy(&Self::setTopRailHeight_)
          .listedIf(isSystem)
          .modifiableIf(&Self::getHasTopRail)
          .length(AllowedValues::NotNegative),
      railType(Id::topRailType, TYPE_FIELD(m_topRailTypeId), TypeKinds::topRail)
          .acceptsIf(&Self::isValidTopRailType, "topRailType", "The topRailType is not a valid top rail type.")
          .storedBy(&Self::setTopRailTypeId_)
          .modifiableIf(&Self::getHasTopRail),

      Row(Id::railShape).kept(Rectangle).listedIf(hasShapes).definedBy(choicesNamed({rectangle, circle})),
      size(Id::railingThickness, 0.25).modifiableIf([](const Self& type) { return type.getRailShape() != Circle; }),
      size(Id::railingWidth, 1.0 / 6),
      Row(Id::oneRailOffset)
          .kept(0.0)
          .shownAs(&Self::getOneRailOffset)
          .storedBy(&Self::storeOneRailOffset)
          .listedIf(hasShapes)
          .length(AllowedValues::Any),
      Row(-1008615).listedIf(hasRailStructure).definedAs<ParamDefButton>(),
      Row(-1008626).listedIf(hasPatterns).definedAs<ParamDefButton>(),

      Row(Id::balusterFamily)
          .kept(invalidElementId)
          .storedBy(&Self::storeBalusterFamily)
          .listedIf(isVersionIn(1, 3))
          .modifiableIf([](const Self& type) { return type.isBalusterPerTreadSet() || followsSpacing(type); })
          .definedAs<ParamDefBalusterSymbol>(),
      Row(Id::balusterShape)
          .kept(Rectangle)
          .listedIf(hasShapes)
          .definedBy(choicesNamed({rectangle, circle, "String_Ascendra_StairsBalusterNone"})),
      size(Id::balusterLength, 1.0 / 6),
      size(Id::balusterWidth, 1.0 / 6),
      Row(Id::balusterSpacingType)
          .kept<int>()
          .listedIf(countsPerTread)
          .definedBy(choicesNamed({"String_Ascendra_StairsBalusterBySpacing", "IDS_STAIRS_BALUSTERS_PER_TREAD"})),
      Row(Id::balusterSpacing)
          .kept<double>()
          .storedBy(&Self::storeBalusterSpacing)
          .listedIf(hasSpacing)
          .modifiableIf(followsSpacing)
          .length(AllowedValues::NotNegative),
      Row(Id::balustersPerTread)
          .kept<int>()
          .listedIf(countsPerTread)
          .definedAs<ParamDefInt>(1, StairsRailingAttr::maxBalustersPerTread),
      Row(Id::balusterOffset).kept<double>().length(AllowedValues::Any),

      Row(Id::heightAdjustmentType).kept(0).listedIf(hasPatterns).yesNo(),
      Row(Id::heightShift)
          .kept(0.0)
          .listedIf(hasPatterns)
          .modifiableIf([](const Self& type) { return type.getHeightAdjustmentType() != 0; })
          .length(AllowedValues::Any),
      Row(Id::angledSmoothing).kept(FlatVertical).listedIf(hasPatterns).definedBy(choicesNamed({flatVertical, gap})),
      Row(Id::tangentSmoothing)
          .kept(FlatVertical)
          .listedIf(hasPatterns)
          .definedBy(choicesNamed({flatVertical, gap, "String_Ascendra_Smooth"})),
      Row(Id::railsConnection)
          .kept(RailConnectionOption::Trim)
          .listedIf(hasPatterns)
          .definedBy(choicesNamed({"String_Ascendra_RailingTrim", "String_Ascendra_RailingWeld"})),

      Row(TYPE_FIELD(m_baseRailingAttrVersion)),
      Row(TYPE_FIELD(m_minSymVer)),
      Row(TYPE_FIELD(m_balusterPatternIsDefault)),
  };
  return table;
}

static const ParamTableInit railingTypeParameters([](ParamTable& table) {
  // The call builds the table if it has not been asked for yet, so this does not depend on other
  // code having run first.
  BaseRailingAttr::propertyTable().addDefinitions(table);
  table.add<ParamDefValue>(-1008616, SpecTypeId::Length, AllowedValues::Any);
  table.add<ParamDefString>(-1008627);
  // Of baluster families and their instances.
  table.add<ParamDefValue>(FamilyInstance::heightParameter.asInteger64(), SpecTypeId::Length, AllowedValues::Any);
  for (const ElementId angle :
       {FamilyInstance::topAngleParameter, FamilyInstance::bottomAngleParameter, FamilyInstance::slopeAngleParameter})
    table.add<ParamDefValue>(angle.asInteger64(), SpecTypeId::Angle, AllowedValues::Any);
  table.add<ParamDefYesNo>(FamilySymbol::postParameter.asInteger64());
});

bool BaseRailingAttr::isValidParameterValueImpl(ElementId id, const ParameterValue& value,
                                                Owner<FailureMessage>* failure) const {
  if (id != ElementId(RailingTypeParameter::balustersPerTread))
    return TypeWithProperties::isValidParameterValueImpl(id, value, failure);
  // Zero and negative counts are refused. The upper limit, maxBalustersPerTread, stands in the
  // parameter's definition and is not tested here.
  if (value.asInteger() > 0) return true;
  if (failure) *failure = makeOwner<FailureMessage>(AscendraFailures::BadBalustersPerTread, getId());
  return false;
}

// -- Values with rules

double BaseRailingAttr::getOneRailOffset() const {
  // With rails, the first one holds the value; the parameter serves types that have none.
  // storeOneRailOffset() has to choose by the same test, or a stored offset would not be read
  // back.
  return getNumRails() > 0 ? getRailOffset(0) : getKept<double>(RailingTypeParameter::oneRailOffset);
}

void BaseRailingAttr::storeOneRailOffset(double offset) {
  if (getNumRails() == 0) return addParamDouble(ElementId(RailingTypeParameter::oneRailOffset), offset);
  setRailOffset(0, offset);
  // The offset went to the rail and not to the parameter that shows it, so the parameter is marked
  // here by hand.
  markAtomTouched(AtomKind::parameter, RailingTypeParameter::oneRailOffset);
}

bool BaseRailingAttr::balusterSpacingTooSmall(double spacing, ElementId) {
  constexpr double sixteenthOfAnInch = 1.0 / 192;
  // Exactly a sixteenth of an inch, about 0.0052 feet, still passes, while 0.005 does not. Zero
  // and negative spacings count as too small as well.
  return spacing < sixteenthOfAnInch;
}

// Posts the failure when it does.
bool BaseRailingAttr::refusesAsTooClose(double spacing, ElementId family) const {
  ADocument* document = getDocAccess().getDocument();
  // Made even when nothing will be refused, because withdrawFailure() takes it to tell which
  // failure goes.
  auto tooClose = makeOwner<FailureMessage>(AscendraFailures::BalustersTooCloseAbsolute, getId());
  if (document) withdrawFailure(*document, *tooClose);  // the spacing takes the place of one that was refused
  // Types before version 3 and calls without a valid family get no refusal here, even for a
  // spacing of 0.
  if (m_baseRailingAttrVersion < 3 || !family.isValid() || !balusterSpacingTooSmall(spacing)) return false;
  // Without a document the value is still refused, but nothing is posted.
  if (document) document->postFailure(std::move(tooClose));
  return true;
}

void BaseRailingAttr::storeBalusterSpacing(double spacing) {
  // Asked before anything is stored, so the parameter keeps its earlier value after a refusal.
  if (refusesAsTooClose(spacing, getBalusterFamilySymbolId())) return;
  // The default pattern would refuse it only after the parameter has taken it.
  if (m_balusterPatternIsDefault) checks(FUNCTION_ID).nonnegativeLength(spacing / 2, "endSpace");
  // Stored before the default pattern is rebuilt, since that works from the spacing. Its end space
  // is half of it: a spacing of 0.5 gives 0.25.
  addParamDouble(ElementId(RailingTypeParameter::balusterSpacing), spacing);
  if (m_balusterPatternIsDefault) createDefaultCornerBalusterData(false);
  markAtomTouched(RailingTypeAtom::balusters);
}

void BaseRailingAttr::storeBalusterFamily(ElementId id) {
  // The id of another railing type means the classic baluster, which is recorded as the type's own
  // id. With types 10 and 12 edited together the list offers 12, and type 10 stores 10.
  if (getOther<BaseRailingAttr>(id)) id = getId();
  // Tests the new family against the present spacing, because a spacing stored while the type had
  // no family was not tested for closeness.
  if (refusesAsTooClose(getBalusterSpacing(), id)) return;
  addParamElementId(ElementId(RailingTypeParameter::balusterFamily), id);
  if (m_balusterPatternIsDefault && m_baseRailingAttrVersion <= 3) createDefaultCornerBalusterData(false);
  markAtomTouched(RailingTypeAtom::balusters);
}
