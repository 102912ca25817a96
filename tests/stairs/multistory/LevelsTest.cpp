#include "Lumora/Pick.h"
#include "TolvaneDB/CopyElements.h"
#include "TolvaneDB/Deletion.h"
#include "TolvaneDB/MoveElements.h"
#include "Tower.h"
#include "Velkin/PasteToLevel.h"
#include "fixtures/Loops.h"
#include "stairs/element/StairsType.h"

TEST(MultistoryLevels, EqualStoreysShareOneMember) {
  Tower tower({20, 32, 42, 54, -8});
  EXPECT_EQ(tower.members(), "-8-0/15, 0-10/18 +10 +32, 20-32/22 +42");
  EXPECT_EQ(tower.multistory().getAllConnectedLevels().count(), 7);
  for (ElementId run : tower.on(20).getStairsRuns())
    EXPECT_EQ(std::ranges::count(tower.multistory().getAllMemberIds(), run), 1);
  EXPECT_NEAR(tower.multistory().getGRep()->getBBox().getMax().z, 54, 0.5);
  EXPECT_EQ(storedForm(*ADocument::fromBytes(tower.document.toBytes())), storedForm(tower.document));
}

TEST(MultistoryLevels, ARoundedElevationTakesNoFurtherRiser) {
  Tower tower({20.000001, 30.00002, 40.001}, {});
  EXPECT_EQ(tower.members(), "0-10/18, 10-20/18, 20-30/18, 30-40.001/19");
}

TEST(MultistoryLevels, AStoreyWhoseHeightIsTriedOutComesBackToItsFlights) {
  Tower tower({20, 30});
  const ElementId top = tower.at(30);
  tower.change([&] { tower.multistory().unpin(tower.at(20)); });
  const auto setRisers = [&](int count) { tower.change([&] { tower.on(20).setDesiredNumberOfRisers(count); }); };
  auto* type = tower.document.get<StairsType>(tower.on(20).getTypeId());
  for (const double greatest : {type->getMaxRiserHeight(), 0.56})  // the second asks for more at 30.2
    for (const int count : {18, 21}) {
      tower.change([&] { type->setMaxRiserHeight(greatest); });
      setRisers(count);
      const std::string before = describe(tower.on(20));
      for (const double z : {30.2, 27., 36., 29.8, 25.4, 30.5, 30.}) {
        tower.change([&] { tower.level(top).setElevation(z); });
        const int own = tower.on(20).getDesiredNumberOfRisers();
        for (const int tried : {own + 1, own})
          if (count == 18) setRisers(tried);
      }
      EXPECT_EQ(describe(tower.on(20)), before);
    }
}

// The first value of the type has called for one more than the riser height of the other storeys.
TEST(MultistoryLevels, KeepTheirRisersThroughOtherHeightsWhenTheirTypeHasAnotherValue) {
  Tower tower({});
  auto& type = *tower.document.get<StairsType>(tower.stairs().getTypeId());
  tower.change([&] { type.setMaxRiserHeight(tower.stairs().getActualRiserHeight()); });
  tower.connect({20, 30.2});
  tower.change([&] { tower.multistory().unpin(tower.at(20)); });
  const std::string members = tower.members();
  EXPECT_EQ(tower.on(20).getActualNumberOfRisers(), 19) << members;
  Level& top = tower.level(tower.at(30.2));
  tower.change([&] { type.setMaxRiserHeight(0.7); });
  for (const double z : {31., 30.2}) tower.change([&] { top.setElevation(z); });
  EXPECT_EQ(tower.members(), members);
}

TEST(MultistoryLevels, AStoreyThatWasDividedForAWhileComesBackToItsFlights) {
  Tower tower({20, 30});
  tower.change([&] { tower.multistory().unpin(tower.at(20)); });
  const auto divide = [&](double z) {
    const std::string before = describe(tower.on(20));
    tower.connect({z});
    const std::string divided = tower.members();
    tower.change([&] { tower.document.deleteElementAndChildren(tower.at(z)); });
    EXPECT_EQ(describe(tower.on(20)), before) << z;
    return divided;
  };
  EXPECT_EQ(divide(24.5), "0-10/18 +10, 20-24.5/9, 24.5-30/10");
  // Nor does it matter how it got them.
  const ElementId top = tower.at(30);
  auto& type = *tower.document.get<StairsType>(tower.stairs().getTypeId());
  const std::function<void()> changes[] = {[&] { tower.level(top).setElevation(30.05); },
                                           [&] { type.setMaxRiserHeight(0.5); },
                                           [&] { tower.level(top).setElevation(27); }};
  for (const auto& change : changes) {
    tower.change(change);
    for (const double z : {23.7, 25.}) divide(z);
  }
}

// Editing a flight to and fro does not make them its own.
TEST(MultistoryLevels, AStoreyThatIsEditedAtAnotherHeightComesBackToItsFlights) {
  Tower tower({20});
  auto& type = *tower.document.get<StairsType>(tower.stairs().getTypeId());
  tower.change([&] { type.setMaxRiserHeight(tower.stairs().getActualRiserHeight()); });
  const std::string before = describe(tower.stairs());
  tower.change([&] { tower.level(tower.ground).setElevation(-0.1); });
  EXPECT_EQ(tower.stairs().getActualNumberOfRisers(), 19);
  for (const bool endsWithRiser : {false, true}) {
    StairsEditScope edit(&tower.document, "Stairs");
    edit.start(tower.stairsId);
    tower.edit([&] { tower.run(1).setEndWithRiser(endsWithRiser); });
    EXPECT_EQ(edit.commit(), ErrCode::ok);
  }
  tower.change([&] { tower.level(tower.ground).setElevation(0); });
  EXPECT_EQ(describe(tower.stairs()), before);
}

// The last of three flights gives up all its risers, so that the one before it ends as high.
TEST(MultistoryLevels, ALowStoreyThatGrowsGetsItsLastFlightBack) {
  using enum FlightPlan::Turn;
  Tower tower({}, {.turns = {Left, Left}});
  tower.change([&] {
    tower.run(2).setBeginWithRiser(false);
    tower.run(2).setEndWithRiser(false);
  });
  tower.connect({13.9, 20});
  EXPECT_EQ(tower.members(), "0-10/18, 10-13.9/8, 13.9-20/11");
  tower.change([&] { tower.document.deleteElementAndChildren(tower.at(13.9)); });
  EXPECT_EQ(tower.members(), "0-10/18, 10-20/18*");
}

TEST(MultistoryLevels, AStoreyThatWasDividedForAWhileHasAsManyRisersAsItsEquals) {
  Tower tower({20, 30, 40, 50});
  tower.change([&] { tower.level(tower.at(10)).setElevation(11); });  // the standard stairs gets lower risers
  tower.connect({24.6});
  tower.connect({34.6});
  EXPECT_EQ(tower.members(), "0-11/20*, 11-20/17*, 20-24.6/9 +30, 24.6-30/10 +34.6, 40-50/18");
  for (const auto& [from, to] : {std::pair{20, 21}, {21, 20}})
    tower.change([&] { tower.level(tower.at(from)).setElevation(to); });
  for (const double z : {34.6, 24.6}) tower.change([&] { tower.document.deleteElementAndChildren(tower.at(z)); });
  EXPECT_EQ(tower.members(), "0-11/20*, 11-20/17*, 20-30/18*, 30-40/18*, 40-50/18");
}

TEST(MultistoryLevels, AStoreyThatIsAddedWhileOthersAreLowerFollowsTheirNextHeight) {
  Tower tower({20});
  const auto setStoreys = [&](double from, double to) {
    tower.change([&] {
      for (const int i : {1, 2, 3})
        if (tower.at(i * from).isValid()) tower.level(tower.at(i * from)).setElevation(i * to);
    });
  };
  setStoreys(10, 6.4);
  tower.connect({3 * 6.4});
  EXPECT_EQ(tower.members(), "0-6.4/12*, 6.4-12.8/12*, 12.8-19.2/12");
  setStoreys(6.4, 10);
  EXPECT_EQ(tower.members(), "0-10/18*, 10-20/18*, 20-30/18*");
}

// Also of one that took a riser at its foot.
TEST(MultistoryLevels, LandingsStayAboveEachOtherWithAnotherTreadDepth) {
  Tower tower({20, 31});
  const auto landingOn = [&](double z) {
    const StairsElement& stairs = tower.on(z);
    return show(stairs.getOther<StairsLanding>(stairs.getStairsLandings()[0])->getBoundaryCurves());
  };
  const double depth = tower.multistory().getActualTreadDepth();
  const std::string before = landingOn(0);
  for (const double by : {0.25, 0.}) {
    tower.change([&] { tower.multistory().setActualTreadDepth(depth + by); });
    EXPECT_EQ(landingOn(20), landingOn(0));
  }
  EXPECT_EQ(landingOn(0), before);
}

// Whatever the flights before them took there.
TEST(MultistoryLevels, FlightsThatAreDrawnAnewBeginWhereTheyWereDrawnWithAnotherTreadDepth) {
  Tower tower({20});
  tower.change([&] { tower.level(tower.upper).setElevation(13); });
  StairsEditScope scope(&tower.document, "again");
  scope.start(tower.stairsId);
  tower.edit([&] { tower.document.deleteElementsAndChildren(tower.stairs().getStairsRunsAndLandings()); });
  tower.edit([&] { tower.runs = buildFlights(tower.stairs(), {.turns = {FlightPlan::BackOnTheLeft}}).first; });
  EXPECT_EQ(scope.commit(), ErrCode::ok);
  tower.change([&] { tower.multistory().setActualTreadDepth(tower.multistory().getActualTreadDepth() + 0.25); });
  EXPECT_NEAR(tower.run(0).getStartRiser2D()->getEnd(0).x, 0, 1e-6);
}

TEST(MultistoryLevels, FirstRisersStayAlignedWithAnotherTreadDepth) {
  Tower tower({20, 31});
  tower.change([&] { tower.multistory().alignStairsToLevels(tower.multistory().getAllConnectedLevels(), true); });
  tower.change([&] { tower.level(tower.at(31)).setElevation(32); });
  const auto startOn = [&](double z) {
    const StairsElement& stairs = tower.on(z);
    return atHeight(stairs.getOther<StairsRun>(stairs.getStairsRuns()[0])->getStartRiser2D()->getEnd(0), 0);
  };
  const auto makeTreadsDeeper = [&] {
    tower.change([&] { tower.multistory().setActualTreadDepth(tower.multistory().getActualTreadDepth() + 0.25); });
  };
  makeTreadsDeeper();
  EXPECT_TRUE(vecAlmostEqual(startOn(20), startOn(0)));

  // But for one that the user moved aside.
  tower.change([&] {
    EXPECT_EQ(transformElements(tower.document, {tower.on(20).getId()}, {.origin = {0, 50, 0}}), ErrCode::ok);
  });
  makeTreadsDeeper();
  EXPECT_NEAR(startOn(20).y, startOn(0).y + 50, 1e-6);
}

TEST(MultistoryLevels, DrawnFlightsKeepTheirRisersWhileTheTypeAllowsIt) {
  Tower tower({20}, {});
  tower.change([&] { tower.run(0).convertToSketched(&tower.document); });
  tower.change([&] { tower.level(tower.upper).setElevation(10.4); });
  EXPECT_EQ(tower.members(), "0-10.4/18*, 10.4-20/18*");
  tower.connect({29.5});
  EXPECT_EQ(tower.members(), "0-10.4/18*, 10.4-20/18*, 20-29.5/18");
}

TEST(MultistoryLevels, DrawnFlightsKeepFewerRisersThanTheTypeWantsWhileTheirStoreyMoves) {
  Tower tower({20, 30}, {});
  tower.change([&] { tower.multistory().unpin(tower.at(20)); });
  tower.change([&] { tower.on(20).setDesiredNumberOfRisers(16); });
  tower.change(
      [&] { tower.document.get<StairsRun>(tower.on(20).getStairsRuns()[0])->convertToSketched(&tower.document); });
  tower.change([&] {
    for (const double z : {30, 20}) tower.level(tower.at(z)).setElevation(z + 1);
  });
  EXPECT_EQ(tower.members(), "0-10/18, 10-21/20*, 21-31/16*");
}

TEST(MultistoryLevels, DrawnFlightsReachTheirFloorsAfterALevelHasPassedAnotherAndComeBack) {
  Tower tower({20, 30, 40}, {});
  tower.change([&] { tower.run(0).convertToSketched(&tower.document); });
  for (const auto& [from, to] : {std::pair{20., 35.}, {35., 20.}})
    tower.change([&] { tower.level(tower.at(from)).setElevation(to); });
  EXPECT_EQ(tower.members(), "0-10/18, 10-20/18*, 20-30/18*, 30-40/18*");
}

TEST(MultistoryLevels, NoStoreyIsWithoutHeight) {
  Tower tower({20, 30});
  for (const auto& [from, to] : {std::pair{10., 20.}, {20., 10.}, {30., 20.}, {0., 10.}})
    EXPECT_NE(tower.edit([&] { tower.level(tower.at(from)).setElevation(to); }), TransactionStatus::Committed) << from;
  EXPECT_EQ(tower.members(), "0-10/18 +10 +20");
}

TEST(MultistoryLevels, EachChangeKeepsTheStoreysServedAndIsUndone) {
  Tower tower({20, 30, 40});
  const std::string before = storedForm(tower.document);
  const auto move = [&](double from, double to) { tower.level(tower.at(from)).setElevation(to); };
  const auto remove = [&](double z) { tower.document.deleteElementAndChildren(tower.at(z)); };
  const std::pair<std::function<void()>, const char*> cases[] = {
      {[&] { move(40, 42); }, "0-10/18 +10 +20, 30-42/22*"},
      {[&] { move(10, 11); }, "0-11/20*, 11-20/17*, 20-30/18 +30"},
      {[&] {
         for (double z : {0, 10, 20, 30, 40}) move(z, z + 1);
       },
       "1-11/18 +11 +21 +31"},
      {[&] { remove(40); }, "0-10/18 +10 +20"},
      {[&] { remove(30); }, "0-10/18 +10, 20-40/36*"},
      {[&] { remove(10); }, "0-20/36*, 20-30/18 +30"},
      {[&] { tower.multistory().disconnectLevels({tower.at(40)}); }, "0-10/18 +10 +20"},
      {[&] { tower.multistory().disconnectLevels({tower.at(20)}); }, "0-10/18 +30, 10-30/36"},
      {[&] { tower.multistory().connectLevels({tower.document.addElement(makeOwner<Level>(&tower.document, 25.))}); },
       "0-10/18 +10 +30, 20-25/9 +25"},
  };
  for (const auto& [work, expected] : cases) {
    SCOPED_TRACE(expected);
    tower.change(work);
    EXPECT_EQ(tower.members(), expected);
    tower.document.undo();
    EXPECT_TRUE(storedForm(tower.document) == before);
  }
}

TEST(MultistoryLevels, HighestLevelStaysConnectedWhenTheOneBelowIsDeleted) {
  const auto without = [](double z, std::initializer_list<double> elevations) {
    Tower tower(elevations, {});
    tower.change([&] { tower.document.deleteElementAndChildren(tower.at(z)); });
    if (!tower.document.getElement(tower.multistoryId)) return std::string("gone");
    EXPECT_TRUE(tower.multistory().getExcludedBaseLevelIds().empty());
    return tower.members();
  };
  EXPECT_EQ(without(10, {20}), "0-20/36*");                                      // of the only instance
  EXPECT_EQ(without(10, {22}), "0-22/40*");                                      // of a member
  EXPECT_EQ(without(32, {22, 32}), "0-10/18, 10-22/22");                         // the highest itself
  EXPECT_EQ(without(42, {22, 32, 42, 54}), "0-10/18 +22, 10-22/22, 32-54/40*");  // between two members
  EXPECT_EQ(without(10, {}), "gone");
}

TEST(MultistoryLevels, LevelThatPassesAnotherLeavesNoOverlap) {
  Tower tower({20, 30}, {});
  tower.change([&] { tower.level(tower.upper).setElevation(25); });
  EXPECT_EQ(tower.members(), "0-20/36*, 20-25/9*, 25-30/9*");

  // The stairs below the highest level goes when that comes to lie lower, whatever its height was. The storey that
  // begins there gets another.
  for (const auto& [highest, from, to, expected, expectedBack] :
       {std::tuple{31, 31, 15, "0-10/18, 10-15/9*, 15-20/9", "0-10/18, 10-20/18*, 20-31/20"},
        {30, 30, 15, "0-10/18, 10-15/9*, 15-20/9", "0-10/18 +20, 10-20/18*"},
        {31, 20, 36, "0-10/18, 10-31/38*, 31-36/9", "0-10/18, 10-20/18*, 20-31/20"},
        {30, 20, 36, "0-10/18, 10-30/36*, 30-36/11", "0-10/18 +20, 10-20/18*"}}) {
    SCOPED_TRACE(expected);
    Tower other({20, double(highest)}, {});
    other.change([&] { other.level(other.at(from)).setElevation(to); });
    EXPECT_EQ(other.members(), expected);
    other.change([&] { other.level(other.at(to)).setElevation(from); });
    EXPECT_EQ(other.members(), expectedBack);
  }
}

TEST(MultistoryLevels, SingleFlightGrowsAtItsUpperEnd) {
  Tower tower({22}, {});
  EXPECT_EQ(tower.members(), "0-10/18, 10-22/22");
  const auto& run = *tower.document.get<StairsRun>(tower.on(10).getStairsRuns()[0]);
  EXPECT_NEAR(run.getStartRiser2D()->getEnd(0).x, 0, 1e-6);
  EXPECT_NEAR(run.getEndRiser2D()->getEnd(0).x, 21 * run.getActualTreadDepth(), 1e-6);
}

TEST(MultistoryLevels, AMemberWithoutRunsGoesWithTheLevelAboveIt) {
  Tower tower({22}, {});
  tower.change([&] { tower.document.deleteElementsAndChildren(tower.on(10).getStairsRuns()); });
  ASSERT_EQ(tower.multistory().getAllStairs().count(), 2);
  tower.change([&] { tower.document.deleteElementAndChildren(tower.at(22)); });
  EXPECT_EQ(tower.members(), "0-10/18");
}

TEST(MultistoryLevels, FirstRisersLieAboveEachOtherWhenAskedFor) {
  Tower tower({});
  tower.change([&] {
    ElementIdSet levels;
    for (const double z : {22., 31.}) levels.insert(tower.document.addElement(makeOwner<Level>(&tower.document, z)));
    tower.multistory().alignStairsToLevels(levels, true);
  });
  const auto footOn = [&](double z) {
    const StairsElement& stairs = tower.on(z);
    for (const ElementId id : stairs.getStairsRuns())
      if (const auto* run = stairs.getOther<StairsRun>(id);
          run->getBottomElevation() < stairs.getStairsBottomElevation() + 1e-6)
        return run->getStartRiser2D()->getEnd(0).x;
    return 1e9;
  };
  EXPECT_NEAR(footOn(10), 0, 1e-6);

  // Also when it is the standard stairs, by which all are aligned, that changes at its foot.
  tower.change([&] { tower.level(tower.at(10)).setElevation(11.5); });
  EXPECT_LT(footOn(0), -0.5);
  EXPECT_NEAR(footOn(11.5), footOn(0), 1e-6);
  EXPECT_NEAR(footOn(22), footOn(0), 1e-6);
}

TEST(MultistoryLevels, LevelOfADeletedMemberStaysEmptyUntilItIsConnectedAgain) {
  Tower tower({20, 30, 40});
  tower.change([&] { tower.multistory().unpin(tower.at(20)); });
  tower.change([&] { tower.document.deleteElementAndChildren(tower.on(20).getId()); });
  EXPECT_EQ(tower.multistory().getExcludedBaseLevelIds(), ElementIdSet{tower.at(20)});
  tower.connect({50});
  EXPECT_EQ(tower.members(), "0-10/18 +10 +30 +40");
  tower.connect({20, 62});
  EXPECT_EQ(tower.members(), "0-10/18 +10 +20 +30 +40, 50-62/22");

  // Without the standard stairs there is none.
  tower.change([&] { tower.document.deleteElementAndChildren(tower.stairsId); });
  EXPECT_FALSE(tower.document.getElement(tower.multistoryId));
}

TEST(MultistoryLevels, RefusesWhatCannotBe) {
  Tower tower({20});
  ElementId inside, twin;
  tower.change([&] {
    inside = tower.document.addElement(makeOwner<Level>(&tower.document, 5.));
    twin = tower.document.addElement(makeOwner<Level>(&tower.document, 20.));
  });
  MultistoryStairs& multistory = tower.multistory();
  EXPECT_THROW(multistory.connectLevels({inside}), ArgumentException);
  EXPECT_THROW(multistory.connectLevels({tower.at(20)}), ArgumentException);
  EXPECT_THROW(multistory.disconnectLevels({tower.upper}), ArgumentException);
  EXPECT_THROW(multistory.unpin(tower.at(20)), ArgumentException);
  EXPECT_THROW(MultistoryStairs::create(&tower.stairs()), ArgumentException);
  EXPECT_EQ(tower.edit([&] { EXPECT_FALSE(MultistoryStairs::create(&tower.document, tower.stairsId, false, 0)); }),
            TransactionStatus::Committed);
  tower.edit([&] { multistory.connectLevels({twin}); });
  EXPECT_EQ(tower.members(), "0-10/18 +10");
}

TEST(MultistoryLevels, NoMemberIsAnInstanceOfItself) {
  Tower tower({20, 32});
  const Arr<ElementId> all = tower.multistory().getAllConnectedSortedLevels();
  tower.edit([&] { tower.multistory().alignStairsToLevelsWithInstances(all, {}); });
  EXPECT_EQ(tower.members(), "0-10/18 +10, 20-32/22");
}

TEST(MultistoryLevels, AllMembersFollowTreadDepthMoveAndCopy) {
  Tower tower({22});
  tower.change([&] { tower.multistory().setActualTreadDepth(1.25); });
  EXPECT_EQ(tower.on(10).getActualTreadDepth(), 1.25);
  tower.change([&] { tower.on(10).setActualTreadDepth(1.5); });  // of this storey alone, in the copy too
  const double left = tower.on(10).getGRep()->getBBox().getMin().x;
  crs::Map<ElementId, ElementId> copies;
  tower.change([&] {
    EXPECT_EQ(pasteElements(&tower.document, {tower.multistoryId}, {.origin = {50, 0, 0}}, copies), ErrCode::ok);
  });
  const auto& copy = *tower.document.get<MultistoryStairs>(copies.at(tower.multistoryId));
  EXPECT_EQ(copy.getAllStairsIds().count(), 2);
  EXPECT_EQ(copy.getStairsOnLevel(tower.ground)->getActualTreadDepth(), 1.25);
  EXPECT_EQ(copy.getStairsOnLevel(tower.upper)->getActualTreadDepth(), 1.5);
  EXPECT_TRUE(copy.getExcludedBaseLevelIds().empty());
  EXPECT_NEAR(copy.getStairsOnLevel(tower.upper)->getGRep()->getBBox().getMin().x, left + 50, 1e-6);
}

TEST(MultistoryLevels, PastedOntoOtherLevelsAsAWholeOrMemberByMember) {
  Tower tower({20, 32});
  ADocument& document = tower.document;
  crs::Map<ElementId, ElementId> copies;
  const auto paste = [&](ElementId id, double from, double to) {
    return pasteElementsToLevel(&document, {id}, tower.at(from), tower.at(to), copies);
  };
  tower.change([&] {
    for (double z : {44, 50, 60, 70, 82}) document.addElement(makeOwner<Level>(&document, z));
    EXPECT_EQ(paste(tower.multistoryId, 0, 50), ErrCode::ok);
    const ElementId original = std::exchange(tower.multistoryId, copies[tower.multistoryId]);
    EXPECT_EQ(tower.members(), "50-60/18 +60, 70-82/22");
    tower.multistoryId = original;

    const ElementId high = tower.on(20).getId();
    EXPECT_NE(paste(tower.stairsId, 0, 50), ErrCode::ok) << "it has instances";
    EXPECT_NE(paste(high, 20, 50), ErrCode::ok) << "a storey of another height";
    EXPECT_NE(paste(high, 20, 20), ErrCode::ok) << "the level is taken";
    EXPECT_EQ(paste(high, 20, 32), ErrCode::ok);
    AString whyNot;
    EXPECT_FALSE(deletePicks(document, {Pick(tower.stairsId)}, &whyNot));
    EXPECT_NE(whyNot.utf8().find("follow this one"), std::string::npos) << whyNot.utf8();
  });
  EXPECT_EQ(tower.members(), "0-10/18 +10, 20-32/22, 32-44/22*");
}

// Each storey comes to a level that another one of the copy is still to leave.
TEST(MultistoryLevels, PastedOntoTheNextLevelWithAStoreyOfItsOwn) {
  for (const double to : {10., -10.}) {
    Tower tower({20, 30});
    ADocument& document = tower.document;
    crs::Map<ElementId, ElementId> copies;
    tower.change([&] { tower.multistory().unpin(tower.at(10)); });
    tower.change([&] {
      for (const double z : {-10., 40.}) document.addElement(makeOwner<Level>(&document, z));
      EXPECT_EQ(pasteElementsToLevel(&document, {tower.multistoryId}, tower.at(0), tower.at(to), copies), ErrCode::ok);
    });
    const auto* copy = document.get<MultistoryStairs>(copies[tower.multistoryId]);
    ASSERT_TRUE(copy);
    EXPECT_EQ(showMembers(*copy), to > 0 ? "10-20/18 +30, 20-30/18*" : "-10-0/18 +10, 0-10/18*");
  }
}
