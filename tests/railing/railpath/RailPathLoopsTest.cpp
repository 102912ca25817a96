/*
 * Runs the geometry steps for the path of a rail on small hand-made loops: dropping curves that
 * are too short, splitting, rounding corners, bridging jumps, extending the ends and drawing
 * outlines. Most of the steps change the loops they are given in place, and the tests then compare
 * them as text. The profile goes with the path into nearly all of them, because its size decides
 * how much of a side a mitre uses up and how tight a bend may be.
 */
#include <gtest/gtest.h>

#include "Orbisk/GeomGenerator.h"
#include "curves/CurveHistTypes.h"
#include "fixtures/Loops.h"
#include "railing/rail/ContinuousRailJoinInfo.h"
#include "railing/railpath/RailExtensions.h"
#include "railing/railpath/RailFillets.h"
#include "railing/railpath/RailJoint.h"
#include "railing/railpath/RailOutlines.h"
#include "railing/railpath/RailPathLoops.h"
#include "railing/railpath/RailTransitions.h"
#include "sweep/StairsSweepPath.h"

namespace {

using namespace StairsRailingGeometryUtils;
using Polylines = std::vector<std::vector<XYZ>>;

OwnerArr<CurveLoop> loopsThrough(const Polylines& polylines) {
  OwnerArr<CurveLoop> loops;
  for (const auto& points : polylines) loops.append(owned(polyline(points)));
  return loops;
}

// In the expected texts "-" stands for a line and "~" for a fillet, " | " parts two loops, and a
// mere space marks a gap within one loop. A loop that was emptied between others shows as nothing
// between two bars.
std::string showAll(const OwnerArr<CurveLoop>& loops) {
  std::string text;
  for (const Owner<CurveLoop>& loop : loops) text += (text.empty() ? "" : " | ") + show(loop);
  return text;
}

TEST(RailPathLoops, AreNoRingWhenTheyComeBackAlongTheirStart) {
  // The three candidates for a last curve come back to the start from the side, come back along
  // the start itself, and stop a foot short of it. The first alone closes a ring.
  const GLine start({0, 0, 0}, {4, 0, 0});
  EXPECT_TRUE(isRing(start, GLine({0, 3, 0}, {0, 0, 0})));
  EXPECT_FALSE(isRing(start, GLine({3, 0, 0}, {0, 0, 0})));
  EXPECT_FALSE(isRing(start, GLine({0, 3, 0}, {0, 1, 0})));
}

TEST(RailPathLoops, LoseTheCurvesThatMitresConsume) {
  // The profile reaches 0.1 to either side of the path and 0.2 below it. At a square corner a
  // mitre therefore uses up 0.1 of a level side, so a tail of 0.05 goes, and 0.2 of one that leads
  // down, so even a tail of 0.15 goes.
  const std::pair<Polylines, std::string> cases[] = {
      {{{{0, 0, 0}, {4, 0, 2}, {7, 0, 2}, {7, 3, 2}}}, "(0,0,0)-(4,0,2)-(7,0,2)-(7,3,2)"},
      {{{{0, 0, 0}, {4, 0, 0}, {4, 0, 1}, {8, 0, 3}}}, "(0,0,0)-(4,0,0)-(4,0,1)-(8,0,3)"},
      {{{{0, 0, 0}, {4, 0, 0}}, {{4, 0, 0}, {4, -0.05, 0}}}, "(0,0,0)-(4,0,0)"},
      {{{{0, 0, 0}, {4, 0, 0}, {4, 0, -0.05}}}, "(0,0,0)-(4,0,0)"},
      {{{{0, 0, 0}, {0, 4, 0}, {0, 4, -0.15}}}, "(0,0,0)-(0,4,0)"},
      {{{{0, 0, 0}, {4, 0, 2}}, {{4, 0, 2}, {4.02, 0, 2.01}, {8, 0, 2.01}}},  // in line, just before the bend
       "(0,0,0)-(4,0,2) | (4.02,0,2.01)-(8,0,2.01)"},
      {{{{0, 0, 0}, {4, 0, 2}, {4, 0, 2.03}, {8, 0, 2.03}}}, "(0,0,0)-(4,0,2) (4,0,2.03)-(8,0,2.03)"},
      {{{{0, 0, 0}, {4, 0, 0}, {0, 1e-6, 0}}}, "(0,0,0)-(4,0,0)-(0,0,0)"},  // back over its own line
      {{{{0, 0, 0}, {4, 0, 0}}, {{4, 0, 1}, {8, 0, 1}}}, "(0,0,0)-(4,0,0) | (4,0,1)-(8,0,1)"},
      {{{{0, 0, 0}, {4, 0, 0}, {4.05, 0, 0}}, {{4.05, 0, -1}, {8, 0, -1}}}, "(0,0,0)-(4,0,0) | (4.05,0,-1)-(8,0,-1)"},
      {{{{0, 0, 0}, {0.01, 0, 0}}}, "(0,0,0)-(0.01,0,0)"},
      {{{{0, 0, 0}, {0.05, 0, 0}, {0.05, 0.05, 0}}}, "(0.05,0,0)-(0.05,0.05,0)"},  // never all of them
  };
  for (const auto& [polylines, expected] : cases) {
    OwnerArr<CurveLoop> loops = loopsThrough(polylines);
    // The companion holds one flag for each loop and must shrink with the loops: in the third case
    // the second loop vanishes altogether, and one flag has to be left.
    Arr<bool> companion(loops.size());
    removeCurvesConsumedByJoins({-0.1, 0.1, -0.2, 0}, loops, &companion, true);
    EXPECT_EQ(showAll(loops), expected);
    EXPECT_EQ(companion.size(), loops.size());
  }
}

TEST(RailPathLoops, ToLeftAndRightAndFromEitherEndLoseTheSameCurves) {
  // The first two paths have three curves and must lose one; the third has four and must lose two.
  // In all of them the short pieces follow a flight.
  const std::vector<std::vector<XYZ>> paths{
      {{0, 0, 0}, {4, 0, 2}, {4.15, 0, 2}, {2, 2.15, 2}},
      {{0, 0, 0}, {4, 0, 2}, {4.075, 0, 2}, {4.075, 4, 2}},
      {{0, 0, 0}, {4, 0, 2}, {4, 0.05, 2}, {3.955, 0.128, 2}, {1.955, -3.336, 2}}};
  for (const std::vector<XYZ>& points : paths)
    for (double side : {1, -1})
      for (bool isReversed : {false, true}) {
        OwnerArr<CurveLoop> loops = loopsThrough({points});
        // A side of -1 mirrors the path at the plane y = 0, turning left bends into right ones.
        // Together with the flip below, each path is tried in four ways.
        loops[0]->transformLoop({{1, 0, 0}, {0, side, 0}, zAxis, {}});
        if (isReversed) loops[0]->flip();
        removeCurvesConsumedByJoins({-0.075, 0.075, -0.15, 0}, loops, nullptr, true);
        EXPECT_EQ(loops[0]->numCurves(), 2) << &points - &paths[0] << " " << side << isReversed;
      }
}

// Mitres use these short curves up, or their neighbours, but without them there would be a gap.
TEST(RailPathLoops, KeepTheShortCurvesThatNothingCouldReplace) {
  const std::pair<std::vector<XYZ>, std::string> cases[] = {
      // At a sharp corner behind a flight, too short for a transition.
      {{{0, 0, 0}, {1.64, 0, 1.16}, {1.784, 0, 1.16}, {1.565, 0.411, 1.16}},
       "(0,0,0)-(1.64,0,1.16)-(1.784,0,1.16)-(1.565,0.411,1.16)"},
      // The path goes aside where the level piece behind the flight is used up.
      {{{0, 0, 0}, {4, 0, 2}, {4.08, 0, 2}, {4.08, 0.09, 2}, {8, 0.09, 2}},
       "(0,0,0)-(4,0,2) (4.08,0,2)-(4.08,0.09,2)-(8,0.09,2)"},
      // Two in a row, each of which could go alone.
      {{{0, 0, 0}, {4, 0, 0}, {4, 0.084, 0}, {4.012, 0.124, 0}, {5.2, 3.94, 2.4}},
       "(0,0,0)-(4,0,0)-(4,0.084,0) (4.012,0.124,0)-(5.2,3.94,2.4)"},
      // It climbs, and its neighbour has no room for a gooseneck.
      {{{0, 0, 0}, {4, 0, 0}, {4, 0.05, 0.02}, {4, 0.35, 0.02}, {8, 0.35, 0.02}},
       "(0,0,0)-(4,0,0)-(4,0.05,0.02)-(4,0.35,0.02)-(8,0.35,0.02)"},
  };
  for (const auto& [points, expected] : cases)
    for (const bool connect : {false, true}) {
      OwnerArr<CurveLoop> loops = loopsThrough({points});
      // The second step sees the gaps that the first one left. The outcome must be the same
      // whether or not the last argument is set.
      removeCurvesConsumedByJoins({-0.075, 0.075, -0.15, 0}, loops, nullptr, connect);
      removeShortCurvesFromLoops(0.15, {-0.075, 0.075, -0.15, 0}, loops, nullptr);
      EXPECT_EQ(showAll(loops), expected) << connect;
    }
}

TEST(RailPathLoops, KeepALevelBendOfAnyAngleBetweenTwoFlights) {
  for (const double angle : {1.5, 3.0, pi, -pi, 4.0, 6.0}) {
    // The flight arrives along the tangent of the arc, from the south for a left turn and from the
    // north for a right one. The plan thus has no corner at the bend, and just the slope changes
    // at both its ends.
    OwnerArr<CurveLoop> loops = loopsThrough({{{1, angle > 0 ? -4. : 4., -2}, {1, 0, 0}}});
    loops[0]->append(levelArc({}, 1, 0, angle));
    const XYZ end = loops[0]->last()->getEnd(1), ahead = loops[0]->last()->unitTangent(1, true);
    loops[0]->append(makeOwner<GLine>(end, end + ahead * 4 + zAxis * 2));
    removeCurvesConsumedByJoins({-0.1, 0.1, -0.2, 0}, loops, nullptr, true);
    EXPECT_EQ(loops[0]->numCurves(), 3) << angle;
  }
}

TEST(RailPathLoops, LoseShortCurvesThatTheirMitresUseUpButNeverAll) {
  const ProfileBounds profile{-0.11, 0.11, -0.2, 0};
  // The first and last loops are single pieces of 0.1 and go whole, as does the tail of the
  // second: 0.1 is less than the 0.11 that the profile needs at a square corner.
  OwnerArr<CurveLoop> loops =
      loopsThrough({{{0, 0.1, 0}, {0, 0, 0}}, {{0, 0, 0}, {4, 0, 0}, {4, 0.1, 0}}, {{9, 0, 0}, {9.1, 0, 0}}});
  Arr<bool> companion{false, true, false};
  removeShortCurvesFromLoops(0.2, profile, loops, &companion);
  EXPECT_EQ(showAll(loops), "(0,0,0)-(4,0,0)");
  // The flag left over must be that of the second loop, not merely the first flag of the old
  // array.
  EXPECT_EQ(companion, Arr<bool>{true});
  // With a limit of 5 the remaining side of 4 feet counts as short too, but it is the last curve
  // and has to stay.
  removeShortCurvesFromLoops(5, profile, loops, nullptr);
  EXPECT_EQ(showAll(loops), "(0,0,0)-(4,0,0)");
  // Here both curves are short and nothing longer is left to take their place, so neither goes.
  loops = loopsThrough({{{0, 0, 0}, {0.1, 0, 0}, {0.1, 0.1, 0}}});
  removeShortCurvesFromLoops(0.2, profile, loops, nullptr);
  EXPECT_EQ(showAll(loops), "(0,0,0)-(0.1,0,0)-(0.1,0.1,0)");
  // The piece in the middle lies in line with its neighbours, so no mitre uses it up. It goes
  // because of its length of 0.001 alone.
  loops = loopsThrough({{{0, 0, 0}, {4, 0, 0}, {4.001, 0, 0}, {8, 0, 0}}});
  removeShortCurvesFromLoops(0.2, profile, loops, nullptr);
  EXPECT_EQ(loops[0]->numCurves(), 2) << "too short to be swept";
}

// As where a railing is cut just beside a bend.
TEST(RailPathLoops, KeepAShortCurveAtTheirEnd) {
  const std::string path = "(0,0,0)-(0.15,0,0.1)-(4,0,0.1)-(4.15,0,0.2)";
  // The end pieces are about 0.18 long, below the limit of 0.2, but the path bends there by some
  // 34 degrees only. A mitre takes at most about 0.06 from them (0.2 times the tangent of 17
  // degrees), so enough is left to keep.
  OwnerArr<CurveLoop> loops = loopsThrough({{{0, 0, 0}, {0.15, 0, 0.1}, {4, 0, 0.1}, {4.15, 0, 0.2}}});
  removeShortCurvesFromLoops(0.2, {-0.1, 0.1, -0.2, 0}, loops, nullptr);
  EXPECT_EQ(showAll(loops), path);
}

TEST(RailPathLoops, KeepAShortCurveThatJoinsItsNeighbours) {
  const std::string bend = "(0,0,0)-(4,0,2) | (4,0,2)-(4.1,0,2) | (4.1,0,2)-(4.1,4,4)";
  OwnerArr<CurveLoop> loops =
      loopsThrough({{{0, 0, 0}, {4, 0, 2}}, {{4, 0, 2}, {4.1, 0, 2}}, {{4.1, 0, 2}, {4.1, 4, 4}}});
  // A profile without size needs no room for its mitres, so nothing would close the gap and the
  // piece stays. With the real profile below, the same piece goes.
  removeShortCurvesFromLoops(0.2, {}, loops, nullptr);
  EXPECT_EQ(showAll(loops), bend);
  removeShortCurvesFromLoops(0.2, {-0.1, 0.1, -0.2, 0}, loops, nullptr);
  EXPECT_EQ(showAll(loops), "(0,0,0)-(4,0,2) | (4.1,0,2)-(4.1,4,4)") << "the mitres close the gap";

  const std::string ring = "(0,0,0)-(0.1,0,0)-(4,4,0)-(0,0,0)";
  // The last side leads back to the start of the short one, which therefore has a neighbour at
  // both ends and is kept.
  loops = loopsThrough({{{0, 0, 0}, {0.1, 0, 0}, {4, 4, 0}, {0, 0, 0}}});
  removeShortCurvesFromLoops(0.2, {-0.1, 0.1, -0.2, 0}, loops, nullptr);
  EXPECT_EQ(showAll(loops), ring);
}

TEST(RailPathLoops, AreSplitWhereTheyTurnAboutANewAxis) {
  // In the first case a level piece lies between the change of slope and the turn in plan, and the
  // path stays whole. In the second both come at the same point, and the path is split there.
  const std::pair<std::vector<XYZ>, std::string> cases[] = {
      {{{0, 0, 0}, {4, 0, 2}, {7, 0, 2}, {7, 3, 2}}, "(0,0,0)-(4,0,2)-(7,0,2)-(7,3,2)"},
      {{{0, 0, 0}, {4, 0, 2}, {4, 3, 2}}, "(0,0,0)-(4,0,2) | (4,0,2)-(4,3,2)"},
      {{{0, 0, 0}, {4, 0, 0}, {4, 0, 1}, {8, 0, 1}}, "(0,0,0)-(4,0,0)-(4,0,1)-(8,0,1)"},
      // A short line leads ahead but for a hair.
      {{{0, 0, 0}, {0.3, 0, 0}, {0.3, 0, 1}, {13, 0.009, 9}}, "(0,0,0)-(0.3,0,0)-(0.3,0,1)-(13,0.009,9)"},
      {{{0, 0, 0}, {4, 0, 0}, {4, 0, 1}, {4, 3, 1}}, "(0,0,0)-(4,0,0) | (4,0,0)-(4,0,1) | (4,0,1)-(4,3,1)"},
      {{{0, 0, 0}, {4, 0, 2}, {4, 0, 3}, {0, 0, 5}}, "(0,0,0)-(4,0,2) | (4,0,2)-(4,0,3) | (4,0,3)-(0,0,5)"},
      {{{0, 0, 0}, {4, 0, 0}, {4, 0, 1}, {0, 0, 1}}, "(0,0,0)-(4,0,0)-(4,0,1)-(0,0,1)"},
      {{{0, 0, 0}, {4, 0, 2}, {0, 0, 4}}, "(0,0,0)-(4,0,2) | (4,0,2)-(0,0,4)"},  // ramps without a well
  };
  OwnerArr<CurveLoop> pieces;
  Arr<bool> flags;
  for (const auto& [points, expected] : cases) {
    // The results of the last round are still in both arrays, so the call has to replace them and
    // not append to them.
    splitPathLoopsAtDirectionChanges(loopsThrough({points}), pieces, flags);
    EXPECT_EQ(showAll(pieces), expected);
  }

  OwnerArr<CurveLoop> wound = loopsThrough({{{2, -3, 0}, {2, 0, 0}}});
  wound[0]->append(GCylindricalHelix::create({}, {1, 0, 0}, zAxis, 2, 1, 0, 1));
  splitPathLoopsAtDirectionChanges(wound, pieces, flags);
  // There is one flag per piece, in the order of the path, and it is false for the piece with the
  // helix.
  EXPECT_EQ(flags, (Arr<bool>{true, false}));

  // Behind a helix nothing is left that an upright line could be split off from.
  wound = loopsThrough({{{2, 0, -1}, {2, 0, 0}}});
  wound[0]->append(GCylindricalHelix::create({}, {1, 0, 0}, zAxis, 2, 1, 0, pi / 2));
  wound[0]->append(makeOwner<GLine>(wound[0]->last()->getEnd(1), wound[0]->last()->getEnd(1) + zAxis));
  splitPathLoopsAtDirectionChanges(wound, pieces, flags);
  EXPECT_EQ(flags, (Arr<bool>{true, false, true}));
}

TEST(RailJoints, AreSquareAcrossANarrowWellHoweverItsPointsWereRounded) {
  // The second end is off by 0.0015 along the flight. Over a width of 0.18 that tilts the line by
  // about half a degree, which still has to pass as square. The last line, 1 along for 4 across,
  // is 14 degrees off and does not.
  const GLine flight({0, 0, 0}, {8, 0, 4});
  for (const XYZ& end : {XYZ(8, 0.18, 4), XYZ(8.0015, 0.18, 3.9998)})
    EXPECT_TRUE(RailJoint(flight, GLine({8, 0, 4}, end)).isSquareOnSlope()) << show(end);
  EXPECT_FALSE(RailJoint(flight, GLine({8, 0, 4}, {9, 4, 4})).isSquareOnSlope());
}

TEST(RailFillets, RoundCornersInPlanInHeightAndOnSlopes) {
  // At a right angle a fillet takes its radius, 1, from both sides. A gentler bend takes less:
  // where a slope of 3 in 4 turns level, it is a third of a foot, so the fillet runs from 4 -
  // 0.8/3 = 3.7333 to 4.3333. Where a flight turns aside, the foot is measured in plan, and the
  // heights follow the slopes.
  const std::pair<Polylines, std::string> cases[] = {
      {{{{0, 0, 0}, {2, 0, 0}, {4, 0, 0}, {4, -3, 0}}}, "(0,0,0)-(2,0,0)-(3,0,0)~(4,-1,0)-(4,-3,0)"},
      {{{{0, 0, 0}, {2, 1e-6, 0}, {4, 0, 0}}}, "(0,0,0)-(2,0,0)-(4,0,0)"},  // as straight as it can be drawn
      {{{{0, 0, 0}, {4, 0, 0}, {4, 0, 3}}}, "(0,0,0)-(3,0,0)~(4,0,1)-(4,0,3)"},
      {{{{0, 0, 0}, {4, 0, 2}, {0, 0, 4}}}, "(0,0,0)-(4,0,2)-(0,0,4)"},  // back over its own line
      {{{{0, 0, 0}, {4, 0, 3}, {8, 2e-5, 3}}},
       "(0,0,0)-(3.7333,0,2.8)~(4.3333,0,3)-(8,0,3)"},  // upright but for a hair
      {{{{0, 0, 0}, {4, 0, 2}}, {{4, 0, 2}, {4, 4, 4}}}, "(0,0,0)-(3,0,1.5)~(4,1,2.5) | (4,1,2.5)-(4,4,4)"},
      {{{{0, 0, 0}, {4, 0, 2}}, {{4, 0, 2}, {4, -4, 2}}}, "(0,0,0)-(3,0,1.5)~(4,-1,2) | (4,-1,2)-(4,-4,2)"},
      {{{{0, 0, 0}, {4, 0, 0}, {4, 2, 0}, {0, 2, 0}}}, "(0,0,0)-(3,0,0)~(4,1,0)~(3,2,0)-(0,2,0)"},
      {{{{0, 0, 0}, {3, 0, 0}, {3, 3, 0}, {0, 3, 0}, {0, 0, 0}}},
       "(1,0,0)-(2,0,0)~(3,1,0)-(3,2,0)~(2,3,0)-(1,3,0)~(0,2,0)-(0,1,0)~(1,0,0)"},
      {{{{0, 0, 0}, {4, 0, 0}}, {{4, 0, 0}, {4, 0, 3}}, {{4, 0, 3}, {4, 3, 3}}},
       "(0,0,0)-(2.9,0,0)~(3.9,0,1) | (4,0,1)-(4,0,2) | (4,-0.1,2)~(4,0.9,3)-(4,3,3)"},
      {{{{0, 0, 0}, {4, 0, 0}}, {{4, 0, 0}, {4, 0, 2.0002}}, {{4, 0, 2.0002}, {4, 3, 2.0002}}},  // used up
       "(0,0,0)-(2.9,0,0)~(3.9,0,1) |  | (4,-0.1,1.0002)~(4,0.9,2.0002)-(4,3,2.0002)"},
  };
  for (const auto& [polylines, expected] : cases) {
    OwnerArr<CurveLoop> loops = loopsThrough(polylines);
    // Without join infos the radius of 1 holds for all corners. A path that folds back over its
    // own line keeps its sharp corner, and that must not be reported as a failure.
    EXPECT_TRUE(addFilletsToRailPath(loops, {}, 1, {-0.1, 0.1, -0.2, 0}).failures.empty());
    EXPECT_EQ(showAll(loops), expected);
  }
}

// As beside a surveyed wall.
TEST(RailFillets, MeetTheirNeighboursAlsoWhereFlightsBendAHairInPlan) {
  // The first flight has a slope of 0.694. With a rise of 2.43 the second has 0.696 and nearly
  // goes on in line, so that the slight bend in plan counts for as much as the one in height; with
  // 1.8 it has 0.516 and the bend in height prevails.
  for (const double bend : {0., 0.001, 0.002, 0.0033, 0.005, 0.01})
    for (const double rise : {1.8, 2.43, 2.47, 2.5}) {
      OwnerArr<CurveLoop> loops = loopsThrough({{{0, 0, 0}, {2.65, -bend, 1.84}, {6.14, 0, 1.84 + rise}}});
      addFilletsToRailPath(loops, {}, 0.25, {-0.1, 0.1, -0.2, 0});
      const OwnerArr<GCurve>& curves = loops[0]->getCurveArray();
      // Neighbours must still touch after the corner was rounded, whichever kind of bend it was
      // taken for.
      for (int i = 1; i < curves.count(); ++i)
        EXPECT_LT(vecDist(curves[i - 1]->getEnd(1), curves[i]->getEnd(0)), 2e-5) << bend << " " << rise;
    }
}

// Behind a round landing, in a drawing, the offsets of the two may meet by chance.
TEST(RailFillets, LeaveTheBendInHeightBehindALevelArc) {
  for (const double side : {1, -1})
    for (const double askew : {-1e-4, -1e-5, 0., 1e-5, 1e-4}) {
      OwnerArr<CurveLoop> loops = loopsThrough({{{1, side * -4., -2}, {1, 0, 0}}});
      loops[0]->append(levelArc({}, 1, 0, side * 2));
      const XYZ end = loops[0]->last()->getEnd(1), ahead = loops[0]->last()->unitTangent(1, true);
      // The flight leaves the arc along its tangent but for the askew part, which moves its far
      // end sideways by 0.0004 at the most.
      loops[0]->append(makeOwner<GLine>(end, end + (ahead + vecCross(zAxis, ahead) * askew) * 4 + zAxis * 2));
      const std::string path = showAll(loops);
      addFilletsToRailPath(loops, {}, 0.25, {-0.1, 0.1, -0.2, 0});
      EXPECT_EQ(showAll(loops), path) << side << " " << askew;
    }
}

TEST(RailFillets, FollowTheirJoinInfosAndReportWhatDoesNotFit) {
  OwnerArr<CurveLoop> loops = loopsThrough({{{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {8, 4, 0}, {8, 8, 0}}});
  // Curves 1 and 2 are told to meet in a mitre. Curves 2 and 3 ask for a radius of 5, more than
  // their 4 feet, so that corner stays sharp and is reported. The last corner has no info and
  // takes the general radius of 1.
  const Arr<ContinuousRailJoinInfo> joins{{1, RailJoinOption::Miter, 2, 1}, {5, RailJoinOption::Fillet, 2, 3}};
  LocalGeomGenerator generator;
  const RailFilletReport report = addFilletsToRailPath(loops, joins, 1, {-0.1, 0.1, -0.2, 0}, &generator);
  EXPECT_EQ(showAll(loops), "(0,0,0)-(4,0,0)-(4,4,0)-(7,4,0)~(8,5,0)-(8,8,0)");
  EXPECT_EQ(report.failures, (Arr<std::pair<int, int>>{{2, 3}}));
  // A fillet carries the negated id that the generator keeps for its two neighbours, here 3 and 4,
  // so it can be recognised among the curves of the path.
  EXPECT_EQ(-static_cast<int>(loops[0]->getCurve(3)->getId()), generator.getCurveId({12, 3, 4}));
}

TEST(RailFillets, LeaveACornerWithoutRoomOrTighterThanTheProfile) {
  struct Case {
    double radius;
    std::vector<XYZ> path;
    std::string expected;
    bool isTooTight;
  };
  const std::vector<XYZ> step{{0, 0, 0}, {4, 0, 0}, {4, 0, 1}, {8, 0, 1}}, bend{{0, 0, 0}, {4, 0, 0}, {4, 4, 0}};
  const std::string unchanged = show(polyline(step)), shared = "(0,0,0)-(3.5,0,0)~(4,0,0.5)~(4.5,0,1)-(8,0,1)";
  // The upright piece of the step is 1 foot long. A mitre at its upper end takes 0.2, the depth of
  // the profile, so a fillet of 0.7 at the lower end leaves 0.1 between them and one of 0.8 leaves
  // nothing. Two fillets of 0.5 share the piece exactly. Too tight is a radius no greater than the
  // profile's reach towards the inside: 0.2 on the step, 0.1 on the level bend.
  const Case cases[] = {
      {1, step, unchanged, false},  // the mitre at the other end needs room too
      {0.85, step, unchanged, false},
      {0.8, step, unchanged, false},  // nothing would be left between the two
      {0.7, step, "(0,0,0)-(3.3,0,0)~(4,0,0.7)-(4,0,1)-(8,0,1)", false},
      {0.5, step, shared, false},
      {0.50001, step, shared, false},  // the piece is as long as both need, but for a hair
      {0.49999, step, shared, false},
      {0.2, step, unchanged, true},
      {0.1, bend, show(polyline(bend)), true},
      {0.15, bend, "(0,0,0)-(3.85,0,0)~(4,0.15,0)-(4,4,0)", false},
  };
  for (const Case& one : cases) {
    OwnerArr<CurveLoop> loops = loopsThrough({one.path});
    const RailFilletReport report = addFilletsToRailPath(loops, {}, one.radius, {-0.1, 0.1, -0.2, 0});
    EXPECT_EQ(showAll(loops), one.expected) << one.radius;
    EXPECT_EQ(report.hasBendTighterThanProfile, one.isTooTight);
  }
}

TEST(RailTransitions, BridgeAJumpWithAGooseneckOrALine) {
  struct Case {
    RailTransitionOption::Enum type;
    Polylines path;
    std::string expected;
  };
  // A flight ends 1 foot below a level side that leads off at a right angle. The second path is
  // the first one walked the other way, and must get the same transition in reverse.
  const Polylines up{{{0, 0, 0}, {4, 0, 2}}, {{4, 0, 3}, {4, 4, 3}}},
      down{{{4, 4, 3}, {4, 0, 3}}, {{4, 0, 2}, {0, 0, 0}}};
  // The gooseneck goes back 0.5 along the flight, to a height of 1.75, then rises upright to 3 and
  // runs level round the corner. The new curves join the first loop, in either direction, and the
  // second begins behind them. A jump of 0.1, less than the profile's depth of 0.25, is left open
  // even where a line is asked for.
  const Case cases[] = {
      {RailTransitionOption::Gooseneck, up, "(0,0,0)-(3.5,0,1.75)-(3.5,0,3)-(4,0,3)-(4,0.5,3) | (4,0.5,3)-(4,4,3)"},
      {RailTransitionOption::Gooseneck, down,
       "(4,4,3)-(4,0.5,3)-(4,0,3)-(3.5,0,3)-(3.5,0,1.75) | (3.5,0,1.75)-(0,0,0)"},
      {RailTransitionOption::Simple, up, "(0,0,0)-(4,0,2)-(4,0,3) | (4,0,3)-(4,4,3)"},
      {RailTransitionOption::None, up, "(0,0,0)-(4,0,2) | (4,0,3)-(4,4,3)"},
      {RailTransitionOption::Gooseneck, {up[0], {{4, 0, 3}, {8, 0, 3}}}, "(0,0,0)-(4,0,2)-(4,0,3) | (4,0,3)-(8,0,3)"},
      {RailTransitionOption::Gooseneck,  // no room for the corner before it
       {{{-4, 4, 2}, {4, 4, 2}, {4, 3.4, 2}}, {{4, 3.4, 2.5}, {0, 3.4, 4}}},
       "(-4,4,2)-(4,4,2)-(4,3.4,2)-(4,3.4,2.5) | (4,3.4,2.5)-(0,3.4,4)"},
      {RailTransitionOption::Gooseneck,  // sharp, so with longer arms
       {up[0], {{4, 0, 3}, {0, 1, 3}}},
       "(0,0,0)-(2.7321,0,1.366)-(2.7321,0,3)-(4,0,3)-(2.7699,0.3075,3) | (2.7699,0.3075,3)-(0,1,3)"},
      {RailTransitionOption::Simple, {up[0], {{4, 0, 2.1}, {8, 0, 2.1}}}, "(0,0,0)-(4,0,2) | (4,0,2.1)-(8,0,2.1)"},
      {RailTransitionOption::Gooseneck,  // no jump
       {up[0], {{4.05, 0, 2}, {4.05, 4, 4}}},
       "(0,0,0)-(4,0,2) | (4.05,0,2)-(4.05,4,4)"},
  };
  for (const Case& one : cases) {
    OwnerArr<CurveLoop> loops = loopsThrough(one.path);
    addTransitionsToRailPath(loops, {}, {one.type, 0, {-0.125, 0.125, -0.25, 0}},
                             [](CurveId, CurveId, int number) { return CurveId(number); });
    EXPECT_EQ(showAll(loops), one.expected);
  }
}

TEST(RailExtensions, GoOnLevelAndEndAtTheWallTheFloorOrThePost) {
  using Style = RailExtensionStyle;
  const auto extended = [](std::array<RailExtensionSettings::End, 2> ends, double riserHeight = 0,
                           Arr<double> runs = {}, std::optional<double> host = {}) {
    // The path climbs 2 feet over a run of 4, so a drop of 0.5 corresponds to 1 foot in plan.
    OwnerArr<CurveLoop> loops = loopsThrough({{{0, 0, 3}, {4, 0, 5}}});
    // The host is a level plane: any point is answered with the spot straight above or below it,
    // or with nothing if there is no host.
    const auto hitHost = [&](const XYZ& point) { return host ? std::optional(atHeight(point, *host)) : std::nullopt; };
    addExtensionsToRailPath(loops, {ends, 3, riserHeight, 0.25, false, hitHost, runs});
    return showAll(loops);
  };
  EXPECT_EQ(extended({{{Style::Post}, {Style::Post}}}), "(0,0,3)-(4,0,5)");
  // At the wall both ends run out level for a foot and then turn aside by the general 0.25. The
  // second end has 0.05 of its own, which shortens its turn to 0.2.
  EXPECT_EQ(extended({{{Style::Wall, 1}, {Style::Wall, 1, 0.05}}}),
            "(-1,-0.25,3)-(-1,0,3)-(0,0,3)-(4,0,5)-(5,0,5)-(5,-0.2,5)");
  // With a riser of 0.5 the lower end follows the slope down to 2.5, which takes it out to x = -1
  // although no length is set. Both ends then drop by 1.5 and come back to the post, the upper one
  // to 4 - 0.1 = 3.9.
  EXPECT_EQ(extended({{{Style::Post}, {Style::Post, 1, -0.1}}}, 0.5),
            "(0,0,1)-(-1,0,1)-(-1,0,2.5)-(0,0,3)-(4,0,5)-(5,0,5)-(5,0,3.5)-(3.9,0,3.5)");
  EXPECT_EQ(extended({{{Style::Floor, 1}, {Style::Floor, 1}}}, 0, {-0.5, 2.5}),
            "(-1,0,-0.5)-(-1,0,3)-(0,0,3)-(4,0,5)-(5,0,5)-(5,0,2.5)");
  // The host is the floor under the one end, and lies a storey below the other.
  EXPECT_EQ(extended({{{Style::Floor, 1}, {Style::Floor, 1}}}, 0, {-0.5, 2.5}, -2),
            "(-1,0,-2)-(-1,0,3)-(0,0,3)-(4,0,5)-(5,0,5)-(5,0,2.5)");
}

TEST(RailExtensions, DoNotGoDownARiserWhereThePathIsLevelButForAHair) {
  // Taken for a flight, this path would get a lower end that goes down by the riser of 0.5. The
  // climb of a ten-millionth must count as level, so the extension stays at 3.
  OwnerArr<CurveLoop> loops = loopsThrough({{{0, 0, 3}, {4, 0, 3.0000001}}});
  addExtensionsToRailPath(loops, {{{{RailExtensionStyle::None, 1}, {}}}, 3, 0.5});
  EXPECT_EQ(showAll(loops), "(-1,0,3)-(0,0,3)-(4,0,3)");
}

TEST(RailOutlines, RunOnBothSidesWithCapsHeightsAndLastingIds) {
  StairsSweepPath path(makeOwner<StairsSweepInfo>());
  const auto append = [&](const XYZ& from, const XYZ& to, CurveId id) {
    // The sweep path wants its segments in plan and their heights apart, so each line is laid flat
    // and its two heights go along as a pair.
    GLine line(atHeight(from, 0), atHeight(to, 0));
    line.setId(id);
    path.appendSegmentWithHeights(line, {from.z, to.z});
  };
  append({0, 0, 0}, {2, 0, 1}, 1);
  append({2, 0, 1}, {4, 0, 2}, 1);
  // This segment is in line with the two before it in plan and has the same id, but it is level.
  // The outline therefore keeps a point at x = 4, where the slope changes, and none at x = 2,
  // where it does not.
  append({4, 0, 2}, {6, 0, 2}, 1);
  append({6, 0, 2}, {6, 3, 2}, 2);

  LocalGeomGenerator generator;
  Owner<RailingCurveLoopData> outer, inner;
  const auto make = [&] {
    return StairsRailingGRepConstructionUtils::makeInnerAndOuterLoopsV8X(&generator, path, 0.1, -0.1, outer, inner,
                                                                         false);
  };
  ASSERT_EQ(make(), ErrCode::ok);
  EXPECT_EQ(show(inner->m_loop), "(0,0.1,0)-(4,0.1,0)-(5.9,0.1,0)-(5.9,3,0)");
  // The outer loop carries the caps: it starts on the inner side, crosses over, and crosses back
  // at the far end.
  EXPECT_EQ(show(outer->m_loop), "(0,0.1,0)-(0,-0.1,0)-(4,-0.1,0)-(6.1,-0.1,0)-(6.1,3,0)-(5.9,3,0)");
  // The heights come in pairs, the start and end of each of the five curves, caps included. The
  // second pair, 0 and 2, is the climb over both flights.
  EXPECT_EQ(outer->m_heights, (Arr<double>{0, 0, 0, 2, 2, 2, 2, 2, 2, 2}));
  const int lastId = generator.getMaxId();
  // Made again from the same path, the outlines must find their curves in the generator and not
  // ask for new ids.
  make();
  EXPECT_EQ(generator.getMaxId(), lastId);
}

// The fillets name it as their neighbour.
TEST(RailOutlines, DoNotMissAnUprightPieceInThePlan) {
  LocalGeomGenerator generator;
  StairsSweepPath path(makeOwner<StairsSweepInfo>());
  const auto append = [&](Owner<GCurve> curve, int id) {
    curve->setId(static_cast<CurveId>(id));
    path.appendSegmentWithHeights(*curve, {0, 0});
  };
  // The id is the negated one of a fillet between the two named curves. Curve 2, the upright
  // piece, is named by both fillets here but never appended, as it has no length in plan.
  const auto fillet = [&](int before, int after) {
    return -generator.updateForCurve(nullptr, {CurveHistType::railFillet, before, after});
  };
  append(makeOwner<GLine>(XYZ(-2, 0, 0), XYZ()), 1);
  append(levelArc({0, 1, 0}, 1, -pi / 2, -pi / 4), fillet(1, 2));
  append(levelArc({0, 1, 0}, 1, -pi / 4, 0), fillet(2, 3));
  append(makeOwner<GLine>(XYZ(1, 1, 0), XYZ(1, 3, 0)), 3);
  // Discards what was warned of so far, so that the count below concerns the offset alone.
  takeWarnings();
  StairsRailingGRepConstructionUtils::makeOffsetRailLoopV8X(generator, path, -0.1, 0, false);
  EXPECT_EQ(std::ranges::count(takeWarnings(), "Is there any curve deleted by offset()?"), 0);
}

// Their lines would only meet far away.
TEST(RailOutlines, StayBesideSidesThatAreNearlyInLine) {
  StairsSweepPath path(makeOwner<StairsSweepInfo>());
  // The first and last sides are only 0.05 apart and differ in direction by a third of a
  // thousandth. The offset is 0.1, more than the short side between them has room for.
  const CurveLoop sides = polyline({{0, 0, 0}, {2, 0, 0}, {2, 0.05, 0}, {5, 0.051, 0}});
  for (const Owner<GCurve>& side : sides.getCurveArray()) path.appendSegmentWithHeights(*side, {0, 0});
  LocalGeomGenerator generator;
  for (const int side : {0, 1}) {
    const auto outline =
        StairsRailingGRepConstructionUtils::makeOffsetRailLoopV8X(generator, path, side ? 0.1 : -0.1, side, false);
    for (const Owner<GCurve>& curve : outline->m_loop->getCurveArray())
      for (const XYZ& end : curve->getEnds()) EXPECT_NEAR(end.x, 2.5, 2.51);
  }
}

}  // namespace
