/*
 * Checks how curve ends that nearly meet are brought together, for a whole sketch through
 * autoJoinCurveEnds and for one pair of ends through tryToAutoJoinCurves. Ends are given by index,
 * 0 for the start and 1 for the end of a curve. The answer true also covers ends that were left
 * alone, so those tests compare the end point too.
 */
#include "layout/AutoJoin.h"

#include <gtest/gtest.h>

#include "curves/DrawnCurves.h"
#include "layout/Sketches.h"

namespace {

// A power of two, so that 2 - gap and the like are exact in a double.
constexpr double gap = 1. / 256;

}  // namespace

TEST(AutoJoin, GapsAndOvershootsEndAtTheMeetingOfTheLines) {
  for (double over : {-gap / 2, gap / 2}) {
    OwnerArr<GCurve> sketch = curves(line({0, 0, 0}, {2 + over, 0, 0}), line({2, 3, 0}, {2, -over, 0}));
    EXPECT_TRUE(autoJoinCurveEnds(sketch, drawingTolerance));
    EXPECT_LT(vecDist(sketch[0]->getEnd(1), {2, 0, 0}), 1e-9);
    EXPECT_LT(vecDist(sketch[1]->getEnd(1), {2, 0, 0}), 1e-9);
    EXPECT_EQ(sketch[0]->getEnd(0), XYZ(0, 0, 0));
  }
}

TEST(AutoJoin, LeavesWhatHasNoMeetingOrIsTooFar) {
  const auto stay = [](Owner<GCurve> first, Owner<GCurve> second) {
    const XYZ before = first->getEnd(1);
    EXPECT_TRUE(tryToAutoJoinCurves(first.get(), 1, second.get(), 0, drawingTolerance));
    EXPECT_EQ(first->getEnd(1), before);
  };
  stay(line({0, 0, 0}, {2, 0, 0}), line({2, gap, 0}, {4, gap, 0}));  // parallel
  stay(line({0, 0, 0}, {2, 0, 0}), line({2.1, 0, 0}, {2.1, 3, 0}));
  stay(line({0, 0, 0}, {2, 0, 0}), line({2, 0, 0}, {2, 3, 0}));  // met already
}

TEST(AutoJoin, RefusesWhatCannotBeJoined) {
  const auto join = [](Owner<GCurve> first, Owner<GCurve> second, double tolerance = drawingTolerance) {
    return tryToAutoJoinCurves(first.get(), 1, second.get(), 0, tolerance);
  };
  EXPECT_FALSE(join(line({0, 0, 0}, {2, 0, 0}), nullptr));
  EXPECT_FALSE(join(line({0, 0, 0}, {2, 0, 0}), line({2, gap, 0}, {2, 3, 0}), 1e-9));
  EXPECT_FALSE(join(line({0, 0, 0}, {0.001, 0, 0}), line({0, gap, 0}, {0, 3, 0}))) << "too short";
  // The circles meet twice.
  EXPECT_FALSE(join(arc({0, 0, 0}, 2, 0, pi / 2), arc({1, 2 + gap, 0}, 1, pi, 5)));
  // The lines meet at the other end of the first one.
  EXPECT_FALSE(join(line({0, 0, 0}, {1, gap, 0}), line({1, 0, 0}, {2, 0, 0})));
}

// Three ends near one point: the two closest ones find each other.
TEST(AutoJoin, TheClosestPairComesFirstAndEveryEndIsJoinedOnce) {
  // The second and third ends are about 0.28 gap apart, and the first is more than one gap from
  // either, so it stays where it was drawn.
  OwnerArr<GCurve> sketch =
      curves(line({0, 0, 0}, {2 - gap, 0, 0}), line({2, 3, 0}, {2, gap / 4, 0}), line({5, -3, 0}, {2 + gap / 8, 0, 0}));
  // The empty entry moves the three lines to the indexes 1 to 3 and must be passed over.
  sketch.insertAt(0, nullptr);
  EXPECT_TRUE(autoJoinCurveEnds(sketch, drawingTolerance));
  EXPECT_NEAR(sketch[1]->getEnd(1).x, 2 - gap, 1e-12);
  EXPECT_LT(vecDist(sketch[2]->getEnd(1), sketch[3]->getEnd(1)), 1e-9);
}
