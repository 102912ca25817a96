// Height, risers and tread depth follow levels, offsets and type.
#include "Tarvek/Exceptions.h"
#include "TolvaneDB/CopyElements.h"
#include "stairs/element/RiserCount.h"
#include "stairs/element/StairsEditScope.h"
#include "stairs/element/StairsFixture.h"

TEST_F(StairsTest, NewStairsHasItsDefaults) {
  Transaction transaction(&document, "create");
  const StairsElement* stairs = StairsElement::create(&document, standard->getId());
  EXPECT_EQ(stairs->getStairsHeight(), 10);
  EXPECT_EQ(stairs->getActualRiserHeight(), 0.72);
  EXPECT_EQ(stairs->getActualNumberOfRisers(), 1);
  EXPECT_EQ(stairs->getTypeId(), standard->getId());
  EXPECT_EQ(stairs->getDesiredNumberOfRisers(), 14);
  EXPECT_FALSE(stairs->getIsPinned());
  EXPECT_NE(stairs->getGroupHelper(), nullptr);

  const std::size_t count = document.elements().size();
  EXPECT_EQ(StairsElement::create(&document, ground->getId()), nullptr);
  EXPECT_EQ(document.elements().size(), count);
}

// Each edit settles in one regeneration, and a second one finds nothing to do.
TEST_F(StairsTest, FollowsLevelsOffsetsAndType) {
  StairsElement& stairs = stairsBetween(*ground, *upper);
  EXPECT_EQ(risersOf(stairs), "17 risers of 0.588235 over 10");
  const StairsType& lower = *document.get<StairsType>([&] {
    ElementId id;
    edit([&] { id = type(0.5).getId(); });
    return id;
  }());

  const struct {
    const char* what;
    std::function<void()> change;
    const char* risers;
  } cases[] = {
      {"top level", [&] { upper->setElevation(12); }, "20 risers of 0.6 over 12"},
      {"base level", [&] { ground->setElevation(3); }, "15 risers of 0.6 over 9"},
      {"top offset", [&] { stairs.setTopLevelOffset(-0.6); }, "14 risers of 0.6 over 8.4"},
      {"base offset", [&] { stairs.setBaseLevelOffset(0.4); }, "14 risers of 0.571429 over 8"},
      {"type", [&] { stairs.changeTypeId(lower.getId()); }, "16 risers of 0.5 over 8"},
      {"no top level", [&] { stairs.setTopLevelId(invalidElementId); }, "16 risers of 0.5 over 8"},
      {"height", [&] { stairs.setStairsHeightForAPI(6.1); }, "13 risers of 0.469231 over 6.1"},
  };
  for (const auto& [what, change, risers] : cases) {
    edit(change);
    EXPECT_EQ(risersOf(stairs), risers) << what;
  }
  // These types name no run type.
  for (const DebugWarning& warning : debugWarnings())
    EXPECT_EQ(warning.message, AString("Missing run type in KBZ_StairsJoinGeomGStep"));
}

TEST_F(StairsTest, DesiredRisersStayThroughTheNextChange) {
  StairsElement& stairs = stairsBetween(*ground, *upper);
  edit([&] { stairs.setDesiredNumberOfRisers(20); });
  EXPECT_EQ(risersOf(stairs), "20 risers of 0.5 over 10");
  edit([&] { upper->setElevation(12); });
  EXPECT_EQ(risersOf(stairs), "24 risers of 0.5 over 12");
  edit([&] { upper->setElevation(10); });
  EXPECT_EQ(risersOf(stairs), "17 risers of 0.588235 over 10");
}

TEST_F(StairsTest, ANumberThatIsTakenBackFollowsTheNextHeight) {
  StairsElement& stairs = stairsBetween(*ground, *upper);
  for (const int count : {20, 17}) edit([&] { stairs.setDesiredNumberOfRisers(count); });
  edit([&] { upper->setElevation(12); });
  EXPECT_EQ(risersOf(stairs), "20 risers of 0.6 over 12");
}

TEST_F(StairsTest, ComponentsKeepTheirRisers) {
  StairsElement& stairs = stairsBetween(*ground, *upper);
  edit([&] { run(stairs, 0, 20 * stairs.getActualRiserHeight()); });
  EXPECT_EQ(stairs.getActualNumberOfRisers(), 20);
  edit([&] { upper->setElevation(9); });
  EXPECT_EQ(stairs.getDesiredNumberOfRisers(), 20);
}

// Also through another type, which would take fewer, and through the next change of height.
TEST_F(StairsTest, ComponentsKeepTheNumberOfRisersThatWasGiven) {
  StairsElement& stairs = stairsBetween(*ground, *upper);
  edit([&] { stairs.setDesiredNumberOfRisers(20); });
  edit([&] { run(stairs, 0, 10); });
  edit([&] { stairs.changeTypeId(type(0.6).getId()); });
  EXPECT_EQ(risersOf(stairs), "20 risers of 0.5 over 10");
  edit([&] { upper->setElevation(11); });
  EXPECT_EQ(risersOf(stairs), "20 risers of 0.55 over 11");
}

// Nobody gave the number that the type asks for.
TEST_F(StairsTest, ComponentsFollowTheNextHeightAfterAnotherType) {
  StairsElement& stairs = stairsBetween(*ground, *upper);
  edit([&] { run(stairs, 0, 10); });
  edit([&] { stairs.changeTypeId(type(0.5).getId()); });
  edit([&] { upper->setElevation(8.4); });
  EXPECT_EQ(risersOf(stairs), "17 risers of 0.494118 over 8.4");
}

TEST_F(StairsTest, FlightsThatGoOneAfterAnotherTakeTheirRisersAlong) {
  StairsElement& stairs = stairsBetween(*ground, *upper);
  edit([&] { run(stairs, 0, 10); });
  for (const int left : {18, 13, 9})  // first they are drawn a riser too long
    edit([&] { document.all<TestComponent>()[0]->setSpan(0, left * stairs.getActualRiserHeight()); });
  EXPECT_EQ(risersOf(stairs), "17 risers of 0.588235 over 10");
  edit([&] { upper->setElevation(5); });
  EXPECT_EQ(risersOf(stairs), "9 risers of 0.555556 over 5");
}

// The type asked for lower ones and no longer does; the next height forgets it.
TEST_F(StairsTest, TooManyRisersDoNotComeBackWithTheirHeight) {
  StairsElement& stairs = stairsBetween(*ground, *upper);
  edit([&] { run(stairs, 0, 10); });
  edit([&] { upper->setElevation(11); });
  edit([&] { standard->setMaxRiserHeight(0.55); });
  edit([&] { upper->setElevation(10); });
  edit([&] { standard->setMaxRiserHeight(0.6); });
  EXPECT_EQ(risersOf(stairs), "19 risers of 0.526316 over 10");
  for (const double height : {10.1, 10.}) {
    edit([&] { upper->setElevation(height); });
    EXPECT_EQ(stairs.getDesiredNumberOfRisers(), 17) << height;
  }
}

// Its type wants lower ones since, but only what gets another height is counted anew.
TEST_F(StairsTest, HigherRisersStayAtTheirHeightAndInACopy) {
  StairsElement& stairs = stairsBetween(*ground, *upper);
  edit([&] { run(stairs, 0, 10); });
  edit([&] { standard->setMaxRiserHeight(0.5); });
  crs::Map<ElementId, ElementId> copies;
  edit([&] { EXPECT_EQ(copyElementsInPlace(&document, {stairs.getId()}, copies), ErrCode::ok); });
  const auto expectRisers = [&](double lower, double higher, const char* risers) {
    edit([&] {
      ground->setElevation(lower);
      upper->setElevation(higher);
    });
    for (const ElementId id : {stairs.getId(), copies[stairs.getId()]})
      EXPECT_EQ(risersOf(*document.get<StairsElement>(id)), risers);
  };
  expectRisers(0, 10, "17 risers of 0.588235 over 10");
  expectRisers(1, 11, "17 risers of 0.588235 over 10");
  expectRisers(0, 12, "24 risers of 0.5 over 12");
  expectRisers(0, 10, "20 risers of 0.5 over 10");
  // In the edit mode they follow a value of the type, too.
  StairsEditScope scope(&document, "Stairs");
  scope.start(stairs.getId());
  edit([&] { standard->setMaxRiserHeight(0.4); });
  EXPECT_EQ(risersOf(stairs), "25 risers of 0.4 over 10");
}

TEST_F(StairsTest, TopBelowBaseIsRefused) {
  const StairsElement& stairs = stairsBetween(*ground, *upper);
  Transaction transaction(&document, "move");
  upper->setElevation(-1);
  EXPECT_NE(transaction.commit(), TransactionStatus::Committed);
  EXPECT_EQ(risersOf(stairs), "17 risers of 0.588235 over 10");
}

TEST_F(StairsTest, TreadDepthFollowsTheCalculator) {
  StairsElement& stairs = stairsBetween(*ground, *upper);
  edit([&] {
    standard->setUseStairsCalculator(true);
    standard->setCalcRuleTargetResult(2.0833333);
    standard->setMinTreadDepth(0.9);
    stairs.setActualRiserHeight(0.6);
    EXPECT_DOUBLE_EQ(stairs.getActualTreadDepth(), 0.9);
    stairs.setActualRiserHeight(0.5);
    EXPECT_DOUBLE_EQ(stairs.getActualTreadDepth(), 1.0833333);
    standard->setCalcRuleTreadMultiplier(0);
    stairs.setActualRiserHeight(0.4);
    EXPECT_DOUBLE_EQ(stairs.getActualTreadDepth(), 1.0833333);
  });
}

TEST_F(StairsTest, RefusesBadValues) {
  StairsElement& stairs = stairsBetween(*ground, *upper);
  Transaction transaction(&document, "bad");
  EXPECT_THROW(stairs.setStairsHeightForAPI(0), ArgumentOutOfRangeException);
  EXPECT_THROW(stairs.setStairsHeightForAPI(5), InvalidOperationException);
  EXPECT_THROW(stairs.setDesiredNumberOfRisers(0), ArgumentOutOfRangeException);
  EXPECT_THROW(stairs.setActualTreadDepth(-1), ArgumentOutOfRangeException);
  EXPECT_THROW(stairs.getComponentId(1, nullptr), ArgumentNullException);
}

TEST_F(StairsTest, SetterIgnoresRoundingErrors) {
  StairsElement& stairs = stairsBetween(*ground, *upper);
  Transaction transaction(&document, "offset");
  stairs.setTopLevelOffset(1e-10);
  EXPECT_FALSE(document.regeneration().hasPendingWork());
  stairs.setTopLevelOffset(0.001);
  EXPECT_TRUE(document.regeneration().pendingWork().isTouched.contains(Atom(4, stairs.getId(), -1007219)));
}

TEST(RiserCount, ForgivesRoundingErrorsAndMissingHeights) {
  constexpr double mm = 1 / 304.8;
  EXPECT_EQ(RiserCount::needed(3000 * mm, 150 * mm), 20);
  EXPECT_EQ(RiserCount::needed(10, 0.6), 17);
  EXPECT_EQ(RiserCount::needed(10.00004, 0.5), 20);
  EXPECT_FALSE(RiserCount::isHigher(10.00004 / 20, 0.5));
  EXPECT_EQ(RiserCount::needed(10, 0), 0);
  EXPECT_EQ(RiserCount::needed(std::nan(""), 0.6), 0);
  EXPECT_EQ(RiserCount::needed(1e300, 0.6), 1000000000);
  EXPECT_EQ(RiserCount::whole(10, 0.72), 14);
  EXPECT_EQ(RiserCount::whole(10, 1e-9), 0);
}

TEST_F(StairsTest, WithoutARiserHeightNothingIsCounted) {
  StairsElement& stairs = stairsBetween(*ground, *upper);
  Transaction transaction(&document, "zero");
  run(stairs, 0, 5);
  stairs.setActualRiserHeight(0);
  EXPECT_EQ(stairs.getDesiredNumberOfRisers(), 0);
  EXPECT_EQ(stairs.getCreatedRiserNum(), 0);
  EXPECT_EQ(stairs.getRemainRiserNum(), 0);
}
