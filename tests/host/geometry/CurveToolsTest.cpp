/*
 * Tests the functions that project, fillet and query curves, then runs one set of general rules
 * over a sample of each kind of curve. The first group compares with small cases worked out by
 * hand. The second takes its samples from everyKind and compares operations with each other, for
 * instance a flipped curve with its original or a computed length with a sum of many chords. A new
 * kind added to everyKind is therefore checked by those loops without further code, and
 * SCOPED_TRACE tells which kind failed.
 */
#include "Lumora/CurveTools.h"

#include <gtest/gtest.h>

#include "Lumora/GHermiteSpline.h"
#include "Orbisk/Plane.h"
#include "Tarvek/Engine.h"
#include "Tarvek/Vectors.h"
#include "host/geometry/Curves.h"

namespace {

// The id 5 is there so that tests can see whether a projected curve keeps the id of its source.
GArc arcAbout(const XYZ& centre, double radius, double from, double to, const XYZ& normal = zAxis) {
  GArc arc(centre, normal, {1, 0, 0}, radius);
  arc.boundCurve(from, to);
  arc.setId(5);
  return arc;
}

// One curve of each kind, none of them at the origin.
OwnerArr<GCurve> everyKind() {
  OwnerArr<GCurve> curves;
  curves.append(makeOwner<GLine>(XYZ(1, 2, 3), XYZ(4, 6, 5)));
  curves.append(arcAbout({1, 1, 0}, 2, 0.5, 5).copy());
  curves.append(makeOwner<GEllipticalArc>(XYZ(1, 0, 0), XYZ(3, 0, 1), XYZ(0, 2, 0.5), 0.2, 4));
  curves.append(GCylindricalHelix::create({1, 1, 1}, {0, 1, 0}, {0, 0, -1}, 3, -0.4, 1, 9));
  curves.append(makeOwner<GHermiteSpline>(std::vector<XYZ>{{0, 0, 0}, {2, 1, 0}, {3, 4, 1}, {0, 5, 3}}));
  return curves;
}

TEST(CurveTools, SlopedArcKeepsTheParameterOfItsPlan) {
  const GArc plan = arcAbout({0, 0, 0}, 4, 0, pi / 2);
  // The plane is z = 0.3 x, so the plan point at pi / 4 with x = 2.828 is lifted to z = 0.849
  // while its parameter stays pi / 4.
  const Plane slope({0, 0, 0}, {-0.3, 0, 1});
  const Owner<GCurve> lifted = projectCurveAlong(plan, zAxis, slope);
  ASSERT_TRUE(lifted);
  EXPECT_EQ(lifted->curveType(), CurveType::EllipticalArc);
  EXPECT_EQ(lifted->getId(), 5u);
  expectAt(lifted->evaluate(pi / 4), {2.828427125, 2.828427125, 0.848528137});

  // The offset is measured in plan, not along the slope: the start moves from x = 4 to 4.5 and its
  // height follows the plane, 0.3 * 4.5 = 1.35. Flattened again, it is a true circle of radius
  // 4.5.
  const Owner<GCurve> offset = lifted->offset(0.5);
  expectAt(offset->getEnd(0), {4.5, 0, 1.35});
  const Owner<GCurve> flat = projectCurveOnToPlane(*offset, Plane({}, zAxis));
  EXPECT_EQ(flat->curveType(), CurveType::Arc);
  EXPECT_DOUBLE_EQ(as<GArc>(flat.get())->getRadius(), 4.5);

  EXPECT_FALSE(projectCurveAlong(plan, zAxis, Plane({}, {1, 0, 0}))) << "an upright plane";
}

TEST(CurveTools, ProjectsEachKindAlongTheNormal) {
  const Plane level({0, 0, 7}, zAxis);
  expectAt(projectCurveOnToPlane(GLine({0, 0, 0}, {3, 4, 9}), level)->getEnd(1), {3, 4, 7});
  // A line along the normal shrinks to a point, which gives no curve.
  EXPECT_FALSE(projectCurveOnToPlane(GLine({0, 0, 0}, {0, 0, 9}), level));
  const Owner<GCurve> helix = GCylindricalHelix::create({}, {1, 0, 0}, zAxis, 2, 0.5, 1, 2);
  EXPECT_EQ(projectCurveOnToPlane(*helix, level)->curveType(), CurveType::Arc);

  // An upright arc over its top: the plan reaches from the farthest left to the start.
  const GArc upright = arcAbout({0, 0, 0}, 2, 0, 1.25 * pi, {0, -1, 0});
  const Owner<GCurve> seen = projectCurveOnToPlane(upright, level);
  ASSERT_EQ(seen->curveType(), CurveType::Line);
  EXPECT_EQ(seen->getId(), 5u);
  expectAt(seen->getEnd(0), {2, 0, 7});
  expectAt(seen->getEnd(1), {-2, 0, 7});
}

TEST(CurveTools, RoundsACorner) {
  // The lines meet at (3, 0), and radius 1 puts the touching points 1 away from there, at (2, 0)
  // and (3, 1). The second is just the end of its line; radius 1.1 would touch at (3, 1.1), beyond
  // it.
  const auto corner = createArcTangent2Lines({0, 0, 0}, {3, 0, 0}, {3, 1, 0}, 1);
  ASSERT_TRUE(corner);
  expectAt(corner->arc->getEnd(0), {2, 0, 0});
  expectAt(corner->arc->getEnd(1), {3, 1, 0});
  expectAt(corner->arc->unitTangent(0), {1, 0, 0});
  EXPECT_TRUE(corner->onFirst);
  EXPECT_TRUE(corner->onSecond) << "its end counts";
  EXPECT_FALSE(createArcTangent2Lines({0, 0, 0}, {3, 0, 0}, {3, 1, 0}, 1.1)->onSecond);
  // Lines that run straight on have no corner, so there is no result at all, unlike a fillet that
  // merely misses a line's end.
  EXPECT_FALSE(createArcTangent2Lines({0, 0, 0}, {3, 0, 0}, {5, 0, 0}, 1));
}

TEST(CurveTools, FilletsFollowBothCurves) {
  const GLine east({0, 0, 0}, {4, 0, 0}), north({4, 0, 0}, {4, 4, 0});
  const Owner<GArc> corner = computeArcGivenRadius(east, north, 1, 2, 2);
  ASSERT_TRUE(corner);
  expectAt(corner->getEnd(0), {3, 0, 0});
  expectAt(corner->getEnd(1), {4, 1, 0});

  // From a line at height y into a circle that turns left; a wider arc goes round the circle.
  const GArc circle = arcAbout({4, 2, 0}, 2, -pi, 1);
  // The circle's lowest point is at height 0, so the first line cuts it and the other two pass
  // below. The fillet touches from within: radius 0.5 lies inside the circle with centres 1.5
  // apart, while radii 3 and 5 enclose it with centres 1 and 3 apart.
  const struct { double y, radius; } cases[] = {{0.5, 0.5}, {-0.5, 3}, {-1, 5}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.radius);
    const GLine line({0, c.y, 0}, {9, c.y, 0});
    const Owner<GArc> fillet = computeArcGivenRadius(line, circle, c.radius, 5, 0);
    ASSERT_TRUE(fillet);
    EXPECT_DOUBLE_EQ(fillet->getRadius(), c.radius);
    EXPECT_NEAR(fillet->getEnd(0).y, c.y, 1e-9);
    expectAt(fillet->unitTangent(0, true), {1, 0, 0});
    EXPECT_NEAR(vecDist(fillet->getEnd(1), circle.getCenter()), 2, 1e-9);
    // Equal tangents, not just parallel ones, show that the fillet runs on in the circle's own
    // direction.
    expectAt(fillet->unitTangent(1, true), circle.unitTangent(circle.invertPoint(fillet->getEnd(1), false)));
  }
  // No circle of radius 1 touches two parallel lines that are 5 apart.
  EXPECT_FALSE(computeArcGivenRadius(east, GLine({0, 5, 0}, {4, 5, 0}), 1, 2, 2));
}

TEST(CurveTools, FindsTheSpanOfAParameter) {
  // An inner knot belongs to the span that starts there, so 1 gives span 1, while the last knot
  // closes the last span. Values outside the range and NaN give no span.
  const std::vector<double> params{0, 1, 3};
  EXPECT_EQ(findSpanForParameter(params, 0), 0);
  EXPECT_EQ(findSpanForParameter(params, 1), 1);
  EXPECT_EQ(findSpanForParameter(params, 3), 1);
  EXPECT_FALSE(findSpanForParameter(params, 3.1));
  EXPECT_FALSE(findSpanForParameter(params, NAN));
}

TEST(CurveTools, ThreePointsGiveAnArcThroughTheMiddle) {
  // The middle point decides the way round: from (2, 0) through (0, -2) to (0, 2) is three
  // quarters of a turn clockwise, not the short quarter.
  const Owner<GArc> arc = GArc::create3PntArc({2, 0, 0}, {0, -2, 0}, {0, 2, 0});
  ASSERT_TRUE(arc);
  expectAt(arc->getCenter(), {0, 0, 0});
  expectAt(arc->getEnd(0), {2, 0, 0});
  expectAt(arc->getEnd(1), {0, 2, 0});
  EXPECT_TRUE(arc->projectPoint({0, -2, 0})->within);
  EXPECT_FALSE(GArc::create3PntArc({0, 0, 0}, {1, 1, 0}, {2, 2, 0}));

  // This arc bulges only about 8e-8 from its chord of 0.00225, yet must not be taken for three
  // points in a line.
  const GArc flat({}, 7.5, {1, 0, 0}, {0, 1, 0}, 1, 1.0003);
  const Owner<GArc> same = GArc::create3PntArc(flat.getEnd(0), flat.evaluate(0.5, true), flat.getEnd(1));
  ASSERT_TRUE(same);
  EXPECT_NEAR(vecDist(same->getEnd(1), flat.getEnd(1)), 0, 1e-9);
}

TEST(CurveTools, TellsTheSideOfACurve) {
  EXPECT_TRUE(isPntToLeftOfCurve({1, 1, 0}, GLine({0, 0, 0}, {5, 0, 0})));
  EXPECT_FALSE(isPntToLeftOfCurve({1, -1, 0}, GLine({0, 0, 0}, {5, 0, 0})));
  EXPECT_TRUE(isPntToLeftOfCurve({1, 0, 0}, arcAbout({}, 2, 0, 1)));
  EXPECT_FALSE(isPntToLeftOfCurve({1, 0, 0}, arcAbout({}, 2, 0, 1, -zAxis)));
}

TEST(CurveKinds, SurviveStoringFlippingAndMoving) {
  const XYZ shift(5, -3, 2);
  Trf turn;
  turn.setToRotationAtPoint({1, 2, 3}, {1, 1, 0}, 0.7);
  for (const Owner<GCurve>& curve : everyKind()) {
    SCOPED_TRACE(static_cast<int>(curve->curveType()));
    LoadContext context;
    const Owner<AObject> loaded = loadObject(storeObject(*curve), context);
    // Each operation works on its own copy, so the original stays as the reference.
    Owner<GCurve> flipped = curve->copy(), moved = curve->copy(), turned = curve->copy();
    flipped->flip();
    moved->move(shift);
    EXPECT_EQ(turned->transform(turn), ErrCode::ok);
    for (const double f : {0., 0.3, 0.9, 1.}) {
      // Normalised parameters make the copies comparable, since a flip changes the range itself;
      // the same point is then found at 1 - f.
      const XYZ point = curve->evaluate(f, true);
      expectAt(as<GCurve>(loaded.get())->evaluate(f, true), point);
      expectAt(flipped->evaluate(1 - f, true), point);
      expectAt(flipped->unitTangent(1 - f, true), -curve->unitTangent(f, true));
      expectAt(moved->evaluate(f, true), point + shift);
      expectAt(turned->evaluate(f, true), turn.transformPoint(point));
      EXPECT_NEAR(curve->invertPoint(point), f, 1e-9);
    }
    EXPECT_LE(flipped->getEndParam(0), flipped->getEndParam(1));
  }
}

TEST(CurveKinds, BoxesLengthsAndDivisionAgreeWithManyPoints) {
  // So many steps keep the chords' shortfall in length, and the gap between samples at an extreme
  // of the box, below the 1e-6 allowed.
  constexpr int steps = 20000;
  constexpr double chord = 0.001;
  for (const Owner<GCurve>& curve : everyKind()) {
    SCOPED_TRACE(static_cast<int>(curve->curveType()));
    Outline sampled;
    double length = 0;
    XYZ before = curve->getEnd(0);
    for (int i = 0; i <= steps; ++i) {
      const XYZ point = curve->evaluate(i / double(steps), true);
      sampled.grow(point);
      length += vecDist(before, point);
      before = point;
    }
    const Outline box = curve->computeBBox();
    expectAt(box.getMin(), sampled.getMin(), 1e-6);
    expectAt(box.getMax(), sampled.getMax(), 1e-6);
    EXPECT_NEAR(curve->exactLengthSlowlyComputed(), length, 1e-6);

    // The parameters must include both ends exactly and rise strictly. Points at the quarters of
    // each piece then have to stay within the chord tolerance of the straight piece.
    const std::vector<double> params = curve->tessellate(chord);
    ASSERT_GE(params.size(), 2u);
    EXPECT_EQ(params.front(), curve->getEndParam(0));
    EXPECT_EQ(params.back(), curve->getEndParam(1));
    for (std::size_t i = 1; i < params.size(); ++i) {
      ASSERT_LT(params[i - 1], params[i]);
      const GLine piece(curve->evaluate(params[i - 1]), curve->evaluate(params[i]));
      for (const double f : {0.25, 0.5, 0.75})
        EXPECT_LE(pntLineDist(curve->evaluate(params[i - 1] + f * (params[i] - params[i - 1])), piece), chord);
    }
  }
}

TEST(CurveKinds, WalkAlongByLengthAndByDistance) {
  for (const Owner<GCurve>& curve : everyKind()) {
    SCOPED_TRACE(static_cast<int>(curve->curveType()));
    const double start = curve->getEndParam(0), end = curve->getEndParam(1);
    const auto next = curve->findNextParamGivenDist(start, 1, true);
    ASSERT_TRUE(next);
    EXPECT_NEAR(curve->exactLengthSlowlyComputed(start, *next), 1, 1e-9);
    EXPECT_NEAR(*curve->findNextParamGivenDist(*next, 1, false), start, 1e-9);
    // A line can be walked on past its end; the other kinds stop there.
    EXPECT_EQ(curve->findNextParamGivenDist(end, 1, true).has_value(), curve->curveType() == CurveType::Line);

    // Here the distance is straight through space from a fixed point, not along the curve, and the
    // search runs backwards from the end.
    const auto away = curve->findNextParamGiven3dDistFromAPoint(end, curve->getEnd(1), 1, false);
    ASSERT_TRUE(away);
    EXPECT_NEAR(vecDist(curve->evaluate(*away), curve->getEnd(1)), 1, 1e-9);
    EXPECT_FALSE(curve->findNextParamGiven3dDistFromAPoint(start, curve->getEnd(0), 100, true));
  }
}

TEST(CurveKinds, TransformsChangeTheRangeOfLinesAndRefuseFlatCircles) {
  Trf twice;
  twice.setToScaling(2);
  GLine line({1, 0, 0}, {4, 0, 0});
  EXPECT_EQ(line.transform(twice), ErrCode::ok);
  // Scaling goes into the range, 0..3 becoming 0..6, because the direction has to stay a unit
  // vector for parameters to be lengths.
  EXPECT_EQ(line.getEndParam(1), 6);
  EXPECT_EQ(vecLength(line.getDirVec()), 1);

  Trf squeeze;
  // Halving y alone would make the circle an ellipse, which an arc cannot hold, so it reports an
  // error and keeps its old centre.
  squeeze.y = {0, 0.5, 0};
  GArc arc = arcAbout({1, 1, 0}, 2, 0, 1);
  EXPECT_NE(arc.transform(squeeze), ErrCode::ok);
  EXPECT_EQ(arc.getCenter(), XYZ(1, 1, 0));
}

TEST(CurveKinds, DegenerateCurvesAreLegalValues) {
  GLine line({1, 1, 0}, {1, 1, 0});
  EXPECT_TRUE(line.isValid());
  EXPECT_TRUE(line.isTooShort());
  // Without a length there is no direction to derive, so the x axis stands in.
  EXPECT_EQ(line.getDirVec(), XYZ(1, 0, 0));
  // The new direction is reduced to unit length and the range stays empty, so extending by 2 ends
  // at y = 1 + 2 = 3.
  line.changeVec({0, 3, 0});
  line.extendEnd(1, 2);
  expectAt(line.getEnd(1), {1, 3, 0});
  EXPECT_FALSE(GLine::unbounded({}, {1, 0, 0}).isTooShort());

  GArc arc = arcAbout({}, 1, 0, 2);
  // Swapped bounds are put in order. An empty range is refused by boundCurve_, which leaves the
  // old one in place, but accepted by boundCurve, which makes the arc degenerate.
  arc.boundCurve(1.5, 0.5);
  EXPECT_EQ(arc.getEndParam(0), 0.5);
  EXPECT_NE(arc.boundCurve_(1, 1), ErrCode::ok);
  EXPECT_EQ(arc.getEndParam(1), 1.5);
  arc.boundCurve(1, 1);
  EXPECT_TRUE(arc.isDegenerate());
}

}  // namespace
