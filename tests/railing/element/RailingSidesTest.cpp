#include "RailingsOnStairs.h"
#include "TolvaneDB/CopyElements.h"
#include "TolvaneDB/ElementGroup.h"
#include "TolvaneDB/MoveElements.h"
#include "TolvaneDB/ParamBindings.h"
#include "TolvaneDB/UndoStack.h"
#include "Velkin/DBViewPlan.h"
#include "Velkin/IndependentTag.h"
#include "Velkin/SplitHelper.h"
#include "curves/DrawnCurves.h"
#include "frame/BuiltInParameters.h"
#include "railing/element/RailingUtils.h"
#include "railing/rail/ContinuousRailJoinInfo.h"

namespace {

void giveOwnType(BaseRailing& railing) {
  ADocument& document = *railing.getDocument();
  const ElementId type = document.addSymbol(document.get<ElementType>(railing.getTypeId())->createIdenticalSymbol());
  document.get<ElementType>(type)->postDocAdd();
  EXPECT_EQ(railing.changeTypeId(type), ErrCode::ok);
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

TEST(RailingSides, LeaveASideToThePiecesOfOneThatWasSplitWhenAFlightIsDrawnAgain) {
  for (const int split : {0, 1}) {
    HouseWithRailings house(lowTurn);
    const auto showAll = [&] {
      std::multiset<std::string> paths;
      for (const BaseRailing* railing : house.railings()) paths.insert(showPath(*railing));
      return paths;
    };
    house.edit([&] {
      BaseRailing& railing = house.railing(split);
      EXPECT_EQ(splitElement(railing, {.point = railing.getPath()[0]->evaluate(0.5, true)}), ErrCode::ok);
    });
    const std::multiset<std::string> before = showAll();
    EXPECT_EQ(before.size(), 3U);
    const Owner<CurveLoop> path = house.run(1).getStairsPath();
    const double bottom = house.run(1).getBottomElevation();
    const GLine line(atHeight(path->first()->getEnd(0), bottom), atHeight(path->last()->getEnd(1), bottom));
    house.editInMode([&] { house.document.deleteElementAndChildren(house.runs[1]); });
    ASSERT_EQ(house.railings().count(), 3);
    for (const BaseRailing* railing : house.railings())
      for (const BaseRailing* other : house.railings())
        for (const Owner<GCurve>& curve : railing->getPath())
          for (const Owner<GCurve>& along : other->getPath())
            EXPECT_TRUE(railing == other || findDrawnOverlaps(*curve, *along).empty()) << "two stand on one edge";
    EXPECT_EQ(findFaults(house.document), "");
    Trf mirror;
    mirror.setToMirror({0, 7, 0}, {0, 1, 0});
    debugWarnings().clear();
    for (int i = 0; i < 2; ++i) house.edit([&] { transformElements(house.document, {house.stairsId}, mirror); });
    EXPECT_TRUE(debugWarnings().empty());
    house.editInMode([&] {
      StairsRun::createStraightRun(&house.document, house.stairsId, &line, StairsRunLocationPathJustification::Center);
    });
    EXPECT_EQ(showAll(), before);
  }
}

// Between the edits the paths of both sides are one, and the railing that stays is that of either.
TEST(RailingSides, ComeBackAsTheyWereWithTheFlightOrLandingThatIsDrawnAgain) {
  constexpr ElementId mark(ElementParameter::mark);
  const auto describe = [&](const House& house) {
    std::multiset<std::string> texts;
    for (const BaseRailing* railing : house.document.all<BaseRailing>()) {
      std::ostringstream text;
      if (const auto value = railing->getParameterValue(mark)) text << value->asString().utf8() << " ";
      const int path = railing->getRegisteredLocation();
      const bool runsDown =
          path >= 0 && RailingUtils::getRailingPathLocation(house.stairs().getStairsRailingPaths(), path, false);
      text << showPath(*railing) << " " << railing->getTypeId().asInteger64()
           << (railing->isFlipped() == runsDown ? "" : " flipped");
      std::set<std::string> raised;
      for (ElementId line : railing->getSketch()->getAllElements()) {
        const auto& [start, end] = house.document.get<CurveElem>(line)->getGeomCurve()->getEnds();
        RailingHeightCorrectionOption::Enum option;
        RailingSlopeOption::Enum slope;
        double height = 0;
        if (!railing->getRailCurveOverride(line, option, slope, height))
          raised.insert(", " + show(start + end) + " by " + std::to_string(height));
      }
      for (const std::string& part : raised) text << part;
      texts.insert(text.str());
    }
    return texts;
  };
  const auto dress = [&](BaseRailing& railing) {
    ADocument& document = *railing.getDocument();
    addParamBinding(document, railing.getCategoryId(), mark);
    railing.setParameterValue(mark, StringParameterValue("R1"));
    giveOwnType(railing);
    railing.flip();
    double height = 0;
    for (ElementId line : railing.getSketch()->getAllElements())
      railing.setRailCurveOverride(line, RailingHeightCorrectionOption::Custom, RailingSlopeOption::ByHost,
                                   height += 0.1);
  };
  const auto split = [](BaseRailing& railing) {
    EXPECT_EQ(splitElement(railing, {.point = railing.getPath()[0]->evaluate(0.5, true)}), ErrCode::ok);
  };
  const auto remove = [](BaseRailing& railing) { railing.getDocument()->deleteElementAndChildren(railing.getId()); };
  const std::pair<const char*, std::function<void(BaseRailing&)>> gifts[] = {
      {"dressed", dress}, {"split", split}, {"deleted", remove}};
  for (const auto& [name, give] : gifts)
    for (const int which : {0, 1}) {
      SCOPED_TRACE(std::string(name) + " " + std::to_string(which));
      HouseWithRailings house(lowTurn);
      house.edit([&, &give = give] { give(house.railing(which)); });
      const std::multiset<std::string> before = describe(house);
      std::vector<GLine> lines;
      const auto deleteRun = [&](int i) {
        const Owner<CurveLoop> path = house.run(i).getStairsPath();
        const double bottom = house.run(i).getBottomElevation();
        lines.emplace_back(atHeight(path->first()->getEnd(0), bottom), atHeight(path->last()->getEnd(1), bottom));
        house.editInMode([&] { house.document.deleteElementAndChildren(house.runs[i]); });
      };
      const auto drawRun = [&](int i) {
        house.editInMode([&] {
          house.runs[i] = StairsRun::createStraightRun(&house.document, house.stairsId, &lines.back(),
                                                       StairsRunLocationPathJustification::Center)
                              ->getId();
        });
        lines.pop_back();
      };
      for (const int run : {1, 0}) {
        deleteRun(run);
        EXPECT_EQ(house.stairs().getStairsRailingPaths().count(), 1);
        drawRun(run);
        EXPECT_EQ(describe(house), before) << "run " << run;
      }
    }
}

// The railing and its top rail have each a tag, and a view hides them or shows them in another style.
TEST(RailingSides, ComeBackWithWhatNamedThemByTheirIds) {
  for (const int gone : {0, 1}) {
    HouseWithRailings house(lowTurn);
    ADocument& document = house.document;
    const ElementId style = document.all<ElementType>()[0]->getId();
    Arr<ElementId> tags;
    house.edit([&] {
      const ElementId plan = document.addElement(makeOwner<DBViewPlan>(&document, document.all<Level>()[0]->getId()));
      ElementIdSet grouped;
      for (const BaseRailing* railing : house.railings()) {
        giveOwnType(*document.get<BaseRailing>(railing->getId()));
        grouped.insert(railing->getId());
        document.get<DBView>(plan)->setElementHidden(railing->getId(), true);
        document.get<DBView>(plan)->setStyleOverride(railing->getTopRail(), style);
        for (const ElementId named : {railing->getId(), railing->getTopRail()})
          tags.append(document.addElement(makeOwner<IndependentTag>(&document, plan, named, -1, XYZ())));
      }
      ElementGroup::create(&document, grouped);
    });
    const auto describe = [&] {
      const DBView& plan = *document.all<DBViewPlan>()[0];
      std::map<ElementId, std::string> texts;
      for (const BaseRailing* railing : house.railings()) {
        std::ostringstream text;
        text << plan.isElementHidden(railing->getId()) << (plan.getStyleOverride(railing->getTopRail()) == style)
             << railing->isElementGroupMember();
        for (const ElementId id : tags)
          if (const auto* tag = document.get<IndependentTag>(id); tag && !tag->isInvisible())
            text << (tag->getTaggedElementId() == railing->getId()        ? " railing"
                     : tag->getTaggedElementId() == railing->getTopRail() ? " rail"
                                                                          : "");
        texts[railing->getTypeId()] = text.str();
      }
      return texts;
    };
    const auto before = describe();
    EXPECT_EQ(before.begin()->second, "111 railing rail");
    const Owner<CurveLoop> path = house.run(gone).getStairsPath();
    const double bottom = house.run(gone).getBottomElevation();
    const GLine line(atHeight(path->first()->getEnd(0), bottom), atHeight(path->last()->getEnd(1), bottom));
    house.editInMode([&] { document.deleteElementAndChildren(house.runs[gone]); });
    ASSERT_EQ(house.railings().count(), 1);
    EXPECT_EQ(describe().begin()->second, "111 railing rail");
    house.editInMode([&] {
      StairsRun::createStraightRun(&document, house.stairsId, &line, StairsRunLocationPathJustification::Center);
    });
    EXPECT_EQ(describe(), before);
    EXPECT_EQ(findFaults(document), "");
    house.editInMode([&] { document.deleteElementAndChildren(house.runs[1 - gone]); });
    house.edit([&] { document.deleteElementAndChildren(house.railing(0).getId()); });
    EXPECT_TRUE(document.all<IndependentTag>().empty()) << "none returns";
  }
}

// Those of a copy that is made meanwhile. It is grouped only if the group is copied.
TEST(RailingSides, ComeBackInACopyWithoutWhatNamedThoseOfTheOriginal) {
  for (const bool copiesGroup : {false, true}) {
    HouseWithRailings house(lowTurn);
    ADocument& document = house.document;
    ElementId plan, group;
    house.edit([&] {
      plan = document.addElement(makeOwner<DBViewPlan>(&document, house.ground));
      ElementIdSet grouped;
      for (const BaseRailing* railing : house.railings()) {
        grouped.insert(railing->getId());
        document.get<DBView>(plan)->setElementHidden(railing->getId(), true);
      }
      group = ElementGroup::create(&document, grouped)->getId();
    });
    const Owner<CurveLoop> path = house.run(1).getStairsPath();
    const double bottom = house.run(1).getBottomElevation();
    const XYZ way(30, 0, 0), from = atHeight(path->first()->getEnd(0), bottom) + way,
                             to = atHeight(path->last()->getEnd(1), bottom) + way;
    house.editInMode([&] { document.deleteElementAndChildren(house.runs[1]); });
    ElementIdSet copied{house.stairsId};
    if (copiesGroup) copied.insert(group);
    crs::Map<ElementId, ElementId> copies;
    house.edit([&] { EXPECT_EQ(pasteElements(&document, copied, {.origin = way}, copies), ErrCode::ok); });
    house.stairsId = copies[house.stairsId];
    house.editInMode([&] {
      const GLine line(from, to);
      StairsRun::createStraightRun(&document, house.stairsId, &line, StairsRunLocationPathJustification::Center);
    });
    ASSERT_EQ(house.stairs().getRegisteredRailings().count(), 2);
    for (const ElementId id : house.stairs().getRegisteredRailings()) {
      EXPECT_FALSE(document.get<DBView>(plan)->isElementHidden(id));
      const ElementGroup* itsGroup = document.get<BaseRailing>(id)->getElementGroup();
      EXPECT_EQ(itsGroup ? itsGroup->getId() : invalidElementId, copiesGroup ? copies[group] : invalidElementId);
    }
    EXPECT_EQ(findFaults(document), "");
  }
}

// The branch divides the side on which it begins. The user may have taken one railing away.
TEST(RailingSides, ComeBackAsTheyWereWhenABranchedStairsIsDrawnAgain) {
  for (const int bare : {-1, 0, 1, 2})
    for (const std::vector<int>& gone : std::vector<std::vector<int>>{{2}, {0}, {1, 2}, {}}) {
      SCOPED_TRACE(std::to_string(bare) + " " + testing::PrintToString(gone));
      HouseWithRailings house(lowTurn);
      house.editInMode([&] { addBranch(house); });
      house.edit([&] {
        const Arr<BaseRailing*> railings = house.railings();
        for (BaseRailing* railing : railings) giveOwnType(*railing);
        if (bare >= 0) house.document.deleteElementAndChildren(railings[bare]->getId());
      });
      const auto findTypes = [&] {
        std::map<std::string, ElementId> types;
        for (const BaseRailing* railing : house.railings()) types[showPath(*railing)] = railing->getTypeId();
        return types;
      };
      const auto before = findTypes();
      std::vector<std::pair<ElementId, GLine>> runs;
      for (const StairsRun* run : house.document.all<StairsRun>()) {
        const Owner<CurveLoop> path = run->getStairsPath();
        runs.emplace_back(run->getId(), GLine(atHeight(path->first()->getEnd(0), run->getBottomElevation()),
                                              atHeight(path->last()->getEnd(1), run->getBottomElevation())));
      }
      const auto draw = [&](int i) {
        StairsRun::createStraightRun(&house.document, house.stairsId, &runs[static_cast<std::size_t>(i)].second,
                                     StairsRunLocationPathJustification::Center);
      };
      for (const int i : gone)
        house.editInMode([&] { house.document.deleteElementAndChildren(runs[static_cast<std::size_t>(i)].first); });
      if (gone.empty()) {
        house.editInMode([&] {
          house.document.deleteElementsAndChildren(house.stairs().getStairsRunsAndLandings());
          buildFlights(house.stairs(), lowTurn);
        });
        house.editInMode([&] { draw(2); });
      }
      for (const int i : gone) house.editInMode([&] { draw(i); });
      EXPECT_EQ(findTypes(), before);
    }
}

// The flights have railings of their own until the landing is there again, also when the stairs is edited meanwhile.
TEST(RailingSides, WaitForTheLandingBetweenFlightsThatAreEdited) {
  for (const FlightPlan::Turn turn : {FlightPlan::Straight, FlightPlan::Left, FlightPlan::BackOnTheLeft}) {
    HouseWithRailings house({.turns = {turn}, .height = 9.8});
    ADocument& document = house.document;
    house.edit([&] {
      for (BaseRailing* railing : house.railings()) giveOwnType(*railing);
    });
    const auto findTypes = [&] {
      std::map<std::string, ElementId> types;
      for (const BaseRailing* railing : house.railings()) types[showPath(*railing)] = railing->getTypeId();
      return types;
    };
    const auto before = findTypes();
    const Owner<CurveLoop> path = house.run(1).getStairsPath();
    const double bottom = house.run(1).getBottomElevation(), depth = house.stairs().getActualTreadDepth();
    const GLine line(atHeight(path->first()->getEnd(0), bottom), atHeight(path->last()->getEnd(1), bottom));
    for (const ElementId gone : {house.runs[1], house.landings[0]})
      house.editInMode([&] { document.deleteElementAndChildren(gone); });
    house.editInMode([&] {
      constexpr auto centre = StairsRunLocationPathJustification::Center;
      house.runs[1] = StairsRun::createStraightRun(&document, house.stairsId, &line, centre)->getId();
    });
    for (const double tried : {1.1 * depth, depth}) house.edit([&] { house.stairs().setActualTreadDepth(tried); });
    house.editInMode([&] { StairsLanding::createAutomaticLanding(&document, house.runs[0], house.runs[1]); });
    EXPECT_EQ(findTypes(), before) << turn;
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

// On a stairs that was flipped, where the sketch of a new railing begins at the other end.
TEST(RailingSides, AreRoundAtTheSameCornersWhenTheyComeBack) {
  HouseWithRailings house(lowTurn);
  house.editInMode([&] { addBranch(house); });
  const auto describe = [&](bool roundsThem) {
    std::map<std::string, int> numRounded;
    for (const BaseRailing* railing : house.railings()) {
      auto& rail = *house.document.get<ContinuousRail>(railing->getTopRail());
      for (const auto& [a, b] : findCornersInPlan(rail)) {
        if (roundsThem) {
          setPositionLocked(rail, false);
          ContinuousRailJoinInfoCell::createCellIfNecessary(&rail)->updateJoinInfo(a, b, RailJoinOption::Fillet, 0.2);
        }
        numRounded[showPath(*railing)] += ContinuousRailJoinInfoCell::getCell(&rail)->hasJoinInfo(a, b);
      }
    }
    return numRounded;
  };
  house.edit([&] { describe(true); });
  house.edit([&] { house.stairs().flip(&house.document); });
  const auto before = describe(false);
  EXPECT_EQ(before.size(), 2U);
  const StairsRun& branch = *house.document.all<StairsRun>()[2];
  const Owner<CurveLoop> path = branch.getStairsPath();
  const double bottom = branch.getBottomElevation();
  const GLine line(atHeight(path->first()->getEnd(0), bottom), atHeight(path->last()->getEnd(1), bottom));
  house.editInMode([&] { house.document.deleteElementAndChildren(branch.getId()); });
  EXPECT_NE(describe(false), before);
  house.editInMode([&] {
    StairsRun::createStraightRun(&house.document, house.stairsId, &line, StairsRunLocationPathJustification::Center);
  });
  EXPECT_EQ(describe(false), before);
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

TEST(RailingSides, KeepTheirOrderWhenAStairsWithoutOneFlightIsDrawnAnewAsAWhole) {
  for (const FlightPlan& plan : {lowTurn, FlightPlan{.turns = {FlightPlan::Left, FlightPlan::Right}, .height = 6}})
    for (int gone = 0; gone <= static_cast<int>(plan.turns.size()); ++gone) {
      HouseWithRailings house(plan);
      house.edit([&] {
        for (BaseRailing* railing : house.railings()) giveOwnType(*railing);
      });
      const auto findTypes = [&] {
        std::map<std::string, ElementId> types;
        for (const BaseRailing* railing : house.railings()) types[showPath(*railing)] = railing->getTypeId();
        return types;
      };
      const auto before = findTypes();
      house.editInMode([&] { house.document.deleteElementAndChildren(house.runs[gone]); });
      for (const double aside : {40, 0})
        house.editInMode([&] {
          ElementIdSet old;
          for (const auto* part : house.document.all<StairsRunAndLanding>()) old.insert(part->getId());
          house.document.deleteElementsAndChildren(old);
          FlightPlan there = plan;
          there.start = {0, aside, 0};
          buildFlights(house.stairs(), there);
        });
      EXPECT_EQ(findTypes(), before) << plan.turns.size() << gone;
    }
}

TEST(RailingSides, WaitWhileTheirFlightStandsApartFromTheLanding) {
  for (const int which : {0, 1}) {
    HouseWithRailings house(lowTurn);
    house.edit([&] { giveOwnType(house.railing(which)); });
    const auto showAll = [&] {
      std::set<std::string> railings;
      for (const BaseRailing* railing : house.railings())
        railings.insert(showPath(*railing) + " " + std::to_string(railing->getTypeId().asInteger64()));
      return railings;
    };
    const std::set<std::string> before = showAll();
    const Owner<CurveLoop> path = house.run(1).getStairsPath();
    const double bottom = house.run(1).getBottomElevation();
    const auto deleteUpper = [&] { house.document.deleteElementAndChildren(house.runs[1]); };
    const auto drawUpper = [&](double aside) {
      const GLine line(atHeight(path->first()->getEnd(0), bottom) + XYZ(aside, 0, 0),
                       atHeight(path->last()->getEnd(1), bottom) + XYZ(aside, 0, 0));
      house.runs[1] = StairsRun::createStraightRun(&house.document, house.stairsId, &line,
                                                   StairsRunLocationPathJustification::Center)
                          ->getId();
    };
    house.editInMode([&] {
      deleteUpper();
      drawUpper(20);
    });
    expectRailingsFollow(house);
    house.editInMode(deleteUpper);
    house.editInMode([&] { drawUpper(0); });
    EXPECT_EQ(showAll(), before);
  }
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
    const Owner<CurveLoop> path = house.run(1).getStairsPath();
    const double bottom = house.run(1).getBottomElevation();
    const GLine line(atHeight(path->first()->getEnd(0), bottom), atHeight(path->last()->getEnd(1), bottom));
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

// One side stands at a wall, or has a railing of another type.
TEST(RailingSides, ComeBackAsTheyWereWhenALandingAtTheTopOfAFlightIsGoneOrLeadsOn) {
  for (const int which : {0, 1})
    for (const bool isWall : {false, true}) {
      HouseWithRailings house(lowStraight);
      house.edit([&] {
        BaseRailing& railing = house.railing(which);
        isWall ? house.document.deleteElementAndChildren(railing.getId()) : giveOwnType(railing);
      });
      const auto showAll = [&] {
        std::map<ElementId, XYZ> startsOfTypes;
        for (const BaseRailing* railing : house.railings()) {
          const auto [low, high] = railing->getPath()[0]->getEnds();
          startsOfTypes[railing->getTypeId()] = low.x < high.x ? low : railing->getPath().back()->getEnd(1);
        }
        return startsOfTypes;
      };
      const auto before = showAll();
      const XYZ top = atHeight(house.run(0).getStairsPath()->last()->getEnd(1), house.run(0).getTopElevation());
      const double side = house.run(0).getActualRunWidth() / 2;
      ElementId landing;
      house.editInMode([&] {
        const CurveLoop outline =
            closedPolyline({{top.x, -side, 0}, {top.x + 4, -side, 0}, {top.x + 4, side, 0}, {top.x, side, 0}});
        landing = StairsLanding::createSketchedLanding(&house.document, house.stairsId, &outline,
                                                       house.run(0).getRelativeTopElevation())
                      ->getId();
      });
      EXPECT_EQ(house.railings().count(), 1);
      const std::size_t withLanding = house.document.undoStack().numEntries();
      house.editInMode([&] { house.document.deleteElementAndChildren(landing); });
      EXPECT_EQ(showAll(), before);
      const auto undo = [&] {
        while (house.document.undoStack().numEntries() > withLanding) house.document.undo();
      };
      undo();
      house.edit([&] {
        house.document.deleteElementAndChildren(house.railing(0).getId());
        BaseRailing::create(&house.document, house.stairsId, defaultRailingType(house.document),
                            RailingPlacementPosition::Treads);
      });
      house.editInMode([&] { house.document.deleteElementAndChildren(landing); });
      EXPECT_EQ(house.railings().count(), 2) << "the new one went round the landing";
      undo();
      house.editInMode([&] {
        const GLine further({top.x + 4, 0, top.z}, {top.x + 6, 0, top.z});
        StairsRun::createStraightRun(&house.document, house.stairsId, &further,
                                     StairsRunLocationPathJustification::Center);
      });
      EXPECT_EQ(showAll(), before);
    }
}

// The other side stands at a wall.
TEST(RailingSides, GoRoundALandingWithWhichAStairsIsDrawnAnewAndBackToTheirSide) {
  for (const int wall : {0, 1}) {
    HouseWithRailings house(lowStraight);
    house.edit([&] { house.document.deleteElementAndChildren(house.railing(wall).getId()); });
    const std::string before = showPath(house.railing(0));
    const double length = house.run(0).getActualNumberOfTreads() * house.run(0).getActualTreadDepth();
    const auto drawAnew = [&](double aside, bool withLanding) {
      house.editInMode([&] {
        house.document.deleteElementsAndChildren(house.stairs().getStairsRunsAndLandings());
        const GLine path({0, aside, 0}, {length, aside, 0});
        const StairsRun& run = *StairsRun::createStraightRun(&house.document, house.stairsId, &path,
                                                             StairsRunLocationPathJustification::Center);
        const double x = length, side = run.getActualRunWidth() / 2;
        const CurveLoop outline = closedPolyline(
            {{x, aside - side, 0}, {x + 4, aside - side, 0}, {x + 4, aside + side, 0}, {x, aside + side, 0}});
        if (withLanding)
          StairsLanding::createSketchedLanding(&house.document, house.stairsId, &outline,
                                               run.getRelativeTopElevation());
      });
    };
    drawAnew(20, true);
    ASSERT_EQ(house.railings().count(), 1);
    expectRailingsFollow(house);
    drawAnew(0, false);
    ASSERT_EQ(house.railings().count(), 1);
    EXPECT_EQ(showPath(house.railing(0)), before);
  }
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
