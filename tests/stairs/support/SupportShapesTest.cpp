// The solids of stringers and carriages, against what the sizes of their types give by hand.
#include "Sorvik/FamilySymbol.h"
#include "Supports.h"
#include "stairs/landing/StairsLandingType.h"
#include "stairs/run/StairsRunType.h"

namespace {

using Plan = FlightPlan;
// The last two numbers are the bottom level and the height: 3 and 4 put the floors at z = 3 and 7,
// the levels AreTrimmedAtTheFloors measures against.
const Plan flightAlongX{"Flight", {}, 3, 4};
constexpr double supportWidth = 0.2, supportDepth = 1;  // of the default types

Outline boxOf(const StairsSupport& support) { return *support.getGeometry()->computeBBox(); }

class SupportJoints : public testing::TestWithParam<Plan> {};
INSTANTIATE_TEST_SUITE_P(, SupportJoints,
                         testing::Values(Plan{"Straight", {Plan::Straight}, 3, 6, {2, -1, 0}, 0.4},
                                         Plan{"Left", {Plan::Left}, 3, 6, {2, -1, 0}, 0.4},
                                         Plan{"Right", {Plan::Right}, -3, 6, {}, 2},
                                         Plan{"BackOnTheLeft", {Plan::BackOnTheLeft}, 3, 6},
                                         Plan{"BackOnTheRight", {Plan::BackOnTheRight}, 3, 6, {}, -1}),
                         testing::PrintToStringParamName());

}  // namespace

// Both sides of the stairs must each unite into one unbroken solid, hence two pieces. Carriages
// are then checked for overlap and for their height under the landing.
TEST_P(SupportJoints, LeaveNeitherGapNorOverlap) {
  SupportedHouse house(GetParam());
  const UnitedSupports stringers(house.stairs());
  EXPECT_EQ(stringers.pieces, 2);
  EXPECT_NEAR(stringers.overlap, 0, 1e-9);

  // The outer stringers are mitred all the way: each is as long as its middle line between the mitres.
  const int outer = GetParam().turns[0] == Plan::Left || GetParam().turns[0] == Plan::BackOnTheLeft;
  // Follows the chain upwards from the support after the first run's own stringer. `at.end` is the
  // end that touches the support just left, so `1 - at.end` is the far one, and the walk stops
  // where nothing is joined.
  for (JoinedSupport at = house.support(0, outer).getNonShortJoinedSupportAtEnd(1); at;
       at = at.support->getNonShortJoinedSupportAtEnd(1 - at.end)) {
    // Where the path turns in plan, one edge is longer than the other; half of each gives the
    // middle line.
    double length = 0;
    for (const int side : {SupportBoundary::Left, SupportBoundary::Right})
      length += at.support->getBoundaryCurveLoop3d(side)->first()->approxLength() / 2;
    // The mitre halves the angle between slope and level, so half a depth down it has moved by
    // depth / 2 times the tangent of half the slope angle. With a slope cosine of 0.8 that is 0.5
    // / 3, about 0.167.
    const double halfMitre = supportDepth / 2 * std::tan(std::acos(house.slopeCosine()) / 2);
    // A run arriving with its upper end has the inside of the bend underneath, which shortens the
    // landing's middle line; a run leaving with its lower end lengthens it. Joints between two
    // landing supports are level and need no correction.
    for (const int end : {0, 1})
      if (const JoinedSupport run = at.support->getNonShortJoinedSupportAtEnd(end);
          run && !run.support->isLandingSupport())
        length += run.end == 1 ? -halfMitre : halfMitre;
    if (at.support->isLandingSupport()) EXPECT_NEAR(volumeOf(*at.support), supportWidth * supportDepth * length, 1e-9);
  }

  house.useCarriages(1);
  EXPECT_NEAR(UnitedSupports(house.stairs()).overlap, 0, 1e-9);
  const double underTread = house.landing(0).getBaseElevation() - house.landing(0).getTreadThickness();
  for (const ElementId id : house.landing(0).getAllSupports()) {
    const StairsSupport& carriage = *house.document.get<StairsSupport>(id);
    if (carriage.getIsShort()) continue;
    EXPECT_NEAR(boxOf(carriage).getMin().z, underTread - 0.3, 1e-9);
    // A lower bound only, since a carriage may rise higher where it goes on into the next flight.
    EXPECT_GE(boxOf(carriage).getMax().z, underTread - 1e-9);
  }
}

// Under a thin tread, or none, its carriages lie higher and go on into the next flight.
TEST_P(SupportJoints, LeaveNoGapBesideACastLanding) {
  SupportedHouse house(GetParam());
  house.useCarriages(1);
  // Counted with the landing as it comes, and expected again for each tread below.
  const auto pieces = UnitedSupports(house.stairs()).pieces;
  auto& landing = *house.document.get<StairsLandingType>(house.type().getLandingTypeId());
  house.change([&] {
    landing.setHasMonolithicSupport(true);
    landing.setUseSameTriserAsRun(false);
    landing.setHasTread(true);
  });
  for (const double thickness : {0.1, 0.01}) {
    house.change([&] { landing.setTreadThickness(thickness); });
    EXPECT_EQ(UnitedSupports(house.stairs()).pieces, pieces) << thickness;
  }
  house.change([&] { landing.setHasTread(false); });
  EXPECT_EQ(UnitedSupports(house.stairs()).pieces, pieces);
}

TEST(SupportShapes, AStringerReachesAsFarDownAsARunThatBeginsWithATread) {
  SupportedHouse house(flightAlongX);
  // The extension below the tread base is the one that counts only once the run no longer begins
  // with a riser.
  house.change([&] {
    house.run(0).setBeginWithRiser(false);
    house.run(0).setExtendBelowTreadBase(-0.5);
  });
  for (const int side : {0, 1})
    EXPECT_NEAR(boxOf(house.support(0, side)).getMin().z, house.run(0).getBottomElevation() - 0.5, 1e-9);
}

TEST(SupportShapes, AStringerEndsAsTheUserChose) {
  using enum StairsSupportEndCondition::Enum;
  SupportedHouse house(flightAlongX);
  house.change([&] { house.run(0).setExtendBelowRiserBase(-3); });  // clear of the floor
  StairsSupport& left = house.support(0, 0);
  // Measured once, before any cut changes: the cuts alter the solid, not the length expected of
  // the path.
  const double length = left.getSupportPathCurve()->approxLength(), cosine = house.slopeCosine();
  const double tangent = std::tan(std::acos(cosine));
  // A perpendicular cut turns about the top edge, so against a vertical one it takes material off
  // the lower end and adds it at the upper. A horizontal cut keeps the vertical cut's bottom
  // corner at the lower end and its top corner at the upper, adding a triangle either way. With a
  // tangent of 0.75 that is 1 / 0.75 + 0.75 = 2.08 half depths.
  const struct {
    StairsSupport::EndCondition lower, upper;
    double longer;  // the middle line, in half depths
  } cases[] = {{Vertical, Vertical, 0},
               {Perpendicular, Vertical, -tangent},
               {Vertical, Perpendicular, tangent},
               {Horizontal, Vertical, 1 / tangent + tangent}};
  for (const auto& c : cases) {
    house.change([&] { left.setLowerEndCut(c.lower), left.setUpperEndCut(c.upper); });
    EXPECT_NEAR(volumeOf(left), supportWidth * supportDepth * (length + c.longer * supportDepth / 2), 1e-9)
        << c.lower << c.upper;
  }
  // The last case left the lower end horizontal, so it is set back to vertical here.
  house.change([&] { left.setLowerEndCut(Vertical), left.setUpperEndCut(Horizontal); });
  EXPECT_NEAR(volumeOf(left), supportWidth * supportDepth * (length + (1 / tangent + tangent) * supportDepth / 2),
              1e-9);
  // The stringer stands outside the edge of the run, which lies at y = 1.5.
  EXPECT_NEAR(boxOf(left).getMin().y, 1.5, 1e-9);
  EXPECT_NEAR(boxOf(left).getMax().y, 1.5 + supportWidth, 1e-9);
}

TEST(SupportShapes, AreTrimmedAtTheFloors) {
  SupportedHouse house(flightAlongX);
  StairsSupport& right = house.support(0, 1);
  EXPECT_NEAR(boxOf(right).getMin().z, 3, 1e-9);
  // Raised so that the top clears the upper floor at 7; otherwise the trims below might have
  // nothing to cut.
  house.change([&] { right.setVerticalOffset(1); });
  const double untrimmed = boxOf(right).getMax().z;
  EXPECT_GT(untrimmed, 8);
  house.change([&] { right.setTrimSupportAtUpper(StairsSupportTrim::MatchLevel); });
  EXPECT_NEAR(boxOf(right).getMax().z, 7, 1e-9);
  house.change([&] { right.setTrimSupportAtUpper(StairsSupportTrim::MatchLandingSupport); });
  // The height of a support whose underside lies 0.3 below the treads at the upper floor: with a
  // tread of 0.1, 7 + 1 - 0.4 = 7.6.
  EXPECT_NEAR(boxOf(right).getMax().z, 7 + supportDepth - 0.3 - house.run(0).getTreadThickness(), 1e-9);
}

TEST(SupportShapes, CarriagesAreSteppedUnderTheTreads) {
  SupportedHouse house(flightAlongX);
  house.useCarriages(2);
  house.change([&] {
    house.run(0).setExtendBelowRiserBase(-3);
    house.type().setLeftSupportLateralOffset(0.25);
    house.document.get<StairsRunType>(house.type().getRunTypeId())->setHasRiser(false);
    house.document.get<StairsRunType>(house.type().getRunTypeId())->setNosingLength(0);
  });
  const double riser = house.stairs().getActualRiserHeight(), tread = house.stairs().getActualTreadDepth();
  // Each step adds a triangle of half riser by tread, above a strip 0.3 thick at right angles to
  // the slope, so 0.3 / cosine when measured upright. A riser of 0.6 and a tread of 0.8 give 0.8 *
  // (0.3 + 0.375) = 0.54.
  const double area = house.run(0).getNumberOfTreads() * tread * (riser / 2 + 0.3 / house.slopeCosine());
  std::string middles;
  for (const StairsSupport* carriage : supportsOf(house.stairs())) {
    EXPECT_NEAR(volumeOf(*carriage), supportWidth * area, 1e-9);
    middles += show(XYZ(0, (boxOf(*carriage).getMin().y + boxOf(*carriage).getMax().y) / 2, 0));
  }
  // Left, right, then the two middle ones. Carriages lie inside the edges at ±1.5, so their
  // middles start at ±1.4; the offset of 0.25 moves only the left one, to 1.15, and the middle
  // ones stay at the thirds of the full width.
  EXPECT_EQ(middles, "(0,1.15,0)(0,-1.4,0)(0,-0.5,0)(0,0.5,0)");
}

TEST(SupportShapes, AStringerTakesTheProfileOfItsType) {
  SupportedHouse house(flightAlongX);
  house.change([&] {
    auto angle = makeOwner<FamilySymbol>(&house.document, FamilySymbol::profileCategory);
    angle->addProfileLoop(
        owned(closedPolyline({{0, 0, 0}, {0.4, 0, 0}, {0.4, 0.1, 0}, {0.1, 0.1, 0}, {0.1, 0.9, 0}, {0, 0.9, 0}})));
    house.supportType(0).setSectionProfileId(house.document.addElement(std::move(angle)));
    house.run(0).setExtendBelowRiserBase(-3);
  });
  for (const int side : {0, 1}) {
    const StairsSupport& stringer = house.support(0, side);
    // The angle's area is 0.4 * 0.1 + 0.1 * 0.8 = 0.12.
    EXPECT_NEAR(volumeOf(stringer), 0.12 * stringer.getSupportPathCurve()->approxLength(), 1e-9);
    // Both stringers reach the profile's width of 0.4 outwards from the run's edge, 1.5 + 0.4 =
    // 1.9.
    EXPECT_NEAR(side ? boxOf(stringer).getMin().y : boxOf(stringer).getMax().y, side ? -1.9 : 1.9, 1e-9);
  }
}

TEST(SupportShapes, OnlyTwoMitredEndsAreMitred) {
  SupportedHouse house({"Straight", {Plan::Straight}, 3, 6});
  StairsSupport& left = house.support(0, 0);
  const double end = left.getSupportPathCurve()->getEnd(1).x;
  EXPECT_GT(boxOf(left).getMax().x, end + 0.5);
  const JoinedSupport onLanding = left.getNonShortJoinedSupportAtEnd(1);
  // The join type is set on end 1 below, which has to be the end that meets the run.
  ASSERT_EQ(onLanding.end, 1);
  house.change([&] {
    house.document.get<StairsSupport>(onLanding.support->getId())
        ->setSupportEndJoinType(1, StairsSupportJoinType::BUTT_JOIN);
  });
  // Changing the landing's side alone squares off both: the two solids now meet at the end of the
  // run's path.
  EXPECT_NEAR(boxOf(left).getMax().x, end, 1e-9);
  EXPECT_NEAR(boxOf(*onLanding.support).getMin().x, end, 1e-9);
}
