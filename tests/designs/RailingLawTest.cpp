#include "../railing/symbol/Balusters.h"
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

TEST(RailingLaw, SeesARailingInsideTheSteps) {
  HouseWithBars house({.height = 3});
  house.edit([&] { house.railing(0).removeHost(); });
  const std::string faults = findRailingFaults(house.document);
  const auto numBalusters = std::ssize(balustersOf(house.railing(0)));
  EXPECT_EQ(std::ranges::count(faults, '\n'), numBalusters + 1) << faults;
}

}  // namespace
