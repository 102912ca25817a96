/*
 * Tests where two curve loops cross or run along each other, and what remains of a loop once the
 * overlapping stretches are cut out. Crossings come as pairs of positions, one on each loop,
 * ordered along the first loop; they can be gathered again in the order of the second. The cutting
 * tests lay lines over a loop and compare the pieces that are left. Several cases differ by tiny
 * distances, to fix where a near miss still counts as an overlap.
 */
#include "curves/CurveLoopCrossings.h"

#include <gtest/gtest.h>

#include "curves/CurveLoopPair.h"
#include "fixtures/Loops.h"

using namespace StairsGRepUtils;

namespace {
// "0:1.5/1:2" = curve 0 at 1.5 on the first loop, curve 1 at 2 on the second one.
std::string show(const Arr<CurveLoopPositionPair>& records) {
  std::string text;
  for (const auto& [a, b] : records) {
    char line[80];
    std::snprintf(line, sizeof line, "%s%d:%g/%d:%g", text.empty() ? "" : " ", a.curveIndex, a.param, b.curveIndex,
                  b.param);
    text += line;
  }
  return text;
}

TEST(CurveLoopCrossings, OpenEndsReachBeyondTheLoop) {
  const CurveLoop path = polyline({{0, 0, 0}, {4, 0, 0}, {4, 4, 0}});
  // The path runs along x from 0 to 4 and then turns up. A line at x = -3 meets only the extension
  // before the start, at parameter -3. At x = 7 nothing is found even unbounded, because a curve
  // is extended at the loop's open ends but not past an inner joint.
  const struct {
    double x;
    const char *bounded, *unbounded;
  } cases[] = {
      {2, "0:2/0:1", "0:2/0:1"},
      {-3, "", "0:-3/0:1"},  // before the start
      {7, "", ""},           // past the joint with the second curve
  };
  for (const auto& c : cases) {
    const CurveLoop line = polyline({{c.x, -1, 0}, {c.x, 1, 0}});
    EXPECT_EQ(show(intersectCurveLoops(path, line, true, true, false)), c.bounded) << c.x;
    EXPECT_EQ(show(intersectCurveLoops(path, line, false, true, false)), c.unbounded) << c.x;
  }
  const CurveLoop shortOfIt = polyline({{2, 1, 0}, {2, 2, 0}});
  // Here the second loop is the unbounded one: it starts at y = 1 and is reached backwards, at
  // parameter -1.
  EXPECT_EQ(show(intersectCurveLoops(path, shortOfIt, true, false, false)), "0:2/0:-1");

  const CurveLoop square = closedPolyline({{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {0, 4, 0}});
  takeWarnings();
  // A closed loop has no open ends to extend, so asking for it yields a warning and no crossings.
  EXPECT_EQ(show(intersectCurveLoops(square, shortOfIt, false, true, false)), "");
  EXPECT_EQ(takeWarnings(), std::vector<std::string>{"invalid curve loop."});
}

TEST(CurveLoopCrossings, OverlapsGiveTheirEnds) {
  const CurveLoop a = polyline({{0, 0, 0}, {10, 0, 0}});
  // The second line runs from 6 back to 3, so x = 3 lies at its parameter 3 and x = 6 at its
  // parameter 0. The records still follow the first loop.
  EXPECT_EQ(show(intersectCurveLoops(a, polyline({{6, 0, 0}, {3, 0, 0}}), true, true, true)), "0:3/0:3 0:6/0:0");
  EXPECT_EQ(show(intersectCurveLoops(a, polyline({{3, 0, 0}, {6, 0, 0}}), true, true, true)), "0:3/0:0 0:6/0:3");
  // The last flag asks for the ends of overlaps; without it two lines that run along each other
  // give nothing.
  EXPECT_EQ(show(intersectCurveLoops(a, polyline({{3, 0, 0}, {6, 0, 0}}), true, true, false)), "");
}

// Drawn so, it says nothing where they cross.
TEST(CurveLoopCrossings, ALineAHairAslantRunsAlong) {
  const CurveLoop a = polyline({{0, 0, 0}, {10, 0, 0}});
  // `along` passes through the x axis at x = 4.5, but so flatly that it counts as an overlap and
  // no crossing is given there. `beside` would meet the axis only some six million units away, and
  // even the unbounded search must not report that.
  const CurveLoop along = polyline({{3, 1e-6, 0}, {6, -1e-6, 0}}), beside = polyline({{3, 2, 0}, {6, 2.000001, 0}});
  EXPECT_EQ(show(intersectCurveLoops(a, along, true, true, true)), "0:3/0:0 0:6/0:3");
  EXPECT_EQ(show(intersectCurveLoops(a, along, true, true, false)), "");
  EXPECT_EQ(show(intersectCurveLoops(a, beside, false, false, false)), "");
}

TEST(CurveLoopCrossings, HeightsDoNotMatterInPlan) {
  const CurveLoop a = polyline({{0, 0, 3}, {10, 0, 3}}), b = polyline({{4, -1, 8}, {4, 1, 8}});
  EXPECT_TRUE(intersectCurveLoops(a, b, true, true, false).empty());
  const auto records = intersectCurveLoopsInPlan(a, b, true, true, false);
  ASSERT_EQ(show(records), "0:4/0:1");
  // The records point at the loops passed in, not at flattened copies, so those loops must outlive
  // the records.
  EXPECT_EQ(records[0].first.loop, &a);
  EXPECT_EQ(records[0].second.loop, &b);
}

TEST(CurveLoopCrossings, AreCollectedAlongEitherLoop) {
  const CurveLoop comb = polyline({{0, -1, 0}, {0, 1, 0}, {2, 1, 0}, {2, -1, 0}});
  const CurveLoop line = polyline({{3, 0, 0}, {1, 0, 0}, {-1, 0, 0}});
  const auto records = intersectCurveLoops(comb, line, true, true, false);
  ASSERT_EQ(show(records), "0:1/1:1 2:1/0:1");
  // The comb meets x = 0 before x = 2, but the line runs from 3 down to -1 and meets x = 2 first,
  // so the order turns round. Inside each record the comb still comes first.
  const CollectedCrossings along = collectIntersectionsOnCurveLoop(records, line);
  EXPECT_EQ(show(along.records), "2:1/0:1 0:1/1:1");
  EXPECT_EQ(::show(along.onLoop[0].getPoint()), "(2,0,0)");
  EXPECT_EQ(along.onOther[0].loop, &comb);
  // Keeps only what lies on curve 1 of the line, which runs from x = 1 to -1.
  EXPECT_EQ(show(collectIntersectionsOnCurve(records, line, 1).records), "0:1/1:1");
}

TEST(CurveLoopCrossings, OverlapsAreCutOut) {
  const CurveLoop loop = polyline({{0, 0, 0}, {5, 0, 0}, {5, 5, 0}});
  // Lays separate stretches on the x axis, in the given order and direction; they need not join
  // each other.
  const auto lines = [](std::initializer_list<std::pair<double, double>> spans) {
    CurveLoop other;
    for (const auto& [from, to] : spans) other.append(makeOwner<GLine>(XYZ(from, 0, 0), XYZ(to, 0, 0)));
    return other;
  };
  // The first case lists its stretches out of order and the second has the inner one reversed, so
  // neither order nor direction may matter. The third reaches past both ends of the first curve,
  // which goes entirely, leaving the second.
  const struct {
    CurveLoop other;
    const char* remains;
    int ranges;
  } cases[] = {
      {lines({{3, 4}, {1, 2}}), "(0,0,0)-(1,0,0) (2,0,0)-(3,0,0) (4,0,0)-(5,0,0)-(5,5,0)", 3},
      {lines({{1, 4}, {3, 2}}), "(0,0,0)-(1,0,0) (4,0,0)-(5,0,0)-(5,5,0)", 2},  // one within the other
      {lines({{-1, 6}}), "(5,0,0)-(5,5,0)", 1},
      {polyline({{2, 0, 0}, {2, 3, 0}}), "(0,0,0)-(5,0,0)-(5,5,0)", 1},  // touches
      {lines({{-1, 0.0015}}), "(0.0015,0,0)-(5,0,0)-(5,5,0)", 1},        // covers a hair
  };
  for (const auto& c : cases) {
    EXPECT_EQ(::show(splitCurveLoopByOverlaps(loop, c.other)), c.remains);
    EXPECT_EQ(findRangesWithoutOverlap(loop, c.other).count(), c.ranges) << c.remains;
  }
  // A loop laid over itself leaves nothing, and the result is then empty.
  EXPECT_FALSE(splitCurveLoopByOverlaps(loop, loop));
}

TEST(CurveLoopCrossings, OverlapsAreCutOutOfBothForms) {
  // The second form climbs as far as it runs, so each point has z equal to x. The cut from x = 1
  // to 3 therefore ends at heights 1 and 3 there, while both forms lose the same stretch in plan.
  const CurveLoopPair pair(owned(polyline({{0, 0, 0}, {5, 0, 0}})), owned(polyline({{0, 0, 0}, {5, 0, 5}})));
  const CurveLoop other = polyline({{1, 0, 7}, {3, 0, 7}}), whole = polyline({{0, 0, 7}, {5, 0, 7}});
  const auto remains = removeOverlapsFromCurveLoopPair(pair, &other);
  EXPECT_EQ(::show(remains->first), "(0,0,0)-(1,0,0) (3,0,0)-(5,0,0)");
  EXPECT_EQ(::show(remains->second), "(0,0,0)-(1,0,1) (3,0,3)-(5,0,5)");
  // The covered stretch is copied from the loop itself and so lies at height 0, not at the 7 of
  // the line above it.
  EXPECT_EQ(::show(copyCoveredStretches(*pair.first, other)), "(1,0,0)-(3,0,0)");
  EXPECT_FALSE(removeOverlapsFromCurveLoopPair(pair, &whole));
  // With nothing to cut out, both forms are kept whole.
  EXPECT_EQ(::show(removeOverlapsFromCurveLoopPair(pair, nullptr)->second), "(0,0,0)-(5,0,5)");
}

TEST(CurveLoopCrossings, ALineAHairAsideOverlapsToo) {
  const CurveLoop loop = polyline({{0, 0, 0}, {5, 0, 0}});
  // The expected text is chosen by shortCurveTolerance itself: a line closer than that cuts the
  // loop, one at that distance or farther leaves it whole.
  for (const double aside : {1e-6, 0.002, 0.003})
    EXPECT_EQ(::show(splitCurveLoopByOverlaps(loop, polyline({{1, aside, 0}, {3, aside, 0}}))),
              aside < shortCurveTolerance ? "(0,0,0)-(1,0,0) (3,0,0)-(5,0,0)" : "(0,0,0)-(5,0,0)")
        << aside;
}

// As a cut mark leaves it.
TEST(CurveLoopCrossings, AHairIsCoveredAsAnyLine) {
  const CurveLoop hair = polyline({{0, 0, 0}, {0.0015, 0, 0}});
  // Even a loop only 0.0015 long is dropped when covered and kept when the other line starts
  // beyond it.
  EXPECT_FALSE(splitCurveLoopByOverlaps(hair, polyline({{-1, 0, 0}, {5, 0, 0}})));
  EXPECT_TRUE(splitCurveLoopByOverlaps(hair, polyline({{1, 0, 0}, {5, 0, 0}})));
  // None is left where the two end a hair apart.
  const CurveLoop corner = polyline({{0, 0, 0}, {5, 0, 0}, {5, 3, 0}});
  // The line stops 0.00001 short of both ends of the first curve. Those slivers are not returned
  // as pieces, so only the second curve remains.
  EXPECT_EQ(::show(splitCurveLoopByOverlaps(corner, polyline({{1e-5, 0, 0}, {5 - 1e-5, 0, 0}}))), "(5,0,0)-(5,3,0)");
}

}  // namespace
