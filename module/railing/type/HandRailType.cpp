/*
 * Adds height and supports to the continuous rail: its table extends the base table, and its
 * constructor lets the base build the rail part first. The support type comes first in the logic,
 * then the layout, and these two decide whether spacing, number and justification can be changed.
 * The same predicates guard the parameters and the setters. Creation checks all enumerations
 * before a type is made, and a document without a hand rail type can be given a default one.
 */
#include "railing/type/HandRailType.h"

#include "Tarvek/ADumpContext.h"
#include "TolvaneDB/SymbolIdMgrTable.h"
#include "frame/DocumentTypes.h"
#include "frame/StairsParamDefSystemType.h"

RUNTIME_CLASS_IMPL(HandRailType, 2, propertyTable().storedFields())

const TypeProperties& HandRailType::propertyTable() {
  using Row = Property<HandRailType>;
  using Self = HandRailType;
  namespace Id = RailTypeParameter;
  // Looks only at the category of the symbol, and lets none through, which is how a rail is left
  // without supports.
  static constexpr auto isSupportOrNone = [](const Self& type, ElementId id) {
    return type.isSymbolOfOrNone(id, TypeKinds::railSupport.category);
  };
  // The base table is passed in first, so the rail's own rows apply to hand rails as well. Where a
  // row has both applicableIf and modifiableIf, the first gives the message for refusing a value
  // and the second decides whether the parameter can be edited; they must name the same predicate
  // or the two would disagree. With a support and the layout FixedNumber, the number is open while
  // spacing and justification are closed.
  static const TypeProperties table(
      ContinuousRailType::propertyTable(),
      {
          Row(Id::height, TYPE_FIELD(m_height))
              .within(&Checks::nonnegativeLength, "height")
              .length(AllowedValues::NotNegative),
          Row(Id::supportType, TYPE_FIELD(m_supportTypeId))
              .acceptsIf(isSupportOrNone, "supportTypeId",
                         "The supportTypeId is not a valid rail support or invalidElementId.")
              .definedAs<StairsParamDefSystemType>(TypeKinds::railSupport.category, true),
          Row(Id::supportLayout, TYPE_FIELD(m_supportLayout))
              .oneOf<RailSupportsLayout>("supportLayout")
              .applicableIf(&Self::hasSupport,
                            "The rail has no support specified so the data being set is not applicable.")
              .modifiableIf(&Self::hasSupport),
          Row(Id::supportSpacing, TYPE_FIELD(m_supportSpacing))
              .within(&Checks::nonnegativeLength, "supportSpacing")
              .applicableIf(&Self::canModifySupportSpacingParam,
                            "The rail has no support or the support has inappropriate layout so the data being set is "
                            "not applicable.")
              .modifiableIf(&Self::canModifySupportSpacingParam)
              .length(AllowedValues::NotNegative),
          Row(Id::supportJustification, TYPE_FIELD(m_supportJustification))
              .oneOf<RailSupportJustification>("supportJustification")
              .applicableIf(&Self::canModifySupportJustificationParam,
                            "The rail has no support or the support layout is not fixed distance so the data being set "
                            "is not applicable.")
              .modifiableIf(&Self::canModifySupportJustificationParam),
          Row(Id::supportNumber, TYPE_FIELD(m_supportNumber))
              .within(&Checks::nonNegative, "supportNumber")
              .applicableIf(&Self::canModifySupportNumberParam,
                            "The rail has no support or the support layout is not fixed number so the data being set "
                            "is not applicable.")
              .modifiableIf(&Self::canModifySupportNumberParam)
              .definedAs<ParamDefInt>(0, std::numeric_limits<int>::max()),
      });
  return table;
}

namespace {

// One resource serves both as the name of newly created types and as the family name.
constexpr ResourceId handRailTypeName{"String_Ascendra_HandRailType", 6134};
const ParamTableInit handRailParameters([](ParamTable& table) { HandRailType::propertyTable().addDefinitions(table); });
const SymbolIdMgrTableInit handRailTypes(TypeKinds::handRail.group, "KBZ_HandRailType",
                                         {"String_Tolvane_HandRailTypes", 7105}, HandRailType::s_GetARunTimeClass());

void checkSupports(const FunctionId& operation, const HandRailType::Supports& supports) {
  // Covers the enumerations only; the ranges of spacing and number, and the category of the
  // support type, are rules of the property rows.
  checks(operation)
      .inEnum<RailSupportsLayout>(supports.layout, "supportLayout")
      .inEnum<RailSupportJustification>(supports.justification, "supportJustification");
}

}  // namespace

bool HandRailType::canModifySupportSpacingParam() const {
  // Worked out by exclusion: posts or a fixed number already determine the spacing. A layout added
  // to the enumeration would therefore allow spacing unless it is named here, whereas number and
  // justification each ask for one particular layout.
  return hasSupport() && m_supportLayout != RailSupportsLayout::AlignWithRailingPosts &&
         m_supportLayout != RailSupportsLayout::FixedNumber;
}

// -- Creation

HandRailType::HandRailType(const ControlledDocAccess& access, const Values& values, double height,
                           const Supports& supports)
    : ContinuousRailType(access, values),
      m_height(height),
      m_supportSpacing(supports.spacing),
      m_supportTypeId(supports.typeId),
      m_supportNumber(supports.number),
      m_supportLayout(supports.layout),
      m_supportJustification(supports.justification) {
  // The base constructor has already checked its own enumerations. This constructor is public, so
  // the supports are checked here too for callers that do not come through create.
  checkSupports(FUNCTION_ID, supports);
}

HandRailType* HandRailType::create(ADocument* pADoc, const Values& values, double height, const Supports& supports) {
  // All checks run before createType, so a bad value is reported under this function's id and
  // nothing has been added to the document by then. The null test stands first in the chain.
  checks(FUNCTION_ID).notNull(pADoc, "pADoc").by(checkValues, values).by(checkSupports, supports);
  return createType<HandRailType>(pADoc, handRailTypeName, values, height, supports);
}

void HandRailType::addDefaultHandRailType(ADocument* pADoc) {
  checks(FUNCTION_ID).notNull(pADoc, "pADoc");
  // The document test, the search for a profile and postDocAdd() are left to addDefaultType; the
  // lambda only supplies the values and may never be called.
  addDefaultType(*pADoc, TypeKinds::handRail, [=](ElementId profileId) {
    // The default sits 3 feet high with a clearance of 0.125 feet, one and a half inches. With a
    // profile 1/6 wide that makes an offset of 0.2083. No support type is given, so hasSupport()
    // is false; once one is chosen, the supports follow the railing posts and the spacing stays
    // closed.
    return create(pADoc, {.profileId = profileId, .handClearance = 0.125}, 3.0,
                  {.layout = RailSupportsLayout::AlignWithRailingPosts});
  });
}

// -- What the host asks

std::optional<TypeWithProperties::Family> HandRailType::getFamily() const { return Family{handRailTypeName, 142}; }

void HandRailType::listParams(Arr<ElementId>& ids) const {
  // The base adds only the parameters of ElementType, not those of the rail, so the rail's own
  // must be listed below.
  ContinuousRailType::listParams(ids);
  using namespace RailTypeParameter;
  // The order here is the order in the list, with height placed among the rail's parameters, which
  // is why the base does not append them itself. A new row in the property table needs its id
  // added here to be listed.
  for (std::int64_t id : {defaultJoin,
                          filletRadius,
                          handClearance,
                          height,
                          profile,
                          projection,
                          transition,
                          beginningTermination,
                          endTermination,
                          beginningExtensionStyle,
                          startExtensionLength,
                          endExtensionStyle,
                          endExtensionLength,
                          plusOneTreadDepth,
                          material,
                          supportType,
                          supportLayout,
                          supportSpacing,
                          supportJustification,
                          supportNumber})
    ids.append(ElementId(id));
}

void HandRailType::dumpElem(ADumpContext& context) const {
  // The base prints first, so the support lines follow the common rail values in the output.
  ContinuousRailType::dumpElem(context);
  context.print("Height: %f\n", m_height);
  context.print("Support Spacing: %f\n", m_supportSpacing);
  context.print("Support Type: %I64d\n", m_supportTypeId);
  context.print("Support Number: %d\n", m_supportNumber);
  context.print("Support Layout: %s\n", Enum::getText<RailSupportsLayout>(m_supportLayout));
  context.print("Support Justification: %s\n", Enum::getText<RailSupportJustification>(m_supportJustification));
}
