/*
 * Checks findCurveLoopsOverlap, which reports the stretches two curve loops have in common, once
 * as places on the first loop and once on the second, and findAdjacentParams, which finds places
 * at a distance from the ends of a curve. In the stretches a side is measured from 0 to 1 whatever
 * its length.
 */
#include "layout/CurveLoopOverlap.h"

#include <gtest/gtest.h>

#include "Orbisk/CurveLoop.h"
#include "layout/Sketches.h"

namespace {

CurveLoop loopOf(OwnerArr<GCurve> curves) {
  CurveLoop loop;
  for (Owner<GCurve>& curve : curves) loop.append(std::move(curve));
  loop.updateOpenStatus();
  return loop;
}

// Runs counterclockwise from the lower left corner: curve 0 is the lower side, 1 the right, 2 the
// upper, 3 the left.
CurveLoop rectangle(double x, double width) {
  const XYZ a{x, 0, 0}, b{x + width, 0, 0}, c{x + width, 2, 0}, d{x, 2, 0};
  return loopOf(curves(line(a, b), line(b, c), line(c, d), line(d, a)));
}

using Stretches = std::vector<std::array<double, 4>>;  // start curve and parameter, end curve and parameter
Stretches stretches(const LoopIntervals& intervals) {
  Stretches result;
  for (const LoopInterval& i : intervals)
    result.push_back({double(i.startCurve), i.startParam, double(i.endCurve), i.endParam});
  return result;
}

}  // namespace

TEST(CurveLoopOverlap, FindsSharedStretches) {
  std::array<LoopIntervals, 2> found;
  const CurveLoop a = rectangle(0, 3), neighbour = rectangle(3, 1), apart = rectangle(3.1, 1);
  ASSERT_EQ(findCurveLoopsOverlap(&a, &neighbour, {0, 1}, found, false), 0);
  // The shared side x = 3 is curve 1 of the first loop and curve 3 of its neighbour. They run in
  // opposite directions, yet both stretches are given with rising parameters.
  EXPECT_EQ(stretches(found[0]), (Stretches{{1, 0, 1, 1}}));
  EXPECT_EQ(stretches(found[1]), (Stretches{{3, 0, 3, 1}}));
  ASSERT_EQ(findCurveLoopsOverlap(&a, &apart, {0, 1}, found, false), 0);
  EXPECT_TRUE(found[0].empty());
  EXPECT_EQ(findCurveLoopsOverlap(&a, nullptr, {0, 1}, found, false), ErrCode::badArgument);
}

TEST(CurveLoopOverlap, JoinsStretchesThatTouch) {
  std::array<LoopIntervals, 2> found;
  const CurveLoop a = rectangle(0, 4);
  // Along the lower side in two pieces, then half up the right side.
  const CurveLoop path =
      loopOf(curves(line({1, 0, 0}, {2, 0, 0}), line({2, 0, 0}, {4, 0, 0}), line({4, 0, 0}, {4, 1, 0})));
  ASSERT_EQ(findCurveLoopsOverlap(&a, &path, {0, 1}, found, false), 0);
  // The path covers x = 1 to 4 of the lower side, which is 4 long, hence 0.25 to 1, and 1 of the 2
  // up the right side, hence 0.5.
  EXPECT_EQ(stretches(found[0]), (Stretches{{0, 0.25, 0, 1}, {1, 0, 1, 0.5}}));
  EXPECT_EQ(found[1].count(), 3);
  ASSERT_EQ(findCurveLoopsOverlap(&a, &path, {0, 1}, found, true), 0);
  EXPECT_EQ(stretches(found[0]), (Stretches{{0, 0.25, 1, 0.5}}));
  EXPECT_EQ(stretches(found[1]), (Stretches{{0, 0, 2, 1}}));
}

TEST(CurveLoopOverlap, AdjacentParametersStayOnTheCurve) {
  const Owner<GCurve> curve = line({0, 0, 0}, {10, 0, 0});
  // A distance of 20 does not fit into the length 10, so both places fall on the middle, 5.
  const auto near = findAdjacentParams(curve.get(), 1), far = findAdjacentParams(curve.get(), 20);
  EXPECT_NEAR(near->start, 1, 1e-9);
  EXPECT_NEAR(near->end, 9, 1e-9);
  EXPECT_NEAR(far->start, 5, 1e-9);
  EXPECT_NEAR(far->end, 5, 1e-9);
  EXPECT_FALSE(findAdjacentParams(curve.get(), 0));
  EXPECT_FALSE(findAdjacentParams(nullptr, 1));
}
