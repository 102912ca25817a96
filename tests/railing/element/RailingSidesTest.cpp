#include "RailingsOnStairs.h"
#include "Velkin/SplitHelper.h"
#include "railing/element/RailingUtils.h"
#include "railing/rail/ContinuousRailJoinInfo.h"

namespace {

void giveOwnType(BaseRailing& railing) {
  ADocument& document = *railing.getDocument();
  const ElementId type = document.addSymbol(document.get<ElementType>(railing.getTypeId())->createIdenticalSymbol());
  document.get<ElementType>(type)->postDocAdd();
  EXPECT_EQ(railing.changeTypeId(type), ErrCode::ok);
}

// By their paths in plan.
std::map<std::string, ElementId> findTypes(const HouseWithRailings& house) {
  std::map<std::string, ElementId> types;
  for (const BaseRailing* railing : house.railings()) types[showPath(*railing)] = railing->getTypeId();
  return types;
}

// Answers the first line of the path, which gets it.
ElementId giveOwnHeight(HouseWithRailings& house) {
  BaseRailing& railing = house.railing(0);
  const ElementId line = railing.getOverrideCurveElemId(0);
  house.edit([&] {
    railing.setRailCurveOverride(line, RailingHeightCorrectionOption::Custom, RailingSlopeOption::ByHost, 1);
  });
  return line;
}

// The railing in the corner is alone, and has a line with a height of its own.
TEST(RailingSides, StayOnTheirSideWhenTheStairsGetsOtherPaths) {
  HouseWithRailings house(lowTurn);
  house.edit([&] { house.document.deleteElementAndChildren(house.railing(0).getId()); });
  const BaseRailing& railing = house.railing(0);
  const ElementId line = giveOwnHeight(house);
  Owner<CurveLoop> path = railing.getPathLoop(false, true);
  path->move({0, 0, -path->first()->getEnd(0).z});
  const struct {
    const char* name;
    std::function<void()> edit;
    bool turns;
  } cases[] = {
      {"a branch", [&] { addBranch(house); }, false},
      {"flipped", [&] { house.stairs().flip(&house.document); }, true},
      {"flipped back", [&] { house.stairs().flip(&house.document); }, true},
      {"no branch", [&] { house.document.deleteElementAndChildren(house.document.all<StairsRun>()[2]->getId()); },
       false},
      {"one flight flipped", [&] { house.run(0).flip(); }, false},
  };
  for (const auto& [name, edit, turns] : cases) {
    SCOPED_TRACE(name);
    house.editInMode(edit);
    if (turns) path->flip();
    EXPECT_EQ(showPath(railing), show(path));
    EXPECT_GE(railing.findRailCurveOverride(line), 0);
  }
}

// Without the branch two of the three paths become one, to which either railing goes.
TEST(RailingSides, StayWhereTheirPathJoinsOneWithoutARailing) {
  int numLeft = 0;
  for (const int deleted : {0, 1, 2}) {
    HouseWithRailings house(lowTurn);
    house.editInMode([&] { addBranch(house); });
    house.edit([&] { house.document.deleteElementAndChildren(house.railing(deleted).getId()); });
    house.editInMode([&] { house.document.deleteElementAndChildren(house.document.all<StairsRun>()[2]->getId()); });
    numLeft += house.railings().count();
    for (const BaseRailing* railing : house.railings())
      EXPECT_EQ(showPath(*railing), showStairsPath(house.stairs(), railing->getRegisteredLocation()));
  }
  EXPECT_EQ(numLeft, 2 + 2 + 1);
}

// One flight, or all of the stairs. The user may have taken one railing away.
TEST(RailingSides, KeepTheirTypesWhenFlightsAreDrawnAgainBeforeTheEditModeEnds) {
  constexpr int all = -1;
  for (const bool isBranched : {false, true})
    for (int bare = -1; bare < (isBranched ? 3 : 2); ++bare)
      for (const int gone : {0, 1, all}) {
        SCOPED_TRACE(testing::PrintToString(std::tuple(isBranched, bare, gone)));
        HouseWithRailings house(lowTurn);
        ADocument& document = house.document;
        if (isBranched) house.editInMode([&] { addBranch(house); });
        house.edit([&] {
          const Arr<BaseRailing*> railings = house.railings();
          for (BaseRailing* railing : railings) giveOwnType(*railing);
          if (bare >= 0) document.deleteElementAndChildren(railings[bare]->getId());
        });
        const auto before = findTypes(house);
        const StairsRun& run = *document.all<StairsRun>()[gone == all ? document.all<StairsRun>().count() - 1 : gone];
        const GLine line = lineOf(run);
        house.editInMode([&] {
          if (gone == all) {
            document.deleteElementsAndChildren(house.stairs().getStairsRunsAndLandings());
            buildFlights(house.stairs(), lowTurn);
          } else {
            document.deleteElementAndChildren(run.getId());
          }
          if (gone != all || isBranched)
            StairsRun::createStraightRun(&document, house.stairsId, &line, StairsRunLocationPathJustification::Center);
        });
        EXPECT_EQ(findTypes(house), before);
      }
}

// Without the landing each flight has two. None goes to a side of the other flight from which the user took his.
TEST(RailingSides, StayOrGoWithAFlightThatStandsApart) {
  for (const int gone : {0, 1})
    for (const int bare : {-1, 0, 1, 2, 3}) {
      SCOPED_TRACE(testing::PrintToString(std::pair(gone, bare)));
      HouseWithRailings house(lowTurn);
      ADocument& document = house.document;
      house.editInMode([&] { document.deleteElementAndChildren(house.landings[0]); });
      house.edit([&] {
        const Arr<BaseRailing*> railings = house.railings();
        for (BaseRailing* railing : railings) giveOwnType(*railing);
        if (bare >= 0) document.deleteElementAndChildren(railings[bare]->getId());
      });
      const auto before = findTypes(house);
      const GLine line = lineOf(house.run(gone));
      house.editInMode([&] {
        document.deleteElementAndChildren(house.runs[gone]);
        StairsRun::createStraightRun(&document, house.stairsId, &line, StairsRunLocationPathJustification::Center);
      });
      EXPECT_EQ(findTypes(house), before);
      document.undo();
      house.editInMode([&] { document.deleteElementAndChildren(house.runs[gone]); });
      for (const auto& [side, type] : findTypes(house)) EXPECT_EQ(before.at(side), type);
    }
}

// Without the landing each flight has two.
TEST(RailingSides, LeaveAFlightToWhichTheUserWantsNone) {
  for (const FlightPlan::Turn turn : {FlightPlan::Straight, FlightPlan::Left, FlightPlan::BackOnTheLeft}) {
    HouseWithRailings house({.turns = {turn}});
    ADocument& document = house.document;
    house.editInMode([&] { document.deleteElementAndChildren(house.landings[0]); });
    const auto heightOf = [](const BaseRailing* railing) { return railing->getOutline(true).getMax().z; };
    const Arr<BaseRailing*> railings = house.railings();
    ASSERT_EQ(railings.count(), 4);
    house.edit(
        [&] { document.deleteElementAndChildren((*std::ranges::min_element(railings, {}, heightOf))->getId()); });
    house.editInMode([&] { document.deleteElementAndChildren(house.runs[1]); });
    EXPECT_EQ(house.railings().count(), 1) << turn;
  }
}

// With a flight its corners are gone. One that is drawn there later has its own.
TEST(RailingSides, AreRoundAtTheCornersThatStayWhenTheStairsIsFlippedAndLosesAFlight) {
  HouseWithRailings house(lowTurn);
  house.editInMode([&] { addBranch(house); });
  const auto showRoundCorners = [&](bool roundsAll = false) {
    std::string corners;
    for (const BaseRailing* railing : house.railings()) {
      auto& rail = *house.document.get<ContinuousRail>(railing->getTopRail());
      for (const auto& [a, b] : findCornersInPlan(rail)) {
        if (roundsAll) {
          setPositionLocked(rail, false);
          ContinuousRailJoinInfoCell::createCellIfNecessary(&rail)->updateJoinInfo(a, b, RailJoinOption::Fillet, 0.2);
        }
        corners += ContinuousRailJoinInfoCell::getCell(&rail)->hasJoinInfo(a, b) ? "round " : "sharp ";
      }
    }
    return corners;
  };
  house.edit([&] { showRoundCorners(true); });
  house.edit([&] { house.stairs().flip(&house.document); });
  EXPECT_EQ(showRoundCorners(), "round round ");
  const StairsRun& branch = *house.document.all<StairsRun>()[2];
  const GLine line = lineOf(branch);
  house.editInMode([&] { house.document.deleteElementAndChildren(branch.getId()); });
  EXPECT_EQ(showRoundCorners(), "sharp round ");
  house.editInMode([&] {
    StairsRun::createStraightRun(&house.document, house.stairsId, &line, StairsRunLocationPathJustification::Center);
  });
  EXPECT_EQ(showRoundCorners(), "sharp round ");
}

TEST(RailingSides, GoAlongAFlightThatIsDrawnElsewhereForGood) {
  HouseWithRailings house(lowStraight);
  const ElementId first = house.railing(0).getId(), second = house.railing(1).getId();
  house.editInMode([&] {
    const GLine aside({0, 10, 0}, {4, 10, 0});
    house.document.deleteElementAndChildren(house.runs[0]);
    StairsRun::createStraightRun(&house.document, house.stairsId, &aside, StairsRunLocationPathJustification::Center);
  });
  const std::string stored = storedForm(house.document);
  house.editInMode([] {});
  EXPECT_EQ(storedForm(house.document), stored);
  EXPECT_EQ(house.railing(0).getId(), first);
  EXPECT_EQ(house.railing(1).getId(), second);
  expectRailingsFollow(house);
}

TEST(RailingSides, StayRoundTheirFlightWhileTheOneBetweenIsGone) {
  HouseWithRailings house({.turns = {FlightPlan::BackOnTheLeft, FlightPlan::Left}, .height = 11.5});
  const auto showAll = [&] { return showPath(house.railing(0)) + " " + showPath(house.railing(1)); };
  house.editInMode([&] { house.document.deleteElementAndChildren(house.runs[1]); });
  ASSERT_EQ(house.railings().count(), 2);
  const std::string before = showAll();
  house.editInMode([] {});
  EXPECT_EQ(showAll(), before);
}

// One flight climbs more than the other.
TEST(RailingSides, StayOnTheirFlightWithoutTheLandingWhenOneOfThemIsDeleted) {
  for (const int deleted : {0, 1, 2, 3}) {
    HouseWithRailings house(lowTurn);
    house.editInMode([&] { house.document.deleteElementAndChildren(house.document.all<StairsLanding>()[0]->getId()); });
    ASSERT_EQ(house.railings().count(), 4);
    house.edit([&] { house.document.deleteElementAndChildren(house.railing(deleted).getId()); });
    const auto showAll = [&] {
      std::string paths;
      for (const BaseRailing* railing : house.railings()) paths += showPath(*railing) + " ";
      return paths;
    };
    const std::string before = showAll();
    house.editInMode([] {});
    EXPECT_EQ(showAll(), before) << deleted;
  }
}

TEST(RailingSides, StayAwayWhereTheUserTookTheOneOnTheCommonPath) {
  for (const bool isSplit : {false, true}) {
    HouseWithRailings house(lowTurn);
    const GLine line = lineOf(house.run(1));
    house.editInMode([&] { house.document.deleteElementAndChildren(house.runs[1]); });
    ASSERT_EQ(house.railings().count(), 1);
    house.edit([&] {
      BaseRailing& railing = house.railing(0);
      if (isSplit)
        EXPECT_EQ(splitElement(railing, {.point = railing.getPath()[0]->evaluate(0.5, true)}), ErrCode::ok);
      else
        house.document.deleteElementAndChildren(railing.getId());
    });
    house.editInMode([&] {
      StairsRun::createStraightRun(&house.document, house.stairsId, &line, StairsRunLocationPathJustification::Center);
    });
    EXPECT_EQ(house.railings().count(), isSplit ? 2 : 0);
  }
}

// While a flight is gone both sides are one path, or one on either side of it.
TEST(RailingSides, NeverLieOverThePiecesOfTheOtherSide) {
  using Turns = std::vector<FlightPlan::Turn>;
  for (const Turns& turns : {Turns{FlightPlan::Straight}, Turns{FlightPlan::Left}, Turns{FlightPlan::BackOnTheLeft},
                             Turns{FlightPlan::Left, FlightPlan::Right}})
    for (const int divided : {0, 1})
      for (int gone = 0; gone <= std::ssize(turns); ++gone) {
        SCOPED_TRACE(testing::PrintToString(std::tuple(turns, divided, gone)));
        HouseWithRailings house({.turns = turns});
        house.edit([&] {
          BaseRailing& railing = house.railing(divided);
          for (const Owner<GCurve>& curve : railing.getPath())
            if (splitElement(railing, {.point = curve->evaluate(0.5, true)}) == ErrCode::ok) break;
        });
        const auto expectOneOnEachEdge = [&] {
          const Arr<int> taken =
              RailingUtils::findPathsWithPieces(house.stairs(), house.stairs().getStairsRailingPaths());
          for (const int location : RailingUtils::getTakenRailingLocations(house.stairs()))
            EXPECT_EQ(std::ranges::count(taken, location), 0) << location;
          EXPECT_EQ(house.railings().count(), 3);
        };
        expectOneOnEachEdge();
        const GLine line = lineOf(house.run(gone));
        house.editInMode([&] { house.document.deleteElementAndChildren(house.runs[gone]); });
        expectOneOnEachEdge();
        house.editInMode([&] {
          StairsRun::createStraightRun(&house.document, house.stairsId, &line,
                                       StairsRunLocationPathJustification::Center);
        });
        expectOneOnEachEdge();
      }
}

TEST(RailingSides, FollowAFlightThatGetsAsWideAsARailingBesideIt) {
  HouseWithRailings house(lowStraight);
  ADocument& document = house.document;
  house.edit([&] {
    const XYZ aside{0, house.run(0).getActualRunWidth() / 2 + 0.5, 0};
    const GLine line = lineOf(house.run(0));
    const CurveLoop path = polyline({line.getEnd(0) + aside, line.getEnd(1) + aside});
    BaseRailing::create(&document, &path, defaultRailingType(document), house.ground)->setHostId(house.stairsId);
  });
  house.editInMode([&] { house.run(0).setActualRunWidth(house.run(0).getActualRunWidth() + 1); });
  EXPECT_EQ(house.stairs().getRegisteredRailings().count(), 2);
}

// The other side stands at a wall.
TEST(RailingSides, StayOnTheirSideWhenTheStairsIsFlipped) {
  using Flip = std::function<void(House&)>;
  const Flip flipStairs = [](House&house) { house.stairs().flip(&house.document); },
             flipRun = [](House&house) { house.run(0).flip(); };
  const struct {
    const char* name;
    FlightPlan plan;
    bool inMode;
    Flip flip;
  } cases[] = {{"L", lowTurn, false, flipStairs},
               {"L in its edit mode", lowTurn, true, flipStairs},
               {"straight by its only run", lowStraight, false, flipRun}};
  for (const auto& [name, plan, inMode, flip] : cases) {
    SCOPED_TRACE(name);
    HouseWithRailings house(plan);
    house.edit([&] { house.document.deleteElementAndChildren(house.railing(1).getId()); });
    const BaseRailing& railing = house.railing(0);
    const ElementId line = giveOwnHeight(house);
    Owner<CurveLoop> path = railing.getPathLoop(false, true);
    path->flip();
    path->move({0, 0, -path->first()->getEnd(0).z});
    const bool wasFlipped = railing.isFlipped();
    if (inMode)
      house.editInMode([&] { flip(house); });
    else
      house.edit([&] { flip(house); });
    EXPECT_EQ(showPath(railing), show(path));
    EXPECT_NE(railing.isFlipped(), wasFlipped);
    EXPECT_GE(railing.findRailCurveOverride(line), 0);
  }
}

}  // namespace
