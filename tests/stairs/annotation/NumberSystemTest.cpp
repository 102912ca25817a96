#include "stairs/annotation/NumberSystem.h"

#include "TolvaneDB/CommandHelpers.h"
#include "TolvaneDB/ParamEditing.h"
#include "Velkin/DBViewSection.h"
#include "fixtures/ShapedRuns.h"
#include "stairs/annotation/AnnotatedHouse.h"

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

using NumbersOfSpirals = ShapedRunsTest;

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
