/*
 * Checks the tolerances of the vector functions, the composition and inversion of transforms, and
 * the overlap of intervals and boxes. Many cases sit in pairs just inside and just outside a
 * limit, so changing a tolerance shows up here. Failing calls are also checked for leaving their
 * outputs alone.
 */
#include "Tarvek/Vectors.h"

#include <gtest/gtest.h>

#include "Tarvek/Outline.h"
#include "Tarvek/Trf.h"

namespace {

void expectNear(const XYZ& actual, const XYZ& expected) {
  EXPECT_LE(vecDist(actual, expected), 1e-12) << actual.x << ", " << actual.y << ", " << actual.z;
}

TEST(Vectors, EqualityIsRelative) {
  // Near zero the limit is absolute, between 5e-10 and 2e-9. At 100 it has grown to about 2e-7,
  // which is 1e-9 of the sum of both numbers.
  const struct {
    double a, b;
    bool equal;
  } numbers[] = {{0, 5e-10, true}, {0, 2e-9, false}, {100, 100.00000019, true}, {100, 100.00000021, false}};
  for (const auto& c : numbers) EXPECT_EQ(doublesAlmostEqual(c.a, c.b), c.equal) << c.a << " and " << c.b;

  // Points are held to a tighter relative limit: at 1000 a difference of 1.5e-6 fails, though
  // 1.9e-9 of the value passes for numbers.
  const struct {
    XYZ a, b;
    bool equal;
  } points[] = {{{1000, 0, 0}, {1000.000001, 0, 0}, true},
                {{1000, 0, 0}, {1000.0000015, 0, 0}, false},
                {{1, 0, 0}, {1.000001, 0, 0}, false},
                {{0, 0, 0}, {0, 0, 5e-10}, true},
                {{0, 0, 0}, {0, 0, 2e-9}, false}};
  for (const auto& c : points) EXPECT_EQ(vecAlmostEqual(c.a, c.b), c.equal) << c.b.x << ", " << c.b.z;
}

TEST(Vectors, ShortVectorsHaveNoDirection) {
  // The sevens show that a failing call does not write to its output.
  XYZ out{7, 7, 7};
  EXPECT_FALSE(vecUnit({5e-10, 0, 0}, out));
  EXPECT_FALSE(vecCrossUnit({1, 0, 0}, {2, 0, 0}, out));
  EXPECT_EQ(out, XYZ(7, 7, 7));
  EXPECT_EQ(asUnitOrZero({0, 5e-10, 0}), XYZ());
  EXPECT_EQ(vecsAreParallel({1, 0, 0}, {}), 0);
  // The result is the sign of the direction, 0 meaning not parallel. The angle here is about
  // 3e-11; the next line's 3e-9 is already too much.
  EXPECT_EQ(vecsAreParallel({1, 0, 0}, {-3, 1e-10, 0}), -1);
  EXPECT_EQ(vecsAreParallel({1, 0, 0}, {3, 1e-8, 0}), 0);
}

TEST(Vectors, AnglesAboutAnAxisGoAllTheWayRound) {
  EXPECT_DOUBLE_EQ(vecAngle({1, 0, 0}, {0, -2, 0}), pi / 2);
  // With an axis the angle runs counterclockwise about it, up to twoPi; without one it stays
  // within pi.
  EXPECT_DOUBLE_EQ(vecAngle({1, 0, 0}, {0, -2, 0}, zAxis), 3 * pi / 2);
  EXPECT_DOUBLE_EQ(vecAngle({1, 0, 0}, {0, -2, 0}, -zAxis), pi / 2);
  EXPECT_EQ(vecAngle({1, 0, 0}, {1, -1e-17, 0}, zAxis), 0);
  EXPECT_EQ(vecAngle({}, {1, 0, 0}), 0);
  // Adding twoPi to -1e-20 rounds to twoPi itself, which has to wrap to 0.
  EXPECT_EQ(modDoubles(-1e-20, twoPi), 0) << "the remainder stays below the divisor";
}

TEST(Trf, AppliesTheSecondFirst) {
  Trf shift, turn;
  shift.setToTranslation({1, 0, 0});
  turn.setToRotation(zAxis, pi / 2);
  // The second argument acts first: the shift takes the origin to (1, 0, 0), and the turn takes
  // that to (0, 1, 0).
  expectNear(Trf::concatTrf(turn, shift).transformPoint({}), {0, 1, 0});
  expectNear(Trf::concatTrf(shift, turn).transformPoint({0, 1, 0}), {0, 0, 0});
}

TEST(Trf, InvertsAndRefusesSingularOnes) {
  Trf trf;
  trf.setVectors({0, 2, 0}, {-2, 0, 1}, {0, 0, 3}, {4, 5, 6});
  Trf back = trf;
  ASSERT_TRUE(back.invert());
  EXPECT_TRUE(Trf::concatTrf(back, trf).isIdentity());
  // Two equal columns make the transform singular; the failed inversion must leave it as it was.
  trf.y = trf.x;
  const Trf before = trf;
  EXPECT_FALSE(trf.invert());
  EXPECT_EQ(trf, before);
}

TEST(Trf, TellsMirrorsAndRotations) {
  Trf mirror;
  mirror.setToMirror({2, 0, 0}, {3, 0, 0});
  expectNear(mirror.transformPoint({3, 1, 1}), {1, 1, 1});
  bool mirrors = false;
  EXPECT_TRUE(mirror.isConformal(&mirrors));
  EXPECT_TRUE(mirrors);

  XYZ axis;
  // Starts at 1 so that the 0 expected for a pure translation must have been written.
  double angle = 1;
  EXPECT_FALSE(extractRotationAxisAndAngle(mirror, axis, angle));
  Trf trf;
  trf.setToTranslation({1, 2, 3});
  EXPECT_TRUE(extractRotationAxisAndAngle(trf, axis, angle));
  EXPECT_EQ(axis, zAxis);
  EXPECT_EQ(angle, 0);
  for (const double turned : {0.3, 2., pi}) {
    const XYZ about = asUnitOrZero({1, 2, -2});
    trf.setToRotationAtPoint({5, 5, 5}, about, turned);
    expectNear(trf.transformPoint({5, 5, 5}), {5, 5, 5});
    EXPECT_TRUE(extractRotationAxisAndAngle(trf, axis, angle));
    EXPECT_NEAR(angle, turned, 1e-9);
    // A half turn is the same about an axis and its opposite, so the sign of the axis is left
    // open.
    EXPECT_NEAR(std::abs(vecDot(axis, about)), 1, 1e-9);
  }
}

TEST(Trf, RigidBodyTransformTakesFrameToFrame) {
  Trf trf;
  EXPECT_FALSE(findRigidBodyTrf({}, zAxis, zAxis, {}, {1, 0, 0}, zAxis, trf));
  EXPECT_FALSE(findRigidBodyTrf({}, {1, 0, 0}, zAxis, {}, {}, zAxis, trf));
  // Directions count, lengths do not: the x axis goes to y without scaling from 2 to 3, and y
  // therefore goes to -x.
  ASSERT_TRUE(findRigidBodyTrf({1, 1, 1}, {2, 0, 0}, zAxis, {5, 0, 0}, {0, 3, 0}, zAxis, trf));
  expectNear(trf.transformPoint({2, 1, 1}), {5, 1, 0});
  expectNear(trf.transformPoint({1, 2, 2}), {4, 0, 1});
}

TEST(Boxes, TouchingIntervalsHaveNothingInCommon) {
  EXPECT_FALSE(intersectTwoIntervals({0, 1}, {1, 2}, 1e-9));
  EXPECT_EQ(intersectTwoIntervals({0, 3}, {1, 2}, 1e-9)->length(), 1);
  const Outline box({0, 0, 0}, {1, 2, 3});
  EXPECT_TRUE(box.intersects({{1.05, 0, 0}, {2, 1, 1}}, 0.1));
  EXPECT_FALSE(box.intersects({{1.05, 0, 0}, {2, 1, 1}}, 0.01));
  EXPECT_FALSE(box.intersects({}, 1));
  // Corners run round the base, so corner 2 is diagonal to corner 0.
  EXPECT_EQ(box.getCorner(2), XYZ(1, 2, 0));
  EXPECT_EQ(box.getCorner(3), XYZ(0, 2, 0));
}

}  // namespace
