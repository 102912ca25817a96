#include "stairs/annotation/NumberSystem.h"

#include "TolvaneDB/CommandHelpers.h"
#include "TolvaneDB/CopyElements.h"
#include "TolvaneDB/ParamEditing.h"
#include "Velkin/DBViewSection.h"
#include "Velkin/PasteToLevel.h"
#include "fixtures/ShapedRuns.h"
#include "stairs/annotation/AnnotatedHouse.h"
#include "stairs/drawing/StairsCategories.h"

namespace {

using Along = StairsNumberSystemReferenceOption;

NumberSystem& addNumbers(const StairsRun& run, const DBView& view, Along::Enum along = Along::Center) {
  Transaction transaction(run.getDocument(), "numbers");
  NumberSystem& numbers = *NumberSystem::create(run.getDocument(), view.getId(), HostOrLinkElementId(run.getId()),
                                                *run.getNumberSystemReference(along));
  transaction.commit();
  return numbers;
}

XYZ placeOf(const NumberSystem& numbers, int i) { return nodesOf<GText>(*graphicsOf(numbers))[i]->position; }

class Numbers : public testing::Test, public AnnotatedHouse {};

TEST_F(Numbers, CountOnOverTheLandingByTheirRule) {
  const NumberSystem& lower = addNumbers(run(0), upperPlan);
  NumberSystem& higher = addNumbers(run(1), upperPlan);
  EXPECT_EQ(textsOf(lower), "1 2 3 4 5 6 7 8 9");
  const std::pair<NumberSystemDisplayRule::Enum, const char*> rules[] = {
      {NumberSystemDisplayRule::Odd, "11 13 15 17"},
      {NumberSystemDisplayRule::Even, "10 12 14 16 18"},
      {NumberSystemDisplayRule::StartAndEnd, "10 18"}};
  for (const auto& [rule, texts] : rules) {
    edit([&] { EXPECT_EQ(editParameter(higher, ElementId(-1006643), IntegerParameterValue(rule)), ErrCode::ok); });
    EXPECT_EQ(textsOf(higher), texts);
  }
  edit([&] {
    higher.setTagType(NumberSystemTagType::Tread);
    stairs().setTriserNumberBaseIndex(101);
  });
  EXPECT_EQ(textsOf(higher), "110 117") << "no tread lies on the last riser";
  EXPECT_EQ(higher.getStartNumber(), 110);
}

TEST_F(Numbers, AreHiddenWithTheirStairs) {
  const NumberSystem& numbers = addNumbers(run(0), lowerPlan);
  const std::string shown = textsOf(numbers);
  EXPECT_NE(shown, "");
  const auto expectHidden = [&](const auto& hide) {
    edit([&] { hide(true); });
    EXPECT_EQ(textsOf(numbers), "");
    edit([&] { hide(false); });
    EXPECT_EQ(textsOf(numbers), shown);
  };
  expectHidden([&](bool hidden) { lowerPlan.setElementHidden(stairsId, hidden); });
  expectHidden([&](bool hidden) { lowerPlan.setCategoryHidden(StairsCategory::stairs, hidden); });
}

TEST_F(Numbers, StandWhereTheirReferenceAndJustificationSay) {
  NumberSystem& numbers = addNumbers(run(0), upperPlan, Along::Left);
  const double depth = stairs().getActualTreadDepth(), width = run(0).getActualRunWidth();
  const XYZ back = placeOf(numbers, 0);
  EXPECT_NEAR(back.y, width / 2, 1e-6);
  EXPECT_NEAR(placeOf(numbers, 8).x, back.x + 8 * depth, 1e-6);
  edit([&] {
    numbers.setJustifyOption(NumberSystemJustifyOption::Front);
    numbers.setJustifyOffset(-1.0 / 96);
    numbers.setReferencePick(*run(0).getNumberSystemReference(Along::RightQuarter));
  });
  EXPECT_LT(planDistance(placeOf(numbers, 0), {back.x - depth - 1, -width / 4, 0}), 1e-6);
  edit([&] { numbers.setReferenceOffset(0.5 / 96); });
  EXPECT_NEAR(std::abs(placeOf(numbers, 0).y + width / 4), 0.5, 1e-6);
  EXPECT_EQ(nodesOf<GGTag>(*graphicsOf(numbers)).size(), 9u);
}

TEST_F(Numbers, ClimbWithTheRisersInAnElevation) {
  ElementId id;
  edit([&] { id = document.addElement(makeOwner<DBViewSection>(&document, XYZ(0, -20, 0), XYZ(0, 1, 0))); });
  NumberSystem& numbers = addNumbers(run(0), *document.get<DBView>(id));
  edit([&] { numbers.setJustifyOption(NumberSystemJustifyOption::Center); });
  EXPECT_EQ(textsOf(numbers), "1 2 3 4 5 6 7 8 9");
  EXPECT_NEAR(placeOf(numbers, 4).z, 5 * stairs().getActualRiserHeight(), 1e-6);
  EXPECT_TRUE(nodesOf<GGTag>(*graphicsOf(numbers)).empty());
}

TEST_F(Numbers, AreMadeOnceAndGoWithTheirRun) {
  const HostOrLinkElementId host(runs[0]), level(ground);
  const ElementId view = lowerPlan.getId();
  ElementId id;
  edit([&] {
    EXPECT_THROW(NumberSystem::create(&document, view, HostOrLinkElementId(landings[0]), Along::Left, level),
                 ArgumentException);
    EXPECT_THROW(NumberSystem::create(&document, view, host, Along::Left, HostOrLinkElementId(upper)),
                 ArgumentException);
    EXPECT_THROW(NumberSystem::create(&document, view, host, *run(1).getNumberSystemReference(Along::Left)),
                 ArgumentException);
    id = NumberSystemHelper::createHelper(&run(0))->createNumberSystemWithOptions(
        &document, view, host, TagOrientation::Vertical, Along::Left, 0, level);
    EXPECT_THROW(NumberSystem::create(&document, view, host, Along::Right, level), ArgumentException);
    EXPECT_THROW(NumberSystem::create(&document, view, host, false, false), ArgumentException);
  });
  auto& numbers = *document.get<NumberSystem>(id);
  EXPECT_THROW(numbers.setNumberSystemOrientation(TagOrientation::AnyModelDirection), ArgumentOutOfRangeException);
  EXPECT_EQ(nodesOf<GText>(*graphicsOf(numbers))[0]->right.y, 1);
  EXPECT_EQ(HostedHelper::createHelper(&numbers)->getHostPicks(), Arr<Pick>{Pick(runs[0])});
  const std::string texts = textsOf(numbers);
  EXPECT_EQ(textsOf(*ADocument::fromBytes(document.toBytes())->getElement(id)), texts);

  scope->start(stairsId);
  EXPECT_EQ(textsOf(numbers), "") << "while the stairs is edited";
  scope->cancel();
  edit([&] { document.deleteElementAndChildren(stairsId); });
  EXPECT_FALSE(document.getElement(id));
  document.undo();
  EXPECT_EQ(textsOf(*document.getElement(id)), texts);
}

TEST_F(Numbers, LeaveThePlanWithTheirStairs) {
  const NumberSystem& numbers = addNumbers(run(0), lowerPlan);
  edit([&] {
    stairs().setTopLevelId(document.addElement(makeOwner<Level>(&document, 20.)));
    stairs().setBaseLevelId(upper);
  });
  EXPECT_EQ(textsOf(numbers), "");
}

TEST_F(Numbers, AndPathsFollowTheCopyOfTheirStairsThroughAMirror) {
  const NumberSystem& numbers = addNumbers(run(1), upperPlan, Along::Center);
  const StairsPathElement& path = *paths()[1];
  Trf mirror;
  mirror.setToMirror({-5, 0, 0}, {1, 0, 0});
  crs::Map<ElementId, ElementId> copies;
  const ElementId numbersId = numbers.getId(), pathId = path.getId();
  edit([&] {
    for (ElementId id : {numbersId, pathId})
      EXPECT_NE(pasteElements(&document, {id}, Trf(), copies), 0) << "alone it would lie on its original";
    EXPECT_EQ(pasteElements(&document, {stairsId, numbersId, pathId}, mirror, copies), 0);
  });
  for (const Element* original : std::initializer_list<const Element*>{&numbers, &path}) {
    const Element& copy = *document.getElement(copies[original->getId()]);
    ASSERT_EQ(textsOf(copy), textsOf(*original));
    const XYZ place = nodesOf<GText>(*graphicsOf(*original)).back()->position;
    EXPECT_LT(vecDist(nodesOf<GText>(*graphicsOf(copy)).back()->position, mirror.transformPoint(place)), 1e-6);
  }
}

TEST_F(Numbers, FollowTheirStairsToAnotherLevel) {
  ElementId numbers;
  edit([&] {
    const ElementId elevation = document.addElement(makeOwner<DBViewSection>(&document, XYZ(0, -20, 0), XYZ(0, 1, 0)));
    document.addElement(makeOwner<Level>(&document, 20.));
    numbers = NumberSystem::create(&document, elevation, HostOrLinkElementId(runs[0]),
                                   StairsNumberSystemReferenceOption::Center, HostOrLinkElementId(ground))
                  ->getId();
  });
  crs::Map<ElementId, ElementId> copies;
  edit([&] { EXPECT_EQ(pasteElementsToLevel(&document, {stairsId, numbers}, ground, upper, copies), ErrCode::ok); });
  const auto* copy = document.get<NumberSystem>(copies[numbers]);
  ASSERT_TRUE(copy);
  EXPECT_EQ(copy->getPlacementLevelId().id, upper);

  const std::string shown = textsOf(*document.getElement(numbers));
  edit([&] {
    stairs().setBaseLevelId(document.addElement(makeOwner<Level>(&document, -10.)));
    stairs().setBaseLevelOffset(10);
  });
  ASSERT_TRUE(document.getElement(numbers));
  EXPECT_EQ(textsOf(*document.getElement(numbers)), shown);
}

TEST_F(Numbers, AndPathsKeepEachParameterApart) {
  const std::pair<Element*, std::vector<std::pair<int, ParameterValue>>> cases[] = {
      {&addNumbers(run(0), lowerPlan),
       {{-1006644, IntegerParameterValue(1)},
        {-1006643, IntegerParameterValue(3)},
        {-1006642, IntegerParameterValue(4)},
        {-1006638, DoubleParameterValue(-0.01)},
        {-1006641, IntegerParameterValue(0)},
        {-1006637, DoubleParameterValue(-0.02)},
        {-1006639, IntegerParameterValue(1)},
        {-1006645, DoubleParameterValue(0.03)}}},
      {paths()[0],
       {{-1006632, StringParameterValue("up")},
        {-1006631, IntegerParameterValue(0)},
        {-1006636, IntegerParameterValue(1)}}}};
  Transaction transaction(&document, "parameters");
  for (const auto& [element, values] : cases) {
    for (const auto& [id, value] : values) EXPECT_EQ(editParameter(*element, ElementId(id), value), 0) << id;
    for (const auto& [id, value] : values) {
      EXPECT_EQ(std::ranges::count(element->listAllParams(), ElementId(id)), 1) << id;
      EXPECT_TRUE(element->getParameterValue(ElementId(id))->isEqual(value)) << id;
    }
  }
  EXPECT_NE(editParameter(*cases[0].first, ElementId(-1006642), IntegerParameterValue(5)), 0);
  EXPECT_NE(editParameter(*cases[0].first, ElementId(-1006645), DoubleParameterValue(0)), 0);
  EXPECT_NE(editParameter(*paths()[0], ElementId(-1006632), StringParameterValue("hidden")), 0);
}

using NumbersOfSpirals = ShapedRunsTest;

TEST_F(NumbersOfSpirals, ClimbAlongTheHelixInAnElevation) {
  dropSupports();
  const StairsRun& run = addSpiral(5, 3.8);
  ASSERT_EQ(scope->commit(), ErrCode::ok);
  ElementId id;
  edit([&] { id = document.addElement(makeOwner<DBViewSection>(&document, XYZ(0, -20, 0), XYZ(0, 1, 0))); });
  NumberSystem& numbers = addNumbers(run, *document.get<DBView>(id));
  edit([&] { numbers.setJustifyOption(NumberSystemJustifyOption::Center); });
  const OwnerArr<GText> texts = nodesOf<GText>(*graphicsOf(numbers));
  ASSERT_EQ(texts.count(), 20);
  for (int i = 0; i < 20; ++i) {
    EXPECT_NEAR(texts[i]->position.z, 0.5 * (i + 1), 1e-6);
    EXPECT_NEAR(texts[i]->position.x, 5 * std::cos(2 * i * std::asin(0.1)), 0.01);
  }
}

TEST_F(NumbersOfSpirals, TheLastOneStandsOnTheCircleBeyondTheRun) {
  dropSupports();
  const StairsRun& run = addSpiral(5, 3.8);
  const DBViewPlan& plan = addPlan(document, stairs->getTopLevelId());
  ASSERT_EQ(scope->commit(), ErrCode::ok);
  const OwnerArr<GText> texts = nodesOf<GText>(*graphicsOf(addNumbers(run, plan)));
  EXPECT_EQ(texts.count(), 20);
  for (const auto& text : texts) EXPECT_NEAR(planDistance(text->position, {}), 5, 1e-6) << text->text.utf8();
}

}  // namespace
