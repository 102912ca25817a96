/*
 * Checks the helpers that measure, offset, join and search curve loops, and the one that turns a
 * sloping stair boundary into level steps. The loops are small polylines and arcs whose results
 * can be worked out by hand and are mostly compared as text. Several helpers work in plan and
 * ignore z. The step tests share a boundary rising 1 in 3 with two nosing lines, built afresh each
 * time because flattening changes the pair in place.
 */
#include "curves/CurveLoopUtils.h"

#include <gtest/gtest.h>

#include "curves/CurveLoopPair.h"
#include "fixtures/Loops.h"

using namespace StairsGRepUtils;

namespace {
TEST(CurveLoopUtils, EndsAndHeight) {
  const CurveLoop loop = polyline({{0, 0, 3}, {2, 0, 1}, {2, 3, 2}});
  EXPECT_EQ(getCurveLoopHeight(loop), 3);
  EXPECT_EQ(show(getCurveLoopEndXYZs(loop)[1]), "(2,3,2)");
  EXPECT_EQ(getCurveLoopEndCurve(loop, 1)->getId(), 2u);
  EXPECT_EQ(getCurveId(loop), 1u);

  // An empty loop has defined answers: a null curve, parameter 0, the origin and noCurveId.
  const CurveLoop empty;
  EXPECT_EQ(getCurveLoopEndCurve(empty, 0), nullptr);
  EXPECT_EQ(getCurveLoopEndParam(empty, 1), 0);
  EXPECT_EQ(show(getCurveLoopEndXYZ(empty, 0)), "(0,0,0)");
  EXPECT_EQ(getCurveId(empty), noCurveId);
}

// With the z axis as normal, a positive offset goes to the right of the direction of travel, which
// is outwards for a counterclockwise loop. Neighbouring lines are extended or cut back until they
// meet, at (5,-1,0) for 1 and at (3,1,0) for -1.
TEST(CurveLoopUtils, OffsetMeetsAtTheCorners) {
  const CurveLoop corner = polyline({{0, 0, 0}, {4, 0, 0}, {4, 4, 0}});
  EXPECT_EQ(show(offsetCurveLoop(corner, 1, zAxis)), "(0,-1,0)-(5,-1,0)-(5,4,0)");
  EXPECT_EQ(show(offsetCurveLoop(corner, -1, zAxis)), "(0,1,0)-(3,1,0)-(3,4,0)");
  EXPECT_EQ(show(offsetCurveLoop(corner, 0.5e-9, zAxis)), show(corner));

  const auto square = offsetCurveLoop(closedPolyline({{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {0, 4, 0}}), 1, zAxis);
  EXPECT_EQ(show(square), "(-1,-1,0)-(5,-1,0)-(5,5,0)-(-1,5,0)-(-1,-1,0)");
  EXPECT_FALSE(square->isOpen());

  CurveLoop withArc = polyline({{0, 0, 0}, {4, 0, 0}});
  withArc.append(levelArc({4, 1, 0}, 1, -pi / 2, 0));
  // The arc's radius grows from 1 to 2. An offset of -2 would make it negative, and then the whole
  // loop is given up.
  EXPECT_EQ(show(offsetCurveLoop(withArc, 1, zAxis)), "(0,-1,0)-(4,-1,0)~(6,1,0)");
  EXPECT_EQ(show(offsetCurveLoop(withArc, -2, zAxis)), "none") << "the arc vanishes";
}

TEST(CurveLoopUtils, OffsetPairRisesAgain) {
  const CurveLoopPair pair(owned(polyline({{0, 0, 0}, {4, 0, 0}})), owned(polyline({{0, 0, 1}, {4, 0, 3}})));
  // The last two arguments are the heights between which the new 3D loop rises. With offset 0 they
  // are not used: the loop keeps 1 to 3, not 5 to 9.
  const auto wider = offsetCurveLoopPair(pair, 1, zAxis, 1, 3);
  EXPECT_EQ(show(wider->first), "(0,-1,0)-(4,-1,0)");
  EXPECT_EQ(show(wider->second), "(0,-1,1)-(4,-1,3)");
  EXPECT_EQ(show(offsetCurveLoopPair(pair, 0, zAxis, 5, 9)->second), "(0,0,1)-(4,0,3)");
}

TEST(CurveLoopUtils, AppendingClosesTheGap) {
  CurveLoop target = polyline({{0, 0, 0}, {1, 0, 0}});
  const CurveLoop meets = polyline({{1, 0, 0}, {2, 0, 0}}), apart = polyline({{2, 1, 0}, {3, 1, 0}});
  appendCurveLoopClosingGap(&target, &meets);
  EXPECT_EQ(target.numCurves(), 2);
  appendCurveLoopClosingGap(&target, &apart);
  ASSERT_EQ(show(target), "(0,0,0)-(1,0,0)-(2,0,0)-(2,1,0)-(3,1,0)");
  // The line that fills the gap belongs to no source curve; appended curves keep their ids.
  EXPECT_EQ(target.getCurve(2)->getId(), noCurveId);
  EXPECT_EQ(target.getCurve(3)->getId(), 1u);
}

TEST(CurveLoopUtils, OutlineOfFourSides) {
  const CurveLoop front = polyline({{0, 0, 0}, {4, 0, 0}}), right = polyline({{4, 0, 0}, {4, 9, 0}}),
                  back = polyline({{4, 9, 0}, {0, 9, 0}}), left = polyline({{0, 9, 0}, {0, 0, 0}});
  // The arguments are left, right, front, back, but the sides are joined as front, right, back,
  // left. A missing side is replaced by a straight line.
  const auto outline = makeOutlineLoop(&left, &right, &front, &back);
  EXPECT_EQ(show(outline), "(0,0,0)-(4,0,0)-(4,9,0)-(0,9,0)-(0,0,0)");
  EXPECT_FALSE(outline->isOpen());
  EXPECT_EQ(show(makeOutlineLoop(&left, nullptr, &front, &back)), "(0,0,0)-(4,0,0)-(4,9,0)-(0,9,0)-(0,0,0)");

  // Sides given clockwise come out the other way round.
  CurveLoop frontBack = polyline({{4, 0, 0}, {0, 0, 0}}), up = polyline({{0, 0, 0}, {0, 9, 0}}),
            across = polyline({{0, 9, 0}, {4, 9, 0}}), down = polyline({{4, 9, 0}, {4, 0, 0}});
  EXPECT_TRUE(makeOutlineLoop(&down, &up, &frontBack, &across)->isCCW());
}

TEST(CurveLoopUtils, DegenerateLoopHasNoSense) {
  CurveLoop thereAndBack = closedPolyline({{0, 0, 0}, {4, 0, 0}});
  // There and back encloses no area, so the loop is left as it was and the answer is false.
  EXPECT_FALSE(makeCounterClockwise(thereAndBack));
  EXPECT_EQ(show(thereAndBack), "(0,0,0)-(4,0,0)-(0,0,0)");
}

TEST(CurveLoopUtils, FindsCurvesByPoint) {
  const CurveLoop loop = polyline({{0, 0, 10}, {4, 0, 10}, {4, 4, 10}});
  EXPECT_EQ(findNearestCurveByPoint(loop, {5, 3, 10})->getId(), 2u);
  EXPECT_EQ(findNearestCurveByPoint(loop, {1, 9, 10})->getId(), 2u) << "not the line's extension";
  for (const double beside : {0., 1e-8}) {
    // The loop lies at height 10 and the point at 0, so the match is made in plan; 1e-8 beside the
    // line still counts as on it.
    const auto found = findCurveIndexContainingPoint({4 + beside, 3, 0}, loop);
    ASSERT_TRUE(found);
    EXPECT_EQ(found->curveIndex, 1);
    EXPECT_DOUBLE_EQ(found->param, 3);
  }
  EXPECT_FALSE(findCurveIndexContainingPoint({5, 0, 0}, loop)) << "beyond the end of the line";
}

TEST(CurveLoopUtils, LargestDistanceInPlan) {
  CurveLoop loop = polyline({{1, 0, 5}, {3, 0, 5}});
  loop.append(levelArc({0, 0, 5}, 3, 0, pi));
  EXPECT_NEAR(getMaxDistanceFromPointToCurveLoop(loop, {0, 0, 0}), 3, 1e-9);
  // The arc's ends are only 5 away; the farthest point is inside the curve, at (0,3).
  EXPECT_NEAR(getMaxDistanceFromPointToCurveLoop(loop, {0, -4, 0}), 7, 1e-3) << "the top of the arc";
  // The last argument is a lower bound for the result: 8 exceeds the true 3.
  EXPECT_EQ(getMaxDistanceFromPointToCurveLoop(loop, {0, 0, 0}, 8), 8);
}

TEST(CurveLoopUtils, SizeAndExtremesOfTheBox) {
  double width = 9, maxX = 9, minY = 9;
  EXPECT_FALSE(getCurveLoopBBoxDimensions(CurveLoop(), &width, nullptr, &maxX));
  // On failure the requested values are set to 0, not left at 9; null outputs are skipped.
  EXPECT_EQ(std::tuple(width, maxX), std::tuple(0, 0));
  const CurveLoop loop = polyline({{1, 2, 0}, {5, 2, 0}, {5, -3, 0}});
  EXPECT_TRUE(getCurveLoopBBoxDimensions(loop, &width, nullptr, &maxX, nullptr, nullptr, &minY));
  EXPECT_EQ(std::tuple(width, maxX, minY), std::tuple(4, 5, -3));
}

// A boundary that rises by 1 in 3, and the nosing lines across it.
struct RisingBoundary {
  CurveLoopPair pair{owned(polyline({{0, 0, 0}, {0, 9, 0}})), owned(polyline({{0, 0, 0}, {0, 9, 3}}))};
  CurveLoop first = polyline({{-1, 3, 1}, {1, 3, 1}}), second = polyline({{-1, 6, 2}, {1, 6, 2}});
};

// With true, a stretch behind a nosing takes that nosing's height; with false it lies one step
// higher, so behind the last one it is 2 + 1 = 3. The stretch before the first nosing is at 1
// either way. A space in the text marks a jump in height, where the curves still meet in plan.
TEST(CurveLoopPair, BoundaryGetsStepsAtTheNosings) {
  RisingBoundary b;
  flattenBoundaryBetweenNosings(b.pair, {&b.first, &b.second}, true);
  EXPECT_EQ(show(b.pair.first), "(0,0,0)-(0,3,0)-(0,6,0)-(0,9,0)");
  EXPECT_EQ(show(b.pair.second), "(0,0,1)-(0,3,1)-(0,6,1) (0,6,2)-(0,9,2)");
  EXPECT_TRUE(b.pair.isValid());

  RisingBoundary higher;
  flattenBoundaryBetweenNosings(higher.pair, {&higher.first, &higher.second}, false);
  EXPECT_EQ(show(higher.pair.second), "(0,0,1)-(0,3,1) (0,3,2)-(0,6,2) (0,6,3)-(0,9,3)");
}

TEST(CurveLoopPair, BoundaryBetweenTwoNosingsLiesOnTheTreadOfTheNearerOne) {
  const RisingBoundary b;
  // This piece reaches neither nosing. The one at y 3 is nearer, so its height 1 is taken,
  // although false gives 2 there above.
  CurveLoopPair low{owned(polyline({{0, 3.5, 0}, {0, 4, 0}})), owned(polyline({{0, 3.5, 0.7}, {0, 4, 0.7}}))};
  flattenBoundaryBetweenNosings(low, {&b.first, &b.second}, false);
  EXPECT_EQ(show(low.second), "(0,3.5,1)-(0,4,1)");
}

// The boundary has but one height there.
TEST(CurveLoopPair, BoundaryHasStepsBehindAPointToWhichTreadsTaper) {
  RisingBoundary b;
  std::vector<CurveLoop> fan;
  for (int i = 0; i < 9; ++i) fan.push_back(polyline({{0, 3, 1. + i}, {1, 3. + i, 1. + i}}));
  std::vector<const CurveLoop*> nosings;
  // The pointers are taken only once fan is full, since growing the vector would leave earlier
  // ones dangling.
  for (const CurveLoop& nosing : fan) nosings.push_back(&nosing);
  flattenBoundaryBetweenNosings(b.pair, nosings, true);
  // All nine nosings meet the boundary at (0,3), and the stretch behind has the height of the last
  // one.
  EXPECT_EQ(getCurveLoopEndXYZ(*b.pair.second, 1).z, 9);
}

TEST(CurveLoopPair, NosingsAgainstTheBoundaryStartAnew) {
  RisingBoundary b;
  // The second nosing lies before the first, so the step at y 6 is discarded and only the one at y
  // 3 remains.
  flattenBoundaryBetweenNosings(b.pair, {&b.second, &b.first}, true);
  EXPECT_EQ(show(b.pair.second), "(0,0,1)-(0,3,1)-(0,9,1)");

  RisingBoundary missing;
  // One null nosing leaves the whole boundary sloping.
  flattenBoundaryBetweenNosings(missing.pair, {&missing.first, nullptr}, true);
  EXPECT_EQ(show(missing.pair.second), "(0,0,0)-(0,9,3)");
}
}  // namespace
