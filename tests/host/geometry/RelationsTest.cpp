/*
 * Checks how pairs of curves relate: where they meet, whether they share a carrier, which
 * stretches they have in common and how near they come to a vertical line or a plane. Small
 * factories build lines, arcs, ellipses and helices, and tables pair them with results worked out
 * by hand. The intersection tables run through one checker, which also evaluates both curves at
 * the reported parameters, so parameters and points have to agree. Two randomised tests then cover
 * positions that no table lists: curves laid through a known common point, and pairs compared with
 * their moved copies.
 */
#include "Orbisk/Relations.h"

#include <gtest/gtest.h>

#include <random>

#include "Orbisk/Plane.h"
#include "Tarvek/Vectors.h"
#include "host/geometry/Curves.h"

namespace {

using Params = std::vector<double>;
constexpr CurveRelation disjoint = CurveRelation::Disjoint, points = CurveRelation::Points,
                        touching = CurveRelation::TouchingCarriers, overlap = CurveRelation::Overlap,
                        failure = CurveRelation::Failure;

// Parameters on a line are lengths from p: on the line from the origin to (3, 0, 4) the far end
// has parameter 5, not 1.
Owner<GCurve> line(const XYZ& p, const XYZ& q) { return makeOwner<GLine>(p, q); }
// Starts at z = 0 and points up, so the parameter of a point on it is its height.
Owner<GCurve> upright(double x, double y) { return makeOwner<GLine>(GLine::unbounded({x, y, 0}, zAxis)); }
// The parameter is the angle t in centre + a * cos(t) + b * sin(t), which differs from the polar
// angle unless a and b are equally long and perpendicular.
Owner<GCurve> ellipse(const XYZ& centre, const XYZ& a, const XYZ& b, double from = 0, double to = twoPi) {
  return makeOwner<GEllipticalArc>(centre, a, b, from, to);
}
// On the plane z = slope * x.
Owner<GCurve> liftedArc(double radius, double slope, double from, double to) {
  // Seen from above this is a circle, so t is also the plan angle: the point is (r cos t, r sin t)
  // at height slope * r * cos t.
  return ellipse({}, {radius, 0, slope * radius}, {0, radius, 0}, from, to);
}
// Starts above or below (radius, 0, 0) at height rise * from; the rise is per radian, so one full
// turn with 0.5 climbs pi.
Owner<GCurve> helix(double radius, double rise, double from, double to) {
  return GCylindricalHelix::create({}, {1, 0, 0}, zAxis, radius, rise, from, to);
}

void expectParams(const Params& actual, const Params& expected, const std::string& what) {
  // A failed ASSERT leaves only this helper, so the loop does not index past the shorter list, and
  // the caller goes on with its next check.
  ASSERT_EQ(actual.size(), expected.size()) << what;
  for (std::size_t i = 0; i < actual.size(); ++i) EXPECT_NEAR(actual[i], expected[i], 1e-9) << what << " [" << i << "]";
}

// One expected result. The flag bounded applies to both curves: true keeps them between their
// ends, false extends them to their whole carriers. Entries of onA and onB with the same index
// belong to one meeting, listed in ascending order on a. Both are empty for disjoint, overlapping
// and failing pairs.
struct Case {
  const char* what;
  Owner<GCurve> a, b;
  bool bounded;
  CurveRelation relation;
  Params onA, onB;
};

void check(const Case& c) {
  const CurveMeetings meetings = intersectCurves(*c.a, *c.b, c.bounded, c.bounded);
  EXPECT_EQ(meetings.relation, c.relation) << c.what;
  expectParams(meetings.paramsA, c.onA, std::string(c.what) + ", on a");
  expectParams(meetings.paramsB, c.onB, std::string(c.what) + ", on b");
  ASSERT_EQ(meetings.points.size(), c.onA.size());
  // The cases list no points, so each reported point is held against both curves: evaluating
  // either one at its parameter must lead back to it.
  for (std::size_t i = 0; i < meetings.points.size(); ++i) {
    EXPECT_LE(vecDist(c.a->evaluate(meetings.paramsA[i]), meetings.points[i]), 1e-7) << c.what;
    EXPECT_LE(vecDist(c.b->evaluate(meetings.paramsB[i]), meetings.points[i]), 1e-7) << c.what;
  }
}

TEST(Relations, LinesAndArcs) {
  const double root3 = std::sqrt(3.);
  // Curves on different carriers that meet give points, even where they are tangent or join at a
  // corner. Curves on one carrier give touching if they share just end points, and overlap if they
  // share a stretch. So "continuing" touches at {2} and {0} while bounded, but overlaps once both
  // lines are extended. Extended parameters may leave the range: the line from (5, 1) to (5, 2)
  // meets y = 0 at -1. The halves of a circle touch twice, and the angle 0 on the first is twoPi
  // on the second. Passing a circle at a distance of 0.001 is already disjoint.
  const Case cases[] = {
      {"crossing", line({}, {2, 0, 0}), line({1, -1, 0}, {1, 1, 0}), true, points, {1}, {1}},
      {"corner", line({}, {2, 0, 0}), line({2, 0, 0}, {2, 1, 0}), true, points, {2}, {0}},
      {"continuing", line({}, {2, 0, 0}), line({2, 0, 0}, {3, 0, 0}), true, touching, {2}, {0}},
      {"shared stretch", line({}, {2, 0, 0}), line({1, 0, 0}, {3, 0, 0}), true, overlap, {}, {}},
      {"parallel", line({}, {2, 0, 0}), line({0, 1, 0}, {2, 1, 0}), true, disjoint, {}, {}},
      {"apart on one line", line({}, {2, 0, 0}), line({3, 0, 0}, {4, 0, 0}), true, disjoint, {}, {}},
      {"corner, whole", line({}, {2, 0, 0}), line({2, 0, 0}, {2, 1, 0}), false, points, {2}, {0}},
      {"continuing, whole", line({}, {2, 0, 0}), line({2, 0, 0}, {3, 0, 0}), false, overlap, {}, {}},
      {"beyond the ends", line({}, {2, 0, 0}), line({5, 1, 0}, {5, 2, 0}), true, disjoint, {}, {}},
      {"beyond the ends, whole", line({}, {2, 0, 0}), line({5, 1, 0}, {5, 2, 0}), false, points, {5}, {-1}},
      {"at different heights", line({}, {2, 0, 0}), line({1, -1, 3}, {1, 1, 3}), false, disjoint, {}, {}},
      {"sloped lines", line({}, {3, 0, 4}), line({3, -1, 4}, {3, 1, 4}), true, points, {5}, {1}},
      {"halves of a circle", arc({}, 2, 0, pi), arc({}, 2, pi, twoPi), true, touching, {0, pi}, {twoPi, pi}},
      {"halves, one reversed", arc({}, 2, 0, pi), arc({}, 2, 0, pi, {0, 0, -1}), true, touching, {0, pi}, {0, pi}},
      {"arcs that share a stretch", arc({}, 2, 0, 2), arc({}, 2, 1, 3), true, overlap, {}, {}},
      {"line through a circle", line({-5, 0, 0}, {5, 0, 0}), arc({}, 2, 0, twoPi), true, points, {3, 7}, {pi, 0}},
      {"line through a half circle", line({0, -5, 0}, {0, 5, 0}), arc({}, 2, 0, pi), true, points, {7}, {pi / 2}},
      {"tangent", line({-1, 2, 0}, {3, 2, 0}), arc({}, 2, 0, pi), true, points, {1}, {pi / 2}},
      {"tangent joint", line({2, -3, 0}, {2, 0, 0}), arc({}, 2, 0, pi), true, points, {3}, {0}},
      {"passing a circle", line({-5, 2.001, 0}, {5, 2.001, 0}), arc({}, 2, 0, twoPi), true, disjoint, {}, {}},
      {"steep line through a circle's rim", line({2, 0, -1}, {2, 0, 1}), arc({}, 2, 0, 1), true, points, {1}, {0}},
      {"steep line through a circle's middle", line({0, 0, -1}, {0, 0, 1}), arc({}, 2, 0, 1), true, disjoint, {}, {}},
      {"two circles",
       arc({}, 2, 0, twoPi),
       arc({2, 0, 0}, 2, 0, twoPi),
       true,
       points,
       {pi / 3, 5 * pi / 3},
       {2 * pi / 3, 4 * pi / 3}},
      {"circles that touch", arc({}, 2, 0, twoPi), arc({3, 0, 0}, 1, 0, twoPi), true, points, {0}, {pi}},
      {"one circle in the other", arc({}, 2, 0, twoPi), arc({0.5, 0, 0}, 1, 0, twoPi), true, disjoint, {}, {}},
      {"common centre", arc({}, 2, 0, twoPi), arc({}, 1, 0, twoPi), true, disjoint, {}, {}},
      {"a line of no length", line({1, 0, 0}, {1, 0, 0}), line({}, {2, 0, 0}), true, points, {0}, {1}},
      {"a slanted chord",
       line({0, 2, 0}, {root3, -1, 0}),
       arc({}, 2, 0, twoPi),
       true,
       points,
       {0, 2 * root3},
       {pi / 2, 11 * pi / 6}},
  };
  for (const Case& c : cases) check(c);
}

TEST(Relations, EllipsesHelicesAndUprightLines) {
  // The crossed ellipses meet where x and y are both ±sqrt(4/5); on the first, tan t = y / (x / 2)
  // = 2, on the second 0.5, hence the two arctangents. The upright at (0, 2) meets the helix at
  // angles pi/2 and 5 * pi/2, so at heights pi/4 and 5 * pi/4. The opposed helices have heights
  // 0.5 * t and 1 - 0.5 * t, equal at t = 1. Two helices about separate axes are expected to
  // report failure, which must not be confused with finding no meeting.
  const Case cases[] = {
      {"ellipse and line",
       line({-5, 0, 0}, {5, 0, 0}),
       ellipse({}, {3, 0, 0}, {0, 1, 0}),
       true,
       points,
       {2, 8},
       {pi, 0}},
      {"ellipse and circle",
       ellipse({}, {3, 0, 0}, {0, 1, 0}),
       arc({}, 1, 0, twoPi),
       true,
       points,
       {pi / 2, 3 * pi / 2},
       {pi / 2, 3 * pi / 2}},
      {"ellipse and smaller circle", ellipse({}, {3, 0, 0}, {0, 1, 0}), arc({}, 0.9, 0, twoPi), true, disjoint, {}, {}},
      {"ellipses across each other",
       ellipse({}, {2, 0, 0}, {0, 1, 0}),
       ellipse({}, {1, 0, 0}, {0, 2, 0}),
       true,
       points,
       {std::atan(2), pi - std::atan(2), pi + std::atan(2), twoPi - std::atan(2)},
       {std::atan(0.5), pi - std::atan(0.5), pi + std::atan(0.5), twoPi - std::atan(0.5)}},
      {"pieces of a rail on a slope", liftedArc(4, 0.3, 0, 1), liftedArc(4, 0.3, 1, 2), true, touching, {1}, {1}},
      {"level arc below a slope", arc({}, 4, 0, pi), liftedArc(4, 0.3, 0, pi), true, points, {pi / 2}, {pi / 2}},
      {"slope that ends in a line",
       liftedArc(4, 0.3, 0, pi / 2),
       line({0, 4, 0}, {-3, 4, -0.9}),
       true,
       points,
       {pi / 2},
       {0}},
      {"upright through a line", upright(1, 0), line({}, {2, 0, 2}), true, points, {1}, {std::sqrt(2.)}},
      {"upright through each turn",
       upright(0, 2),
       helix(2, 0.5, 0, 4 * pi),
       true,
       points,
       {pi / 4, 5 * pi / 4},
       {pi / 2, 5 * pi / 2}},
      {"upright beside a helix", upright(0, 1.9), helix(2, 0.5, 0, 4 * pi), true, disjoint, {}, {}},
      {"two uprights", upright(1, 1), line({1, 1, 3}, {1, 1, 5}), true, overlap, {}, {}},
      {"helix from a level arc", helix(2, 0.5, 0, pi), arc({}, 2, -1, 0), true, points, {0}, {0}},
      {"helices one above the other", helix(2, 0.5, 0, 1), helix(2, 0.5, 1, 2), true, touching, {1}, {1}},
      {"helices that climb against each other",
       helix(2, 0.5, 0, 3),
       GCylindricalHelix::create({0, 0, 1}, {1, 0, 0}, zAxis, 2, -0.5, 0, 3),
       true,
       points,
       {1},
       {1}},
      {"helix and crossing line",
       helix(2, 0.5, 0, 3),
       line({0, 0, pi / 4}, {0, 5, pi / 4}),
       true,
       points,
       {pi / 2},
       {2}},
      {"helices side by side",
       helix(2, 0.5, 0, 3),
       GCylindricalHelix::create({1, 0, 0}, {1, 0, 0}, zAxis, 2, 1, 0, 3),
       true,
       failure,
       {},
       {}},
  };
  for (const Case& c : cases) check(c);
}

TEST(Relations, MeetingNearAPointUsesTheWholeCarriers) {
  // Neither bounded curve reaches the x axis near the circle: the arc covers just 0.1 to 0.2 and
  // the line begins at x = 5. Any answer therefore comes from the carriers, and the given point
  // picks one of two. Near (1, 0, 0) it is (2, 0, 0), at 2 - 5 = -3 on the line.
  const Owner<GCurve> circle = arc({}, 2, 0.1, 0.2), level = line({5, 0, 0}, {6, 0, 0});
  EXPECT_LE(vecDist(intersectCurvesNearPnt(*level, *circle, {-1, 0, 0})->point, {-2, 0, 0}), 1e-9);
  const auto near = intersectCurvesNearPnt(*level, *circle, {1, 0, 0});
  ASSERT_TRUE(near);
  EXPECT_NEAR(near->paramA, -3, 1e-9);
  EXPECT_NEAR(near->paramB, 0, 1e-9);
  EXPECT_FALSE(intersectCurvesNearPnt(*level, *line({0, 1, 0}, {1, 1, 0}), {})) << "parallel";
  EXPECT_FALSE(intersectCurvesNearPnt(*level, *line({0, 1, 1}, {0, 2, 1}), {})) << "skew";

  // lineXline ignores heights when it looks for the crossing: the lines pass x = 1.5 at z = 2 and
  // z = 9. The parameters are still lengths in space, so half of the sloped line of length 5 gives
  // 2.5, not the plan length 1.5.
  const GLine sloped({0, 0, 0}, {3, 0, 4}), across({1.5, -2, 9}, {1.5, 2, 9});
  const auto plan = lineXline(sloped, across);
  ASSERT_TRUE(plan);
  EXPECT_NEAR(plan->paramA, 2.5, 1e-9);
  EXPECT_NEAR(plan->paramB, 2, 1e-9);
  // These differ in space but run parallel in plan, which leaves no crossing.
  EXPECT_FALSE(lineXline(sloped, GLine({0, 1, 0}, {1, 1, 5})));
}

TEST(Relations, Coincidence) {
  // Being coincident asks for one carrier, whatever the ends and the direction. Being the same
  // also asks for the same stretch, in either direction. Common end points do not suffice: the two
  // halves of a circle share both ends and still differ. About -z angles run backwards, so -1 to 0
  // there is 1 to 0 about z.
  const struct {
    const char* what;
    Owner<GCurve> a, b;
    bool coincident, same;
  } cases[] = {
      {"one line", line({}, {1, 0, 0}), line({9, 0, 0}, {5, 0, 0}), true, false},
      {"a line and its reverse", line({}, {1, 0, 0}), line({1, 0, 0}, {}), true, true},
      {"parallel lines", line({}, {1, 0, 0}), line({0, 1e-3, 0}, {1, 1e-3, 0}), false, false},
      {"lines at a tiny angle", line({}, {1, 0, 0}), line({}, {1, 1e-5, 0}), false, false},
      {"one circle", arc({}, 2, 0, 1), arc({}, 2, 4, 5, {0, 0, -1}), true, false},
      {"the two ways round", arc({}, 2, 0, pi), arc({}, 2, pi, twoPi), true, false},
      {"an arc and its reverse", arc({}, 2, 0, 1), arc({}, 2, -1, 0, {0, 0, -1}), true, true},
      {"two radii", arc({}, 2, 0, 1), arc({}, 2.001, 0, 1), false, false},
      {"two heights", arc({}, 2, 0, 1), arc({0, 0, 1}, 2, 0, 1), false, false},
      {"one helix", helix(2, 0.5, 0, 1), helix(2, 0.5, 9, 12), true, false},
      {"helices with two rises", helix(2, 0.5, 0, 1), helix(2, 0.6, 0, 1), false, false},
      {"a line and an arc", line({}, {1, 0, 0}), arc({}, 2, 0, 1), false, false},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(curvesAreCoincident(*c.a, *c.b), c.coincident) << c.what;
    EXPECT_EQ(curvesAreCoincident(*c.b, *c.a), c.coincident) << c.what << ", exchanged";
    EXPECT_EQ(arcsOrLinesAreTheSame(*c.a, *c.b), c.same) << c.what;
  }
}

TEST(Relations, OverlapsHaveLength) {
  // Each range ascends on its own curve, so with opposed curves the starts do not match: in
  // "lines" the 1 on a is the 5 on b. Parameters stay in each curve's own range, which keeps the
  // extra twoPi on the second arc. Arcs can share two stretches: 4 to 7 runs past a full turn and
  // comes back to 7 - twoPi = 0.717 on the first. A common length of 0.0005 is below the tolerance
  // of 0.001 and is dropped.
  const struct {
    const char* what;
    Owner<GCurve> a, b;
    std::vector<CurveOverlap> expected;
  } cases[] = {
      {"lines", line({}, {4, 0, 0}), line({6, 0, 0}, {1, 0, 0}), {{{1, 4}, {2, 5}}}},
      {"lines that touch", line({}, {4, 0, 0}), line({4, 0, 0}, {5, 0, 0}), {}},
      {"lines in space", line({}, {3, 0, 4}), line({1.5, 0, 2}, {6, 0, 8}), {{{2.5, 5}, {0, 2.5}}}},
      {"a stretch below the tolerance", line({}, {4, 0, 0}), line({3.9995, 0, 0}, {5, 0, 0}), {}},
      {"arcs", arc({}, 2, 0, 2), arc({}, 2, 1 + twoPi, 3 + twoPi), {{{1, 2}, {1 + twoPi, 2 + twoPi}}}},
      {"arcs that share two stretches",
       arc({}, 2, 0, 5),
       arc({}, 2, 4, 7),
       {{{0, 7 - twoPi}, {twoPi, 7}}, {{4, 5}, {4, 5}}}},
      {"halves of a circle", arc({}, 2, 0, pi), arc({}, 2, pi, twoPi), {}},
  };
  for (const auto& c : cases) {
    const std::vector<CurveOverlap> found = findCurveOverlaps(*c.a, *c.b, 0.001);
    ASSERT_EQ(found.size(), c.expected.size()) << c.what;
    for (std::size_t i = 0; i < found.size(); ++i)
      expectParams({found[i].onA.start, found[i].onA.end, found[i].onB.start, found[i].onB.end},
                   {c.expected[i].onA.start, c.expected[i].onA.end, c.expected[i].onB.start, c.expected[i].onB.end},
                   c.what);
  }
  EXPECT_FALSE(curvesOverlap(*line({}, {4, 0, 0}), *line({4, 0, 0}, {5, 0, 0})));
  // The last argument asks for fractions of each curve's length. The common stretch from x = 2 to
  // 4 is 0.5 to 1 of the first line and 0 to 2/8 of the second.
  const CurveOverlap half = findCurveOverlaps(*line({}, {4, 0, 0}), *line({2, 0, 0}, {10, 0, 0}), 0.001, true).at(0);
  expectParams({half.onA.start, half.onA.end, half.onB.start, half.onB.end}, {0.5, 1, 0, 0.25}, "normalised");
}

TEST(Relations, NearestToAVerticalLine) {
  // The height is the world z of the nearest point, not a parameter on the vertical, which starts
  // at z = -7: for the sloped line it is 2, not 9. The distance is horizontal. The point (3, 3)
  // lies 3 * sqrt(2) from the centre of the slope's circle, which leaves 3 * sqrt(2) - 4 to the
  // arc.
  const struct {
    const char* what;
    Owner<GCurve> curve;
    double x, y, param, height, distance;
  } cases[] = {
      {"sloped line", line({}, {3, 0, 4}), 1.5, 1, 2.5, 2, 1},
      {"past the end", line({}, {3, 0, 4}), 6, 4, 5, 4, 5},
      {"helix", helix(2, 0.5, 0, 3), 0, 5, pi / 2, pi / 4, 3},
      {"past an arc's start", arc({}, 2, 0, 1), 2, -1, 0, 0, 1},
      {"arc on a slope", liftedArc(4, 0.3, 0, 2), 3, 3, pi / 4, 0.3 * 4 * std::sqrt(0.5), 3 * std::sqrt(2.) - 4},
      {"ellipse", ellipse({}, {3, 0, 0}, {0, 1, 0}, 0, pi), 0, 3, pi / 2, 0, 2},
  };
  for (const auto& c : cases) {
    const auto nearest = closestPointsOnCurves(*c.curve, GLine::unbounded({c.x, c.y, -7}, zAxis));
    ASSERT_TRUE(nearest) << c.what;
    expectParams({nearest->param, nearest->height, nearest->distance}, {c.param, c.height, c.distance}, c.what);
  }
}

TEST(Relations, Planes) {
  // The normal (-0.3, 0, 1) need not have unit length; its plane is z = 0.3 * x, the one that
  // liftedArc with slope 0.3 lies in.
  const Plane level({0, 0, 1}, zAxis), slope({}, {-0.3, 0, 1});
  EXPECT_TRUE(curveLiesInPlane(*line({0, 0, 1}, {5, 7, 1}), level));
  EXPECT_FALSE(curveLiesInPlane(*line({0, 0, 1}, {5, 7, 1.001}), level));
  EXPECT_TRUE(curveLiesInPlane(*liftedArc(4, 0.3, 0, 1), slope));
  EXPECT_FALSE(curveLiesInPlane(*arc({}, 4, 0, 1), slope));
  EXPECT_FALSE(curveLiesInPlane(*helix(2, 0.5, 0, 1), level));
  EXPECT_TRUE(curvesAreCoplanar(*line({}, {1, 0, 0}), *line({0, 0, 3}, {0, 1, 3})));
  EXPECT_FALSE(curvesAreCoplanar(*line({}, {1, 0, 0}), *helix(2, 0.5, 0, 1)));
}

// Two curves in space, laid through a common point, meet there.
TEST(Relations, FindEveryCommonPoint) {
  // The fixed seed makes a failure come back at the same i within one build.
  std::mt19937 random(3);
  const auto number = [&](double from, double to) { return std::uniform_real_distribution<>(from, to)(random); };
  const auto vector = [&] { return XYZ(number(-3, 3), number(-3, 3), number(-3, 3)); };
  const auto randomCurve = [&](int kind) -> Owner<GCurve> {
    if (kind == 0) return line(vector(), vector());
    if (kind == 1) return arc(vector(), number(0.5, 4), 0, number(1, twoPi), vector());
    if (kind == 2) return ellipse(vector(), vector(), vector(), 1, number(2, 7));
    return helix(number(0.5, 4), number(-1, 1), 0, number(1, 15));
  };
  for (int i = 0; i < 4000; ++i) {
    // Sixteen successive values of i run through all pairs of kinds: i = 7 gives kinds 3 and 1, a
    // helix with an arc.
    const int kindA = i % 4, kindB = i / 4 % 4;
    const Owner<GCurve> a = randomCurve(kindA);
    Owner<GCurve> b = randomCurve(kindB);
    if (kindB == 3 && kindA) continue;  // seen the other way round; two helices need a common axis
    // The flag true makes the argument a fraction of the curve. Staying between 0.1 and 0.9 keeps
    // the common point away from the ends, where rounding could push it off a bounded curve.
    const XYZ point = a->evaluate(number(0.1, 0.9), true);
    b->move(point - b->evaluate(number(0.1, 0.9), true));
    for (const CurveMeetings& meetings : {intersectCurves(*a, *b), intersectCurves(*b, *a)}) {
      ASSERT_EQ(meetings.relation, points) << i << ": kinds " << kindA << ", " << kindB;
      // The curves may cross elsewhere too, so the known point has to be just one of those found.
      EXPECT_TRUE(std::any_of(meetings.points.begin(), meetings.points.end(), [&](const XYZ& p) {
        return vecDist(p, point) < 1e-6;
      })) << i;
    }
  }
}

// A pair of curves turned and moved far away meets as it does at the origin.
TEST(Relations, DoNotDependOnThePlace) {
  std::mt19937 random(7);
  const auto number = [&](double from, double to) { return std::uniform_real_distribution<>(from, to)(random); };
  // Both kinds lie in the plane z = 0, since random pairs in space would hardly ever meet. Arcs
  // turn either way, by up to a full turn.
  const auto randomCurve = [&]() -> Owner<GCurve> {
    const XYZ p{number(-3, 3), number(-3, 3), 0};
    if (number(0, 1) < 0.5) return line(p, {number(-3, 3), number(-3, 3), 0});
    const double from = number(-4, 4);
    return arc(p, number(0.5, 4), from, from + number(0.2, twoPi), {0, 0, number(-1, 1) < 0 ? -1. : 1.});
  };
  int numMeetings = 0;
  for (int i = 0; i < 3000; ++i) {
    const Owner<GCurve> a = randomCurve(), b = randomCurve();
    const CurveMeetings here = intersectCurves(*a, *b);
    Trf trf;
    trf.setToRotation({number(-1, 1), number(-1, 1), number(-1, 1)}, number(0, 6));
    trf.origin = {12000, -7000, 300};
    Owner<GCurve> farA = a->copy(), farB = b->copy();
    // The sum checks both calls at once and relies on ok being zero. The copies are moved because
    // a and b are still evaluated below.
    ASSERT_EQ(farA->transform(trf) + farB->transform(trf), ErrCode::ok);
    const CurveMeetings there = intersectCurves(*farA, *farB);
    ASSERT_EQ(here.relation, there.relation) << i;
    ASSERT_EQ(here.count(), there.count()) << i;
    // Points are compared by index, so moving the pair must keep the order of the meetings as well
    // as their number.
    for (int k = 0; k < here.count(); ++k) {
      const auto at = static_cast<std::size_t>(k);
      EXPECT_LE(vecDist(trf.transformPoint(here.points[at]), there.points[at]), 1e-6) << i;
      EXPECT_LE(vecDist(a->evaluate(here.paramsA[at]), b->evaluate(here.paramsB[at])), 1e-7) << i;
    }
    numMeetings += here.count();
  }
  // Without this the test could pass on pairs that are all disjoint, having compared no points.
  EXPECT_GT(numMeetings, 500);
}

}  // namespace
