// Members of every shape, and with what stands on them.
#include "Lumora/Annotations.h"
#include "Lumora/Pick.h"
#include "Sorvik/FamilyInstance.h"
#include "TolvaneDB/ADocWarnings.h"
#include "TolvaneDB/CopyElements.h"
#include "TolvaneDB/Deletion.h"
#include "TolvaneDB/GroupHelper.h"
#include "TolvaneDBCore/DLLAccess_AscendraDB.h"
#include "Tower.h"
#include "Velkin/DBView3d.h"
#include "Velkin/PasteToLevel.h"
#include "curves/CurveArrays.h"
#include "fixtures/Drawings.h"
#include "fixtures/Loops.h"
#include "fixtures/RailingFamilies.h"
#include "fixtures/Railings.h"
#include "fixtures/ShapedRuns.h"
#include "railing/rail/ContinuousRail.h"
#include "railing/type/BaseRailingAttr.h"
#include "railing/type/HandRailType.h"
#include "stairs/component/AscendraBasicWarning.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/multistory/MultistoryStairsMembership.h"
#include "stairs/run/winder/StairsWinderRunCell.h"

class ShapedMembers : public ShapedRunsTest {
 protected:
  ShapedMembers() { dropSupports(); }

  // With a landing and a straight run up to the top.
  void continueAfter(const StairsRun& lower) {
    const ElementId lowerId = lower.getId(), upperId = addRunAfter(lower, 3, 9).getId();
    edit([&] { StairsLanding::createAutomaticLanding(&document, lowerId, upperId); });
  }

  // The stairs has 20 risers; the storeys above it take 24 and 17.
  void expectFitted() {
    scope->commit();
    ElementIdSet levels;
    MultistoryStairs* multistory = nullptr;
    edit([&] {
      for (double z : {22., 30.5}) levels.insert(document.addElement(makeOwner<Level>(&document, z)));
      multistory = MultistoryStairs::create(stairs);
      multistory->connectLevels(levels);
    });
    ASSERT_FALSE(HasFailure());
    Arr<int> counts;
    for (const StairsElement* member : multistory->getAllStairs()) {
      EXPECT_TRUE(member->areComponentsExpandedBetweenElevationRange());
      EXPECT_TRUE(member->allComponentsJoined());
      EXPECT_EQ(member->getStairsLandings().count(), stairs->getStairsLandings().count());
      counts.append(0);
      for (ElementId id : member->getStairsRuns())
        counts.back() += int(riserEndsOf(*document.get<StairsRun>(id)).size());
    }
    EXPECT_EQ(counts, (Arr<int>{20, 24, 17}));
    EXPECT_EQ(findFaults(document), "");
  }

  void expectToComeBack(double triedDepth = 1.2) {
    scope->commit();
    MultistoryStairs* multistory = nullptr;
    const ElementId top = stairs->getTopLevelId();
    edit([&] { multistory = MultistoryStairs::create(stairs); });
    const std::string before = describe(*stairs);
    for (const double z : {11.15, 8.85}) {
      for (const auto& [height, depth] : {std::pair{z, 1.}, {z, triedDepth}, {10., triedDepth}, {10., 1.}}) {
        edit([&] { document.get<Level>(top)->setElevation(height); });
        edit([&] { multistory->setActualTreadDepth(depth); });
      }
      EXPECT_EQ(describe(*stairs), before) << z;
    }
  }
};

TEST_F(ShapedMembers, SpiralTurnsFurther) {
  addSpiral(5, -19 * 2 * std::asin(0.1));
  expectFitted();
}

TEST_F(ShapedMembers, WinderChangesBothLegs) {
  addWinder(20, 2, true);
  expectFitted();
}

TEST_F(ShapedMembers, AFlightWhoseStoreyAndTreadsAreTriedOutComesBackToItsPlace) {
  addRun({0, 0, 0}, {19, 0, 0});
  edit([&] {
    CurveLoop outline = polyline({{19, -1.5, 0}, {23, -1.5, 0}, {23, 1.5, 0}, {19, 1.5, 0}, {19, -1.5, 0}});
    outline.setIsOpen(false);
    StairsLanding::createSketchedLanding(&document, stairs->getId(), &outline, 10);
  });
  expectToComeBack();
}

TEST_F(ShapedMembers, AWinderWhoseStoreyAndTreadsAreTriedOutComesBackToItsPlace) {
  addWinder(20, 2, true);
  expectToComeBack();
}

// Its storey takes up the two risers in its offsets.
TEST_F(ShapedMembers, ADrawnFlightWithoutItsOuterRisersComesBackToItsHeight) {
  StairsRun& run = addRun({0, 0, 0}, {19, 0, 0});
  edit([&] { run.setBeginWithRiser(false); });
  edit([&] { run.setEndWithRiser(false); });
  edit([&] { run.convertToSketched(&document); });
  expectToComeBack();
}

TEST_F(ShapedMembers, AWinderWithShortLegsComesBackToThem) {
  StairsRun& run = addWinder(20, 3, true, StairsWinderStyle::SinglePoint);
  edit([&] {
    StairsWinderPattern& pattern = *run.getWinderRunCellFW()->getWinderPatternForWrite();
    pattern.setNumberOfStraightStepsAtBegin(&run, 4);
    pattern.setNumberOfStraightStepsAtEnd(&run, 4);
  });
  expectToComeBack(1);  // deeper treads leave no room for the straight steps
}

// The treads in its corners need more room than the fewest that a leg keeps.
TEST_F(ShapedMembers, AWideWinderGivesUpRisersOnTheLegThatHasRoom) {
  StairsRun& run = addWinder(20, 3, true);
  for (const double width : {3.5, 4., 4.5, 5., 5.5})
    edit([&] {
      run.setActualRunWidthForAPI(width);
      run.createWinderLocationPath(run.getRunHeight(), {}, false, true);
    });
  edit([&] {
    OwnerArr<GCurve> legs = copyCurves(run.getWinderRunCell()->getLocationPath());
    as<GLine>(legs.front().get())->extendEnd(0, 1);
    as<GLine>(legs.back().get())->extendEnd(1, -1);
    run.resetWinderLocationPath(legs);
  });
  scope->commit();
  edit([&] { MultistoryStairs::create(stairs); });
  const ElementId top = stairs->getTopLevelId();
  const std::string before = describe(*stairs);
  const struct {
    double height;
    int numRisers;
    bool fits;
  } cases[] = {{9.4, 19, true}, {8.9, 18, true}, {8.4, 18, false}};
  for (const auto& [height, numRisers, fits] : cases) {
    edit([&] { document.get<Level>(top)->setElevation(height); });
    EXPECT_EQ(run.getActualNumberOfRisers(), numRisers) << height;
    EXPECT_EQ(stairs->areComponentsExpandedBetweenElevationRange(), fits) << height;
    edit([&] { document.get<Level>(top)->setElevation(10); });
    EXPECT_EQ(describe(*stairs), before) << height;
  }
}

TEST_F(ShapedMembers, TheLowestSpiralGrowsAtItsFoot) {
  continueAfter(addSpiral(5, -9 * 2 * std::asin(0.1)));
  expectFitted();
}

TEST_F(ShapedMembers, TheLowestWinderGrowsAtItsFoot) {
  continueAfter(addWinder(10, 2, true));
  expectFitted();
}

TEST_F(ShapedMembers, ARunThatCannotChangeLeavesItToTheOther) {
  StairsRun& lower = addRun({0, 0, 0}, {9, 0, 0});
  const ElementId lowerId = lower.getId();
  continueAfter(lower);
  edit([&] { document.get<StairsRun>(lowerId)->convertToSketched(&document); });
  expectFitted();
}

// Both lead from the floor to the landing at the top.
TEST_F(ShapedMembers, FlightsThatEndOnOneLandingChangeTogetherOrNotAtAll) {
  const Arr<ElementId> flights{addRun({0, 0, 0}, {19, 0, 0}).getId(), addRun({42, 0, 0}, {23, 0, 0}).getId()};
  const CurveLoop landing = closedPolyline({{19, -1.5, 0}, {23, -1.5, 0}, {23, 1.5, 0}, {19, 1.5, 0}});
  edit([&] { StairsLanding::createSketchedLanding(&document, stairs->getId(), &landing, 10); });
  scope->commit();
  edit([&] { MultistoryStairs::create(stairs); });
  const auto raiseTop = [&](double z) {
    edit([&] { document.get<Level>(stairs->getTopLevelId())->setElevation(z); });
    Arr<int> numRisers;
    for (ElementId id : flights) numRisers.append(document.get<StairsRun>(id)->getActualNumberOfRisers());
    return numRisers;
  };
  const auto showFlights = [&] {
    const std::string text = describe(*stairs);
    return text.substr(text.find('\n'));  // after the height
  };
  const std::string before = showFlights();
  for (const int count : {6, 3, 20}) EXPECT_EQ(raiseTop(count * 0.5), (Arr<int>{count, count}));
  EXPECT_EQ(showFlights(), before);

  scope = std::make_unique<StairsEditScope>(&document, "drawn");
  scope->start(stairs->getId());
  edit([&] { document.get<StairsRun>(flights[1])->convertToSketched(&document); });
  scope->commit();
  for (const double z : {11., 9., 10.}) {
    raiseTop(z);
    EXPECT_EQ(showFlights(), before) << z;
  }
}

// Flights from their foot to their head, and drawn landings from corner to corner.
struct Branches {
  const char* name;
  std::vector<std::array<XYZ, 2>> flights, landings;
  Arr<int> inLowStorey;                         // risers of each flight where six would do
  std::vector<std::array<int, 2>> joined = {};  // flights between which the system lays out a landing
};

class BranchingMembers : public ShapedMembers, public testing::WithParamInterface<Branches> {};

TEST_P(BranchingMembers, KeepTheirFlightsThroughOtherHeights) {
  Arr<ElementId> flights;
  for (const auto& [foot, head] : GetParam().flights) flights.append(addRun(foot, head).getId());
  edit([&] {
    for (const auto& [from, to] : GetParam().landings) {
      const CurveLoop outline =
          closedPolyline({{from.x, from.y, 0}, {to.x, from.y, 0}, {to.x, to.y, 0}, {from.x, to.y, 0}});
      StairsLanding::createSketchedLanding(&document, stairs->getId(), &outline, from.z);
    }
  });
  for (const auto& [a, b] : GetParam().joined)
    edit([&] { StairsLanding::createAutomaticLanding(&document, flights[a], flights[b]); });
  scope->commit();
  edit([&] { MultistoryStairs::create(stairs); });
  const std::string before = describe(*stairs);
  for (const double z : {3., 1., 4., 13.}) {
    for (const double height : {z, 10.}) {
      edit([&] { document.get<Level>(stairs->getTopLevelId())->setElevation(height); });
      Arr<int> counts;
      for (ElementId id : flights) counts.append(document.get<StairsRun>(id)->getActualNumberOfRisers());
      if (height == 3) EXPECT_EQ(counts, GetParam().inLowStorey);
    }
    EXPECT_EQ(describe(*stairs), before) << z;
  }
  EXPECT_EQ(findFaults(document), "");
}

INSTANTIATE_TEST_SUITE_P(
    , BranchingMembers,
    testing::Values(
        Branches{"AShortFlightAbove",
                 {{{{0, 0, 0}, {8, 0, 0}}}, {{{12, 0, 4.5}, {22, 0, 4.5}}}, {{{10, -1.5, 4.5}, {10, -4.5, 4.5}}}},
                 {{{{8, -1.5, 4.5}, {12, 1.5, 0}}}},
                 {2, 5, 4}},
        Branches{"AShortFlightBelow",
                 {{{{0, 0, 0}, {8, 0, 0}}}, {{{10, -4.5, 2.5}, {10, -1.5, 2.5}}}, {{{12, 0, 4.5}, {22, 0, 4.5}}}},
                 {{{{8, -1.5, 4.5}, {12, 1.5, 0}}}},
                 {5, 4, 2}},
        Branches{"AShortFlightAlone", {{{{0, 0, 0}, {19, 0, 0}}}, {{{0, 9, 0}, {5, 9, 0}}}}, {}, {7, 6}},
        Branches{"OneFlightBesideTwo",
                 {{{{0, 9, 0}, {19, 9, 0}}}, {{{0, 0, 0}, {9, 0, 0}}}, {{{12, 0, 5}, {21, 0, 5}}}},
                 {{{{9, -1.5, 5}, {12, 1.5, 0}}}},
                 {6, 3, 3}},
        Branches{"OneFlightAndTwoToOneLanding",
                 {{{{0, 0, 0}, {19, 0, 0}}}, {{{42, 0, 0}, {36, 0, 0}}}, {{{34, 0, 3.5}, {22, 0, 3.5}}}},
                 {{{{19, -1.5, 10}, {22, 1.5, 0}}}, {{{34, -1.5, 3.5}, {36, 1.5, 0}}}},
                 {15, 2, 13}},
        Branches{"TwoFlightsToAGallery",
                 {{{{0, 0, 0}, {7, 0, 0}}}, {{{7, 4, 4}, {-4, 4, 4}}}, {{{7, -4, 4}, {-4, -4, 4}}}},
                 {{{{7, -5.5, 4}, {11, 5.5, 0}}}, {{{-8, -5.5, 10}, {-4, 5.5, 0}}}},
                 {2, 12, 12}},
        Branches{"TwoFlightsToABridge", {{{{0, 0, 0}, {19, 0, 0}}}, {{{42, 0, 0}, {23, 0, 0}}}}, {}, {6, 6}, {{0, 1}}},
        Branches{"FourFlightsToABridge",
                 {{{{0, 0, 0}, {9, 0, 0}}},
                  {{{12, 0, 5}, {21, 0, 5}}},
                  {{{48, 0, 0}, {39, 0, 0}}},
                  {{{36, 0, 5}, {27, 0, 5}}}},
                 {},
                 {3, 3, 3, 3},
                 {{0, 1}, {2, 3}, {1, 3}}},
        Branches{"OneFlightAndTwoToABridge",
                 {{{{0, 0, 0}, {19, 0, 0}}}, {{{42, 0, 0}, {36, 0, 0}}}, {{{34, 0, 3.5}, {22, 0, 3.5}}}},
                 {},
                 {6, 2, 4},
                 {{1, 2}, {0, 2}}}),
    [](const auto& info) { return std::string(info.param.name); });

TEST_F(ShapedMembers, ShortRunLeavesTheLossToTheOther) {
  const ElementId lower = addRun({0, 0, 0}, {1, 0, 0}).getId(), upper = addRun({5, 0, 1}, {22, 0, 1}).getId();
  edit([&] { StairsLanding::createAutomaticLanding(&document, lower, upper); });
  expectFitted();
}

TEST_F(ShapedMembers, OfThreeFlightsTheMiddleOneKeepsItsRisers) {
  const ElementId lower = addRun({0, 0, 0}, {5, 0, 0}).getId(), middle = addRun({8, 0, 3}, {13, 0, 3}).getId(),
                  upper = addRun({16, 0, 6}, {23, 0, 6}).getId();
  edit([&] {
    StairsLanding::createAutomaticLanding(&document, lower, middle);
    StairsLanding::createAutomaticLanding(&document, middle, upper);
  });
  expectFitted();
  Arr<int> numRisers;
  for (const StairsRun* run : document.all<StairsRun>()) numRisers.append(run->getActualNumberOfRisers());
  EXPECT_EQ(numRisers, (Arr<int>{6, 6, 8, 8, 6, 10, 4, 6, 7}));
}

// The flights have more risers than half a storey needs.
TEST_F(ShapedMembers, StackedFlightsFillAStoreyThatWasDividedForAWhile) {
  Arr<ElementId> flights;
  for (const double z : {0., 2.5, 5., 7.5}) {
    const bool isBack = std::fmod(z, 5) > 0;
    flights.append(addRun({isBack ? 4. : 0, isBack ? 3. : 0, z}, {isBack ? 0 : 4., isBack ? 3. : 0, z}).getId());
  }
  edit([&] {
    for (int i = 1; i < flights.count(); ++i)
      StairsLanding::createAutomaticLanding(&document, flights[i - 1], flights[i]);
  });
  scope->commit();
  MultistoryStairs* multistory = nullptr;
  ElementId divider;
  edit([&] {
    multistory = MultistoryStairs::create(stairs);
    multistory->connectLevels({document.addElement(makeOwner<Level>(&document, 19.2))});
  });
  const std::string before = showMembers(*multistory);
  edit([&] { multistory->connectLevels({divider = document.addElement(makeOwner<Level>(&document, 14.6))}); });
  edit([&] { document.deleteElementAndChildren(divider); });
  EXPECT_EQ(showMembers(*multistory), before + "*");
}

TEST(MultistoryMembers, FlightsThatCannotGiveUpEnoughRisersWarn) {
  Tower tower({4.5}, {.turns = {FlightPlan::BackOnTheLeft}, .height = 4});
  EXPECT_EQ(tower.members(), "0-4/7, 4-6/4");  // two risers are left of each
  const AscendraBasicWarning missesItsTop(tower.on(4).getId(), AscendraBasicWarning::TopEndExceedsOrNotReach);
  EXPECT_TRUE(ADocWarnings::get(&tower.document)->getKept().contains(missesItsTop));
  tower.change([&] {
    for (const double z : {4.5, 4., 0.}) tower.level(tower.at(z)).setElevation(z + 1);
  });
  EXPECT_EQ(tower.members(), "1-5/7, 5-7/4");  // pinned as before
}

TEST_F(ShapedMembers, SketchedLandingsRiseAndMoveWithTheirRuns) {
  const ElementId lower = addRun({0, 0, 0}, {9, 0, 0}).getId(), upper = addRun({13, 0, 5}, {22, 0, 5}).getId();
  ElementId middle;
  edit([&] { middle = StairsLanding::createAutomaticLanding(&document, lower, upper).front(); });
  edit([&] { document.get<StairsLanding>(middle)->convertToSketched(&document); });
  edit([&] {
    CurveLoop outline = polyline({{22, -1.5, 0}, {26, -1.5, 0}, {26, 1.5, 0}, {22, 1.5, 0}, {22, -1.5, 0}});
    outline.setIsOpen(false);
    StairsLanding::createSketchedLanding(&document, stairs->getId(), &outline, 10);
  });
  ASSERT_TRUE(stairs->allComponentsJoined());
  expectFitted();
}

TEST(MultistoryMembers, EditOfAMemberShowsOnAllItsStoreys) {
  Tower tower({20, 30, 42}, {.getsRailings = true});
  StairsEditScope scope(&tower.document, "wider");
  scope.start(tower.stairsId);
  tower.change([&] { tower.run(0).setActualRunWidth(6); });
  scope.commit();
  EXPECT_EQ(tower.members(), "0-10/18 +10 +20, 30-42/22");
  EXPECT_EQ(tower.document.all<BaseRailing>().count(), 4);
  EXPECT_LT(tower.document.get<StairsRun>(tower.on(30).getStairsRuns()[0])->getActualRunWidth(), 6);
  const DLLAccess_AscendraDB& service = *DLLAccess_AscendraDB::getInstance();
  EXPECT_FALSE(service.canDeleteStairs(&tower.document, tower.stairsId));
  EXPECT_TRUE(service.canDeleteStairs(&tower.document, tower.on(30).getId()));
  tower.change([&] { EXPECT_FALSE(deletePicks(tower.document, {Pick(tower.stairsId)}, nullptr)); });
  tower.change([&] {
    AString message;
    EXPECT_TRUE(deletePicks(tower.document, {Pick(tower.ground)}, &message));
    EXPECT_FALSE(message.isEmpty()) << "the stairs goes from all its storeys";
  });
  tower.document.undo();
  const Pick whole(tower.multistoryId), standard(tower.stairsId), other(tower.on(30).getId());
  for (const Arr<Pick>& picks : {Arr<Pick>{whole}, {standard, other}, {standard, other, whole}}) {
    tower.change([&] { EXPECT_TRUE(deletePicks(tower.document, picks, nullptr)); });
    EXPECT_TRUE(tower.document.all<StairsElement>().empty() && tower.document.all<BaseRailing>().empty());
    EXPECT_FALSE(tower.document.getElement(tower.multistoryId));
    tower.document.undo();
  }
}

TEST(MultistoryMembers, WhatIsPastedIntoAnEditedMemberBelongsToTheWhole) {
  Tower tower({20});
  ADocument& document = tower.document;
  StairsEditScope scope(&document, "copy");
  scope.start(tower.stairsId);
  Trf shift;
  shift.setToTranslation({30, 0, 0});
  crs::Map<ElementId, ElementId> newIds;
  tower.change([&] { EXPECT_EQ(pasteElements(&document, {tower.runs[0]}, shift, newIds), 0); });
  scope.commit();
  const auto* copy = document.get<StairsRun>(newIds[tower.runs[0]]);
  ASSERT_TRUE(copy);
  EXPECT_TRUE(MultistoryStairsMembership::isAMember(copy));
  EXPECT_FALSE(copy->getStringerArr().empty());
  for (ElementId support : copy->getStringerArr())
    EXPECT_TRUE(MultistoryStairsMembership::isAMember(document.getElement(support)));
}

TEST(MultistoryMembers, HandRailsKeepTheirSupports) {
  Tower tower({20, 32}, {.getsRailings = true});
  ADocument& document = tower.document;
  // Each rail has three, along the lowest flight that its stairs has.
  const auto expectSupports = [&] {
    for (const BaseRailing* railing : document.all<BaseRailing>()) {
      ASSERT_EQ(railing->getHandRails().count(), 1);
      const auto& rail = *document.get<ContinuousRail>(railing->getHandRails()[0]);
      ASSERT_EQ(rail.getValidSupportIds().count(), 3);
      const StairsElement& stairs = *railing->getHostingStairsElement();
      const double firstNosing = stairs.getStairsBottomElevation() + stairs.getActualRiserHeight();
      EXPECT_NEAR(rail.getSupportAtSubelementKey(1)->getTrf().origin.z,
                  (firstNosing + stairs.getStairsTopElevation()) / 2 + 2.5 - 0.15, 1e-9);
    }
  };
  tower.change([&] {
    HandRailType::Supports supports{.number = 3, .layout = RailSupportsLayout::FixedNumber};
    supports.typeId = addBarSymbol(document, FamilySymbol::railSupportCategory, "bracket");
    const HandRailType* type =
        HandRailType::create(&document, {.profileId = addRailProfile(document, "bar", 0.2)}, 2.5, supports);
    auto& railingType = *document.get<BaseRailingAttr>(defaultRailingType(document));
    railingType.setPrimaryHandRailTypeId(type->getId());
    railingType.setPrimaryHandRailPosition(HandRailPosition::Right);
  });
  expectSupports();
  tower.connect({46});
  expectSupports();
  tower.change([&] { tower.multistory().unpin(tower.at(10)); });
  expectSupports();
  tower.change([&] { tower.multistory().pin(tower.at(10)); });
  expectSupports();
  tower.change([&] { tower.level(tower.at(46)).setElevation(50); });
  expectSupports();
}

TEST(MultistoryMembers, HaveTheOutlineThatALoadGivesThem) {
  House house({});
  const GLine apart({0, 9, 0}, {3, 9, 0});
  house.edit([&] {
    constexpr auto centre = StairsRunLocationPathJustification::Center;
    StairsRun::createStraightRun(&house.document, house.stairsId, &apart, centre);
    StairsRun::createSpiralRun(&house.document, house.stairsId, {0, 30, 0}, 5, 0, 0.5, false, centre);
  });
  house.scope->commit();
  house.edit([&] { MultistoryStairs::create(&house.stairs()); });
  const auto loaded = ADocument::fromBytes(house.document.toBytes());
  const auto outline = [&](const ADocument& document) {
    std::string text;
    for (const Owner<CurveLoop>& loop : document.get<StairsElement>(house.stairsId)->getStairsBndryCurves2d())
      text += show(loop) + "\n";
    for (const Owner<GPoint>& point : document.all<StairsRun>().back()->getPoints()) text += show(point->position);
    return text;
  };
  EXPECT_EQ(outline(*loaded), outline(house.document));
}

TEST(MultistoryMembers, AreFramedTogetherInEachView) {
  Tower tower({22});
  ElementId overview;
  tower.change([&] { overview = tower.document.addElement(makeOwner<DBView3d>(&tower.document)); });
  const Outline members = tower.multistory().getGRep()->getBBox();
  EXPECT_NEAR(members.getMax().z, 22, 1);
  for (const auto& [view, numLines] : {std::pair<const DBView*, int>(&addPlan(tower.document, tower.upper), 4),
                                       {tower.document.get<DBView>(overview), 12}}) {
    const Owner<GRep> picture = view->draw();
    Outline frame;
    int count = 0;
    for (int i = 0; i < picture->numSubNodes(); ++i)
      if (const auto* own = as<GRep>(picture->getSubNode(i)); own && own->getElementId() == tower.multistoryId)
        for (int k = 0; k < own->numSubNodes(); ++k)
          if (const auto* line = as<GLine>(own->getSubNode(k))) {
            ++count;
            frame.grow(line->getEnd(0));
            frame.grow(line->getEnd(1));
          }
    EXPECT_EQ(count, numLines);
    EXPECT_LT(frame.getMin().x, members.getMin().x);
    EXPECT_GT(frame.getMax().y, members.getMax().y);
  }
}

TEST(MultistoryMembers, AnEmptyStoreyStaysEmptyInAPastedCopy) {
  Tower tower({22, 32});
  ADocument& document = tower.document;
  tower.change([&] { document.deleteElementAndChildren(tower.on(10).getId()); });
  crs::Map<ElementId, ElementId> copies;
  tower.change([&] {
    for (double z : {100, 110, 122, 132}) document.addElement(makeOwner<Level>(&document, z));
    EXPECT_EQ(pasteElementsToLevel(&document, {tower.multistoryId}, tower.ground, tower.at(100), copies), ErrCode::ok);
  });
  const MultistoryStairs& copy = *document.get<MultistoryStairs>(copies[tower.multistoryId]);
  EXPECT_EQ(showMembers(copy), "100-110/18 +122");
  EXPECT_EQ(copy.getExcludedBaseLevelIds(), ElementIdSet{tower.at(110)});
}

// Also when the first one goes, after which the others are aligned.
TEST(MultistoryMembers, OutliveATypeThatOnlyOthersHave) {
  for (const double z : {0., 10.})
    for (const bool deletesOwn : {true, false}) {
      Tower tower({20, 30});
      ADocument& document = tower.document;
      const ElementId usual = tower.stairs().getTypeId();
      ElementId own;
      tower.change([&] { tower.multistory().unpin(tower.at(z)); });
      tower.change([&] {
        own = document.addSymbol(document.get<ElementType>(usual)->createIdenticalSymbol());
        document.get<ElementType>(own)->postDocAdd();
        EXPECT_EQ(tower.on(z).changeTypeId(own), ErrCode::ok);
      });
      tower.change([&] { EXPECT_TRUE(deletePicks(document, {Pick(deletesOwn ? own : usual)})); });
      ASSERT_TRUE(document.get<MultistoryStairs>(tower.multistoryId));
      for (const double storey : {0., 10., 20.})
        EXPECT_EQ(tower.multistory().getStairsOnLevel(tower.at(storey)) != nullptr, (storey == z) != deletesOwn);
      EXPECT_TRUE(document.getElement(tower.multistory().getStandardStairsId()));
    }
}

TEST(MultistoryMembers, TheEditedOneDoesNotTakeThePlanesOfNewRails) {
  Tower tower({20, 30}, {.getsRailings = true});
  tower.scope->start(tower.stairsId);
  const auto numMembers = [&] { return tower.stairs().getGroupHelper()->getNumMembers(); };
  const int before = numMembers();
  tower.change([&] { tower.level(tower.at(30)).setElevation(31); });
  EXPECT_EQ(numMembers(), before);
}
