#include <gtest/gtest.h>

#include "curves/HeightProfile.h"
#include "curves/HelixFromArc.h"
#include "curves/RunBoundaryElevation.h"
#include "fixtures/Loops.h"

namespace {
TEST(HelixFromArc, RisesOverTheArcInEitherSense) {
  for (const double to : {pi / 2, -pi / 2}) {
    const Owner<GArc> arc = levelArc({1, 2, 0}, 3, 0, to);
    for (const double top : {4., -4.}) {
      const auto helix = generateHelixFromArc(*arc, 0, top);
      ASSERT_TRUE(helix);
      for (const double part : {0., 0.3, 1.})
        EXPECT_EQ(show(helix->evaluate(part, true)), show(atHeight(arc->evaluate(part, true), part * top)));
    }
  }
  const Owner<GArc> arc = levelArc({0, 0, 0}, 3, 0, pi / 2);
  const auto further = generateHelixFromArc(*arc, 1, 2, Interval{pi / 2, pi});
  EXPECT_EQ(show(further->getEnd(0)) + show(further->getEnd(1)), "(0,3,1)(-3,0,2)");
  EXPECT_FALSE(generateHelixFromArc(*arc, 1, 1));
}

TEST(RunBoundaryElevation, RisesEvenlyAlongTheLoop) {
  CurveLoop side = polyline({{0, 0, 0}, {2, 0, 0}});
  side.append(levelArc({2, 2, 0}, 2, -pi / 2, 0));
  side.last()->setId(7);
  const auto lifted = StairsRunAndLandingUtils::elevateRunBoundaryCurves(&side, 1, 1 + (2 + pi) * 3);
  ASSERT_EQ(show(lifted), "(0,0,1)-(2,0,7)~(4,2,16.4248)");
  EXPECT_EQ(lifted->last()->getId(), 7u);
  EXPECT_EQ(lifted->last()->curveType(), CurveType::CylindricalHelix);
  EXPECT_EQ(StairsRunAndLandingUtils::elevateRunBoundaryCurves(&side, 1, 1)->numCurves(), 0);
  EXPECT_EQ(StairsRunAndLandingUtils::elevateRunBoundaryCurves(nullptr, 1, 2)->numCurves(), 0);
}
}  // namespace

TEST(HeightProfile, StrictlyBetweenWorksEitherWay) {
  EXPECT_TRUE(isStrictlyBetween(3, 2, 1));
  EXPECT_FALSE(isStrictlyBetween(1, 1, 2));
}

TEST(HeightProfile, APointMovesToTheEndOfTheLevelStretchBeforeIt) {
  const struct {
    double lastHeight, stairsSlope;
    bool keepBefore;
    std::pair<double, double> moved;
  } cases[] = {
      {4, 1, false, {5, 1}},     // under the next point
      {4, 1, true, {3, 1}},      // where the slope behind it comes down
      {2, 1, true, {4, 1}},      // which is that of the stairs when it does not rise
      {2, 0.125, true, {0, 1}},  // no further back than the point before
      {2, 0, true, {5, 2}},
  };
  for (const auto& c : cases) {
    HeightProfile profile{{0, 1}, {2, 1.5}, {5, 2}, {9, c.lastHeight}};
    adjustHeightProfilePoint(c.stairsSlope, profile, -1, {}, {}, c.keepBefore);
    EXPECT_EQ(profile[1], c.moved);
  }
}
