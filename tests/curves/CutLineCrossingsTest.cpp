/*
 * Checks where cut lines cross stair boundaries given as a plan loop with a matching 3D loop. A
 * crossing is found in plan, lifted vertically to the 3D loop, and, if there are several, chosen
 * by how near its height is to that of the line. The later tests use the same kind of crossing to
 * make a line or a shape end exactly at the left and right boundary.
 */
#include "curves/CutLineCrossings.h"

#include <gtest/gtest.h>

#include "curves/CurveLoopPair.h"
#include "curves/RunBoundaryElevation.h"
#include "fixtures/Loops.h"

namespace {
// A boundary through points in space, with its plan form.
CurveLoopPair boundary(const std::vector<XYZ>& points) {
  std::vector<XYZ> plan = points;
  for (XYZ& point : plan) point.z = 0;
  return {owned(polyline(plan)), owned(polyline(points))};
}

CurveLoopPair spiral(double from, double to, double top) {
  CurveLoop plan;
  plan.append(levelArc({0, 0, 0}, 5, from, to));
  auto lifted = StairsRunAndLandingUtils::elevateRunBoundaryCurves(&plan, 0, top);
  return {owned(std::move(plan)), std::move(lifted)};
}

TEST(CutLineCrossings, NearestElevationTakesTheFirstOfEquals) {
  // On this vertical line the parameter is the height itself.
  const CurveLoop loop = polyline({{0, 0, 0}, {0, 0, 10}});
  const auto at = [&](std::initializer_list<double> heights) {
    Arr<CurveLoopPosition> positions;
    for (const double height : heights) positions.append({&loop, 0, height});
    return positions;
  };
  EXPECT_EQ(findPositionNearestElevation(at({1, 5, 8}), 6), 1);
  EXPECT_EQ(findPositionNearestElevation(at({4, 6, 4}), 5), 0);
  // The second position is nearer by only 5e-10, which counts as a tie, so the first is kept.
  EXPECT_EQ(findPositionNearestElevation(at({4, 6 - 5e-10}), 5), 0);
  EXPECT_EQ(findPositionNearestElevation({}, 5), -1);
}

TEST(CutLineCrossings, PositionsAreLiftedAlongTheVertical) {
  const CurveLoopPair stairs = boundary({{0, 0, 0}, {0, 4, 2}, {0, 8, 6}});
  const struct {
    int curve;
    double param;
    const char* expected;
  } cases[] = {{0, 1, "(0,1,0.5)"}, {1, 4, "(0,8,6)"}, {1, 6, "(0,10,8)"}, {2, 0, "none"}, {-1, 0, "none"}};
  // Parameter 6 lies 2 beyond the end of a curve 4 long; the 3D line is continued at its slope of
  // 1, up to 8. A curve index outside the loop gives nothing.
  for (const auto& c : cases) {
    const auto lifted = liftPositionTo3DLoop({stairs.first.get(), c.curve, c.param}, *stairs.second);
    EXPECT_EQ(lifted ? show(lifted->getPoint()) : "none", c.expected) << c.curve << ":" << c.param;
  }
}

TEST(CutLineCrossings, PositionsAreLiftedToAHelix) {
  // Both senses of turning must give the same heights. The part is a fraction of the arc, so 1.25
  // gives 1.25 * 6 = 7.5.
  for (const double to : {pi, -pi}) {
    const CurveLoopPair stairs = spiral(0, to, 6);
    const GCurve& arc = *stairs.first->first();
    const auto heightAt = [&](double part) {
      const auto lifted = liftPositionTo3DLoop({stairs.first.get(), 0, arc.rawParam(part)}, *stairs.second);
      // A failed lift becomes a height that fails the comparison, so no empty result is read.
      return lifted ? lifted->getPoint().z : -1e30;
    };
    EXPECT_NEAR(heightAt(0.5), 3, 1e-9);
    EXPECT_NEAR(heightAt(0), 0, 1e-9);
    EXPECT_NEAR(heightAt(1), 6, 1e-9);
    EXPECT_NEAR(heightAt(1.25), 7.5, 1e-9) << "beyond the end, on the helix continued";
    EXPECT_NEAR(heightAt(-0.25), -1.5, 1e-9);
  }
}

TEST(CutLineCrossings, TheCrossingNearestToTheLineIsChosen) {
  // There and back: the line crosses at heights 1, 3 and 5.
  const CurveLoopPair stairs = boundary({{0, 0, 0}, {0, 4, 2}, {4, 4, 2}, {4, 0, 4}, {8, 0, 4}, {8, 4, 6}});
  const struct {
    double height;
    int index;
    const char *onLine, *on3D;
  } cases[] = {{0.5, 0, "(0,2,0.5)", "(0,2,1)"}, {3.5, 1, "(4,2,3.5)", "(4,2,3)"}, {9, 2, "(8,2,9)", "(8,2,5)"}};
  // The line's height serves only to choose: 3.5 is 0.5 from the crossing at 3 and 1.5 from that
  // at 5. There is no limit, so 9 still takes the one at 5. The position on the line keeps the
  // line's height, the lifted one has the boundary's.
  for (const auto& c : cases) {
    const CurveLoop line = polyline({{-1, 2, c.height}, {9, 2, c.height}});
    const auto crossing = intersectLoopWithLoopPair(line, stairs, true, true);
    ASSERT_TRUE(crossing);
    EXPECT_EQ(crossing->index, c.index);
    EXPECT_EQ(show(crossing->onLoop.getPoint()), c.onLine);
    EXPECT_EQ(show(crossing->on3DLoop.getPoint()), c.on3D);
    EXPECT_EQ(crossing->onPlanLoop.loop, stairs.first.get());
    EXPECT_EQ(crossing->allOn3DLoop.count(), 3);
  }
  EXPECT_FALSE(intersectLoopWithLoopPair(polyline({{-1, 9, 0}, {9, 9, 0}}), stairs, true, true));
}

// The line at y 1 crosses the arc twice and the straight curve once. The arc's partner is a
// straight line along y 0, so its two crossings cannot be lifted and are left out. The third one
// in plan therefore has index 0, which is an index into allOn3DLoop and not into the plan
// crossings.
TEST(CutLineCrossings, TheIndexCountsTheLiftedPositions) {
  // Over the bulge of the first curve there is no place on the 3D loop.
  CurveLoop plan;
  plan.append(levelArc({2, 0, 0}, 2, pi, 0));
  plan.append(makeOwner<GLine>(XYZ(4, 0, 0), XYZ(8, 4, 0)));
  const CurveLoopPair stairs(owned(std::move(plan)), owned(polyline({{0, 0, 0}, {4, 0, 2}, {8, 4, 6}})));
  const CurveLoop line = polyline({{-1, 1, 0}, {9, 1, 0}});
  const auto crossing = intersectLoopWithLoopPair(line, stairs, true, true);
  ASSERT_TRUE(crossing);
  ASSERT_EQ(crossing->allOn3DLoop.count(), 1);
  EXPECT_EQ(crossing->index, 0);
  EXPECT_EQ(show(crossing->on3DLoop.getPoint()), "(5,1,3)");
  EXPECT_EQ(show(crossing->onPlanLoop.getPoint()), "(5,1,0)");
  EXPECT_EQ(show(crossing->onLoop.getPoint()), "(5,1,0)");
}

const CurveLoopPair& leftSide() {
  static const CurveLoopPair side = boundary({{0, 0, 0}, {0, 10, 5}});
  return side;
}
const CurveLoopPair& rightSide() {
  static const CurveLoopPair side = boundary({{4, 0, 0}, {4, 10, 5}});
  return side;
}

TEST(CutLineCrossings, CutLineEndsAtTheBoundaries) {
  const auto trimmed = [](const XYZ& from, const XYZ& to) {
    const auto line = trimCutLineToRunBoundaries(GLine(from, to), leftSide(), rightSide());
    return line ? show(line->getEnd(0)) + show(line->getEnd(1)) : "none";
  };
  // A short line is extended and a long one cut back, each keeping its direction. The ends stay at
  // the line's height 2, although the boundaries are at 2.5 there. A line parallel to the
  // boundaries, or one past their end at y 10, gives nothing.
  EXPECT_EQ(trimmed({1, 5, 2}, {2, 5, 2}), "(0,5,2)(4,5,2)");
  EXPECT_EQ(trimmed({9, 5, 2}, {-3, 5, 2}), "(4,5,2)(0,5,2)");
  EXPECT_EQ(trimmed({1, 5, 2}, {1, 6, 2}), "none");
  EXPECT_EQ(trimmed({1, 11, 2}, {2, 11, 2}), "none");
}

TEST(CutLineCrossings, ShapeRunsFromBoundaryToBoundary) {
  const auto fitted = [](const std::vector<XYZ>& points) {
    return show(fitShapeToBoundaries(polyline(points), 2.5, leftSide(), rightSide()));
  };
  // Even a shape of length zero is stretched from side to side. In a longer shape only the outer
  // points move, to x 0 and x 4, and the inner ones stay.
  EXPECT_EQ(fitted({{2, 5, 2.5}, {2, 5, 2.5}}), "(0,5,2.5)-(4,5,2.5)");
  EXPECT_EQ(fitted({{1, 5, 2.5}, {1.8, 5, 2.5}, {2.2, 6, 2.5}, {3, 6, 2.5}}),
            "(0,5,2.5)-(1.8,5,2.5)-(2.2,6,2.5)-(4,6,2.5)");
  EXPECT_EQ(fitted({{-2, 5, 2.5}, {7, 5, 2.5}}), "(0,5,2.5)-(4,5,2.5)");
  EXPECT_EQ(fitted({{2, 5, 2.5}, {2, 6, 2.5}}), "none");
}
}  // namespace
