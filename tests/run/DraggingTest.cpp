#include "Lumora/Pick.h"
#include "Orbisk/Face.h"
#include "Orbisk/Plane.h"
#include "Tarvek/TrfInfo.h"
#include "run/RunFixture.h"
#include "support/Loops.h"

using Justifications = StairsRunLocationPathJustification;

namespace {
// A stand-in for the step that makes the reference faces of a straight run.
enum FaceTag { Left = 901, Right, Front, Back, Fronter, Backer };

Face* makeFace(int tag, const XYZ& point, const XYZ& normal) {
  auto* face = new Face(makeOwner<Plane>(point, normal));
  face->setTag(tag);
  return face;
}

void makeRefFaces(StairsRun& run) {
  run.removeAllRefFaces();
  const GLine& line = *static_cast<const StairsStraightRunCell*>(run.getStairsRunCell())->getBaseLine();
  const XYZ along = line.getDirVec(), left = vecCross(zAxis, along) * (run.getActualRunWidth() / 2);
  run.acquireOneLeftRefFace(makeFace(Left, line.getEnd(0) + left, left));
  run.acquireOneRightRefFace(makeFace(Right, line.getEnd(0) - left, -left));
  run.acquireFrontRefFace(makeFace(Front, line.getEnd(0), -along));
  run.acquireBackRefFace(makeFace(Back, line.getEnd(1), along));
  run.acquireFronterRefFace(makeFace(Fronter, line.getEnd(0), -along));
  run.acquireBackerRefFace(makeFace(Backer, line.getEnd(1), along));
}

Err drag(StairsRun& run, FaceTag face, const XYZ& by) {
  makeRefFaces(run);
  Pick pick(run.getId());
  pick.pushTag(face);
  Trf trf;
  trf.setToTranslation(by);
  return run.getCommonRunCellFW()->genericTrfImpl(&pick, {}, TrfInfo(trf), nullptr);
}
}  // namespace

TEST_F(RunTest, DraggedAtASideItKeepsTheOther) {
  StairsRun& run = straightRun(4);
  edit([&] { EXPECT_EQ(drag(run, Left, {9, 1, 0}), ErrCode::ok); });
  EXPECT_EQ(run.getActualRunWidth(), 4);
  EXPECT_NEAR(baseLineOf(run).getEnd(0).y, 0.5, 1e-9);
  edit([&] { EXPECT_EQ(drag(run, Right, {0, 2, 0}), ErrCode::ok); });
  EXPECT_EQ(run.getActualRunWidth(), 2);
  EXPECT_NEAR(baseLineOf(run).getEnd(0).y, 1.5, 1e-9);
  edit([&] { EXPECT_EQ(drag(run, Left, {0, -2, 0}), ErrCode::failed); });
  EXPECT_EQ(run.getActualRunWidth(), 2);
}

TEST_F(RunTest, DraggedAtAnEndItGetsWholeTreads) {
  StairsRun& run = straightRun(4, {0, 0, 2});
  edit([&] { EXPECT_EQ(drag(run, Back, {2.6, 0, 0}), ErrCode::ok); });
  EXPECT_EQ(placeOf(run), "2..6 over 0..7");
  edit([&] { EXPECT_EQ(drag(run, Front, {-2.4, 0, 0}), ErrCode::ok); });
  EXPECT_EQ(placeOf(run), "1..6 over -2..7");
  edit([&] { EXPECT_EQ(drag(run, Fronter, {1.3, 5, 0}), ErrCode::ok); });
  EXPECT_EQ(placeOf(run), "1..6 over -0.7..8.3");
}

TEST_F(RunTest, ADragThatLeavesNoRiserChangesNothing) {
  StairsRun& run = straightRun(4);
  edit([&] {
    run.setBeginWithRiser(false);
    run.setEndWithRiser(false);
  });
  const std::string before = placeOf(run);
  edit([&] { EXPECT_EQ(drag(run, Back, {-3, 0, 0}), ErrCode::failed); });
  EXPECT_EQ(placeOf(run), before);
}

TEST_F(JoinedRunsTest, TakeUpWhatTheDraggedEndGives) {
  edit([&] { EXPECT_EQ(drag(upper, Front, {-2, 1, 0}), ErrCode::ok); });
  EXPECT_EQ(places(), "0..3 over 0..5, 3, 3..7.5 over 9..17");
  edit([&] { EXPECT_EQ(drag(lower, Back, {2, 0, 0}), ErrCode::ok); });
  EXPECT_EQ(places(), "0..4 over 0..7, 4, 4..7.5 over 11..17");
}

TEST_F(JoinedRunsTest, RiseWhenTheRunGrowsAtItsFreeEnd) {
  edit([&] { EXPECT_EQ(drag(lower, Fronter, {-2, 0, 0}), ErrCode::ok); });
  EXPECT_EQ(places(), "0..5 over -2..7, 5, 5..7.5 over 11..15");
  edit([&] { EXPECT_EQ(drag(lower, Fronter, {8.8, 0, 0}), ErrCode::failed); });
}
