#include "Lumora/Pick.h"
#include "TolvaneDB/Deletion.h"
#include "designs/building/Building.h"
#include "designs/laws/PlanLaw.h"
#include "fixtures/Railings.h"
#include "stairs/annotation/CutMarkType.h"
#include "stairs/element/StairsType.h"
#include "stairs/multistory/MultistoryStairs.h"

namespace {

TEST(PlanLaw, HoldsOnFlightsOfOneStoreyAndOfTwo) {
  HouseWithRailings house({.turns = {FlightPlan::BackOnTheLeft}, .ground = 1, .height = 9, .direction = 0.3});
  EXPECT_EQ(findPlanFaults(house.document), "");
  house.edit([&] {
    const ElementId roof = house.document.addElement(makeOwner<Level>(&house.document, 19.));
    MultistoryStairs::create(&house.stairs())->connectLevels({roof});
  });
  EXPECT_EQ(findPlanFaults(house.document), "");
  house.edit([&] { house.railing(0).setMultistoryStairsPlacementLevels({house.upper}); });
  EXPECT_EQ(findPlanFaults(house.document), "") << "one of the railings stands on the upper storey only";
}

// What lies beyond the mark shows by its outline alone.
TEST(PlanLaw, HoldsOnAFlightOfOneTreadOnAMiddleBeam) {
  Design design{.height = 1.2, .numRisers = 2, .treadDepth = 0.9};
  design.construction = {.treadThickness = 0.15, .numMiddleSupports = 1, .supportWidth = 0.4, .supportDepth = 0.7};
  design.flights = {{.numRisers = 2, .length = 0.9, .width = 3}};
  EXPECT_EQ(findPlanFaults(*build(design)), "");
}

// Of a hand rail in pieces, the storey beneath shows beyond the mark only.
TEST(PlanLaw, HoldsOnThreeStoreysWithHandRails) {
  const auto document = build(designOf(46, *std::ranges::find(allShapes(), std::string_view("U"), &Shape::name)));
  auto& stairs = *document->all<StairsElement>()[0];
  const double ground = document->get<Level>(stairs.getBaseLevelId())->getElevation(),
               upper = document->get<Level>(stairs.getTopLevelId())->getElevation();
  edit(*document, "two more storeys", [&] {
    ElementIdSet levels;
    for (const int storey : {2, 3})
      levels.insert(document->addElement(makeOwner<Level>(document.get(), std::lerp(ground, upper, storey))));
    MultistoryStairs::create(&stairs)->connectLevels(levels);
  });
  EXPECT_EQ(findPlanFaults(*document), "");
}

TEST(PlanLaw, HoldsWhereTheMarkMeetsOddPlaces) {
  const struct {
    unsigned seed;
    std::string_view shape, reason;
  } cases[] = {
      {79000018, "L winder", "it passes by the round edge of a support"},
      {310000513, "U", "hand rails are interrupted there"},
      {310000190, "turn", "it ends in a corner of 44 degrees"},
      {5900735, "winders at post", "one of its lines misses a rail"},
      {500000058, "half-round landing", "the last tread lies level with the landing"},
      {289, "plain rails", "a spiral passes over itself"},
      {258, "older post", "the inner side climbs five risers at one place"},
      {910000054, "older walk", "a flight begins where it ends"},
      {960000028, "drawn railing", "a rail stands on the last tread, level with the landing"},
  };
  for (const auto& [seed, name, reason] : cases) {
    SCOPED_TRACE(reason);
    const auto document = build(designOf(seed, *std::ranges::find(allShapes(), name, &Shape::name)));
    EXPECT_EQ(findPlanFaults(*document) + findOlderPlanFaults(*document), "");
  }
}

TEST(PlanLaw, HoldsWhereOneStringerOfASideIsDeleted) {
  const std::pair<unsigned, std::string_view> cases[] = {{8, "L winder"}, {10, "U winder"}, {6, "angled winder"}};
  for (const auto& [seed, name] : cases) {
    SCOPED_TRACE(name);
    const auto document = build(designOf(seed, *std::ranges::find(allShapes(), name, &Shape::name)));
    const StairsElement& stairs = *document->all<StairsElement>()[0];
    StairsEditScope scope(document.get(), "one stringer");
    scope.start(stairs.getId());
    edit(*document, "one stringer",
         [&] { EXPECT_TRUE(deletePicks(*document, {Pick(*stairs.getStairsSupports().begin())})); });
    ASSERT_EQ(scope.commit(), ErrCode::ok);
    EXPECT_EQ(findPlanFaults(*document), "");
  }
}

TEST(PlanLaw, HoldsWhereSupportsAreHidden) {
  const std::pair<unsigned, std::string_view> cases[] = {{104, "spiral"}, {103, "L winder"}, {100, "U winder"}};
  for (const auto& [seed, name] : cases) {
    SCOPED_TRACE(name);
    EXPECT_EQ(findPlanFaults(*build(designOf(seed, *std::ranges::find(allShapes(), name, &Shape::name))), false), "");
  }
}

// It stands over the next flight then.
TEST(PlanLaw, HoldsWhereARailingBetweenTwoFlightsIsFlipped) {
  const std::pair<unsigned, std::string_view> cases[] = {
      {9, "U"}, {5, "closed U"}, {96, "closed U"}, {3, "stacked flights"}, {3, "plain rails"}};
  for (const auto& [seed, name] : cases) {
    SCOPED_TRACE(name);
    const auto document = build(designOf(seed, *std::ranges::find(allShapes(), name, &Shape::name)));
    edit(*document, "flip", [&] {
      for (BaseRailing* railing : document->all<BaseRailing>()) railing->flip();
    });
    EXPECT_EQ(findPlanFaults(*document), "");
  }
}

TEST(PlanLaw, HoldsAtTurnedAndDoubleMarks) {
  const struct {
    unsigned seed;
    std::string_view shape;
    double degrees;
    bool isDouble;
    std::string_view reason;
    double enlargement = 1;
  } cases[] = {
      {710000480, "closed U", 75, true, "only one edge of a hand rail goes on behind both lines"},
      {910000269, "winders at post", 90, false, "a rail stands upright just before it"},
      {1130000010, "spiral to landing", 75, true, "the stringer of the landing ends between its lines"},
      {2081000013, "U winder", 90, true, "the foot of a stringer lies between its lines"},
      {2123005140, "straight", 75, true, "its symbol is wider than the run", 3},
  };
  for (const auto& [seed, name, degrees, isDouble, reason, enlargement] : cases) {
    SCOPED_TRACE(reason);
    const auto document = build(designOf(seed, *std::ranges::find(allShapes(), name, &Shape::name)));
    EXPECT_EQ(findPlanFaultsAtMark(*document, degrees * pi / 180, isDouble, enlargement), "");
  }
}

// A double line leaves a gap, but not one of several treads.
TEST(PlanLaw, SeesWhatIsMissingAtTheMark) {
  House house({.height = 5});
  house.scope->commit();
  auto& mark = *house.document.get<CutMarkType>(house.stairs().getStairsType()->getCutMarkTypeId());
  house.edit([&] { mark.setCutLineType(CutLineType::DoubleLine); });
  EXPECT_EQ(findPlanFaults(house.document), "");
  house.edit([&] { mark.setDistanceBetweenTwoLines(mark.getDistanceBetweenTwoLines() * 4); });
  EXPECT_NE(findPlanFaults(house.document), "");
}

}  // namespace
