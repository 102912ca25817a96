/*
 * Checks evaluation, end angles, the sign of the rise and the nearest-point search of a
 * cylindrical helix. The helper's curves have radius 2 about the origin, so heights are rise per
 * radian times angle. The rise is measured along the axis and changes sign against world z when
 * the axis points down.
 */
#include <gtest/gtest.h>

#include "Lumora/GCurve.h"
#include "Tarvek/Vectors.h"
#include "host/geometry/Curves.h"

namespace {

Owner<GCylindricalHelix> helixAbout(const XYZ& axis, double pitch, double from, double to) {
  return GCylindricalHelix::create({0, 0, 0}, {1, 0, 0}, axis, 2, pitch, from, to);
}

TEST(Helix, RisesAlongItsAxisAndFlipsWithIt) {
  Owner<GCylindricalHelix> helix = helixAbout(zAxis, 0.5, 0, pi);
  expectAt(helix->getEnd(1), {-2, 0, 1.570796327});
  EXPECT_DOUBLE_EQ(vecLength(helix->firstDerivative(1)), std::hypot(2, 0.5));

  // Flipping negates the axis and swaps the negated end angles, so [0, pi] becomes [-pi, 0]. The
  // rise stays 0.5: at -pi that is 0.5 * -pi along -z, height +1.57, the former end.
  helix->flip();
  expectAt(helix->getAxis(), {0, 0, -1});
  EXPECT_DOUBLE_EQ(helix->getPitchOver2PI(), 0.5);
  EXPECT_DOUBLE_EQ(helix->getEndParam(0), -pi);
  EXPECT_EQ(helix->getEndParam(1), 0);
  expectAt(helix->getEnd(0), {-2, 0, 1.570796327});
  expectAt(helix->evaluate(-pi / 2), {0, 2, 0.785398163});
}

TEST(Helix, UpwardRiseDoesNotDependOnTheAxis) {
  const struct {
    XYZ axis;
    double pitch, upward, heightAtQuarter;
  } cases[] = {{zAxis, 0.5, 0.5, 0.785398163},
               {zAxis, -0.5, -0.5, -0.785398163},
               {-zAxis, -0.5, 0.5, 0.785398163},
               {-zAxis, 0.5, -0.5, -0.785398163}};
  for (const auto& c : cases) {
    Owner<GCylindricalHelix> helix = helixAbout(c.axis, c.pitch, 0, pi / 2);
    EXPECT_DOUBLE_EQ(helix->getUpwardRise(), c.upward);
    expectAt(helix->getEnd(1), {0, 2 * c.axis.z, c.heightAtQuarter});
    EXPECT_NEAR(helix->computeHeight(), c.heightAtQuarter, 1e-9);

    // createForAPI takes the rise along world z, create along the axis: 0.5 upward about -z is
    // stored as -0.5.
    const Owner<GCylindricalHelix> same =
        GCylindricalHelix::createForAPI({}, {1, 0, 0}, c.axis, 2, c.upward, 0, pi / 2);
    EXPECT_DOUBLE_EQ(same->getPitchOver2PI(), c.pitch);

    // Doubling the height keeps the rise and doubles the end angle to pi; setUpwardRise(1) then
    // keeps that angle, so the end lies at height pi.
    helix->setHeight(2 * helix->computeHeight());
    EXPECT_NEAR(helix->getEndParam(1), pi, 1e-9);
    helix->setUpwardRise(1);
    EXPECT_NEAR(helix->getEnd(1).z, pi, 1e-9);
  }
  // A quarter turn from height 0 to 1.
  Owner<GCylindricalHelix> quarter = helixAbout(-zAxis, 0, 0, pi / 2);
  quarter->setUpwardRise(1 / (pi / 2));
  EXPECT_DOUBLE_EQ(quarter->getPitchOver2PI(), -0.6366197723675814);
}

TEST(Helix, StartsAtTheFirstAngleAlsoWhenItIsTheGreaterOne) {
  // A descending range is stored ascending by turning the axis over: 0 to -1.5 about z becomes 0
  // to 1.5 about -z.
  const Owner<GCylindricalHelix> helix = helixAbout(zAxis, 0.5, 0, -1.5);
  EXPECT_EQ(helix->getEndParam(0), 0);
  EXPECT_EQ(helix->getEndParam(1), 1.5);
  EXPECT_EQ(helix->getPitchOver2PI(), 0.5);
  expectAt(helix->getAxis(), {0, 0, -1});
  expectAt(helix->getEnd(0), {2, 0, 0});
  expectAt(helix->getEnd(1), {2 * std::cos(1.5), -2 * std::sin(1.5), -0.75});
}

TEST(Helix, RefusesWhatIsNone) {
  EXPECT_FALSE(GCylindricalHelix::create({}, {1, 0, 0}, zAxis, 0, 1, 0, 1));
  EXPECT_FALSE(helixAbout(zAxis, 1, 2, 2));
  EXPECT_FALSE(helixAbout(zAxis, 1, 0, INFINITY));
  EXPECT_FALSE(helixAbout(zAxis, NAN, 0, 1));
}

TEST(Helix, FindsTheNearestTurn) {
  const Owner<GCylindricalHelix> helix = helixAbout(zAxis, 0.5, -20, 20);
  // The factor radius / 2 - 1 puts the point at distance radius from the axis: 0.2 gives 2 - 1.8.
  // At 5 the neighbouring turns are local minima too.
  for (const double t : {-17.3, -1., 0., 2.5, 19.})
    for (const double radius : {0.2, 1., 1.9, 5.}) {
      // Off the curve along its main normal: the foot stays.
      const XYZ point = helix->evaluate(t) + atHeight(helix->evaluate(t), 0) * (radius / 2 - 1);
      EXPECT_NEAR(helix->projectPoint(point)->param, t, 1e-9) << radius;
    }
  // Angle 21 lies past the end: the bounded search stops at 20, the search on the whole helix
  // reaches the point itself.
  const CurveNearest past = helix->closestPoint(helix->evaluate(21), false);
  EXPECT_TRUE(past.outside);
  EXPECT_EQ(past.param, 20);
  EXPECT_NEAR(helix->closestPoint(helix->evaluate(21), true).distance, 0, 1e-9);
}

}  // namespace
