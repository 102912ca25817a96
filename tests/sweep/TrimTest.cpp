/*
 * Checks where pieces of a swept path are cut at their joints: the parameters at which two curves
 * or their height lines cross, the planes that end a piece against its neighbour, and the cutting
 * of one loop by another. The expected numbers follow from simple slopes, mostly 3 up on 4 along,
 * on which a depth measured square to the piece becomes 1.25 times as much when measured upright.
 */
#include "Sweeps.h"
#include "sweep/SupportPathJunctions.h"
#include "sweep/SweepCurves.h"
#include "sweep/TrimCurveLoop.h"
#include "sweep/TrimPlanes.h"

using namespace StairsStringerRailUtil;

TEST(JointTrim, CutsWhereCarriersOrHeightLinesCross) {
  const struct {
    const char* name;
    // In the first case the second line stands at x = 10 and begins at y = -1, which gives 10
    // along the first line and 1 along the second. The edge of the profile 0.1 to the right meets
    // at 10.1, and after a right turn at 9.9.
    XYZ a0, a1, b0, b1;  // z is the height
    // At the kink the undersides lie 1.25 below the slope and 1 below the level, so they meet 0.25
    // / 0.75 beyond the joint. In the swallowed case the height -1.5 is reached only at x = -2,
    // before the first line begins, so nothing of it is left.
    double here, there, outer;
    bool continuous, shifted, consumed;
  } cases[] = {
      {"left turn", {0, 0, 0}, {9, 0, 0}, {10, -1, 0}, {10, 5, 0}, 10, 1, 10.1, false, true, false},
      {"a hair aslant", {0, 0, 0}, {9, 0, 0}, {10 - 5e-9, -1, 0}, {10 + 25e-9, 5, 0}, 10, 1, 10.1, false, true, false},
      {"right turn", {0, 0, 0}, {10, 0, 0}, {10, 0, 0}, {10, -5, 0}, 10, 0, 9.9, false, false, false},
      {"straight on", {0, 0, 2}, {4, 0, 2}, {4, 0, 2}, {8, 0, 2}, 4, 0, 4, true, false, false},
      {"one slope", {0, 0, 0}, {4, 0, 2}, {4, 0, 2}, {8, 0, 4}, 4, 0, 4, true, false, false},
      {"kink", {0, 0, 0}, {4, 0, 3}, {4, 0, 3}, {8, 0, 3}, 4, 0, 4 + 0.25 / 0.75, false, false, false},
      {"step", {0, 0, 0}, {4, 0, 3}, {4, 0, 3.75}, {8, 0, 3.75}, 5, 1, 5 + 0.25 / 0.75, false, true, false},
      {"swallowed", {0, 0, 0}, {4, 0, 3}, {4, 0, -1.5}, {8, 0, -1.5}, -2, -6, -2 + 0.25 / 0.75, false, true, true},
      {"parallel", {0, 0, 0}, {4, 0, 0}, {4, 1, 0}, {8, 1, 0}, 4, 0, 4, false, false, false},
      {"back beside it", {0, 0, 0}, {4, 0, 0}, {4, 0.2, 0}, {0, 0.2008, 0}, 4, 0, 4, false, false, false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // The curves lie at the heights 0 and 7, while the path's heights are passed separately. The
    // height of a curve itself may not matter.
    const GLine a(atHeight(c.a0, 0), atHeight(c.a1, 0)), b(atHeight(c.b0, 7), atHeight(c.b1, 7));
    const JointTrim trim =
        computeCurveTrimParams({&a, {c.a0.z, c.a1.z}}, 1, {&b, {c.b0.z, c.b1.z}}, {{-0.2, 0.1, -1, 0}});
    EXPECT_NEAR(trim.thisParam, c.here, 1e-9);
    EXPECT_NEAR(trim.otherParam, c.there, 1e-9);
    EXPECT_NEAR(trim.outerParam, c.outer, 1e-9);
    EXPECT_EQ(std::tuple(trim.continuous, trim.shifted, trim.consumed),
              std::tuple(c.continuous, c.shifted, c.consumed));
  }
}

TEST(TrimPlanes, LevelPlaneLiesUnderTheNeighboursProfile) {
  const CurveLoop level = polyline({{-3, 0, 0}, {0, 0, 0}}), sloped = polyline({{0, 0, 0}, {4, 0, 3}}),
                  point = polyline({{0, 0, 0}, {0, 0, 0}});
  EXPECT_FALSE(getHorizontalTrimPlane(&level, 1, true, {-1, 0}, 1, zAxis, &sloped, true));
  // The plane lies at the underside of the level neighbour, 1 below the joint, and faces up.
  const Owner<Plane> under = getHorizontalTrimPlane(&sloped, 0, true, {-1, 0}, 1, zAxis, &level, true);
  EXPECT_EQ(show(under->getOrigin()) + show(under->getNorm()), "(0,0,-1)(0,0,1)");
  // Without a neighbour the plane lies above the end: its height 3 plus 0.5 / 0.25 gives 5, and it
  // faces down.
  const Owner<Plane> over = getHorizontalTrimPlane(&sloped, 1, true, {-1, 0.5}, 0.25, zAxis, nullptr, false);
  EXPECT_EQ(show(over->getOrigin()) + show(over->getNorm()), "(4,0,5)(0,0,-1)");
  // A neighbour whose ends coincide has no direction, so it gives no plane.
  EXPECT_FALSE(getHorizontalTrimPlane(&sloped, 0, true, {-1, 0}, 1, zAxis, &point, true));
}

TEST(TrimPlanes, AnUprightSupportGivesItsNeighbourNone) {
  const GLine sloped({0, 0, 0}, {4, 0, 3}), level({-2, 0, 0}, {0, 0, 0}), upright({0, 0, -2}, {0, 0, 0});
  const ProfileBounds body{0, 0.2, -1, 0};
  EXPECT_EQ(show(StairsSupportUtils::makeSupportJoinTrimPlane({&sloped, 0}, {&level, 1, body})->getOrigin()),
            "(0,0,-1)");
  EXPECT_FALSE(StairsSupportUtils::makeSupportJoinTrimPlane({&sloped, 0}, {&upright, 1, body}));
}

TEST(TrimCurveLoop, GivesThePartsOnEitherSide) {
  const CurveLoop square = closedPolyline({{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {0, 4, 0}});
  const auto areas = [](const OwnerArr<CurveLoop>& loops) {
    std::string text;
    for (const Owner<CurveLoop>& loop : loops) {
      EXPECT_TRUE(!loop->isOpen() && loop->isValid());
      double area = 0;
      for (const Owner<GCurve>& curve : loop->getCurveArray())
        area += vecCross2d(curve->getEnd(0), curve->getEnd(1)) / 2;
      text += std::to_string(std::lround(area)) + " ";
    }
    return text;
  };
  const struct {
    const char* name;
    CurveLoop knife;
    const char* result;
  } cases[] = {
      {"corner", closedPolyline({{3, 2, 0}, {6, 2, 0}, {6, 6, 0}, {3, 6, 0}}), "2 |14 "},
      {"band", closedPolyline({{1, -1, 0}, {2, -1, 0}, {2, 5, 0}, {1, 5, 0}}), "4 |8 4 "},
      {"touch", closedPolyline({{4, 4, 0}, {6, 4, 0}, {6, 6, 0}}), "|"},
      {"beside", closedPolyline({{4, 1, 0}, {6, 1, 0}, {6, 3, 0}, {4, 3, 0}}), "|"},
      {"along an edge", closedPolyline({{1, 0, 0}, {6, 0, 0}, {6, 1, 0}, {1, 1, 0}}), "3 |13 "},
      {"open, through corners", polyline({{-1, -1, 0}, {5, 5, 0}}), "8 |8 "},
      {"ends inside", polyline({{-1, 1, 0}, {2, 1, 0}}), "error"},
  };
  for (const auto& c : cases) {
    OwnerArr<CurveLoop> left, right;
    const Err err = trimCurveLoopByCurveLoop(square, c.knife, zAxis, &left, &right);
    EXPECT_EQ(err ? "error" : areas(left) + "|" + areas(right), c.result) << c.name;
  }
}

TEST(TrimPlanes, AnUprightPieceEndsUnderTheRailAboveIt) {
  CurveLoop upright = polyline({{0, 0, 0}, {0, 0, 2}});
  const CurveLoop sloped = polyline({{0, 0, 2}, {4, 0, 5}});
  const TrimNeighbour above{sloped, {-0.1, 0.1, -0.2, 0}};
  const Owner<Plane> plane = getProperStartEndTrimPlane(&upright, 1, &above);
  EXPECT_EQ(show(plane->getOrigin()) + show(plane->getNorm()), "(0,0,1.75)(-0.6,0,0.8)");
  EXPECT_EQ(show(upright), "(0,0,0)-(0,0,1.75)");
}

// Also when it was drawn a hair aslant; an angle that was meant closes the gap.
TEST(TrimPlanes, APieceEndsSquareBeforeOneThatGoesOnInItsLine) {
  const struct {
    double aside;
    const char* end;
  } cases[] = {{0, "(3,0,0)"}, {1e-6, "(3,0,0)"}, {0.5, "(3.5,0,0)"}};
  for (const auto& [aside, end] : cases) {
    CurveLoop piece = polyline({{0, 0, 0}, {3, 0, 0}});
    const CurveLoop next = polyline({{3.5, 0, 0}, {6, aside, 0}});
    const TrimNeighbour neighbour{next, {-0.1, 0.1, -0.2, 0}};
    EXPECT_EQ(show(getProperStartEndTrimPlane(&piece, 1, &neighbour)->getOrigin()), end) << aside;
    EXPECT_EQ(show(piece.last()->getEnd(1)), end) << aside;
  }
}

TEST(TrimPlanes, PiecesThatTouchShareOnePlaneHoweverExactlyTheyGoOn) {
  for (const double aside : {0., 1e-3, 0.5}) {
    CurveLoop before = polyline({{0, 0, 0}, {3, 0, 0}}), after = polyline({{3, 0, 0}, {6, aside, 0}});
    const Owner<CurveLoop> uncutBefore = before.copy(), uncutAfter = after.copy();
    const TrimNeighbour previous{*uncutBefore, {-0.1, 0.1, -0.2, 0}}, next{*uncutAfter, {-0.1, 0.1, -0.2, 0}};
    const Owner<Plane> end = getProperStartEndTrimPlane(&before, 1, &next),
                       start = getProperStartEndTrimPlane(&after, 0, &previous);
    EXPECT_LT(vecDist(end->getNorm(), -start->getNorm()), 1e-9) << aside;
  }
}

TEST(TrimCurveLoop, ADirectionLeadsIntoALoopOrAlongIt) {
  const CurveLoop corner = polyline({{0, 0, 0}, {4, 0, 0}, {4, 4, 0}});
  const struct {
    double x;
    XYZ direction;
    bool isIn;
  } cases[] = {{2, {0, 1, 0}, true},  {2, {1, -1, 0}, false}, {2, {-1, 0, 0}, true},
               {4, {-1, 1, 0}, true}, {4, {1, 1, 0}, false},  {4, {-1, -1, 0}, false}};
  for (const auto& [x, direction, isIn] : cases)
    EXPECT_EQ(isDirInOrCNC3D({&corner, 0, corner.first()->invertPoint({x, 0, 0}, false)}, direction, zAxis), isIn)
        << x << show(direction);
}
