/*
 * Checks lines, arcs, elliptical arcs and helices against values worked out by hand: evaluation,
 * flipping, the parameter of a point, nearest points and offsets. Parameters come in two forms:
 * the curve's own, which is a length on a line and an angle on an arc, and the normalised one that
 * runs from 0 to 1 between the ends. A flag on the calls chooses between them. The tests share no
 * state and can run in any order.
 */
#include <gtest/gtest.h>

#include "Lumora/GCurve.h"
#include "Orbisk/TessEpsCntrl.h"
#include "Tarvek/Vectors.h"

namespace {

constexpr double tolerance = 1e-9;

void expectClose(const XYZ& actual, const XYZ& expected, const char* what = "") {
  EXPECT_LE(vecDist(actual, expected), tolerance) << what << ": " << actual.x << ", " << actual.y << ", " << actual.z;
}

// A clockwise arc differs only in its normal, which points down, so the same angles run the other
// way seen from above.
GArc levelArc(double radius, double from, double to, bool counterClockwise = true) {
  GArc arc({0, 0, 0}, {0, 0, counterClockwise ? 1. : -1.}, {1, 0, 0}, radius);
  arc.boundCurve(from, to);
  return arc;
}

TEST(Curve, LineIsMeasuredByLength) {
  GLine line({0, 0, 0}, {3, 4, 0});
  EXPECT_EQ(line.getEndParam(0), 0);
  EXPECT_EQ(line.getEndParam(1), 5);
  expectClose(line.evaluate(2), {1.2, 1.6, 0});
  EXPECT_DOUBLE_EQ(vecLength(line.firstDerivative(2)), 1);
  EXPECT_DOUBLE_EQ(vecLength(line.firstDerivative(0.4, true)), 5);
  line.setEndParam(1, 10);
  expectClose(line.getEnd(1), {6, 8, 0});
}

TEST(Curve, NormalisedDerivativeHasTheLengthOfTheCurve) {
  // The normalised derivative is scaled by the whole range: radius 2 times a sweep of pi / 2 gives
  // pi.
  EXPECT_NEAR(vecLength(levelArc(2, 0, pi / 2).firstDerivative(0.3, true)), 3.141592653589793, 1e-14);
  XYZ tangent;
  levelArc(2, 0, pi / 2).evaluate(0, true, nullptr, nullptr, nullptr, &tangent);
  expectClose(tangent, {0, 1, 0});
}

TEST(Curve, FlipReversesTheParameterAndKeepsTheId) {
  GLine line({0, 0, 0}, {3, 4, 0});
  line.setId(7);
  line.flip();
  // The origin stays and the direction turns round, so a point at t moves to -t and the range 0..5
  // becomes -5..0, still in rising order.
  EXPECT_EQ(line.getEndParam(0), -5);
  EXPECT_EQ(line.getEndParam(1), 0);
  EXPECT_EQ(line.getId(), 7u);
  expectClose(line.evaluate(-5), {3, 4, 0});
  expectClose(line.evaluate(-2), {1.2, 1.6, 0});

  GArc arc = levelArc(2, 0.5, 1);
  const XYZ start = arc.getEnd(0);
  arc.flip();
  expectClose(arc.getPlaneNormal(), {0, 0, -1});
  expectClose(arc.getXVec(), {1, 0, 0});
  expectClose(arc.getEnd(1), start);
}

TEST(Curve, FoundAnglesLieAroundTheMiddleOfTheArc) {
  // A found angle is shifted by whole turns to lie within half a turn of the arc's middle. For
  // 6..7 the middle is 6.5, so 0.2 comes back as 0.2 + 2 pi = 6.483; for 0..1 the angle 6.2
  // becomes -0.083. An angle 5e-8 from an end snaps to it, one 5e-7 away does not.
  const struct {
    double from, to, angle, expected;
  } cases[] = {
      {6, 7, 0.2, 6.483185307179586},
      {0, 1, 6.2, -0.083185307179586},
      {0, twoPi, 0, 0},
      {0, twoPi, -1e-12, 0},
      {0, 1, 1 + 5e-8, 1},  // an end's own parameter
      {0, 1, 1 + 5e-7, 1 + 5e-7},
  };
  for (const auto& c : cases) {
    const GArc arc = levelArc(3, c.from, c.to);
    const XYZ point = arc.evaluate(c.angle);
    EXPECT_NEAR(arc.invertPoint(point, false), c.expected, 1e-12) << c.from << ".." << c.to << " at " << c.angle;
    EXPECT_EQ(arc.projectPoint(point)->within, c.expected >= c.from && c.expected <= c.to) << c.angle;
  }
}

TEST(Curve, OnlyRoundCurvesAreCyclic) {
  double period = 0;
  EXPECT_TRUE(levelArc(1, 0, 1).isParamCyclic(&period));
  EXPECT_EQ(period, 6.283185307179586);
  EXPECT_TRUE(GEllipticalArc({}, {1, 0, 0}, {0, 2, 0}, 0, 1).isParamCyclic());
  EXPECT_FALSE(GLine({}, {1, 0, 0}).isParamCyclic());
  EXPECT_FALSE(GCylindricalHelix::create({}, {1, 0, 0}, zAxis, 1, 1, 0, 9)->isParamCyclic());
}

TEST(Curve, NearestPointsStayWithinTheEndsUnlessExtended) {
  const GLine line({0, 0, 0}, {5, 0, 0});
  const XYZ past(8, 4, 0);
  const CurveNearest clamped = line.closestPoint(past, false), extended = line.closestPoint(past, true);
  EXPECT_TRUE(clamped.outside && extended.outside);
  // The clamped point is the end (5, 0), 3 across and 4 up from the given point, hence distance 5.
  EXPECT_EQ(clamped.param, 5);
  EXPECT_EQ(clamped.distance, 5);
  EXPECT_EQ(extended.param, 8);
  EXPECT_EQ(extended.distance, 4);
  // Normalised and not clamped: 8 along a line of length 5.
  EXPECT_DOUBLE_EQ(line.invertPoint(past), 1.6);

  // The next piece of a straight rail lies on the carrier, but not on the line.
  const auto next = line.projectPoint({6, 0, 0});
  EXPECT_EQ(next->distance, 0);
  EXPECT_FALSE(next->within);
  EXPECT_FALSE(levelArc(1, 0, 1).projectPoint({0, 0, 3})) << "every point of the circle is as near";
}

TEST(Curve, TolerancesOfBodies) {
  const struct {
    int type, version;
    double tolerance;
  } cases[] = {{0, 1, 0.0005233832795},
               {0, 0, 0.0005208333333333333},
               {1, 1, 0.00004361527329166666},
               {2, 1, 0.000026169163975}};
  for (const auto& c : cases) EXPECT_DOUBLE_EQ(TessEpsCntrl(c.type, c.version).tolerance(), c.tolerance) << c.type;
}

TEST(Curve, OffsetGoesToTheRightSeenFromAbove) {
  const GLine line({0, 0, 0}, {5, 0, 0});
  expectClose(line.offset(1)->getEnd(0), {0, -1, 0});
  expectClose(line.offset(1, {0, 0, -1})->getEnd(1), {5, 1, 0});
  expectClose(GLine({0, 0, 0}, {3, 0, 4}).offset(1)->getEnd(1), {3, -1, 4}, "a sloped line moves level");
  EXPECT_FALSE(GLine({0, 0, 0}, {0, 0, 4}).offset(1));

  // The right-hand side is outside a counterclockwise arc, so 0.5 widens radius 2 to 2.5, and
  // inside a clockwise one, where it leaves 1.5.
  const struct {
    bool counterClockwise;
    double distance, radius;
  } arcs[] = {{true, 0.5, 2.5}, {false, 0.5, 1.5}, {true, -0.5, 1.5}};
  for (const auto& c : arcs) {
    const Owner<GCurve> moved = levelArc(2, 0, 1, c.counterClockwise).offset(c.distance);
    EXPECT_DOUBLE_EQ(as<GArc>(moved.get())->getRadius(), c.radius);
  }
  // Moving inwards by the full radius would leave radius 0, so there is no result.
  EXPECT_FALSE(levelArc(2, 0, 1).offset(-2));
}

}  // namespace
