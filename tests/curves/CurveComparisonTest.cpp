/*
 * Tests moving a loop to a height, comparing two curves, and finding the rigid transform between
 * two loops. Expected values come from shapes whose ends or transform are known beforehand, and
 * refused input is checked through the warnings it leaves.
 */
#include "curves/CurveComparison.h"

#include <gtest/gtest.h>

#include "fixtures/Loops.h"

using namespace StairsRailingGeometryUtils;

namespace {
TEST(CurveComparison, LoopIsMovedAsAWhole) {
  CurveLoop loop = polyline({{0, 0, 3}, {4, 0, 5}, {4, 4, 1}});
  // The start goes from height 3 to 10 and the other points rise by the same 7: 5 becomes 12 and 1
  // becomes 8.
  moveCurveLoopToElevation(&loop, 10);
  EXPECT_EQ(show(loop), "(0,0,10)-(4,0,12)-(4,4,8)");
  CurveLoop empty;
  moveCurveLoopToElevation(&empty, 10);
  // Drops earlier warnings, so that the next check sees only the one for the null loop.
  takeWarnings();
  moveCurveLoopToElevation(nullptr, 10);
  EXPECT_EQ(takeWarnings(), std::vector<std::string>{"invalid parameter"});
}

TEST(CurveComparison, CurvesOfOneKindWithTheSameEnds) {
  const GLine line({5, 0, 0}, {-5, 0, 0}), reversed({-5, 0, 0}, {5, 0, 0}), shorter({5, 0, 0}, {-4, 0, 0});
  // The half circle of radius 5 ends at (5,0,0) and (-5,0,0) just like the line, so only the kind
  // of curve tells them apart.
  const Owner<GArc> arc = levelArc({0, 0, 0}, 5, 0, pi);
  EXPECT_TRUE(areCurvesEqual(&line, &reversed, 1e-9));
  EXPECT_FALSE(areCurvesEqual(&line, &shorter, 1e-9));
  EXPECT_FALSE(areCurvesEqual(&line, arc.get(), 1e-9));
  EXPECT_FALSE(areCurvesEqual(&line, nullptr, 1e-9));

  const auto helix = GCylindricalHelix::create({0, 0, 0}, {1, 0, 0}, {0, 0, 1}, 5, 1, 0, pi);
  const Owner<GCurve> same = helix->copy();
  Owner<GCurve> backwards = helix->copy();
  // Direction counts for a helix, whereas a reversed line is still equal.
  backwards->flip();
  EXPECT_TRUE(areCurvesEqual(helix.get(), same.get(), 1e-9));
  EXPECT_FALSE(areCurvesEqual(helix.get(), backwards.get(), 1e-9));
}

TEST(CurveComparison, RigidCopyGivesItsTransform) {
  CurveLoop tread = closedPolyline({{0, 0, 0}, {4, 0, 0}, {4, 1, 0}, {0, 1, 0}});
  Trf turn;
  turn.setToRotationAtPoint({7, 2, 0}, {0, 0, 1}, 0.7);
  // The turn about a vertical axis leaves heights alone, so this adds a plain lift of 3 to it.
  turn.origin.z = 3;
  Owner<CurveLoop> copy = tread.copy();
  ASSERT_EQ(copy->transformLoop(turn), ErrCode::ok);
  const auto found = areCurveLoopsRigidlyEqual(&tread, copy.get(), {0, 0, 1});
  ASSERT_TRUE(found);
  EXPECT_TRUE(found->isEqual(turn, 1e-9));

  const CurveLoop wider = closedPolyline({{0, 0, 0}, {5, 0, 0}, {5, 1, 0}, {0, 1, 0}});
  EXPECT_FALSE(areCurveLoopsRigidlyEqual(&tread, &wider, {0, 0, 1}));
  copy->shiftCurves(1);
  EXPECT_FALSE(areCurveLoopsRigidlyEqual(&tread, copy.get(), {0, 0, 1})) << "starts at another side";
  const CurveLoop empty;
  // An empty loop has no transform to give, not even against itself.
  EXPECT_FALSE(areCurveLoopsRigidlyEqual(&empty, &empty, {0, 0, 1}));
}
}  // namespace
