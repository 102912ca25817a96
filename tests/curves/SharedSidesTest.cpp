#include "curves/SharedSides.h"

#include <gtest/gtest.h>

#include "Orbisk/Relations.h"
#include "fixtures/Loops.h"

namespace {

// Of three blocks in the corner of a winder: the two risers of the middle one end at nearly the same place.
TEST(SharedSides, CornersNextToEachOtherAreOne) {
  CurveLoop middle = closedPolyline({{0, 0, 1}, {3, 0, 1}, {3, 3, 1}, {0, 0.0003, 1}}),
            above = closedPolyline({{0, 0.0003, 2}, {3, 3, 2}, {0, 3, 2}});
  SharedSides sides;
  sides.add(closedPolyline({{0, 0, 0}, {3, -3, 0}, {3, 0, 0}}));
  sides.join(middle);
  EXPECT_EQ(show(middle), "(0,0,1)-(3,0,1)-(3,3,1)-(0,0,1)");
  sides.join(above);
  EXPECT_EQ(show(above), "(0,0,2)-(3,3,2)-(0,3,2)-(0,0,2)");
}

// They run beside each other a hair apart, and one goes on beyond the other.
TEST(SharedSides, SidesLieOnEachOther) {
  CurveLoop run = closedPolyline({{-7, 0.0002, 4}, {1, 0.0001, 4}, {1, 2.9999, 4}, {-7, 3.0003, 4}});
  SharedSides sides;
  sides.add(closedPolyline({{0, 0, 0}, {3, 0, 0}, {3, 3, 0}, {0, 3, 0}}));
  sides.giveTo(run);
  EXPECT_EQ(show(run), "(-7,0,4)-(1,0,4)-(1,3,4)-(-7,3,4)-(-7,0,4)");
  for (const int side : {0, 2}) EXPECT_LT(std::abs(run.getCurve(side)->unitTangent(0).y), 1e-12);
}

// Where the side of a landing goes on along a flight.
TEST(SharedSides, WhatGoesStraightOnButForAHairIsStraight) {
  CurveLoop landing = closedPolyline({{0, 0, 0}, {3, 0.0001, 0}, {4, 0, 0}, {4, 3, 0}, {0, 3, 0}}),
            flight = closedPolyline({{-7, 0.0002, 4}, {0, 0, 4}, {3.2, 0.0001, 4}, {3.2, 3, 4}, {-7, 3, 4}});
  SharedSides sides;
  sides.join(landing);
  EXPECT_EQ(show(landing), "(0,0,0)-(3,0,0)-(4,0,0)-(4,3,0)-(0,3,0)-(0,0,0)");
  sides.join(flight);
  for (const int side : {0, 1}) EXPECT_LT(std::abs(flight.getCurve(side)->unitTangent(0).y), 1e-12);
}

// The landing reaches a little under a flight that is a hair askew.
TEST(SharedSides, EachPieceOfAStraightSideLiesOnTheSideBesideIt) {
  const GLine ofFlight({3, 0, 0}, {10, 0.0004, 0});
  CurveLoop landing = closedPolyline({{0, 0, 0}, {3, 0, 0}, ofFlight.evaluate(0.005), {3.005, 3, 0}, {0, 3, 0}});
  SharedSides sides;
  sides.add(ofFlight);
  sides.add(GLine({0, 0.0001, 0}, {3, 0.0001, 0}));
  sides.giveTo(landing);
  for (const XYZ& end : landing.getCurve(1)->getEnds()) EXPECT_LT(ofFlight.closestPoint(end, true).distance, 1e-12);
}

// A step passes the corner of a landing, and runs a little further beside another side than most of its own does.
TEST(SharedSides, BeyondABendAnotherSideIsShared) {
  const GLine ofLanding({0, 0, 0}, {-0.1, 0.0001, 0});
  CurveLoop step = closedPolyline({{-0.02, 0.0002, 4}, {0.9, 0.0001, 4}, {0.9, 3, 4}, {-0.02, 3, 4}});
  SharedSides sides;
  sides.add(ofLanding);
  sides.add(GLine({0, 0.0002, 0}, {5, 0.0001, 0}));
  sides.join(step);
  for (const XYZ& end : step.first()->getEnds())
    EXPECT_LT(ofLanding.closestPoint(atHeight(end, 0), true).distance, 1e-12) << show(step);
}

// A corner on the step's own line stays on it when that bends further on.
TEST(SharedSides, BeforeABendTheOldSideIsShared) {
  const GLine ofLanding({-1, 0, 0}, {3, 0, 0}), ofFlight({3.1, 0.0001, 0}, {6, 0.0001, 0});
  CurveLoop step = closedPolyline({{0, 0, 4}, {5, 0, 4}, {5, 3, 4}, {0, 3, 4}});
  SharedSides sides;
  sides.add(ofLanding);
  sides.add(ofFlight);
  sides.join(step);
  EXPECT_LT(step.first()->closestPoint({3, 0, 4}, false).distance, 1e-12) << show(step);
}

// The step ends next to the corner of a rounded drawing, but not at it.
TEST(SharedSides, ALineBendsAtACornerCloseToItsEnd) {
  const XYZ corner(0.001, 0.0001, 0);
  CurveLoop step = closedPolyline({{0, 0, 4}, {5, 0, 4}, {5, 3, 4}, {0, 3, 4}});
  SharedSides sides;
  sides.add(GLine(corner, {0.001, -3, 0}));
  sides.join(step);
  EXPECT_LT(vecDist(step.first()->getEnd(1), atHeight(corner, 4)), 1e-12) << show(step);
}

// That would be a spike across the line.
TEST(SharedSides, NoLineBendsAtACornerAcrossFromItsEnd) {
  CurveLoop step = closedPolyline({{0, 0, 4}, {5, 0, 4}, {5, 3, 4}, {0, 3, 4}});
  SharedSides sides;
  sides.add(GLine({0.0003, 0.00045, 0}, {2, 2, 0}));
  sides.join(step);
  EXPECT_EQ(step.numCurves(), 4) << show(step);
}

// Both sides of the sharp corner pass beside another one, which lies a little before it.
TEST(SharedSides, ASharpCornerGetsNoSpike) {
  CurveLoop step = closedPolyline({{0, 0, 4}, {5, 0, 4}, {5, 1.5, 4}});
  SharedSides sides;
  sides.add(GLine({0.00125, 0, 0}, {1, -3, 0}));
  sides.join(step);
  ASSERT_EQ(step.numCurves(), 3) << show(step);
  for (const GCurve* side : {step.first(), step.last()})
    EXPECT_LT(side->closestPoint({0.00125, 0, 4}, false).distance, 1e-12) << show(step);
}

// Of steps whose risers meet in one point and were moved ahead, each is a long one and a small one, with next to
// nothing between them.
TEST(SharedSides, StepsDoNotTouchThemselves) {
  const auto stepBetween = [](double shift, double first, double last) {
    constexpr double length = 9;
    const XYZ foot(shift * std::sin(first), -shift * std::cos(first), 0), along(std::cos(first), std::sin(first), 0),
        side(shift / std::sin(last), 0, 0);
    return closedPolyline({side, atHeight({foot.x, 0, 0}, 0), foot, foot - along * length,
                           side - XYZ(std::cos(last), std::sin(last), 0) * length});
  };
  for (const double shift : {0.07, 0.1}) {
    SharedSides sides;
    for (int i = 0; i < 4; ++i) {
      CurveLoop step = stepBetween(shift, 0.17 + 0.05 * i, 0.22 + 0.05 * i);
      sides.join(step);
      for (int k = 0; k < step.numCurves(); ++k) {
        const GCurve &side = *step.getCurve(k), &next = *step.getCurve((k + 1) % step.numCurves());
        EXPECT_LT(vecDist(side.getEnd(1), next.getEnd(0)), 1e-9) << show(step);
        for (int other = k + 2; other < step.numCurves() - (k == 0 ? 1 : 0); ++other)
          EXPECT_EQ(intersectCurves(side, *step.getCurve(other)).count(), 0) << show(step);
      }
    }
  }
}

// Of the two sides that meet there one was moved, so it lies nearer to the shared corner than the other one.
TEST(SharedSides, BothSidesGoToACornerThatIsAsNearAsAsked) {
  SharedSides sides;
  sides.add(GLine({4.002, -0.0103, 0}, {4.002, 3, 0}));
  CurveLoop landing = closedPolyline({{0, 0, 0}, {4, 0, 0}, {4, 3, 0}, {0, 3, 0}});
  sides.giveTo(landing, 0.014);
  for (const int i : {0, 1}) EXPECT_EQ(vecDist(landing.getCurve(i)->getEnd(1), landing.getCurve(i + 1)->getEnd(0)), 0);
}

// So little of the step goes on beyond the corner that it tells no direction.
TEST(SharedSides, ACornerBesideASideLiesOnIt) {
  const GLine ofLanding({0, 0, 0}, {-0.5, 0, 0});
  CurveLoop step = closedPolyline({{-0.02, 0.0001, 4}, {0.9, 0.0001, 4}, {0.9, 3, 4}, {-0.02, 3, 4}});
  SharedSides sides;
  sides.add(ofLanding);
  sides.add(GLine({0.5, 0.0001, 0}, {5, 0.0001, 0}));
  sides.join(step);
  for (const XYZ& end : step.first()->getEnds())
    EXPECT_LT(ofLanding.closestPoint(atHeight(end, 0), true).distance, 1e-12) << show(step);
}

// The edge of a landing touches the outer side of a step that winds away from it.
TEST(SharedSides, ACornerOfAnArcStaysOnItsCircle) {
  const auto at = [](double radius, double angle) {
    return XYZ(radius * std::cos(angle), radius * std::sin(angle), 0);
  };
  CurveLoop step = polyline({at(5, 0.3), at(2, 0.3), at(2, 0), at(5, 0)});
  step.append(GArc::create3PntArc(at(5, 0), at(5, 0.15), at(5, 0.3)));
  SharedSides sides;
  sides.add(GLine({5.0001, -2, 0}, {5.0001, 0.02, 0}));
  sides.giveTo(step);
  for (const XYZ& end : step.last()->getEnds()) EXPECT_NEAR(vecLength2d(end), 5, 1e-12);
}

// A flight goes straight on below its round landing, whose arc was drawn through rounded points.
TEST(SharedSides, ALineMeetsARoundSideOnlyWhereItLeavesIt) {
  const Owner<GArc> side = GArc::create3PntArc({0, 0, 0}, {6, 1.6077, 0}, {10.3923, 6, 0});
  const XYZ way = side->unitTangent(0, true), across = vecCross(zAxis, way);
  for (const double hair : {-0.0005, 0.0005})
    for (const bool isFlipped : {false, true}) {
      CurveLoop flight = closedPolyline({{0, 0, 4}, atHeight(way + across * hair, 4), {1, -3, 4}, {0, -3, 4}});
      if (isFlipped) flight.flip();
      SharedSides sides;
      sides.add(*side);
      sides.join(flight);
      const GCurve& line = *(isFlipped ? flight.last() : flight.first());
      EXPECT_LT(vecLength(vecCross(line.unitTangent(0, true), way)), 1e-12) << show(flight);
      EXPECT_EQ(flight.numCurves(), 4) << show(flight);
      for (int i = 0; i < 4; ++i)
        EXPECT_LT(vecDist(flight.getCurve(i)->getEnd(1), flight.getCurve((i + 1) % 4)->getEnd(0)), 1e-12);
    }
}

// A riser a little askew begins along the side of the flight below. Its other end has nothing to do with that,
// whichever way the outline runs.
TEST(SharedSides, AFarCornerStaysWhereItIs) {
  const XYZ corner(4, 0.0035, 0);
  SharedSides sides;
  sides.add(GLine({-1, 0, 0}, {0.13, 0, 0}));
  for (const bool isFlipped : {false, true}) {
    CurveLoop step = closedPolyline({{0, 0, 0}, corner, {4, 1, 0}, {0, 1, 0}});
    if (isFlipped) step.flip();
    sides.giveTo(step);
    const auto startsThere = [&](const Owner<GCurve>& side) { return vecDist(side->getEnd(0), corner) < 1e-12; };
    EXPECT_TRUE(std::ranges::any_of(step.getCurveArray(), startsThere)) << show(step);
  }
}

// The edge of a landing goes on from the riser of a flight that is a hair askew, and lies a hair beside another flight.
TEST(SharedSides, NearlyParallelSidesMeetAtTheSharedCorner) {
  const XYZ corner(0, 0, 0), end(0.0055, 6.4, 0);
  CurveLoop landing = closedPolyline({corner, {0, -8, 0}, {5, -8, 0}, {5, 6.4, 0}, end});
  SharedSides sides;
  sides.add(GLine(end, corner));
  sides.add(GLine({0.0000008, -1.5, 0}, {0.0000008, -8, 0}));
  sides.giveTo(landing);
  EXPECT_LT(vecDist(landing.first()->getEnd(0), corner), 1e-12) << show(landing);
}

// Two pieces of a cutter that know nothing of each other but the plan they share.
TEST(SharedSides, WhatComesLaterFollowsAllBeforeIt) {
  CurveLoop flight = closedPolyline({{-7, 0, 0}, {2, 0.0001, 0}, {2, 3, 0}, {-7, 3, 0}}),
            back = closedPolyline({{-7, 0.0002, 4}, {-7, -3, 4}, {5, -3, 4}, {5, 0.0003, 4}});
  SharedSides sides;
  sides.join(flight);
  sides.join(back);
  const GCurve& shared = *flight.getCurve(0);
  for (const XYZ& end : shared.getEnds()) EXPECT_LT(back.last()->closestPoint(atHeight(end, 4), true).distance, 1e-12);
}

// The underside of a winder has corners all along the edge of its landing, and a little beyond.
TEST(SharedSides, ARowAlongASideKeepsInLineWithIt) {
  SharedSides sides;
  sides.add(closedPolyline({{0, 0, 2}, {3, 0, 2}, {3, 3, 2}, {0, 3, 2}}));
  std::vector<XYZ> row{{-0.003, 0.0003, 5}, {1, 0.0001, 5}, {2, 0.001, 5}, {3.0002, -0.0001, 5}, {3.003, -0.0003, 5}};
  const XYZ wanted[] = {{-0.003, 0, 5}, {1, 0, 5}, {2, 0.001, 5}, {3, 0, 5}, {3.003, 0, 5}};
  sides.giveTo(row);
  for (std::size_t i = 0; i < row.size(); ++i) EXPECT_LT(vecDist(row[i], wanted[i]), 1e-12) << show(row[i]);
}

}  // namespace
