#include "stairs/landing/LandingCurvesCreationParams.h"

#include <gtest/gtest.h>

#include "stairs/landing/RunsAtLanding.h"

namespace {
// A sketched run up along x = 0, narrower at the top, with a bent last riser.
RunAtLanding sketchedRun() {
  RunAtLanding run = straightRun({0, -1, 0}, {0, 0, 0}, 99);
  run.leftBoundary = makeOwner<GLine>(XYZ(-3, -9, 0), XYZ(-2, 0, 0));
  run.rightBoundary = makeOwner<GLine>(XYZ(3, -9, 0), XYZ(2, 0, 0));
  run.firstRiser = owned(polyline({{-3, -9, 0}, {3, -9, 0}}));
  run.lastRiser = owned(polyline({{-2, 0, 0}, {0, 0.5, 0}, {2, 0, 0}}));
  return run;
}

std::string show(const CopyingOwner<GCurve>& curve) { return ::show(curve->getEnd(0)) + ::show(curve->getEnd(1)); }

TEST(LandingCurvesCreationParams, SketchedRunInItsOwnDirection) {
  const auto run = LandingRunData::create(LandingCurvesCreationParams(), sketchedRun(), 0, JoinEnd::ET_RunEnd);
  ASSERT_TRUE(run);
  EXPECT_EQ(run->width, 4) << "between the boundaries at the landing";
  EXPECT_EQ(show(run->leftBoundary), "(-3,-9,0)(-2,0,0)");
  EXPECT_EQ(::show(run->lastRiser), "(-2,0,0)-(0,0.5,0)-(2,0,0)");
  EXPECT_EQ(::show(run->endTangentLine->getEnd(0)), "(0,-1,0)");
}

TEST(LandingCurvesCreationParams, RunWalkedBackwards) {
  LandingCurvesCreationParams params;
  Trf shift;
  shift.setToTranslation({0, 0, 7});
  params.setCurrentRunTrf(shift);
  params.setOffsets({{1, 3}, {}});
  const auto run = LandingRunData::create(params, sketchedRun(), 1, JoinEnd::ET_RunEnd);
  ASSERT_TRUE(run);
  EXPECT_EQ(show(run->centerLine), "(0,0,7)(0,-1,7)");
  EXPECT_EQ(show(run->leftBoundary), "(2,0,7)(3,-9,7)");
  EXPECT_EQ(::show(run->firstRiser), "(2,0,7)-(0,0.5,7)-(-2,0,7)");
  EXPECT_EQ(run->width, 4);
  EXPECT_EQ(run->leftOffset, 3);

  const auto end = RunEndRecord::create(*run);
  EXPECT_NEAR(vecDist(end->points[0], {2, 0, 0}), 3, 1e-9) << "stands off to the left";
  EXPECT_GT(end->points[0].x, 2);
}

TEST(LandingCurvesCreationParams, LandingFollowsTheRisersOfSketchedRuns) {
  LandingCase landing{"", sketchedRun(), straightRun({0, 4, 0}, {0, 9, 0}, 4)};
  EXPECT_EQ(show(landing.landing()->getLandingBoundary()), "(-2,4,0)-(-2,0,0)-(0,0.5,0)-(2,0,0)-(2,4,0)-(-2,4,0)");
  landing.offsets.left = {0.5, 0.5};
  EXPECT_EQ(show(landing.landing()->getLandingBoundary()),
            "(-2.5,4,0)-(-2.4969,0.0552,0)-(-2,0,0)-(0,0.5,0)-(2,0,0)-(2,4,0)-(-2.5,4,0)")
      << "an edge that stands off";
}

TEST(LandingCurvesCreationParams, RunsWithoutData) {
  const LandingCurvesCreationParams params;
  const GLine path(XYZ(), XYZ(0, 5, 0));
  EXPECT_TRUE(LandingRunData::create(params, path, 4, 1, JoinEnd::ET_RunStart));
  EXPECT_FALSE(LandingRunData::create(params, path, 1e-9, 1, JoinEnd::ET_RunStart));
  EXPECT_FALSE(LandingRunData::create(params, path, 4, 2, JoinEnd::ET_RunStart));
  EXPECT_FALSE(LandingRunData::create(params, path, 4, 1, JoinEnd::ET_Landing));
  EXPECT_FALSE(
      LandingRunData::create(params, GEllipticalArc({}, {2, 0, 0}, {0, 1, 0}, 0, 1), 4, 1, JoinEnd::ET_RunEnd));
  EXPECT_FALSE(LandingRunData::create(params, RunAtLanding(), 0, JoinEnd::ET_RunEnd));
  EXPECT_FALSE(params.prepareRunEndInfo());
  EXPECT_FALSE(params.prepareArcRunEndInfo());
  EXPECT_FALSE(RunEndInfo::create(&path, &path, nullptr, &path, 4));
}

TEST(LandingCurvesCreationParams, RunsOnOneCircle) {
  const RunAtLanding before = curvedRun(10, -60, 0, 4);
  const auto arc = [&](const RunAtLanding& next) {
    return LandingCase{"", before, next}.params().prepareArcRunEndInfo();
  };
  const auto info = arc(curvedRun(10, 90, 150, 4));
  ASSERT_TRUE(info);
  EXPECT_NEAR(info->endAngle - info->startAngle, pi / 2, 1e-12);
  EXPECT_FALSE(arc(curvedRun(10, 90, 150, 3))) << "another width";
  EXPECT_FALSE(arc(curvedRun(11, 90, 150, 4))) << "another radius";
  EXPECT_TRUE(arc(curvedRun(10.0001, 90, 150, 4.0001))) << "the same but for a drawing's rounding";
  EXPECT_FALSE(arc(straightRun({}, {0, 9, 0}, 4)));
  RunAtLanding aside = curvedRun(10, 90, 150, 4);
  aside.centerLine->move({0.1, 0, 0});
  EXPECT_FALSE(arc(aside)) << "another centre";

  const auto nothingLeft = arc(curvedRun(10, 0, 60, 4));
  EXPECT_EQ(nothingLeft->startAngle, nothingLeft->endAngle) << "not a full turn";

  // A clockwise spiral that climbs.
  RunAtLanding up, on;
  up.centerLine = GCylindricalHelix::createForAPI({}, {1, 0, 0}, {0, 0, -1}, 10, 1, 0, 1);
  on.centerLine = GCylindricalHelix::createForAPI({}, {1, 0, 0}, {0, 0, -1}, 10, 1, 2, 3);
  up.width = on.width = 4;
  const auto landing = LandingCase{"", up, on}.landing();
  ASSERT_TRUE(landing);
  EXPECT_EQ(landing->getLandingType(), LandingType::Arc);
  EXPECT_NEAR(vecLength(landing->getLeftBoundaryCurves()[0]->getEnd(0)), 12, 1e-9);
}

TEST(LandingCurvesCreationParams, PathIgnoresOffsetsAtTheRuns) {
  LandingCurvesCreationParams params = LandingCase{"", sketchedRun(), straightRun({0, 4, 0}, {0, 9, 0}, 4)}.params();
  const std::pair<LandingOffsets::Side, bool> cases[] = {
      {{0, 0}, false}, {{0.5, 0}, true}, {{0, 0.5}, true}, {{-0.5, -0.5}, false}};
  for (const auto& [offsets, needed] : cases) {
    params.setOffsets({offsets, {}});
    EXPECT_EQ(params.needRecalculatingLandingPath(), needed);
  }
  params.setOffsets({{}, {1, 3}});
  const auto without = params.createCreationParamsForRecalculatingLandingPath();
  EXPECT_EQ(without.getCurrentRunData().rightOffset, 0);
}
}  // namespace
