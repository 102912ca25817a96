#include "stairs/element/StairsElementMembership.h"
#include "stairs/element/StairsFixture.h"

namespace {

// A run from 0 to 5, a landing, a run from 5 to 10, made from the top down.
class StairsWithLanding : public StairsTest {
 protected:
  StairsWithLanding() : stairs(stairsBetween(*ground, *upper)) {
    edit([&] {
      second = &run(stairs, 5, 10);
      middle = &landing(stairs, 5);
      first = &run(stairs, 0, 5);
      first->joinTo(*middle);
      second->getLogicJoinInfoFW().appendOneJoin({second->getId(), StairsComponentLogicJoinEndType::ET_RunStart,
                                                  middle->getId(), StairsComponentLogicJoinEndType::ET_Landing});
      middle->getLogicJoinInfoFW().appendOneJoin(second->getLogicJoinInfo().getAllJoins()[0].mirrored());
    });
  }
  StairsElement& stairs;
  TestComponent *first, *second;
  LandingSpan* middle;
};

using Ids = Arr<ElementId>;

}  // namespace

TEST_F(StairsWithLanding, AreOrderedFromTheBottomUp) {
  Ids ordered, runs, landings;
  stairs.getOrderedRunAndLanding(&ordered, &runs, &landings);
  EXPECT_EQ(ordered, (Ids{first->getId(), middle->getId(), second->getId()}));
  EXPECT_EQ(runs, (Ids{first->getId(), second->getId()}));
  EXPECT_EQ(landings, Ids{middle->getId()});
  EXPECT_EQ(stairs.getTopRunIds(), ElementIdSet{second->getId()});
  EXPECT_TRUE(stairs.allComponentsJoined());
  EXPECT_TRUE(stairs.areComponentsExpandedBetweenElevationRange());
}

TEST_F(StairsWithLanding, KeepIndexAndMembership) {
  int index = 0;
  EXPECT_EQ(stairs.getComponentIndex(middle->getId(), &index), ErrCode::ok);
  ElementId id;
  EXPECT_EQ(stairs.getComponentId(index, &id), ErrCode::ok);
  EXPECT_EQ(id, middle->getId());
  EXPECT_EQ(stairs.getComponentIndex(ground->getId(), &index), ErrCode::failed);
  EXPECT_EQ(index, -1);

  ElementId owner;
  EXPECT_TRUE(StairsElementMembership::isAMember(middle, &owner));
  EXPECT_EQ(owner, stairs.getId());
  EXPECT_FALSE(StairsElementMembership::isAMember(ground, &owner));
  EXPECT_EQ(owner, stairs.getId());
}

TEST_F(StairsWithLanding, LandingsWinTiesAtTheTop) {
  ElementId top, bottom;
  double highest = 0, lowest = 0;
  edit([&] { landing(stairs, 10); });
  const ElementId last = (*stairs.getStairsLandings().begin() == middle->getId()) ? stairs.getStairsLandings()[1]
                                                                                  : stairs.getStairsLandings()[0];
  stairs.getTopAndBottomComp(&top, &bottom, &highest, &lowest);
  EXPECT_EQ(std::tuple(top, bottom, highest, lowest), std::tuple(last, first->getId(), 10.0, 0.0));
  stairs.getTopAndBottomComponents(&top, &bottom, &highest, &lowest);
  EXPECT_EQ(std::tuple(top, bottom, highest, lowest), std::tuple(last, first->getId(), 10.0, 0.0));
}

TEST_F(StairsTest, WithoutComponentsTheFrameDecides) {
  const StairsElement& stairs = stairsBetween(*ground, *upper);
  ElementId top, bottom;
  double highest = 7, lowest = 7;
  stairs.getTopAndBottomComp(&top, &bottom, &highest, &lowest);
  EXPECT_EQ(std::tuple(top, highest, lowest), std::tuple(invalidElementId, 0.0, 0.0));
  stairs.getTopAndBottomComponents(&top, &bottom, &highest, &lowest);
  EXPECT_EQ(std::tuple(top, highest, lowest), std::tuple(invalidElementId, -1e30, 1e30));
  EXPECT_FALSE(stairs.allComponentsJoined());
}

TEST_F(StairsWithLanding, FlipTurnsTheStairsUpsideDown) {
  edit([&] {
    first->setSpan(0, 4);
    middle->setSpan(4, 4);
    second->setSpan(4, 10);
    stairs.flip(&document);
  });
  EXPECT_EQ(std::pair(first->getMinHeight(), first->getTopElevation()), std::pair(6.0, 10.0));
  EXPECT_EQ(middle->getMinHeight(), 6);
  EXPECT_EQ(second->getMinHeight(), 0);
}

TEST_F(StairsWithLanding, AreFittedAlongTheJoins) {
  edit([&] {
    stairs.setActualTreadDepth(1.5);
    document.regenerate();
    Arr<Atom> fitted;
    for (const RegenTrace::Entry& entry : document.regeneration().trace().entries)
      if (entry.event == RegenTrace::Event::Ran && entry.atom.kind == 9002) fitted.append(entry.atom);
    std::sort(fitted.begin(), fitted.end());
    EXPECT_EQ(fitted, (Arr<Atom>{Atom(9002, second->getId(), middle->getId()),
                                 Atom(9002, middle->getId(), first->getId()), Atom(9002, first->getId())}));
  });
}

TEST_F(StairsWithLanding, LeaveWhenTheyAreDeleted) {
  edit([&] { document.deleteElementAndChildren(middle->getId()); });
  EXPECT_EQ(stairs.getStairsRunsAndLandings(), (ElementIdSet{first->getId(), second->getId()}));
  EXPECT_TRUE(document.undo());
  EXPECT_EQ(stairs.getStairsRunsAndLandings().count(), 3);
}

TEST_F(StairsWithLanding, DieWithTheStairsAndTheBaseLevel) {
  const ElementId stairsId = stairs.getId(), run = first->getId();
  edit([&] { document.deleteElementAndChildren(upper->getId()); });
  EXPECT_FALSE(stairs.getTopLevelId().isValid());
  EXPECT_EQ(stairs.getStairsHeight(), 10);
  edit([&] { document.deleteElementAndChildren(ground->getId()); });
  EXPECT_EQ(document.getElement(stairsId), nullptr);
  EXPECT_EQ(document.getElement(run), nullptr);
}

TEST_F(StairsWithLanding, AreStoredWithTheStairs) {
  edit([&] { stairs.registerRailing(ElementId(77)); });
  const auto loaded = ADocument::fromBytes(document.toBytes());
  const auto* copy = loaded->get<StairsElement>(stairs.getId());
  ASSERT_NE(copy, nullptr);
  EXPECT_EQ(copy->getStairsRunsAndLandings(), stairs.getStairsRunsAndLandings());
  EXPECT_EQ(copy->getRegisteredRailings(), stairs.getRegisteredRailings());
  EXPECT_EQ(risersOf(*copy), risersOf(stairs));
}

TEST_F(StairsWithLanding, ChecksKeepWarningsInView) {
  const ElementId id = stairs.getId();
  const auto warnings = [&] {
    std::string shown;
    for (int type : {2, 3, 4, 8, 9})
      if (hasWarning(id, type)) shown += std::to_string(type);
    return shown + (hasWarning(first->getId(), 1) ? " narrow" : "");
  };
  EXPECT_EQ(warnings(), "");
  edit([&] { second->setSpan(5, 9); });
  EXPECT_EQ(warnings(), "8");
  edit([&] {
    second->setSpan(5, 10);
    first->setSpan(3, 5);
    first->setActualRunWidth(2.9);
    stairs.setActualTreadDepth(0.5);
  });
  EXPECT_EQ(warnings(), "24 narrow");
  edit([&] {
    first->setSpan(0, 5);
    first->setActualRunWidth(3);
    stairs.setActualTreadDepth(1);
    run(stairs, 0, 5);
  });
  EXPECT_EQ(warnings(), "9");
}

TEST_F(StairsWithLanding, LimitsAreKeptInWhateverUnitTheyWereEntered) {
  constexpr double depth = 0.29, width = 1.15;  // metres
  const ElementId narrow = first->getId(), shallow = stairs.getId();
  for (const double hair : {1e-15, -1e-15, 1e-3}) {
    edit([&] {
      standard->setMinTreadDepth(depth / 0.3048 * (1 + hair));
      standard->setMinRunWidth(width / 0.3048 * (1 + hair));
      stairs.setActualTreadDepth(depth * 1000 / 304.8);
      first->setActualRunWidth(width * 1000 / 304.8);
    });
    EXPECT_EQ(hasWarning(shallow, 2), hair == 1e-3) << hair;
    EXPECT_EQ(hasWarning(narrow, 1), hair == 1e-3) << hair;
  }
}

TEST_F(StairsWithLanding, ChecksFollowComponentsThatKeepTheNumberOfRisers) {
  edit([&] { document.deleteElementAndChildren(middle->getId()); });
  EXPECT_TRUE(hasWarning(stairs.getId(), 9));
  edit([&] { first->joinTo(*second), first->changeAppearance(); });
  EXPECT_FALSE(hasWarning(stairs.getId(), 9));
}

TEST_F(StairsWithLanding, SketchedRunsMayBeNarrow) {
  edit([&] { first->setActualRunWidth(1); });
  EXPECT_TRUE(hasWarning(first->getId(), 1));
  edit([&] { first->makeSketched(); });
  EXPECT_FALSE(hasWarning(first->getId(), 1));
}

TEST_F(StairsTest, RailingsAreRegisteredOnce) {
  StairsElement& stairs = stairsBetween(*ground, *upper);
  edit([&] {
    for (int railing : {70, 71, 70, 72}) stairs.registerRailing(ElementId(railing));
    stairs.unregisterRailing(ElementId(71));
  });
  EXPECT_EQ(stairs.getRegisteredRailings(), (Ids{ElementId(70), ElementId(72)}));
}
