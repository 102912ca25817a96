// The types of top rails and hand rails, and the definitions through which the editor names types.
#include "frame/AtomKinds.h"
#include "frame/StairsParamDefSystemType.h"
#include "frame/StairsParamDefTypeCombo.h"
#include "railing/type/RailingTypes.h"

namespace {

using RailType = RailingTypes;

template <class Definition>
const Definition& definitionOf(std::int64_t id) {
  return dynamic_cast<const Definition&>(*ParamTable::get().find(ElementId(id)));
}

TEST_F(RailType, KeepsItsOffsetWhenTheProfileChanges) {
  document.regenerate();
  EXPECT_EQ(editParameter(topRail(), ElementId(RailTypeParameter::handClearance), DoubleParameterValue(-0.3)),
            ErrCode::ok);
  EXPECT_TRUE(isTouched(topRail(), RailTypeAtom::offset));
  EXPECT_DOUBLE_EQ(topRail().getOffset(), -0.2);
  topRail().setProfileId(addRailProfile(document, "Wide", 0.6));
  EXPECT_DOUBLE_EQ(topRail().getHandClearance(), -0.5);
  EXPECT_NEAR(topRail().getProjection(), 0.1, 1e-12);
  EXPECT_EQ(editParameter(topRail(), ElementId(RailTypeParameter::projection), DoubleParameterValue(1)),
            ErrCode::notApplicable);
  EXPECT_EQ(TopRailType::create(&document, {.profileId = oak, .handClearance = 1})->getOffset(), 0);
}

TEST_F(RailType, TakesValuesOnlyWhereTheyApply) {
  HandRailType& type = handRail();
  EXPECT_THROW(type.setFilletRadiusForAPI(0.5), InvalidOperationException);
  type.setParameterValue(ElementId(RailTypeParameter::filletRadius), DoubleParameterValue(0.5));
  EXPECT_TRUE(type.isFilletJoinForAPI());
  EXPECT_THROW(type.setEndTerminationForAPI(square), ArgumentException);

  const auto accepted = [&] {
    std::string which;
    if (thrownBy([&] { type.setSupportSpacing(2); }).empty()) which += "spacing ";
    if (thrownBy([&] { type.setSupportNumber(3); }).empty()) which += "number ";
    if (thrownBy([&] { type.setSupportJustification(RailSupportJustification::End); }).empty())
      which += "justification ";
    return which;
  };
  EXPECT_THROW(type.setSupportLayout(RailSupportsLayout::None), InvalidOperationException);
  type.setSupportTypeId(addBarSymbol(document, FamilySymbol::railSupportCategory, "Bracket"));
  for (const auto& [layout, expected] : {std::pair{RailSupportsLayout::None, "spacing "},
                                         {RailSupportsLayout::AlignWithRailingPosts, ""},
                                         {RailSupportsLayout::FixedNumber, "number "},
                                         {RailSupportsLayout::FixedDistance, "spacing justification "}}) {
    type.setSupportLayout(layout);
    EXPECT_EQ(accepted(), expected);
  }
  type.setSupportTypeId(noId);
  EXPECT_EQ(accepted(), "");
}

TEST_F(RailType, IsNotMadeFromValuesOutOfRange) {
  const std::size_t before = document.elements().size();
  EXPECT_EQ(thrownBy([&] { TopRailType::create(&document, {.endAttachment = RailExtensionStyle::Enum(4)}); }),
            "Range endAttachment: Please refer to RailExtensionStyle.");
  EXPECT_EQ(thrownBy([&] { HandRailType::create(&document, {}, 3, {.layout = RailSupportsLayout::Enum(6)}); }),
            "Range supportLayout: Please refer to RailSupportsLayout.");
  EXPECT_EQ(document.elements().size(), before);
}

TEST_F(RailType, OutlivesItsMaterialTerminationsAndSupports) {
  const ElementId cap = addBarSymbol(document, TypeKinds::railTermination.category, "Cap");
  const ElementId bracket = addBarSymbol(document, FamilySymbol::railSupportCategory, "Bracket");
  const HandRailType& type = *HandRailType::create(
      &document, {.beginningTermination = cap, .endTermination = cap, .materialId = oak}, 3, {.typeId = bracket});
  document.deleteElementsAndChildren({cap, bracket, oak});
  for (ElementId id :
       {type.getBeginningTermination(), type.getEndTermination(), type.getMaterialId(), type.getSupportTypeId()})
    EXPECT_EQ(id, noId);
}

TEST_F(RailType, ListsEachParameterOnceAndAllAreDefined) {
  EXPECT_EQ(listedParameters(topRail()).size(), 14u);
  std::vector<std::int64_t> ofRows;
  for (const TypeProperty& row : HandRailType::propertyTable().rows())
    if (row.isAnswered) ofRows.push_back(row.parameter.asInteger64());
  EXPECT_TRUE(std::ranges::is_permutation(listedParameters(handRail()), ofRows));
  for (const ElementType* type : document.all<ElementType>())
    for (std::int64_t id : listedParameters(*type)) EXPECT_TRUE(ParamTable::get().find(ElementId(id))) << id;
}

TEST_F(RailType, IsFoundByItsNameInTheEditor) {
  const auto& definition = definitionOf<StairsParamDefTypeCombo>(RailingTypeParameter::topRailType);
  TopRailType::create(&document);  // of the same name
  ElementId id;
  AString text;
  EXPECT_TRUE(definition.scanStringImpl(&document, "TOP rail type", &id, &text));
  EXPECT_FALSE(definition.scanStringImpl(&document, "Handrail Type", &id, &text));
  EXPECT_FALSE(definition.scanStringImpl(nullptr, "Top Rail Type", &id, &text));
  EXPECT_EQ(id, topRail().getId());
  definition.formatStringImpl(&document, ElementId(-7), &text);
  EXPECT_EQ(text, "<None>");
  EXPECT_TRUE(definition.scanStringImpl(&document, "<none>", &id, nullptr));
  EXPECT_EQ(id, noId);

  EXPECT_FALSE(
      definitionOf<StairsParamDefTypeCombo>(StairsTypeParameter::runType).scanStringImpl(&document, "x", &id, &text));
  EXPECT_TRUE(text.utf8().starts_with("There is no run type"));
}

TEST_F(RailType, ThatCameWithAFamilyLeavesTheProject) {
  const ElementId own = TopRailType::create(&document, {})->getId(),
                  strange = TopRailType::create(&document, {})->getId();
  document.get<TopRailType>(strange)->setInAFamily(true);
  ContinuousRailType::removeBadRailTypeInProject(&document);
  EXPECT_TRUE(document.getElement(own));
  EXPECT_FALSE(document.getElement(strange));
}

TEST_F(RailType, OffersTheFamiliesOfTheRightCategory) {
  const auto offered = [&](std::int64_t parameter, const Arr<ElementId>& edited) {
    const auto& definition = definitionOf<ParamDefCombo>(parameter);
    ComboChoiceList list;
    definition.getChoiceList(&document, &edited, &list);
    std::string texts;
    for (ElementId id : list.getIds()) {
      AString text = "classic";
      definition.getChoiceText(&document, id, &text);
      texts += text.utf8() + ";";
    }
    return texts;
  };
  addBarSymbol(document, FamilySymbol::railSupportCategory, "Bracket");
  const ElementId modelled = addBarSymbol(document, FamilySymbol::railSupportCategory, "Modelled in place");
  document.get<FamilySymbol>(modelled)->setInplace(true);
  document.get<FamilySymbol>(round)->setFamilyName("Steel");
  EXPECT_EQ(offered(RailTypeParameter::supportType, {}), "None;Bracket;");
  const ElementId old = addOlderType(1).getId();
  EXPECT_EQ(offered(RailingTypeParameter::balusterFamily, {old}), "None;classic;Square : Square;Steel : Round;");
  EXPECT_EQ(offered(RailingTypeParameter::balusterFamily, {system().getId(), old}),
            "None;Square : Square;Steel : Round;");

  const auto& joins = definitionOf<ParamDefComboStatic>(RailParameter::joinOption).getChoices();
  ASSERT_EQ(joins.count(), 3);
  EXPECT_EQ(std::pair(joins[2].value, joins[2].nested.getValues()[1].second), std::pair(1, 2));
}

}  // namespace
