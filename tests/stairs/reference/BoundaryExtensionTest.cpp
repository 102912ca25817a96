/*
 * Checks how the sides of a landing are cut off at the line of a riser that has moved up the run.
 * The results start or end at the old riser's ends and take its height, 3, though the landing's
 * outline lies at 0.
 */
#include "stairs/reference/BoundaryExtension.h"

#include <gtest/gtest.h>

#include "fixtures/Loops.h"
#include "layout/CurveChain.h"

namespace {
RiserChain riserAt(const XYZ& left, const XYZ& right) {
  RiserChain riser;
  riser.acquireToBack(makeOwner<GLine>(left, right), -1, -1, false, false);
  return riser;
}

// A run of width 4 arrives at y = 0; the landing goes on upwards and its outline runs counter-clockwise.
struct Landing {
  RiserChain riser = riserAt({0, 0, 3}, {4, 0, 3});
  CurveLoop left = polyline({{-1, 6, 0}, {0, 2, 0}, {0, 0, 0}});
  CurveLoop right = polyline({{4, 0, 0}, {4, 2, 0}, {5, 6, 0}});
};

TEST(BoundaryExtension, ReachesTheRiserLineMovedUpTheRun) {
  const Landing landing;
  const struct {
    double offset;
    bool firstCurveOnly;
    const char *left, *right;
  } cases[] = {
      {1, true, "(0,1,3)-(0,0,3)", "(4,0,3)-(4,1,3)"},
      {4, false, "(-0.5,4,3)-(0,2,3)-(0,0,3)", "(4,0,3)-(4,2,3)-(4.5,4,3)"},
      {4, true, "", ""},
      {9, false, "", ""},
      {0, false, "none", "none"},
      {-1, false, "none", "none"},
  };
  // Offset 4 passes the corner at y = 2 and meets the second curve half-way from 2 to 6, at x =
  // -0.5 on the left. With the first curve alone, or at 9, the line is not reached and the loop is
  // empty; an offset of 0 or less gives no loop.
  for (const auto& c : cases) {
    const BoundaryExtensions extensions =
        extendBoundariesToMovedRiser(landing.riser, &landing.left, &landing.right, c.offset, c.firstCurveOnly);
    EXPECT_EQ(show(extensions.left), c.left) << c.offset;
    EXPECT_EQ(show(extensions.right), c.right) << c.offset;
  }
}

TEST(BoundaryExtension, SideWithoutLandingStaysOut) {
  const Landing landing;
  const CurveLoop empty;
  const auto extensions = extendBoundariesToMovedRiser(landing.riser, &empty, &landing.right, 1, true);
  EXPECT_EQ(show(extensions.left), "none");
  EXPECT_EQ(show(extensions.right), "(4,0,3)-(4,1,3)");
  EXPECT_EQ(extensions.right->first()->getId(), 1u);
  EXPECT_EQ(show(extendBoundariesToMovedRiser(RiserChain(), &landing.left, &landing.right, 1, true).right), "none");
}
}  // namespace
