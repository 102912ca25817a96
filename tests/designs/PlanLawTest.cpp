#include "designs/Building.h"
#include "designs/PlanLaw.h"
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

// A support whose round edge the mark passes by, hand rails that are interrupted there, a corner of 44 degrees.
TEST(PlanLaw, HoldsWhereTheMarkEndsInACorner) {
  for (const auto& [seed, name] : {std::pair(79000018u, "L winder"), {310000513u, "U"}, {310000190u, "turn"}}) {
    SCOPED_TRACE(name);
    const auto isMeant = [&](const Shape& shape) { return std::string_view(shape.name) == name; };
    EXPECT_EQ(findPlanFaults(*build(designOf(seed, *std::ranges::find_if(allShapes(), isMeant)))), "");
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
