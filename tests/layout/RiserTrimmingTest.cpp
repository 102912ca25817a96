/*
 * Trims riser chains against boundary chains and compares the points that are left. The helpers
 * wrap curves into chains, trim a copy of the risers and flatten the outcome into an error, a
 * failure id and one list of points per riser. Most tests use two upright walls and vary the
 * riser.
 */
#include "layout/RiserTrimming.h"

#include <gtest/gtest.h>

#include "layout/Sketches.h"

namespace {

template <class Chain>
Chain chainOfCurves(OwnerArr<GCurve> curves) {
  Chain chain;
  for (Owner<GCurve>& curve : curves) chain.acquireToBack(std::move(curve), -1, -1, false, true);
  return chain;
}

struct Trimmed {
  Err err = 0;
  FailureDefinitionId failure;
  std::vector<std::vector<XYZ>> risers;  // the points of each
};
// The risers come by value because trimming changes them in place and may add some. An empty chain
// keeps its place with an empty list.
Trimmed trim(const Arr<BoundaryChain>& boundaries, Arr<RiserChain> risers) {
  Trimmed result;
  result.err = trimRisersWithBoundaries(nullptr, boundaries, risers, &result.failure);
  for (const RiserChain& riser : risers) {
    std::vector<XYZ>& points = result.risers.emplace_back();
    if (riser.numSegments() == 0) continue;
    points.push_back(riser.getCurve(0)->getEnd(0));
    for (int i = 0; i < riser.numSegments(); ++i) points.push_back(riser.getCurve(i)->getEnd(1));
  }
  return result;
}

// A failed ASSERT leaves this helper but not the calling test, so callers that index the result
// further check its size themselves.
void expectRiser(const Trimmed& result, std::vector<XYZ> points, std::size_t riser = 0) {
  ASSERT_EQ(result.err, 0);
  ASSERT_GT(result.risers.size(), riser);
  ASSERT_EQ(result.risers[riser].size(), points.size());
  for (std::size_t i = 0; i < points.size(); ++i) EXPECT_LT(vecDist(result.risers[riser][i], points[i]), 1e-9) << i;
}

// Boundaries at x = 0 and x = 3.
Trimmed trimBetweenWalls(OwnerArr<GCurve> riser) {
  Arr<BoundaryChain> walls;
  for (double x : {0, 3}) walls.append(chainOfCurves<BoundaryChain>(curves(line({x, -5, 0}, {x, 9, 0}))));
  return trim(walls, {chainOfCurves<RiserChain>(std::move(riser))});
}

}  // namespace

TEST(RiserTrimming, ARiserWithoutSegmentsIsRefused) { EXPECT_EQ(trimBetweenWalls({}).err, ErrCode::failed); }

TEST(RiserTrimming, EveryRiserEndsOnTheBoundaries) {
  // The ends are cut back, extended or left, on one side or both: {-1, 2} is cut to 0 and extended
  // to 3.
  const std::pair<double, double> spans[] = {{0, 3}, {-1, 4}, {1, 2}, {-1, 2}, {1, 4}, {0, 2}, {1, 3}};
  for (const auto& [from, to] : spans) {
    SCOPED_TRACE(testing::Message() << from << " to " << to);
    expectRiser(trimBetweenWalls(curves(line({from, 1, 0}, {to, 1, 0}))), {{0, 1, 0}, {3, 1, 0}});
  }
  // Drawn beside the run up to its boundary: the riser is its extension.
  expectRiser(trimBetweenWalls(curves(line({4, 1, 0}, {3, 1, 0}))), {{3, 1, 0}, {0, 1, 0}});
}

TEST(RiserTrimming, ARiserThatEndsAHairBesideABoundaryReachesTheOtherOne) {
  for (const double atFirst : {-3e-6, -1e-7, 0., 1e-7, 3e-6})
    for (const double atSecond : {-3e-6, -1e-7, 0., 1e-7, 3e-6}) {
      SCOPED_TRACE(testing::Message() << atFirst << " " << atSecond);
      const Trimmed result = trimBetweenWalls(curves(line({atFirst, 1, 0}, {3 + atSecond, 2, 0})));
      ASSERT_EQ(result.err, 0);
      EXPECT_LT(vecDist(result.risers[0].front(), {0, 1, 0}), 1e-5);
      EXPECT_LT(vecDist(result.risers[0].back(), {3, 2, 0}), 1e-5);
    }
  // Of a very wide one too, from either side.
  Arr<BoundaryChain> sides;
  for (const double x : {0, 67}) sides.append(chainOfCurves<BoundaryChain>(curves(line({x, -5, 0}, {x, 9, 0}))));
  for (const double hair : {1e-9, 1e-8, 3e-8, 1e-7, 1.2e-7, 2e-7})
    for (const auto& [from, to] : {std::pair(hair, 67 - hair), std::pair(67 - hair, hair), std::pair(-hair, 67 - hair)})
      EXPECT_EQ(trim(sides, {chainOfCurves<RiserChain>(curves(line({from, 1, 0}, {to, 1, 0})))}).err, 0) << hair;
}

TEST(RiserTrimming, DropsTheSegmentsOutside) {
  // The first and the last segment lie wholly outside and go; the second is cut at x = 0 and the
  // fourth at x = 3, so five segments become three.
  expectRiser(
      trimBetweenWalls(curves(line({-2, 0, 0}, {-1, 1, 0}), line({-1, 1, 0}, {1, 1, 0}), line({1, 1, 0}, {2, 2, 0}),
                              line({2, 2, 0}, {5, 2, 0}), line({5, 2, 0}, {6, 0, 0}))),
      {{0, 1, 0}, {1, 1, 0}, {2, 2, 0}, {3, 2, 0}});
}

TEST(RiserTrimming, ExtendsArcsWithinOneTurn) {
  // On the circle about (1.5, 0) with radius 2 the walls lie at x - 1.5 = -1.5 and 1.5.
  const double height = std::sqrt(4 - 1.5 * 1.5);
  // The walls cut the upper half at angles 0.72 and 2.42, so the arc from 1.2 to 1.9 grows at both
  // ends.
  expectRiser(trimBetweenWalls(curves(arc({1.5, 0, 0}, 2, 1.2, 1.9))), {{3, height, 0}, {0, height, 0}});
  // Past the seam of the angles.
  expectRiser(trimBetweenWalls(curves(arc({1.5, 0, 0}, 2, 4.5, 4.9))), {{0, -height, 0}, {3, -height, 0}});
}

// The line goes on through the well and meets the inner boundary again, nearer than the outer one.
TEST(RiserTrimming, AnEndOnABoundaryIsNotExtendedAcrossTheWell) {
  Arr<BoundaryChain> rings;
  for (double radius : {0.5, 4.}) rings.append(chainOfCurves<BoundaryChain>(curves(arc({}, radius, 0, 5))));
  // Extended backwards, the line would meet the inner ring again after 1, past the centre at angle
  // 1 + pi, while the outer ring is 2 away from the other end.
  expectRiser(trim(rings, {chainOfCurves<RiserChain>(curves(line(polar({}, 0.5, 1), polar({}, 2, 1))))}),
              {polar({}, 0.5, 1), polar({}, 4, 1)});
}

TEST(RiserTrimming, ARiserWithItsJointOnABoundaryBecomesTwo) {
  const Trimmed result = trimBetweenWalls(curves(line({3, 0, 0}, {0, 1, 0}), line({0, 1, 0}, {2, 1, 0})));
  ASSERT_EQ(result.risers.size(), 2u);
  // The part after the joint stands at index 0, extended from x = 2 to 3; the part before it
  // follows.
  expectRiser(result, {{0, 1, 0}, {3, 1, 0}}, 0);
  expectRiser(result, {{3, 0, 0}, {0, 1, 0}}, 1);

  // They end a hair apart on it, and run to one point behind it.
  const XYZ joint(-0.01, 1, 0);
  // Here the first line crosses x = 0 at y = 3 / 3.01, about 0.997, and the second at y = 1, so
  // the two ends differ by a little over 0.003.
  const Trimmed behind = trimBetweenWalls(curves(line({3, 0, 0}, joint), line(joint, {3, 1, 0})));
  ASSERT_EQ(behind.risers.size(), 2u);
  expectRiser(behind, {{0, 1, 0}, {3, 1, 0}}, 0);
}

TEST(RiserTrimming, RefusesWhatNoTrimmingMends) {
  EXPECT_EQ(trimBetweenWalls(curves(line({0, 0, 0}, {0, 1, 0}))).failure,
            AscendraFailures::PartOfRiserLiesOnBoundaryFailure);
  EXPECT_EQ(trimBetweenWalls(curves(line({1, 0, 0}, {1, 1, 0}))).failure,
            AscendraFailures::StairsOtherThan2IntsByRiserAndBoundaryFailure);
  // Three crossings, x = 3 twice and x = 0 once, leave no single span between the walls.
  EXPECT_EQ(
      trimBetweenWalls(curves(line({1, 0, 0}, {4, 0, 0}), line({4, 0, 0}, {4, 1, 0}), line({4, 1, 0}, {-1, 1, 0})))
          .failure,
      AscendraFailures::StairsOtherThan2IntsByRiserAndBoundaryFailure);
  // The arc spans x from 2 to about 3.5 and crosses x = 3 twice without reaching the other wall.
  EXPECT_EQ(trimBetweenWalls(curves(arc({3, 0, 0}, 1, 1, 5))).failure,
            AscendraFailures::StairsOnlySingleBoundaryHasRiserWithBothEndsOnBoundaryFailure);
}

TEST(RiserTrimming, ASingleBoundaryMayCarryBothEnds) {
  const Arr<BoundaryChain> ring{chainOfCurves<BoundaryChain>(curves(arc({}, 2, 0.1, 6)))};
  // The line through the centre cuts the ring at both y = -2 and y = 2. With one boundary alone
  // that is accepted.
  const Trimmed result = trim(ring, {chainOfCurves<RiserChain>(curves(line({0, -3, 0}, {0, 3, 0})))});
  expectRiser(result, {{0, -2, 0}, {0, 2, 0}});
  EXPECT_EQ(trim({}, {}).err, ErrCode::badArgument);
}
