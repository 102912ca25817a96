/*
 * Checks how a loop pair, one loop flat in plan and its match in space, is cut into a part before
 * and a part after a cut line. Both loops come from the same points, so they agree in plan, and
 * results are compared as text, plan form first. Crossings are sought in plan; heights come in
 * where the plan offers more than one. A call that finds no cut gives an empty result.
 */
#include "curves/CurveLoopCutting.h"

#include <gtest/gtest.h>

#include "curves/RunBoundaryElevation.h"
#include "fixtures/Loops.h"

namespace {
CurveLoopPair pairOf(const std::vector<XYZ>& points) {
  std::vector<XYZ> plan = points;
  for (XYZ& point : plan) point.z = 0;
  return {owned(polyline(plan)), owned(polyline(points))};
}
// A line across the run at a distance along it.
CurveLoop across(double y, double height) { return polyline({{-1, y, height}, {1, y, height}}); }

std::string show(const Owner<CurveLoopPair>& pair) {
  return pair ? ::show(pair->first) + " under " + ::show(pair->second) : "none";
}

// The side rises 5 over a length of 10, so it has height 2 at y 4. A line at y 11 misses it.
TEST(CurveLoopCutting, BoundaryIsSplitInBothForms) {
  const CurveLoopPair side = pairOf({{0, 0, 0}, {0, 10, 5}});
  const auto parts = cutCurveLoopByCutLine(across(4, 2), side);
  ASSERT_TRUE(parts);
  EXPECT_EQ(show(parts->before), "(0,0,2)-(0,4,2) under (0,0,0)-(0,4,2)");
  EXPECT_EQ(show(parts->after), "(0,4,2)-(0,10,2) under (0,4,2)-(0,10,5)");
  EXPECT_FALSE(cutCurveLoopByCutLine(across(11, 2), side));
  EXPECT_FALSE(cutCurveLoopByCutLine(across(4, 2), CurveLoopPair()));
}

TEST(CurveLoopCutting, OnlyTheEndsOfACutLineCut) {
  const CurveLoopPair side = pairOf({{0, 0, 0}, {0, 10, 5}});
  // Only the middle segment crosses the side, at y 5; the outer ones stop at x -1 and 1.
  const CurveLoop zigzag = polyline({{-3, 4, 2}, {-1, 4, 2}, {1, 6, 2}, {3, 6, 2}});
  EXPECT_FALSE(cutCurveLoopByCutLine(zigzag, side));
}

TEST(CurveLoopCutting, WhatLiesBetweenTwoCutLinesIsLeftOut) {
  const CurveLoopPair side = pairOf({{0, 0, 0}, {0, 10, 5}});
  const CurveLoop first = across(4, 2), second = across(5, 2), beside = across(12, 2);
  const auto parts = cutCurveLoopByCutLines(&first, &second, side);
  ASSERT_TRUE(parts);
  EXPECT_EQ(show(parts->before), "(0,0,2)-(0,4,2) under (0,0,0)-(0,4,2)");
  // The 3D part starts at the side's own height at y 5, which is 2.5, while the plan part takes
  // the cut line's height 2.
  EXPECT_EQ(show(parts->after), "(0,5,2)-(0,10,2) under (0,5,2.5)-(0,10,5)");
  EXPECT_TRUE(cutCurveLoopByCutLines(&first, nullptr, side));
  EXPECT_FALSE(cutCurveLoopByCutLines(&first, &beside, side));
  EXPECT_FALSE(cutCurveLoopByCutLines(nullptr, &second, side));
}

TEST(CurveLoopCutting, RailIsCutAtTheCrossingNearestToTheLine) {
  // Two flights side by side, the second one higher.
  const CurveLoopPair rail = pairOf({{0, 0, 0}, {0, 8, 4}, {3, 8, 4}, {3, 0, 8}});
  // At y 4 the rail has heights 2 and 6. The line at 5.5 is nearer to 6, so the crossing with
  // index 1 wins.
  const CurveLoop line = polyline({{-1, 4, 5.5}, {5, 4, 5.5}});
  const auto cut = cutRailCurvesByCutLine(line, rail);
  ASSERT_TRUE(cut);
  EXPECT_EQ(::show(cut->parts.after->second), "(3,4,6)-(3,0,8)");
  EXPECT_EQ(::show(cut->onCutLine.getPoint()), "(3,4,5.5)");
  EXPECT_EQ(cut->onCutLine.loop, &line);
  EXPECT_EQ(cut->onRail.crossing, 1);
  // The parameter is that of the plan curve, 8 long; the 3D curve is about 8.94 long.
  EXPECT_DOUBLE_EQ(cut->onRail.param, 4);
}

TEST(CurveLoopCutting, FallingRailsAreRefused) {
  const CurveLoop line = across(4, 2);
  takeWarnings();
  EXPECT_FALSE(cutRailCurvesByCutLine(line, pairOf({{0, 0, 5}, {0, 10, 0}})));
  EXPECT_EQ(takeWarnings(), std::vector<std::string>{"The rail curves should not be downwards."});
  // A single falling curve in a rising rail is only reported.
  EXPECT_TRUE(cutRailCurvesByCutLine(line, pairOf({{0, 0, 0}, {0, 5, 3}, {0, 6, 2.5}, {0, 10, 5}})));
  EXPECT_EQ(takeWarnings(), std::vector<std::string>{"The rail curves should not be downwards."});
}

// The main line misses the rail, so the alternatives are tried. When both cut, the one further up
// wins in either order.
TEST(CurveLoopCutting, PlaceOfTheCutIsThatOfTheChosenAlternative) {
  const CurveLoopPair rail = pairOf({{0, 0, 0}, {0, 10, 5}});
  const CurveLoop misses = across(12, 2), low = across(3, 2), high = across(6, 2);
  const struct {
    const CurveLoop *first, *second, *chosen;
    double param;
  } cases[] = {{&low, &high, &high, 6}, {&high, &low, &high, 6}, {&low, &misses, &low, 3}, {nullptr, &low, &low, 3}};
  for (const auto& c : cases) {
    const auto cut = cutRailCurvesByCutLine(misses, rail, c.first, c.second);
    ASSERT_TRUE(cut);
    EXPECT_EQ(cut->onCutLine.loop, c.chosen);
    EXPECT_EQ(cut->onRail.param, c.param);
    EXPECT_DOUBLE_EQ(cut->parts.before->second->last()->getEnd(1).y, c.param);
  }
  EXPECT_FALSE(cutRailCurvesByCutLine(misses, rail, &misses));
}

// The offset is kept free on both sides of the cut: with 1, the parts end at y 3 and start at y 5.
// With 5, the first part would end at -1, so it alone is dropped. A negative offset drops both
// parts but still gives a result, unlike a line that misses.
TEST(CurveLoopCutting, PathEndsAtADistanceFromTheCut) {
  const CurveLoopPair path = pairOf({{0, 0, 0}, {0, 10, 0}});
  const struct {
    double y, offset;
    const char *before, *after;
  } cases[] = {
      {4, 0, "(0,0,2)-(0,4,2) under (0,0,0)-(0,4,0)", "(0,4,2)-(0,10,2) under (0,4,0)-(0,10,0)"},
      {4, 1, "(0,0,2)-(0,3,2) under (0,0,0)-(0,3,0)", "(0,5,2)-(0,10,2) under (0,5,0)-(0,10,0)"},
      {4, 5, "none", "(0,9,2)-(0,10,2) under (0,9,0)-(0,10,0)"},
      {4, -1, "none", "none"},
  };
  for (const auto& c : cases) {
    const auto parts = cutPathAtCutLine(across(c.y, 2), path, c.offset);
    ASSERT_TRUE(parts);
    EXPECT_EQ(show(parts->before), c.before) << c.offset;
    EXPECT_EQ(show(parts->after), c.after) << c.offset;
  }
  EXPECT_FALSE(cutPathAtCutLine(across(11, 2), path, 0));
}

TEST(CurveLoopCutting, SpiralPathIsCutOnOneTurnOnly) {
  CurveLoop plan;
  plan.append(levelArc({0, 0, 0}, 5, 0, pi));
  plan.append(levelArc({0, 0, 0}, 5, pi, twoPi));
  plan.append(levelArc({0, 0, 0}, 5, 0, pi));
  auto lifted = StairsRunAndLandingUtils::elevateRunBoundaryCurves(&plan, 0, 30);
  const CurveLoopPair path(owned(std::move(plan)), std::move(lifted));
  // The first and third arcs coincide in plan, so only height tells them apart: 24 is 1 away from
  // 25 but 19 away from 5.
  const CurveLoop line = polyline({{0, 4, 24}, {0, 6, 24}});  // crosses at heights 5 and 25
  const auto parts = cutPathAtCutLine(line, path, 0);
  ASSERT_TRUE(parts);
  EXPECT_EQ(::show(parts->before->second), "(5,0,0)~(-5,0,10)~(5,0,20)~(0,5,25)");
  EXPECT_EQ(::show(parts->after->second), "(0,5,25)~(-5,0,30)");
}
}  // namespace
