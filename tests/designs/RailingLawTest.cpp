#include "../railing/symbol/Balusters.h"
#include "designs/Building.h"
#include "designs/RailingLaw.h"

namespace {

struct HouseWithBars : HouseWithRailings {
  explicit HouseWithBars(const FlightPlan& plan) : HouseWithRailings(plan) {
    edit([&] {
      const BarRailingType bars(document);
      for (BaseRailing* railing : railings()) railing->changeTypeId(bars.id);
    });
  }
};

TEST(RailingLaw, HoldsOnFlights) {
  for (const FlightPlan::Turn turn : {FlightPlan::Straight, FlightPlan::Left, FlightPlan::BackOnTheRight}) {
    const FlightPlan plan{.turns = {turn}, .ground = 1, .height = 9, .direction = 0.3};
    EXPECT_EQ(findRailingFaults(HouseWithRailings(plan).document), "");
    EXPECT_EQ(findRailingFaults(HouseWithBars(plan).document), "");
  }
}

// Two narrow winders under a steep piece, the steps of the next flight beside the foot of a rail, a rail that goes
// upright, and one that cuts a corner of 30 degrees.
TEST(RailingLaw, HoldsWhereRailsAreSteepOrCutCorners) {
  for (const auto& [seed, name] :
       {std::pair(800001880u, "U winder"), {800000885u, "U"}, {323000712u, "three flights"}, {800001390u, "turn"}}) {
    SCOPED_TRACE(name);
    const auto isMeant = [&](const Shape& shape) { return std::string_view(shape.name) == name; };
    EXPECT_EQ(findRailingFaults(*build(designOf(seed, *std::ranges::find_if(allShapes(), isMeant)))), "");
  }
}

TEST(RailingLaw, SeesARailingInsideTheSteps) {
  HouseWithBars house({.height = 3});
  house.edit([&] { house.railing(0).removeHost(); });
  const std::string faults = findRailingFaults(house.document);
  const auto numBalusters = std::ssize(balustersOf(house.railing(0)));
  EXPECT_EQ(std::ranges::count(faults, '\n'), numBalusters + 1) << faults;
}

}  // namespace
