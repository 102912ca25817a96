#include "Lumora/Pick.h"
#include "Orbisk/Face.h"
#include "Tarvek/TrfInfo.h"
#include "fixtures/Loops.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/run/RunFixture.h"

static Err drag(StairsRun& run, const Face* face, const XYZ& by) {
  Pick pick(run.getId());
  pick.pushTag(face->getTag());
  Trf trf;
  trf.setToTranslation(by);
  return run.getCommonRunCellFW()->genericTrfImpl(&pick, {}, TrfInfo(trf), nullptr);
}

TEST_F(RunTest, DraggedAtASideItKeepsTheOther) {
  StairsRun& run = straightRun(4);
  edit([&] { EXPECT_EQ(drag(run, run.getLeftRefFace(0), {9, 1, 0}), ErrCode::ok); });
  EXPECT_EQ(run.getActualRunWidth(), 4);
  EXPECT_NEAR(baseLineOf(run).getEnd(0).y, 0.5, 1e-9);
  edit([&] { EXPECT_EQ(drag(run, run.getRightRefFace(0), {0, 2, 0}), ErrCode::ok); });
  EXPECT_EQ(run.getActualRunWidth(), 2);
  EXPECT_NEAR(baseLineOf(run).getEnd(0).y, 1.5, 1e-9);
  edit([&] { EXPECT_EQ(drag(run, run.getLeftRefFace(0), {0, -2, 0}), ErrCode::failed); });
  EXPECT_EQ(run.getActualRunWidth(), 2);
}

TEST_F(RunTest, DraggedAtAnEndItGetsWholeTreads) {
  StairsRun& run = straightRun(4, {0, 0, 2});
  edit([&] { EXPECT_EQ(drag(run, run.getBackRefFace(), {2.6, 0, 0}), ErrCode::ok); });
  EXPECT_EQ(placeOf(run), "2..6 over 0..7");
  edit([&] { EXPECT_EQ(drag(run, run.getFrontRefFace(), {-2.4, 0, 0}), ErrCode::ok); });
  EXPECT_EQ(placeOf(run), "1..6 over -2..7");
  edit([&] { EXPECT_EQ(drag(run, run.getFronterRefFace(), {1.3, 5, 0}), ErrCode::ok); });
  EXPECT_EQ(placeOf(run), "1..6 over -0.7..8.3");
}

TEST_F(RunTest, ADragThatLeavesNoRiserChangesNothing) {
  StairsRun& run = straightRun(4);
  edit([&] {
    run.setBeginWithRiser(false);
    run.setEndWithRiser(false);
  });
  const std::string before = placeOf(run);
  edit([&] { EXPECT_EQ(drag(run, run.getBackRefFace(), {-3, 0, 0}), ErrCode::failed); });
  EXPECT_EQ(placeOf(run), before);
}

TEST_F(JoinedRunsTest, TakeUpWhatTheDraggedEndGives) {
  edit([&] { EXPECT_EQ(drag(upper, upper.getFrontRefFace(), {-2, 1, 0}), ErrCode::ok); });
  EXPECT_EQ(places(), "0..3 over 0..5, 3, 3..7.5 over 9..17");
  edit([&] { EXPECT_EQ(drag(lower, lower.getBackRefFace(), {2, 0, 0}), ErrCode::ok); });
  EXPECT_EQ(places(), "0..4 over 0..7, 4, 4..7.5 over 11..17");
}

TEST_F(JoinedRunsTest, RiseWhenTheRunGrowsAtItsFreeEnd) {
  edit([&] { EXPECT_EQ(drag(lower, lower.getFronterRefFace(), {-2, 0, 0}), ErrCode::ok); });
  EXPECT_EQ(places(), "0..5 over -2..7, 5, 5..7.5 over 11..15");
  edit([&] { EXPECT_EQ(drag(lower, lower.getFronterRefFace(), {8.8, 0, 0}), ErrCode::failed); });
}

// Two flights of unequal height go on from one landing.
TEST_F(RunTest, OthersKeepTheirFarEndsWhenItGrowsAtItsFreeEnd) {
  StairsRun &lower = addRun({}, {7, 0, 0}), &left = addRun({8.5, 1.5, 4}, {8.5, 6.5, 4}),
            &right = addRun({8.5, -1.5, 4}, {8.5, -4.5, 4});
  const CurveLoop landing = closedPolyline({{7, -1.5, 0}, {10, -1.5, 0}, {10, 1.5, 0}, {7, 1.5, 0}});
  edit([&] { StairsLanding::createSketchedLanding(&document, stairs->getId(), &landing, 4); });
  const auto heights = [&] {
    Arr<double> all;
    for (const StairsRun* run : {&lower, &left, &right})
      for (const double height : {run->getBottomElevation(), run->getTopElevation()}) all.append(height);
    return all;
  };
  edit([&] { EXPECT_EQ(drag(lower, lower.getFronterRefFace(), {-1, 0, 0}), ErrCode::ok); });
  EXPECT_EQ(heights(), (Arr<double>{0, 4.5, 4.5, 7, 4.5, 6}));
  edit([&] { EXPECT_EQ(drag(left, left.getBackerRefFace(), {0, 1, 0}), ErrCode::ok); });
  EXPECT_EQ(heights(), (Arr<double>{0, 4, 4, 7, 4, 6}));
}

TEST_F(RunTest, AnotherThatLeadsToTheSameLandingGrowsWithIt) {
  StairsRun &left = addRun({-8, 0, 0}, {-1, 0, 0}), &right = addRun({8, 0, 0}, {1, 0, 0});
  edit([&] { StairsLanding::createAutomaticLanding(&document, left.getId(), right.getId()); });
  const std::string before = placeOf(right);
  edit([&] { EXPECT_EQ(drag(left, left.getFronterRefFace(), {-2, 0, 0}), ErrCode::ok); });
  EXPECT_EQ(placeOf(left), "0..5 over -10..-1");
  EXPECT_EQ(placeOf(right), "0..5 over 10..1");
  edit([&] { EXPECT_EQ(drag(left, left.getFronterRefFace(), {2, 0, 0}), ErrCode::ok); });
  EXPECT_EQ(placeOf(right), before);
}

TEST_F(RunTest, RefusesToBeDraggedOntoItsStartOrByWhatIsNoFace) {
  StairsRun& run = addRun({}, {0, 4, 0});
  Pick curve(run.getId());
  curve.pushTag(static_cast<int>(run.getLeftBoundary2D()->first()->getId()));
  edit([&] {
    EXPECT_EQ(drag(run, run.getBackRefFace(), {0, -4, 0}), ErrCode::failed);
    EXPECT_EQ(run.getCommonRunCellFW()->genericTrfImpl(&curve, {}, TrfInfo(Trf()), nullptr), ErrCode::failed);
  });
  EXPECT_TRUE(vecAlmostEqual(baseLineOf(run).getEnd(1), {0, 4, 0}));
}

TEST_F(RunTest, MovedUpwardsItKeepsItsBaseLineAtItsBottom) {
  StairsRun& run = straightRun(4);
  Trf trf;
  trf.setToTranslation({1, 0, 3});
  edit([&] { EXPECT_EQ(run.transform_(&trf, {}, nullptr), ErrCode::ok); });
  EXPECT_TRUE(vecAlmostEqual(baseLineOf(run).getEnd(0), {1, 0, run.getBottomElevation()}));
}
