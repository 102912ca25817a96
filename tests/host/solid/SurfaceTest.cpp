/*
 * Checks surfaces against points and parameters that can be worked out by hand. Planes, cylinders
 * and ruled surfaces are evaluated and projected onto, built over curves, and intersected with
 * lines, arcs, helices and splines. Cases without an answer must return nothing instead of a wrong
 * curve or surface. The tests share no state, only a helper that compares points to within 1e-9.
 */
#include "Orbisk/Surface.h"

#include <gtest/gtest.h>

#include "Lumora/GHermiteSpline.h"
#include "Orbisk/Plane.h"
#include "Orbisk/Relations.h"
#include "Tarvek/Vectors.h"

namespace {

void expectPoint(const XYZ& actual, const XYZ& expected) {
  EXPECT_NEAR(vecDist(actual, expected), 0, 1e-9) << actual.x << " " << actual.y << " " << actual.z;
}

TEST(Surface, EveryKindFindsItsPointsAgain) {
  const Plane plane({1, 2, 3}, {1, 1, 1});
  const CylSurf cylinder({1, 2, 3}, 2, {0, 1, 0});
  const RuledSurf ruled(makeOwner<GLine>(XYZ(0, 0, 0), XYZ(4, 0, 1)), makeOwner<GLine>(XYZ(0, 2, 0), XYZ(4, 2, -1)));
  for (const Surface* surface : {static_cast<const Surface*>(&plane), static_cast<const Surface*>(&cylinder),
                                 static_cast<const Surface*>(&ruled)}) {
    const SurfacePoint at = surface->evaluate({0.3, 0.6});
    // Stepping 0.25 off along the normal must lead back to the same foot, the same parameters and
    // that distance.
    const SurfaceProjection foot = surface->projectPntToSurf(at.point + at.normal * 0.25);
    expectPoint(foot.point, at.point);
    EXPECT_NEAR(foot.uv.u, 0.3, 1e-6);
    EXPECT_NEAR(foot.uv.v, 0.6, 1e-6);
    EXPECT_NEAR(foot.distance, 0.25, 1e-9);
  }
  EXPECT_TRUE(cylinder.isParallelToVec(zAxis));
  EXPECT_FALSE(ruled.isParallelToVec(zAxis));
}

TEST(Surface, StandsOverACurve) {
  const GLine vertical({0, 0, 1}, {0, 0, 2});
  const Owner<Surface> wall = createSurfaceFromCurves(GLine({1, 0, 0}, {4, 0, 0}), vertical, true, true);
  ASSERT_TRUE(as<Plane>(wall.get()));
  EXPECT_NEAR(wall->getWindow().getMax().u - wall->getWindow().getMin().u, 3, 1e-12);
  // The vertical runs from z = 1 to 2, yet v ends at 1, as it counts from the start of that line.
  EXPECT_NEAR(wall->getWindow().getMax().v, 1, 1e-12);
  GArc arc({0, 0, 0}, -zAxis, {1, 0, 0}, 2);  // clockwise
  arc.boundCurve(0, 1);
  const Owner<Surface> bent = createSurfaceFromCurves(arc, vertical, true, false);
  ASSERT_TRUE(as<CylSurf>(bent.get()));
  // The arc turns clockwise while u counts the other way, so its end at parameter 1 lies at u =
  // -1.
  EXPECT_NEAR(bent->getWindow().getMin().u, -1, 1e-12);
  expectPoint(bent->evaluate({-1, 0}).point, atHeight(arc.getEnd(1), 1));
  EXPECT_FALSE(createSurfaceFromCurves(vertical, vertical, false, false));
}

TEST(Surface, MeetsCurvesWithinAndBeyondTheirEnds) {
  const Plane wall({1, 0, 0}, {1, 0, 0});
  const CylSurf column({0, 0, 0}, 2);
  GArc circle({0, 0, 0}, zAxis, {1, 0, 0}, 2);
  circle.boundCurve(0, pi / 2);
  const Owner<GCylindricalHelix> helix = GCylindricalHelix::create({}, {1, 0, 0}, zAxis, 2, 0.5, 0, 7);
  // On a radius of 2, x = 1 is met at 60 degrees and at -60, and only the first lies on the
  // quarter arc.
  EXPECT_EQ(intersectSurfWithCurve(wall, circle).size(), 1u);
  // The helix meets x = 1 at pi / 3 and 5 pi / 3; the next meeting, at 7 pi / 3 or about 7.33, is
  // past its end at 7.
  EXPECT_EQ(intersectSurfWithCurve(wall, *helix).size(), 2u);
  EXPECT_EQ(intersectSurfWithCurve(Plane({0, 0, 1}, zAxis), *helix).size(), 1u);
  EXPECT_EQ(intersectSurfWithCurve(column, GLine({-5, 1, 0}, {5, 1, 0})).size(), 2u);
  EXPECT_EQ(intersectSurfWithCurve(column, GArc({2, 0, 0}, zAxis, {1, 0, 0}, 1)).size(), 2u);

  const GLine line({-5, 0, 3}, {-4, 0, 3});
  // Parameters may lie beyond the ends: from x = -5 it is 6 to the wall at x = 1, though the line
  // stops at 1.
  EXPECT_NEAR(*intersectSurfWithCurveNearEnd(wall, line, 1), 6, 1e-9);
  // The line carried on would enter the column at 3 and leave it at 7; the one nearer to the end
  // counts.
  EXPECT_NEAR(*intersectSurfWithCurveNearEnd(column, line, 1), 3, 1e-9);
  EXPECT_FALSE(intersectSurfWithCurveNearEnd(Plane({0, 0, 0}, zAxis), line, 0));
  circle.boundCurve(0, 0.5);
  EXPECT_NEAR(*intersectSurfWithCurveNearEnd(wall, circle, 1), pi / 3, 1e-9);
  // Seen from the start, pi / 3 and -pi / 3 are equally far, and the one that extends the arc
  // backwards is expected.
  EXPECT_NEAR(*intersectSurfWithCurveNearEnd(wall, circle, 0), -pi / 3, 1e-9);
}

TEST(Surface, LiftsArcsOntoSlopes) {
  GArc arc({0, 0, 0}, zAxis, {1, 0, 0}, 4);
  arc.boundCurve(0, 1);
  arc.setId(7);
  const Plane slope({0, 0, 0}, {-0.3, 0, 1});
  const Owner<GCurve> lifted = projectCurve(slope, arc);
  ASSERT_TRUE(lifted);
  EXPECT_EQ(lifted->curveType(), CurveType::EllipticalArc);
  EXPECT_EQ(lifted->getId(), 7u);
  // The slope is z = 0.3 x, so the point at 45 degrees keeps its x and y of 2.828 and rises to
  // 0.8485. The arc's parameter stays valid on the ellipse.
  expectPoint(lifted->evaluate(pi / 4), {2.8284271247, 2.8284271247, 0.8485281374});
  EXPECT_FALSE(projectCurve(Plane({0, 0, 0}, {1, 0, 0}), arc));
  EXPECT_FALSE(projectCurve(CylSurf({}, 4), arc));
}

TEST(Surface, Mitres) {
  const GLine along({0, 0, 0}, {1, 0, 0}), left({1, 0, 0}, {1, 1, 0}), back({1, 0, 0}, {0, 0, 0});
  const Owner<Surface> mitre = getMiterSurface(along, left);
  // The normal is the sum of both directions made a unit vector. For a line that goes straight
  // back the sum is zero, so there is no mitre.
  expectPoint(as<Plane>(mitre.get())->getNorm(), {std::sqrt(0.5), std::sqrt(0.5), 0});
  EXPECT_FALSE(getMiterSurface(along, back));
  const Owner<GLine> common = intersectSurfaces(Plane({0, 0, 1}, zAxis), Plane({2, 0, 0}, {1, 0, 0}));
  EXPECT_NEAR(pntLineDist({2, 9, 1}, *common), 0, 1e-12);
}

TEST(Surface, ASplineMeetsSurfacesAndVerticalLines) {
  const GHermiteSpline spline({{0, 0, 0}, {2, 1, 1}, {4, 0, 2}});
  CylSurf cylinder({0, 5, 0}, std::sqrt(5));
  // The move brings the axis to the origin, from where (2, 1) is exactly the radius, the root of
  // 5, away.
  cylinder.transform({.origin = {0, -5, 0}});
  const Plane plane({0, 0, 1}, zAxis);
  for (const Surface* surface : std::initializer_list<const Surface*>{&plane, &cylinder}) {
    const std::vector<SurfaceHit> hits = intersectSurfWithCurve(*surface, spline);
    ASSERT_EQ(hits.size(), 1u);
    EXPECT_LT(vecDist(hits[0].point, {2, 1, 1}), 1e-6);
  }
  const GLine post({2, 1, -3}, {2, 1, 3});
  EXPECT_LT(vecDist(intersectCurves(post, spline).points.at(0), {2, 1, 1}), 1e-6);
  // The post starts at z = -3, so the meeting at z = 1 has parameter 4 on it. It is the second
  // curve here, hence paramsB.
  EXPECT_NEAR(intersectCurves(spline, post).paramsB.at(0), 4, 1e-6);
  EXPECT_EQ(intersectCurves(spline, GLine({2, 2, -3}, {2, 2, 3})).count(), 0);
}

}  // namespace
