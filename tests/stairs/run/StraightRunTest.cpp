#include "Tarvek/ADDTable.h"
#include "TolvaneDB/GroupHelper.h"
#include "fixtures/Loops.h"
#include "stairs/multistory/MultistoryStairs.h"
#include "stairs/multistory/MultistoryStairsMembership.h"
#include "stairs/run/RunFixture.h"
#include "stairs/run/StairsCommonRunCell.h"

using Justifications = StairsRunLocationPathJustification;

// -- Creation

TEST_F(RunTest, IsCreatedOnTheRiserLinesOfItsStairs) {
  const StairsRun& run = straightRun(7);
  EXPECT_EQ(placeOf(run), "0..4 over 0..7");
  EXPECT_EQ(run.getActualNumberOfRisers(), 8);
  EXPECT_EQ(run.getActualNumberOfTreads(), 7);
  EXPECT_EQ(run.getCompatibleCrvInfo().numRisers(), 8);
  EXPECT_EQ(run.getStairsTreadInfos().count(), 7);
  EXPECT_EQ(run.getActualRunWidth(), 3);
  EXPECT_EQ(stairs->getActualNumberOfRisers(), 8);
  EXPECT_TRUE(stairs->getStairsRuns().contains(run.getId()));
  EXPECT_EQ(takeWarnings(), std::vector<std::string>());
}

TEST_F(RunTest, RoundsPathAndHeight) {
  struct Case {
    double length, height;
    const char* place;
  };
  for (const Case& c :
       {Case{10.3, 0, "0..5.5 over 0..10"}, Case{10.5, 1.3, "1.5..7.5 over 0..11"}, Case{0.4, 0.2, "0..1 over 0..1"}}) {
    edit([&] {
      const GLine path(XYZ(0, 0, c.height), XYZ(c.length, 0, c.height));
      const StairsRun* run = StairsRun::createStraightRun(&document, stairs->getId(), &path, Justifications::Center);
      EXPECT_EQ(placeOf(*run), c.place);
      document.deleteElementAndChildren(run->getId());
    });
  }
}

TEST_F(RunTest, LiesBesideItsLocationLineAsJustified) {
  edit([&] {
    type().setLeftSupportStyle(StairsSupportStyle::None);
    type().setRightSupportStyle(StairsSupportStyle::None);
  });
  const std::pair<Justifications::Enum, double> cases[] = {
      {Justifications::Left, -1.5}, {Justifications::Center, 0}, {Justifications::Right, 1.5}};
  for (const auto& [justification, y] : cases) {
    const StairsRun& run = straightRun(4, {}, justification);
    EXPECT_NEAR(baseLineOf(run).getEnd(0).y, y, 1e-9);
    const Owner<GLine> location = static_cast<const StairsStraightRunCell*>(run.getStairsRunCell())->getLocationLine();
    EXPECT_EQ(show(location->getEnd(1)), "(4,0,0)");
  }
}

TEST_F(RunTest, TakesAnotherLocationLine) {
  StairsRun& run = straightRun(4, {}, Justification::Left);
  const GLine path({20, 0, 1}, {12.6, 0, 1}), slanted({20, 0, 1}, {12.6, 0, 2});
  edit([&] { EXPECT_TRUE(StairsRun::setLocationPathForStraightRun(&run, &path)); });
  EXPECT_EQ(placeOf(run), "1..5 over 20..13");
  EXPECT_EQ(run.getCommonRunCell()->getLocationPath()[0]->getEnd(0), XYZ(20, 0, 1));
  edit([&] {
    EXPECT_THROW(StairsRun::setLocationPathForStraightRun(&run, nullptr), ArgumentNullException);
    EXPECT_THROW(StairsRun::setLocationPathForStraightRun(&run, &slanted), ArgumentException);
  });
  scope->commit();
  EXPECT_THROW(StairsRun::setLocationPathForStraightRun(&run, &path), InvalidOperationException);
}

TEST_F(RunTest, BelongsToTheStoreysOfItsStairs) {
  ElementId storeys;
  edit([&] { storeys = MultistoryStairs::create(stairs)->getId(); });
  ElementId found;
  EXPECT_TRUE(MultistoryStairsMembership::isAMember(&straightRun(4), &found));
  EXPECT_EQ(found, storeys);
}

TEST_F(RunTest, CreationNamesTheFirstFault) {
  const GLine good(XYZ(), XYZ(4, 0, 0)), sloping(XYZ(), XYZ(4, 0, 0.01)), deep(XYZ(0, 0, -1), XYZ(4, 0, -1));
  const GLine endless = GLine::unbounded(XYZ(), XYZ(1, 0, 0));
  const auto faultOf = [&](ADocument* doc, ElementId id, const GLine* path, int justification) {
    try {
      StairsRun::createStraightRun(doc, id, path, static_cast<Justifications::Enum>(justification));
    } catch (const ArgumentException& fault) {
      return fault.getArgument() + ": " + fault.getMessage();
    }
    return AString("none");
  };
  const ElementId id = stairs->getId();
  EXPECT_EQ(faultOf(nullptr, id, nullptr, 1), "document: The argument document is null.");
  EXPECT_EQ(faultOf(&document, id, nullptr, 5), "locationPath: The argument locationPath is null.");
  EXPECT_EQ(faultOf(&document, id, &good, 5), "justification: Please refer to StairsRunLocationPathJustification.");
  EXPECT_EQ(faultOf(&document, id, &good, 1), "document: The document is read-only, or no transaction is open.");
  Transaction transaction(&document, "run");
  EXPECT_EQ(faultOf(&document, type().getId(), &good, 1), "stairsId: The stairsId is not a valid stairs element.");
  EXPECT_EQ(faultOf(&document, id, &endless, 1), "locationPath: The input locationPath is not a bound line.");
  for (const GLine* path : {&sloping, &deep})
    EXPECT_EQ(faultOf(&document, id, path, 1),
              "locationPath: The input locationPath is not a valid location path line for straight run.");
  const StairsElement* other = StairsElement::create(&document, stairs->getTypeId());
  EXPECT_THROW(StairsRun::createStraightRun(&document, other->getId(), &good, Justifications::Center),
               InvalidOperationException);
}

TEST_F(RunTest, FailedCreationLeavesNothing) {
  Transaction transaction(&document, "run");
  type().setMinRunWidth(1e-8);  // nothing can be laid out in that
  document.regenerate();
  const std::size_t numElements = document.elements().size();
  const GLine path(XYZ(), XYZ(4, 0, 0));
  EXPECT_THROW(StairsRun::createStraightRun(&document, stairs->getId(), &path, Justifications::Center),
               RegenerationFailedException);
  EXPECT_EQ(document.elements().size(), numElements);
  EXPECT_TRUE(stairs->getStairsRuns().empty());
}

TEST_F(RunTest, ARunWithoutAWinderCellIsNoWinder) {
  Transaction transaction(&document, "run");
  EXPECT_EQ(StairsRun::CreateWinderRun(&document, stairs->getId(), {}, Justifications::Left,
                                       StairsWinderStyle::Mathematical, false, false),
            nullptr);
  EXPECT_FALSE(takeWarnings().empty());
}

TEST_F(RunTest, APreviewJoinsNoStairs) {
  Transaction transaction(&document, "run");
  StairsRun* run = StairsRun::create(&document, stairs->getId(), true);
  ASSERT_TRUE(run);
  EXPECT_TRUE(stairs->getStairsRunsAndLandings().empty());
  EXPECT_FALSE(run->getTriserSymId().isValid());
  run->setTopElevation(5);
  run->setBeginWithRiser(false);
  EXPECT_EQ(run->getTopElevation(), 5);
}

// -- What follows a change

TEST_F(RunTest, KeepsItsRisersWhenTheirHeightChanges) {
  const StairsRun& run = straightRun(7, {0, 0, 1});
  edit([&] { stairs->setDesiredNumberOfRisers(25); });
  EXPECT_EQ(placeOf(run), "0.8..4 over 0..7");
}

TEST_F(RunTest, GetsLongerOrShorterWithItsHeight) {
  StairsRun& run = straightRun(7);
  edit([&] { run.setTopElevation(5); });
  EXPECT_EQ(placeOf(run), "0..5 over 0..9");
  edit([&] { run.setBottomElevation(1); });
  EXPECT_EQ(placeOf(run), "1..5 over 2..9");
  EXPECT_EQ(run.getCompatibleCrvInfo().numRisers(), 8);
  EXPECT_EQ(baseLineOf(run).getEnd(0).z, 1);
}

TEST_F(RunTest, ARunWithoutRoomForATreadIsAFailure) {
  StairsRun& run = straightRun(7);
  Transaction transaction(&document, "edit");
  run.setTopElevation(0.5);
  document.regenerate();
  EXPECT_EQ(transaction.commit(), TransactionStatus::RolledBack);
  EXPECT_EQ(placeOf(run), "0..4 over 0..7");
}

TEST_F(RunTest, KeepsItsTreadsWithoutItsFirstRiser) {
  StairsRun& run = straightRun(7);
  edit([&] { run.setBeginWithRiser(false); });
  EXPECT_EQ(placeOf(run), "0..3.5 over 0..7");
  EXPECT_EQ(run.getActualNumberOfTreads(), 7);
  edit([&] { run.setBeginWithRiser(true); });
  EXPECT_EQ(placeOf(run), "0..4 over 0..7");
}

TEST_F(RunTest, CountsFromItsElevationBeforeATopWasSet) {
  Transaction transaction(&document, "run");
  const auto path = makeOwner<GLine>(XYZ(), XYZ(7, 0, 0));
  StairsRun* run = StairsRun::createStraightRun(&document, stairs->getId(), path, Justification::Center, false);
  const double top = run->getTopElevation();
  run->setBeginWithRiser(false);
  EXPECT_NEAR(run->getTopElevation(), top - 0.5, 1e-9);
  run->setBeginWithRiser(true);
  EXPECT_NEAR(run->getTopElevation(), top, 1e-9);
}

TEST_F(RunTest, FollowsTheWidthOfTheStringersOnWhichItHangs) {
  const StairsRun& run = straightRun(4, {}, Justifications::LeftExterior);
  const double width = run.getLeftStringerWidth(), y = baseLineOf(run).getEnd(0).y;
  ASSERT_GT(width, 0);
  EXPECT_NEAR(y, -1.5 - width, 1e-9);
  edit([&] { type().setLeftSupportStyle(StairsSupportStyle::None); });
  EXPECT_EQ(run.getLeftStringerWidth(), 0);
  EXPECT_NEAR(baseLineOf(run).getEnd(0).y, -1.5, 1e-9);
}

// -- With neighbours

TEST_F(JoinedRunsTest, StayTogetherWhenTheTreadDepthChanges) {
  edit([&] { stairs->setActualTreadDepth(0.5); });
  EXPECT_EQ(places(), "0..4 over 0..3.5, 4, 4..7.5 over 7.5..10.5");
}

TEST_F(JoinedRunsTest, FollowTheLandingInHeight) {
  edit([&] { landing->setBaseElevation_(3); });
  EXPECT_EQ(places(), "0..3 over 2..7, 3, 3..7.5 over 11..19");
}

TEST_F(JoinedRunsTest, RiseWithTheFirstRiserOfTheLowerRun) {
  edit([&] { lower.setBeginWithRiser(false); });
  EXPECT_EQ(places(), "0..3.5 over 0..7, 3.5, 3.5..7 over 11..17");
}

// The landing is older than the runs, so it moves first.
TEST_F(RunTest, JoinALandingAndRiseWithIt) {
  StairsLanding* landing = nullptr;
  edit([&] {
    const CurveLoop outline = closedPolyline({{7, -1.5, 0}, {11, -1.5, 0}, {11, 1.5, 0}, {7, 1.5, 0}});
    landing = StairsLanding::createSketchedLanding(&document, stairs->getId(), &outline, 4);
  });
  const StairsRun &lower = straightRun(7), &upper = straightRun(6, {11, 0, 4});
  EXPECT_EQ(landing->getLogicJoinInfo().getNumOfJoins(), 2);
  for (int numRisers : {10, 40, 20}) {
    edit([&] { stairs->setDesiredNumberOfRisers(numRisers); });
    EXPECT_DOUBLE_EQ(landing->getBaseElevation(), 80. / numRisers);
    EXPECT_DOUBLE_EQ(lower.getTopElevation(), 80. / numRisers);
    EXPECT_DOUBLE_EQ(upper.getBottomElevation(), 80. / numRisers);
    EXPECT_DOUBLE_EQ(upper.getTopElevation(), 150. / numRisers);
  }
}

TEST_F(JoinedRunsTest, OneEndIsFree) {
  EXPECT_EQ(lower.getLogicJoinedLanding(StairsComponentLogicJoinEndType::ET_RunEnd), landing);
  EXPECT_EQ(lower.getLogicJoinedLanding(StairsComponentLogicJoinEndType::ET_RunStart), nullptr);
  EXPECT_FALSE(upper.canExtendBelowBase());
  EXPECT_TRUE(lower.canExtendBelowBase());
  edit([&] { document.deleteElementAndChildren(landing->getId()); });
  EXPECT_TRUE(upper.canExtendBelowBase());
  EXPECT_EQ(placeOf(upper), "4..7.5 over 11..17");
}
