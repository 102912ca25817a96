/*
 * Checks sweep paths from their plan to their final course in space: heights from slope options or
 * treads, offsetting, trimming, merging and closing of jumps, and the middle path between two
 * others. Most tests append segments with heights to a path, run one or more of its steps and
 * compare the result as text, in which a space separates pieces that do not meet, such as at a
 * jump in height. The helpers beneath are tested on their own: progress over a tread, simplifying
 * of height lines, and sloped curves.
 */
#include "Sweeps.h"
#include "sweep/HeightLine.h"
#include "sweep/MiddleSweepPath.h"
#include "sweep/StairsElevationEngine.h"
#include "sweep/StringerSweepInfos.h"
#include "sweep/SweepCurves.h"
#include "sweep/TreadWalk.h"

namespace {
// Lets a test set the slope option of each segment and whether the path is closed. Segment ids
// start at 1, so id 1 reads options[0]; the index is not checked, and the list has to be filled
// before a step asks for slopes.
struct ChosenSweepInfo : StairsSweepInfo {
  std::vector<RailingSlopeOption::Enum> options;
  bool closed = false;
  ProfileBounds getProfileBnds() const override { return {-0.1, 0.1, -0.2, 0}; }
  bool isClosed() const override { return closed; }
  bool flagSlot54() const override { return true; }
  RailingSlopeOption::Enum getSegmentSlopeOption(const Segment& segment) const override {
    return options[segment.getFlatCurve()->getId() - 1];
  }
};

// Straight treads a foot deep and four wide, half a foot above each other.
struct FiveTreads : StairsElevationData {
  // Five treads lie between six risers. Riser i stands at x = i with the elevation 0.5 * (i + 1),
  // so a line over all of them climbs as 0.5 + 0.5 * x.
  FiveTreads() {
    m_riserHeight = 0.5;
    m_riserElevations = {0.5, 1, 1.5, 2, 2.5, 3};
    m_realRiserFlags.assign(6, true);
  }
  Err computeTreadOutlines(std::vector<TreadOutline>& treads) const override {
    for (int i = 0; i < 5; ++i) {
      const double x = i;
      // The numbers after the loop name the riser on each edge in the order of the corners: the
      // edge at x is riser i, the one at x + 1 is riser i + 1, and -1 marks the two sides.
      treads.push_back(
          {owned(closedPolyline({{x, 4, 0}, {x, 0, 0}, {x + 1, 0, 0}, {x + 1, 4, 0}})), {i, -1, i + 1, -1}});
    }
    return ErrCode::ok;
  }
};
}  // namespace

// A flat piece between two level neighbours at 10 and 12 takes their mean, 11. If the one before
// it climbs from 9 to 10, only the level one counts, and it takes 12.
TEST(SweepPath, SlopeOptionsTakeTheirHeightsFromTheNeighbours) {
  using enum RailingSlopeOption::Enum;
  const struct {
    std::vector<RailingSlopeOption::Enum> options;
    double firstStart;
    const char* path;
  } cases[] = {
      {{ByHost, Flat, Flat, ByHost}, 10, "(0,0,10)-(1,0,10) (1,0,11)-(4,0,11)-(5,0,11) (5,0,12)-(6,0,12)"},
      {{ByHost, Flat, Flat, ByHost}, 9, "(0,0,9)-(1,0,10) (1,0,12)-(4,0,12)-(5,0,12)-(6,0,12)"},
      {{ByHost, Flat, Sloped, ByHost}, 10, "(0,0,10)-(1,0,10)-(4,0,10)-(5,0,12)-(6,0,12)"},
      {{ByHost, Sloped, Sloped, ByHost}, 10, "(0,0,10)-(1,0,10)-(4,0,11.5)-(5,0,12)-(6,0,12)"},
  };
  for (const auto& c : cases) {
    auto info = makeOwner<ChosenSweepInfo>();
    info->options = c.options;
    StairsSweepPath path(std::move(info));
    // The height 3 in the middle appears in no result, as the options replace it. Two sloped
    // segments share the climb by length: from 10 to 12 over 4, the point after 3 lies at 11.5.
    appendSlopedLines(path, {{0, 0, c.firstStart}, {1, 0, 10}, {4, 0, 3}, {5, 0, 12}, {6, 0, 12}});
    path.applyFlatSlopeOption();
    path.applySlopedSlopeOption();
    EXPECT_EQ(show(path), c.path);
  }
}

TEST(SweepPath, AnOffsetRingIsClosedAgain) {
  for (const bool inPlace : {true, false}) {
    auto info = makeOwner<ChosenSweepInfo>();
    info->closed = true;
    StairsSweepPath path(std::move(info));
    // The ring begins in the middle of a side, so its first and last segments lie in one line.
    // Once they are merged, the result begins at the corner (5,-1) instead.
    appendSlopedLines(path, {{2, 0, 0}, {4, 0, 0}, {4, 3, 0}, {0, 3, 0}, {0, 0, 0}, {2, 0, 0}});
    ASSERT_EQ(path.offsetSegments(1), 0);
    ASSERT_EQ(path.trimSegments(inPlace), 0);
    // Trimming in place keeps the five segments, while otherwise further ones are put in. Both
    // ways have to lead to the same four sides.
    EXPECT_EQ(path.getSegments().size(), inPlace ? 5 : 13);
    ASSERT_EQ(path.boundAndTrimSegments(), 0);
    EXPECT_EQ(show(path), "(5,-1,0)-(5,4,0)-(-1,4,0)-(-1,-1,0)-(5,-1,0)");
    const SweepLoops loops = path.collectSweepCurveLoops(true);
    ASSERT_EQ(loops.size(), 1);
    EXPECT_FALSE(loops[0].curves.isOpen());
  }
}

TEST(SweepPath, ARingOfArcsIsNotMergedAway) {
  auto info = makeOwner<ChosenSweepInfo>();
  info->closed = true;
  StairsSweepPath path(std::move(info));
  // The three arcs share centre and radius, so each could be merged with the next. Merged into
  // one, the start and end of the full circle would coincide, and its length could be lost.
  for (const int third : {0, 1, 2}) path.appendSegment(*levelArc({}, 2, third * twoPi / 3, (third + 1) * twoPi / 3));
  ASSERT_EQ(path.connectSegments(), 0);
  double length = 0;
  for (const Owner<StairsSweepSegment>& segment : path.getSegments()) length += segment->getFlatCurve()->approxLength();
  // The circumference for the radius 2.
  EXPECT_NEAR(length, 2 * twoPi, 1e-9);
}

// As beside two flights without a well.
TEST(SweepPath, WhatClimbsBackOnItsLineIsNotMergedAway) {
  // Both second segments climb by 0.5 per unit of length on the same line in plan. Only the one
  // that goes on in the same direction is merged; the one that turns back to x = 1 has to stay a
  // segment of its own.
  for (const auto& [last, expected] :
       {std::pair(XYZ(6, 0, 3), "(0,0,0)-(6,0,3)"), {XYZ(1, 0, 3.5), "(0,0,0)-(4,0,2)-(1,0,3.5)"}}) {
    StairsSweepPath path(makeOwner<ChosenSweepInfo>());
    appendSlopedLines(path, {{0, 0, 0}, {4, 0, 2}, last});
    ASSERT_EQ(path.connectSegments(), 0);
    EXPECT_EQ(show(path), expected);
  }
}

TEST(SweepPath, WhatIsMergedEndsWhereTheNextOneBegins) {
  StairsSweepPath path(makeOwner<ChosenSweepInfo>());
  appendSlopedLines(path, {{0, 0, 0}, {4, 0, 0}, {8, 0.0007, 0}, {8, 4, 0}});  // drawn in line
  ASSERT_EQ(path.connectSegments(), 0);
  // Extending the first segment straight to x = 8 would end it at y = 0, and the next one begins
  // at y = 0.0007. The merged segment has to take over the end of the second.
  EXPECT_EQ(show(path), "(0,0,0)-(8,0.0007,0)-(8,4,0)");
}

// The second segment climbs 1 per unit, so drawn back from (0.5, 1) it meets the height 0 only at
// x = -0.5, before the path begins. The first segment is used up, and the second is extended to x
// = 0, where its height is 0.5.
TEST(SweepPath, AConsumedFirstSegmentHandsOverTheStart) {
  StairsSweepPath path(makeOwner<ChosenSweepInfo>());
  appendSlopedLines(path, {{0, 0, 0}, {0.5, 0, 0}});
  appendSlopedLines(path, {{0.5, 0, 1}, {4.5, 0, 5}});
  path.boundSegments();
  EXPECT_EQ(show(path), "(0,0,0.5)-(4.5,0,5)");
}

TEST(SweepPath, NoHoleIsLeftWhereASegmentIsConsumed) {
  struct Stringer : StairsBoundarySweepInfo {
    Stringer() : StairsBoundarySweepInfo(nullptr, SweepInfoData()) {}
    ProfileBounds getProfileBnds() const override { return {-0.1, 0.1, -0.2, 0.2}; }
  };
  // In the second case the flights follow z = x and z = x - 0.1, whose lines never cross. When the
  // level piece between them is dropped, the upper flight is joined to the end of the lower one at
  // (4,0,4).
  const struct {
    std::vector<XYZ> points;
    const char* path;
  } cases[] = {
      // Round a gap that is narrower than the profile, the other side of the corner remains.
      {{{0, 0, 0}, {4, 0, 2}, {4.13, 0, 2}, {4.13, 0.1, 2}, {0, 0.1, 4}},
       "(0,0,0)-(4,0,2)-(4.13,0,2) (4.13,0.1,2)-(0,0.1,4)"},
      // Two that climb alike never meet.
      {{{0, 0, 0}, {4, 0, 4}, {4.1, 0, 4}, {5.1, 0, 5}}, "(0,0,0)-(4,0,4)-(5.1,0,5)"},
  };
  for (const auto& c : cases) {
    StairsSweepPath path(makeOwner<Stringer>());
    appendSlopedLines(path, c.points);
    path.boundSegments();
    EXPECT_EQ(show(path), c.path);
  }
}

// The middle support of flights with landings between them, of which the first climbs a little less.
TEST(SweepPath, FlightsInLineKeepTheirOwnPieces) {
  StairsSweepPath path(makeOwner<MiddleStringerSweepInfo>(nullptr, 0, SweepInfoData{.stringerThickness = 0.2}));
  // The first flight climbs 1.7 over 3 and the others 1.8, so its line meets that of the second
  // only at about x = 39, and the second and third are parallel. No crossing near the landings may
  // cut or extend them.
  appendSlopedLines(path, {{0, 0, 0.1}, {3, 0, 1.8}});
  appendSlopedLines(path, {{6, 0, 2.4}, {9, 0, 4.2}});
  appendSlopedLines(path, {{12, 0, 4.8}, {15, 0, 6.6}});
  const std::string drawn = show(path);
  ASSERT_EQ(path.trimSegments(false), 0);
  path.insertConnectionSegments();
  // Trimmed again since the connections are put in between the two calls; neither step may change
  // what was drawn.
  ASSERT_EQ(path.trimSegments(false), 0);
  EXPECT_EQ(show(path), drawn);
}

TEST(SweepPath, AJumpIsClosedWithTheSlopeOfOneSide) {
  // The flight reaches (4,0,2) at a slope of 0.5. For a landing at 2.5 it goes on to x = 5, and
  // for one at 1.5 it is cut back to x = 3. A landing only 0.5 long ends before the flight reaches
  // its height, so the path stops at 2.25.
  const struct {
    double landing, length;
    const char* path;
  } cases[] = {
      {2.5, 4, "(0,0,0)-(4,0,2)-(5,0,2.5)-(8,0,2.5)"},
      {1.5, 4, "(0,0,0)-(3,0,1.5)-(4,0,1.5)-(8,0,1.5)"},
      {2.5, 0.5, "(0,0,0)-(4,0,2)-(4.5,0,2.25)"},
  };
  for (const auto& c : cases) {
    StairsSweepPath path(makeOwner<StairsBoundarySweepInfo>(nullptr, SweepInfoData()));
    appendSlopedLines(path, {{0, 0, 0}, {4, 0, 2}});
    appendSlopedLines(path, {{4, 0, c.landing}, {4 + c.length, 0, c.landing}});
    path.insertConnectionSegments();
    EXPECT_EQ(show(path), c.path);
  }
}

TEST(SweepPath, TakesItsHeightsFromTheTreads) {
  // Before the first riser the slope goes on, which gives 0 at x = -1. A segment that only spans
  // the tread from x = 2 to 3 is level at 1.5, with a jump to 2 after it, and one across that
  // tread also stays at 1.5 rather than the 1.75 of the slope.
  const struct {
    std::vector<XYZ> plan;
    const char* path;
  } cases[] = {
      {{{0, 0, 0}, {5, 0, 0}}, "(0,0,0.5)-(5,0,3)"},
      {{{5, 4, 0}, {0, 4, 0}}, "(5,4,3)-(0,4,0.5)"},
      {{{-1, 2, 0}, {3.5, 2, 0}}, "(-1,2,0)-(3.5,2,2.25)"},
      {{{0, 0, 0}, {2, 0, 0}, {3, 0, 0}, {5, 0, 0}}, "(0,0,0.5)-(2,0,1.5)-(3,0,1.5) (3,0,2)-(5,0,3)"},
      {{{2.5, 1, 0}, {2.5, 3, 0}}, "(2.5,1,1.5)-(2.5,3,1.5)"},
      {{{-2, 5, 0}, {-1, 0, 0}, {5, 0, 0}}, "(-2,5,0)-(-1,0,0)-(5,0,3)"},
  };
  const FiveTreads treads;
  for (const auto& c : cases) {
    StairsSweepPath path(makeOwner<StairsBoundarySweepInfo>(nullptr, SweepInfoData()));
    appendSlopedLines(path, c.plan);
    path.initSegmentHeights(&treads);
    EXPECT_EQ(show(path), c.path);
    EXPECT_FALSE(path.getHeightFlag());
  }
  // One gap of 4 among gaps of 1 asks for a split. A gap of twice the others does not, and a hair
  // to either side of twice may not change that.
  EXPECT_TRUE(isSplitNeededForCrossings({0, 1, 2, 3, 7, 8}, {0, 8}));
  for (const double hair : {-1e-9, 1e-9})  // the last tread is as deep as two
    EXPECT_FALSE(isSplitNeededForCrossings({0, 1, 2, 3, 5 + hair}, {0, 5 + hair}));
}

// Each of the two outermost risers stands askew.
TEST(SweepPath, TheOutermostRisersDoNotDecideItsSlopeInEitherDirection) {
  struct AskewTreads : FiveTreads {
    Err computeTreadOutlines(std::vector<TreadOutline>& treads) const override {
      const Err err = FiveTreads::computeTreadOutlines(treads);
      // At y = 2 the outermost risers are now crossed at x = 0.3 and 4.8. A slope taken from them
      // would be 2.5 / 4.5, while the inner risers still give 0.5 and with it the heights 0.5 and
      // 3 at the ends.
      treads.front().loop = owned(closedPolyline({{0.6, 4, 0}, {0, 0, 0}, {1, 0, 0}, {1, 4, 0}}));
      treads.back().loop = owned(closedPolyline({{4, 4, 0}, {4, 0, 0}, {5, 0, 0}, {4.6, 4, 0}}));
      return err;
    }
  };
  const AskewTreads treads;
  for (const auto& [from, to, expected] : {std::tuple(0., 5., "(0,2,0.5)-(5,2,3)"), {5., 0., "(5,2,3)-(0,2,0.5)"}}) {
    StairsSweepPath path(makeOwner<StairsBoundarySweepInfo>(nullptr, SweepInfoData()));
    appendSlopedLines(path, {{from, 2, 0}, {to, 2, 0}});
    path.initSegmentHeights(&treads);
    EXPECT_EQ(show(path), expected);
  }
}

TEST(SweepPath, AMiddlePathJoinsPointsOfEqualHeight) {
  LocalGeomGenerator generator;
  const auto between = [&](const StairsSweepPath& left, const StairsSweepPath& right) {
    // With the last arguments 0 and 3 the path lies a quarter of the way from the first path to
    // the second: between y = 4 and y = 0 at 3, and with the two swapped at 1.
    return show(
        *StairsRailingGRepConstructionUtils::makeMiddleSupportSweepPath(&generator, nullptr, left, right, 0, 3));
  };
  StairsSweepPath left, right, rounded, turningBack, around, inner, outer;
  appendSlopedLines(left, {{0, 4, 0}, {8, 4, 4}});
  appendSlopedLines(rounded, {{0, 0, 0.002}, {8, 0, 3.998}});
  EXPECT_EQ(between(left, rounded), "(0,3,0)-(8,3,3.998)");
  EXPECT_EQ(between(rounded, left), "(0,1,0)-(8,1,3.998)");
  // The points are paired by height: at 2 the paths are at y = 4 and y = -4, and a quarter of
  // those 8 leads to y = 2.
  appendSlopedLines(right, {{0, 0, 0}, {4, -4, 2}, {8, 0, 4}});
  EXPECT_EQ(between(left, right), "(0,3,0)-(4,2,2)-(8,3,4)");
  // About a landing, whose inner corner the lower flight has passed.
  appendSlopedLines(turningBack, {{0, 4, 0}, {8, 4, 4}, {7, 4, 3.5}});
  // The piece from (8,4) back to (7,4) falls again, and no part of the middle path follows it.
  // That path breaks off at the height 4 and begins anew at 4.5.
  appendSlopedLines(turningBack, {{7, 4, 4.5}, {7, 8, 6.5}});
  appendSlopedLines(around, {{0, 0, 0}, {8, 0, 4}, {11, 0, 4}, {11, 4, 4}});
  appendSlopedLines(around, {{11, 4, 4.5}, {11, 8, 6.5}});
  EXPECT_EQ(between(turningBack, around), "(0,3,0)-(8,3,4) (8,4,4.5)-(8,8,6.5)");
  EXPECT_EQ(between(around, turningBack), "(0,1,0)-(8,1,4) (10,4,4.5)-(10,8,6.5)");
  // Between the radii 2 and 6 a quarter of the way is the radius 3.
  inner.appendSegmentWithHeights(*levelArc({}, 2, 0, -pi / 2), {0, 3});
  outer.appendSegmentWithHeights(*levelArc({}, 6, 0, -pi / 2), {0, 3});
  EXPECT_EQ(between(inner, outer), "(3,0,0)~(0,-3,3)");
}

TEST(TreadWalk, TellsHowFarACurveIsFromRiserToRiser) {
  const std::vector<XYZ> tread{{0, 0, 0}, {4, 0, 0}, {4, 1, 0}, {0, 1, 0}},
      winder{{0, 0, 0}, {4, 0, 0}, {4, 4, 0}},                           // both risers end in the origin
      askew{{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {1, 1, 0}, {0.5, 0.1, 0}};  // and here only one of them
  // On a winder the progress is a share of the angle between the risers, here 45 degrees, so a
  // point 0.001 per unit of length before the first riser comes out slightly negative.
  const double besideByAngle = std::atan(0.001) / (pi / 4);
  const struct {
    const std::vector<XYZ>& outline;
    std::vector<int> risers;
    XYZ from, to;
    std::array<double, 2> expected;
  } cases[] = {
      {tread, {0, -1, 1, -1}, {2, -0.001, 0}, {2, 0.25, 0}, {-0.001, 0.25}},
      {tread, {1, -1, 0, -1}, {2, 0.25, 0}, {2, 1.001, 0}, {0.75, -0.001}},
      {winder, {0, -1, 1}, {3, 3 * std::tan(pi / 8), 0}, {4, -0.004, 0}, {0.5, -besideByAngle}},
      {winder, {0, -1, 1}, {}, {3, 0, 0}, {0, 0}},
      {winder, {0, -1, 1}, {3, 3, 0}, {1e-5, -1e-5, 0}, {1, 1}},
      {winder, {0, -1, 1}, {3, 3, 0}, {-0.0003, 0.001, 0}, {1, 1.1}},
      {askew, {0, -1, 1, -1, -1}, {}, {3, 0, 0}, {0, 0}},
      {askew, {1, -1, 0, -1, -1}, {3, 3, 0}, {}, {0, 1}},
  };
  for (const auto& [outline, risers, from, to, expected] : cases) {
    std::vector<TreadOutline> treads;
    treads.push_back({owned(closedPolyline(outline)), risers});
    const GLine way(from, to);
    // Progress is 0 at the riser with the lower number and 1 at the next, whichever way the
    // outline runs. In the point where both risers meet the angle says nothing, so a curve from
    // there along the first riser has to give 0 at both ends.
    const auto progress = TreadWalk(std::move(treads)).findProgress(way, {0, way.getEndParams(), {}});
    for (const int end : {0, 1}) EXPECT_NEAR(progress[end], expected[end], 1e-9) << show(from) << show(to) << end;
  }
}

// The two knots in the middle are equally far from the straight line, but for a hair, and each near the line over the
// other.
TEST(HeightLine, IsSimplifiedAlikeInEitherDirection) {
  const auto findKnots = [](const HeightLine& knots) {
    std::vector<double> params;
    for (const HeightKnot& knot : knots) params.push_back(knot.param);
    return params;
  };
  for (const double hair : {0., 1e-6, -1e-4, 3e-4}) {
    // The straight line from end to end passes 1 below both inner knots, more than the tolerance
    // 0.6. Keeping just one of them would leave the other only 0.5 off, so a choice by the larger
    // distance would depend on the hair and the direction; both have to stay.
    const HeightLine line{{-3, 0}, {-1, 2}, {1, 3 + hair}, {3, 3}};
    HeightLine flipped = line;
    flipHeightLine(flipped);
    flipped = simplifyHeightLine(flipped, 0.6);
    flipHeightLine(flipped);
    EXPECT_EQ(findKnots(flipped), findKnots(line)) << hair;
    EXPECT_EQ(findKnots(simplifyHeightLine(line, 0.6)), findKnots(line)) << hair;
    // Above the distance of 1 both inner knots go, and a negative tolerance removes none.
    EXPECT_EQ(findKnots(simplifyHeightLine(line, 1.1)), (std::vector<double>{-3, 3}));
    EXPECT_EQ(findKnots(simplifyHeightLine(line, -1)), findKnots(line));
  }
}

TEST(SweepCurves, TheSplineFollowsTheHelix) {
  const Owner<GArc> arc = levelArc({1, 2, 5}, 20, 1, -4);
  const Owner<GCurve> helix = StairsStringerRailUtil::makeSlopedCurve(arc.get(), 5, 12),
                      spline = StairsStringerRailUtil::makeHelixFromArc(*arc, 5, 12);
  // A step of 1/64 is exact in binary, so the loop does reach t = 1 and tests the end as well.
  for (double t = 0; t <= 1; t += 1. / 64)
    EXPECT_LT(helix->closestPoint(spline->evaluate(t, true), false).distance, vertexTolerance / 2);
}

TEST(SweepCurves, AnUprightPieceFacesAsTheCurveDoesAtIt) {
  OwnerArr<CurveLoop> path;
  // An upright piece has no direction in plan, so its left side has to come from the arc it
  // touches: the arc sets out along +y at (1,0) and arrives along -x at (0,1).
  path.append(owned(polyline({{1, 0, -1}, {1, 0, 0}})));
  path.append(makeOwner<CurveLoop>());
  path.back()->append(levelArc({}, 1, 0, pi / 2));
  path.append(owned(polyline({{0, 1, 0}, {0, 1, 1}})));
  const auto findLeft = [&](int piece) {
    XYZ left;
    EXPECT_EQ(StairsRailingGeometryUtils::getPathPlaneNormalAtCurve(path, path[piece]->first(), 0, left), ErrCode::ok);
    return show(left);
  };
  EXPECT_EQ(findLeft(0), "(-1,0,0)");  // towards the centre
  EXPECT_EQ(findLeft(2), "(0,-1,0)");
}
