/*
 * Checks how two sketch curves are classified by the way they meet. A table pairs two curves with
 * the result and number of common points they must give. The first test runs every pair twice, the
 * second time with the second curve flipped, and evaluates both curves at the returned parameters
 * to prove that these name one place. The other test passes the optional flags, with which a curve
 * is also met beyond its ends.
 */
#include "layout/SketchCurvesJoin.h"

#include <gtest/gtest.h>

#include "layout/Sketches.h"

using Result = StairsSketchCurvesJoinResult;

namespace {

// The curves are given as functions, so the table holds plain pointers and the test builds fresh
// curves for each case.
struct JoinCase {
  const char* name;
  Owner<GCurve> (*first)();
  Owner<GCurve> (*second)();
  Result result;
  // This is also 0 for Overlapping and Identical: curves that share a whole stretch report no
  // single point.
  std::size_t points;
};

// Arc angles are in radians. The two half circles touch at both ends and so count as
// MultiplePoints, while the arcs 0 to 1 and 1 to 5 share one end only.
const JoinCase joinCases[] = {
    {"lines cross",
     [] {
       return line({0, 0, 0}, {2, 0, 0});
     },
     [] {
       return line({1, -1, 0}, {1, 1, 0});
     },
     Result::Crossing, 1},
    {"a corner",
     [] {
       return line({0, 0, 0}, {2, 0, 0});
     },
     [] {
       // Both lines end at (2, 0, 0) as drawn; the flipped round lets an end meet a start.
       return line({2, 1, 0}, {2, 0, 0});
     },
     Result::EndToEnd, 1},
    {"first ends on second",
     [] {
       return line({0, 0, 0}, {2, 0, 0});
     },
     [] {
       return line({2, -1, 0}, {2, 1, 0});
     },
     Result::FirstEndOnSecond, 1},
    {"second ends on first",
     [] {
       return line({0, 0, 0}, {2, 0, 0});
     },
     [] {
       return line({1, 0, 0}, {1, 1, 0});
     },
     Result::SecondEndOnFirst, 1},
    {"parallel lines",
     [] {
       return line({0, 0, 0}, {2, 0, 0});
     },
     [] {
       return line({0, 1, 0}, {2, 1, 0});
     },
     Result::Disjoint, 0},
    {"one line continues the other",
     [] {
       return line({0, 0, 0}, {2, 0, 0});
     },
     [] {
       return line({3, 0, 0}, {2, 0, 0});
     },
     Result::EndToEnd, 1},
    {"one line continues the other, a hair aslant",
     [] {
       return line({0, 0, 0}, {2, 0, 0});
     },
     [] {
       // Rising 1e-6 over a length of 3 must still count as continuing the line, with the shared
       // end as the one point.
       return line({5, 1e-6, 0}, {2, 0, 0});
     },
     Result::EndToEnd, 1},
    {"on one line, apart",
     [] {
       return line({0, 0, 0}, {2, 0, 0});
     },
     [] {
       return line({3, 0, 0}, {4, 0, 0});
     },
     Result::Disjoint, 0},
    {"on one line, overlapping",
     [] {
       return line({0, 0, 0}, {2, 0, 0});
     },
     [] {
       // The shared stretch runs from x = 1 to x = 2, so neither line covers the other.
       return line({3, 0, 0}, {1, 0, 0});
     },
     Result::Overlapping, 0},
    {"the same line backwards",
     [] {
       return line({0, 0, 0}, {2, 0, 0});
     },
     [] {
       return line({2, 0, 0}, {0, 0, 0});
     },
     Result::Identical, 0},
    {"too short",
     [] {
       // The lines are apart as well, but the length of 0.001 decides: the result is Invalid, not
       // Disjoint.
       return line({0, 0, 0}, {0.001, 0, 0});
     },
     [] {
       return line({2, 0, 0}, {3, 0, 0});
     },
     Result::Invalid, 0},
    {"a line through an arc",
     [] {
       // At y = 1 the circle of radius 2 is cut at x = ±1.732, and both points lie on its upper
       // half.
       return line({-3, 1, 0}, {3, 1, 0});
     },
     [] { return arc({}, 2, 0, pi); }, Result::MultiplePoints, 2},
    {"two halves of a circle", [] { return arc({}, 2, 0, pi); }, [] { return arc({}, 2, pi, twoPi); },
     Result::MultiplePoints, 2},
    {"the same arc", [] { return arc({}, 2, 1, 2); }, [] { return arc({}, 2, 1, 2); }, Result::Identical, 0},
    {"an arc and its first half", [] { return arc({}, 2, 0, 2); }, [] { return arc({}, 2, 0, 1); }, Result::Overlapping,
     0},
    {"an arc and a longer one round its far side", [] { return arc({}, 2, 0, 1); }, [] { return arc({}, 2, 0.5, 5); },
     Result::Overlapping, 0},
    {"arcs that touch at one end", [] { return arc({}, 2, 0, 1); }, [] { return arc({}, 2, 1, 5); }, Result::EndToEnd,
     1},
    {"arcs of one circle, apart", [] { return arc({}, 2, 0, 1); }, [] { return arc({}, 2, 2, 5); }, Result::Disjoint,
     0},
};

}  // namespace

TEST(SketchCurvesJoin, ClassifiesHowTwoCurvesMeet) {
  for (const JoinCase& c : joinCases) {
    SCOPED_TRACE(c.name);
    const Owner<GCurve> first = c.first(), second = c.second();
    // The direction of the second curve may change its parameters but not the result.
    for (bool flipped : {false, true}) {
      Owner<GCurve> other = second->copy();
      if (flipped) other->flip();
      const SketchCurvesJoin join = stairsSketchCurvesJoin(first.get(), other.get());
      EXPECT_EQ(join.result, c.result);
      // The loop below indexes by c.points, so a wrong count has to end the test here.
      ASSERT_EQ(join.paramsOnFirst.size(), c.points);
      for (std::size_t i = 0; i < c.points; ++i)
        EXPECT_LT(vecDist(first->evaluate(join.paramsOnFirst[i]), other->evaluate(join.paramsOnSecond[i])), 1e-9);
    }
  }
  const Owner<GCurve> any = line({0, 0, 0}, {1, 0, 0});
  EXPECT_EQ(stairsSketchCurvesJoin(any.get(), nullptr).result, Result::Disjoint);
  EXPECT_EQ(stairsSketchCurvesJoin(any.get(), any.get()).result, Result::Identical);
}

TEST(SketchCurvesJoin, AnUnboundedCurveCountsWithItsExtension) {
  const Owner<GCurve> shortLine = line({0, 0, 0}, {1, 0, 0}), wall = line({3, -1, 0}, {3, 1, 0});
  EXPECT_EQ(stairsSketchCurvesJoin(shortLine.get(), wall.get()).result, Result::Disjoint);
  const SketchCurvesJoin reached = stairsSketchCurvesJoin(shortLine.get(), wall.get(), false);
  ASSERT_EQ(reached.paramsOnFirst.size(), 1u);
  // The unit line starts at x = 0 and ends at x = 1, so parameter 3 lies beyond its end, at the
  // wall.
  EXPECT_NEAR(reached.paramsOnFirst[0], 3, 1e-9);

  // On one line the nearer end is met.
  const Owner<GCurve> further = line({5, 0, 0}, {4, 0, 0});
  const SketchCurvesJoin inLine = stairsSketchCurvesJoin(shortLine.get(), further.get(), false);
  EXPECT_EQ(inLine.result, Result::EndToEnd);
  EXPECT_NEAR(inLine.paramsOnFirst.at(0), 4, 1e-9);
  // The third argument bounds the first curve and the fourth the second, so here it is again the
  // short line that is extended.
  const SketchCurvesJoin swapped = stairsSketchCurvesJoin(further.get(), shortLine.get(), true, false);
  EXPECT_NEAR(swapped.paramsOnSecond.at(0), 4, 1e-9);

  // On one circle both ends are.
  const Owner<GCurve> a = arc({}, 2, 0, 1), b = arc({}, 2, 2, 3);
  // Extended round the circle, the first arc reaches the second at the angles 2 and 3.
  EXPECT_EQ(stairsSketchCurvesJoin(a.get(), b.get(), false).result, Result::MultiplePoints);
}
