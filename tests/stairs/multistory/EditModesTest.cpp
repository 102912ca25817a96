#include "Tarvek/DebugModes.h"
#include "TolvaneDB/ElementGroup.h"
#include "TolvaneDB/FailureMessage.h"
#include "Tower.h"
#include "stairs/element/StairsEditModeMgr.h"
#include "stairs/multistory/Members.h"
#include "stairs/multistory/MultistoryStairsEditModeMgrs.h"

TEST(MultistoryEditModes, ConnectingIsOneEntryOfUndoOrNothing) {
  using Mode = MultistoryStairsConnectedLevelsEditModeMgr;
  House house({});
  house.scope->commit();
  ADocument* document = &house.document;
  ElementId third;
  house.edit([&] { third = document->addElement(makeOwner<Level>(document, 20.)); });
  EXPECT_NE(Mode::startEditing(document, third, 0), ErrCode::ok);
  EXPECT_FALSE(document->getOpenEditMode());

  for (const bool cancels : {true, false}) {
    ASSERT_EQ(Mode::startEditing(document, house.stairsId, 0), ErrCode::ok);
    house.edit([&] {
      Mode& mode = *getMultistoryStairsConnectedLevelsEditModeMgrForWrite(document);
      EXPECT_TRUE(mode.canAddConnectedLevel(&house.level(third)));
      house.level(third).setIsBuildingStory(false);
      EXPECT_TRUE(mode.canAddConnectedLevel(&house.level(third)));
      const DebugModes::DebugModeScope onlyStoreys("OnlyAllowPickingStoryLevelForMS");
      EXPECT_FALSE(mode.canAddConnectedLevel(&house.level(third)));
      EXPECT_FALSE(mode.canRemoveConnectedLevel(&house.level(house.upper)));
      mode.addConnectedLevels({third});
    });
    EXPECT_EQ(cancels ? Mode::cancelEditing(document) : Mode::endEditing(document), ErrCode::ok);
    EXPECT_EQ(house.stairs().getNumberOfInstances(), cancels ? 0 : 1);
    if (!cancels) document->undo();
    EXPECT_TRUE(document->all<MultistoryStairs>().empty());
    EXPECT_FALSE(document->getOpenEditMode());
  }
}

TEST(MultistoryEditModes, AStairsThatCannotBeRepeatedIsToldWhy) {
  using Mode = MultistoryStairsConnectedLevelsEditModeMgr;
  House house({});
  house.scope->commit();
  ADocument& document = house.document;
  StairsElement& stairs = house.stairs();
  const std::pair<std::function<void()>, const char*> cases[] = {
      {[&] { stairs.setMultistoryUpToLevelId(document.addElement(makeOwner<Level>(&document, 20.))); },
       "repeats itself"},
      {[&] { stairs.setTopLevelId(invalidElementId); }, "top level above its base level"},
      {[&] { ElementGroup::create(&document, {house.stairsId}); }, "in a group"},
      {[&] { MultistoryStairs::create(&stairs); }, "belongs to a multistory stairs"},
  };
  for (const auto& [change, reason] : cases) {
    const auto expectReason = [&] {
      ASSERT_EQ(document.reportedFailures().size(), 1);
      const std::string text = document.reportedFailures()[0]->getDescriptionText().utf8();
      EXPECT_NE(text.find(reason), std::string::npos) << text;
      document.reportedFailures().clear();
    };
    house.edit(change);
    EXPECT_NE(Mode::startEditing(&document, house.stairsId, 0), ErrCode::ok);
    expectReason();
    {
      Transaction transaction(&document, "repeat");
      EXPECT_THROW(MultistoryStairs::create(&stairs), ArgumentException);
      expectReason();
    }
    document.undo();
  }
}

TEST(MultistoryEditModes, OneThatDoesNotOpenOrEndSaysWhy) {
  using Mode = MultistoryStairsConnectedLevelsEditModeMgr;
  Tower tower({20});
  ADocument& document = tower.document;
  const auto start = [&] { return Mode::startEditing(&document, tower.multistoryId, 0); };
  const auto end = [&] { return Mode::endEditing(&document); };
  const auto expectReason = [&](const auto& operation, const char* reason) {
    EXPECT_NE(operation(), ErrCode::ok);
    ASSERT_FALSE(document.reportedFailures().empty()) << reason;
    EXPECT_EQ(document.reportedFailures().back()->getDescriptionText().utf8(), reason);
    document.reportedFailures().clear();
  };
  expectReason(end, "The edit mode is not open.");
  {
    Transaction transaction(&document, "edit");
    expectReason(start, "The edit mode cannot start while a transaction is open.");
  }
  ASSERT_EQ(start(), ErrCode::ok);
  expectReason(start, "An edit mode is open already.");
  EXPECT_EQ(end(), ErrCode::ok);
}

TEST(MultistoryEditModes, LevelLandingsComeAndGo) {
  using Mode = MultistoryStairsLevelLandingsEditModeMgr;
  const DebugModes::DebugModeScope allowed("AllowLevelLandingCreation");
  Tower tower({22});
  ASSERT_TRUE(tower.multistory().canAddLevelLanding(tower.stairsId));
  ASSERT_EQ(Mode::startEditing(&tower.document, tower.multistoryId, 0), ErrCode::ok);
  Mode::addLevelLandings(&tower.document, {tower.stairsId});
  EXPECT_EQ(Mode::endEditing(&tower.document), ErrCode::ok);
  ASSERT_EQ(tower.multistory().getLevelLandings().count(), 1);
  const auto* landing = tower.document.get<StairsRunAndLanding>(tower.multistory().getLevelLandings()[0]);
  EXPECT_NEAR(landing->getMinHeight(), 10, 1e-6);
  EXPECT_FALSE(tower.multistory().canAddLevelLanding(tower.stairsId));

  tower.change([&] { tower.level(tower.upper).setElevation(11); });
  EXPECT_EQ(tower.members(), "0-11/20*, 11-22/20*");
  tower.connect({35});
  ASSERT_EQ(tower.members(), "0-11/20*, 11-22/20*, 22-35/24");
  // The copy meets no other member: its level landing is a sketched one.
  const ElementIdSet copied = Members::levelLandings(tower.on(22));
  ASSERT_EQ(copied.count(), 1);
  EXPECT_FALSE(tower.document.get<StairsLanding>(copied[0])->isAutomaticLanding());
  EXPECT_NEAR(tower.document.get<StairsLanding>(copied[0])->getMinHeight(), 35, 1e-6);
  EXPECT_TRUE(tower.on(22).allComponentsJoined());
  tower.change([&] { tower.multistory().disconnectLevels({tower.at(22)}); });
  EXPECT_EQ(tower.members(), "0-11/20*, 11-35/44");
  tower.document.undo();
  tower.change([&] { tower.document.deleteElementAndChildren(tower.upper); });
  EXPECT_EQ(tower.members(), "0-22/40*, 22-35/24");
  tower.document.undo();
  tower.change([&] { tower.multistory().removeLevelLanding(tower.stairsId); });
  EXPECT_EQ(tower.multistory().getLevelLandings(), copied);
  tower.change([&] { tower.multistory().addLevelLanding(tower.stairsId); });
  EXPECT_EQ(tower.multistory().getLevelLandings().count(), copied.count() + 1);
}

TEST(MultistoryEditModes, AStairsKeepsItsRunsBesideALevelLandingThatNobodyMayMakeAnyMore) {
  Tower tower({22});
  {
    const DebugModes::DebugModeScope allowed("AllowLevelLandingCreation");
    tower.change([&] { tower.multistory().addLevelLanding(tower.stairsId); });
  }
  for (const StairsElement* stairs : tower.multistory().getAllStairs()) {
    Arr<ElementId> ordered;
    stairs->getOrderedRunAndLanding(&ordered);
    EXPECT_EQ(ordered.count(), stairs->getStairsRunsAndLandings().size());
    EXPECT_TRUE(stairs->allComponentsJoined());
  }
}

TEST(MultistoryEditModes, BothSidesOfALevelLandingKnowThatItsStairsWasFlipped) {
  const DebugModes::DebugModeScope allowed("AllowLevelLandingCreation");
  Tower tower({22});
  tower.change([&] { tower.multistory().addLevelLanding(tower.stairsId); });
  const auto* landing = tower.document.get<StairsLanding>(tower.multistory().getLevelLandings()[0]);
  const StairsLogicJoinArray before = landing->getLogicJoinInfo().getAllJoins();
  ASSERT_EQ(before.count(), 2);
  for (double storey : {0, 10}) {
    Transaction transaction(&tower.document, "flip");
    const StairsElement& flipped = tower.on(storey);
    tower.on(storey).flip(&tower.document);
    for (const StairsLogicJoin& old : before) {
      const auto& run = *tower.document.get<StairsRun>(old.getPeerElementId());
      const StairsLogicJoin& join = *landing->getLogicJoinInfo().findPeer(run.getId());
      EXPECT_EQ(join != old, run.getStairsId() == flipped.getId()) << storey;
      EXPECT_EQ(*run.getLogicJoinInfo().findPeer(landing->getId()), join.mirrored()) << storey;
    }
  }
}

TEST(MultistoryEditModes, LevelsPickedWhileAStairsIsDrawnAreServedWhenItIsFinished) {
  House house({.turns = {FlightPlan::Left}, .getsRailings = true});
  ADocument& document = house.document;
  house.edit([&] {
    ElementIdSet levels;
    for (double z : {-10, 20, 32}) levels.insert(document.addElement(makeOwner<Level>(&document, z)));
    getStairsEditModeMgrForWrite(&document)->addConnectedLevels(levels);
  });
  house.scope->commit();
  EXPECT_EQ(findFaults(document), "");
  const MultistoryStairs* multistory = house.stairs().getMultistoryStairs();
  ASSERT_TRUE(multistory);
  EXPECT_EQ(showMembers(*multistory), "0-10/18 +-10 +10, 20-32/22");
  for (const StairsElement* member : multistory->getAllStairs()) EXPECT_EQ(member->getAssociatedRailings().count(), 2);

  document.undo();
  EXPECT_TRUE(document.all<StairsElement>().empty() && document.all<MultistoryStairs>().empty());
}

TEST(MultistoryEditModes, PicksCanBeTakenBackAndAnEmptyStoreyBeFilledAgain) {
  using Mode = MultistoryStairsConnectedLevelsEditModeMgr;
  const DebugModes::DebugModeScope improved("ImprovedMultiSelectionForMS");
  Tower tower({22, 32, 42});
  tower.change([&] { tower.document.deleteElementAndChildren(tower.on(10).getId()); });
  ASSERT_EQ(Mode::startEditing(&tower.document, tower.multistoryId, 0), ErrCode::ok);
  tower.change([&] {
    Mode& mode = *getMultistoryStairsConnectedLevelsEditModeMgrForWrite(&tower.document);
    const auto pickable = [&](Mode::EditorType type) {
      Mode::setEditorType(type);
      std::vector<double> elevations;
      for (const Level* level : tower.document.all<Level>())
        if (!mode.isOutOfModeElement(*level)) elevations.push_back(level->getElevation());
      return elevations;
    };
    EXPECT_EQ(pickable(Mode::AddLevels), std::vector<double>({10}));
    EXPECT_EQ(pickable(Mode::RemoveLevels), std::vector<double>({22, 32, 42}));
    mode.addConnectedLevels({tower.upper});
    mode.removeConnectedLevels({tower.at(42)});
    EXPECT_EQ(pickable(Mode::AddLevels), std::vector<double>({42}));
    EXPECT_EQ(pickable(Mode::RemoveLevels), std::vector<double>({22, 32}));
  });
  EXPECT_EQ(Mode::endEditing(&tower.document), ErrCode::ok);
  EXPECT_EQ(tower.members(), "0-10/18 +22, 10-22/22");
}

TEST(MultistoryEditModes, LevelLandingsOfAllMembersAndTheirRemovalCancelled) {
  using Mode = MultistoryStairsLevelLandingsEditModeMgr;
  const DebugModes::DebugModeScope allowed("AllowLevelLandingCreation");
  Tower tower({22, 35});
  ADocument& document = tower.document;
  ASSERT_TRUE(tower.multistory().canAddLevelLandings());
  tower.change([&] { tower.multistory().addLevelLandings(&document); });
  EXPECT_EQ(tower.multistory().getLevelLandings().count(), 2);
  EXPECT_FALSE(tower.multistory().canAddLevelLandings());

  const std::string before = storedForm(document);
  ASSERT_EQ(Mode::startEditing(&document, tower.multistoryId, 0), ErrCode::ok);
  Mode::setEditorType(Mode::RemoveLandings);
  const Mode& mode = *getMultistoryStairsLevelLandingsEditModeMgr(&document);
  EXPECT_FALSE(mode.isOutOfModeElement(tower.run(0)));
  EXPECT_TRUE(mode.isOutOfModeElement(tower.on(22)));
  Mode::removeLevelLandings(&document, {tower.stairsId});
  EXPECT_EQ(tower.multistory().getLevelLandings().count(), 1);
  EXPECT_EQ(findFaults(document), "");
  EXPECT_EQ(Mode::cancelEditing(&document), ErrCode::ok);
  Mode::setEditorType(Mode::NoPicking);
  EXPECT_TRUE(storedForm(document) == before);
}

TEST(MultistoryEditModes, AMemberThatWasShortenedTakesThatUpInItsOffsets) {
  Tower tower({20});
  const double riser = tower.stairs().getActualRiserHeight();
  StairsEditScope scope(&tower.document, "again");
  scope.start(tower.stairsId);
  tower.change([&] {
    tower.run(0).setRelativeBottomElevationForAPI(2 * riser);
    tower.run(1).setRelativeTopElevationForAPI(10 - riser);
  });
  const std::string shape = describe(tower.stairs());
  scope.commit();
  EXPECT_EQ(findFaults(tower.document), "");
  EXPECT_NEAR(tower.stairs().getBaseLevelOffset(), 2 * riser, 1e-9);
  EXPECT_NEAR(tower.stairs().getTopLevelOffset(), -riser, 1e-9);
  const auto components = [](const std::string& text) { return text.substr(text.find('\n')); };
  EXPECT_EQ(components(describe(tower.stairs())), components(shape));
  tower.connect({30});
  EXPECT_EQ(tower.members(), "1.11111-9.44444/15 +10 +20");
}

TEST(MultistoryEditModes, AMemberThatCannotFitItsStoreyWaitsForAnotherHeightWhateverIsEdited) {
  Tower tower({20}, {});
  tower.change([&] { tower.run(0).convertToSketched(&tower.document); });
  const auto moveTop = [&](double from, double to) {
    tower.change([&] { tower.level(tower.at(from)).setElevation(to); });
  };
  moveTop(20, 24);  // the type wants more risers than were drawn
  const std::string higher = tower.members();
  StairsEditScope scope(&tower.document, "again");
  scope.start(tower.on(10).getId());
  EXPECT_EQ(scope.commit(), ErrCode::ok);
  EXPECT_EQ(tower.members(), higher);
  moveTop(24, 20);
  EXPECT_EQ(tower.members(), "0-10/18, 10-20/18*");
}

// Nothing else takes its place, also when the storey gets another height meanwhile.
TEST(MultistoryEditModes, AStoreyWithoutItsFirstFlightWaitsForAnother) {
  Tower tower({20, 32});
  const ElementId member = tower.on(20).getId();
  const auto editFlights = [&](const auto& work) {
    StairsEditScope scope(&tower.document, "again");
    scope.start(member);
    tower.change(work);
    EXPECT_EQ(scope.commit(), ErrCode::ok);
    EXPECT_EQ(findFaults(tower.document), "");
  };
  const auto flight = [&](int i) { return tower.document.get<StairsRun>(tower.on(20).getStairsRuns()[i]); };
  editFlights([&] { tower.document.deleteElementAndChildren(flight(0)->getId()); });
  const std::string without = tower.members();
  EXPECT_EQ(tower.on(20).getStairsHeight(), 12);
  for (const double z : {33., 31., 32.})
    tower.change([&] { tower.level(tower.on(20).getTopLevelId()).setElevation(z); });
  EXPECT_EQ(tower.members(), without + "*");
}

TEST(MultistoryEditModes, AnEditedMemberFollowsLevelsThatMovedMeanwhile) {
  for (const auto& [level, to, expected] : {std::tuple{10., 11., "0-11/20*, 11-20/17*, 20-30/18"},
                                            {0., -1., "-1-10/20*, 10-20/18 +20"},
                                            {30., 29., "0-10/18 +10, 20-29/17*"}}) {
    Tower tower({20, 30});
    StairsEditScope scope(&tower.document, "again");
    scope.start(tower.on(level == 30 ? 20 : 0).getId());
    tower.change([&] { tower.level(tower.at(level)).setElevation(to); });
    scope.commit();
    EXPECT_EQ(tower.members(), expected);
    EXPECT_EQ(findFaults(tower.document), "");
    for (const StairsElement* member : tower.multistory().getAllStairs()) {
      EXPECT_EQ(member->getBaseLevelOffset(), 0);
      EXPECT_EQ(member->getTopLevelOffset(), 0);
    }
  }
}
