#include <gtest/gtest.h>

#include "curves/HelixFromArc.h"
#include "curves/cut/CutLinePlacement.h"
#include "fixtures/Loops.h"

namespace {

// Along +X from 0 to 10, between y = 2 and y = -2, rising by 5.
struct CutLinePlacement : testing::Test {
  static CurveLoopPair side(double y) {
    return {owned(polyline({{0, y, 0}, {10, y, 0}})), owned(polyline({{0, y, 0}, {10, y, 5}}))};
  }
  static CurveLoopPair round(double radius, double turn, int numArcs = 1) {
    CurveLoopPair side{makeOwner<CurveLoop>(), makeOwner<CurveLoop>()};
    for (int i = 0; i < numArcs; ++i) {
      Owner<GArc> arc = levelArc({}, radius, turn * i / numArcs, turn * (i + 1) / numArcs);
      side.second->append(generateHelixFromArc(*arc, 10. * i / numArcs, 10. * (i + 1) / numArcs));
      side.first->append(std::move(arc));
    }
    return side;
  }
  // About a corner to the left, or in its mirror image.
  static CurveLoopPair bent(double aside, double ahead, double hand = 1) {
    const XYZ start(aside * hand, -2, 0), corner(aside * hand, ahead, 0), end((-3 - aside) * hand, ahead, 0);
    return {owned(polyline({start, corner, end})), owned(polyline({start, corner + zAxis * 2, end + zAxis * 5}))};
  }
  PlacedCutLines place(double x, const CutLineLook& look) const {
    return placeCutLines(polyline({{x, 2, 0}, {x, -2, 0}}), 1, {left, right}, look);
  }

  const CurveLoopPair left = side(2), right = side(-2);
  const CurveLoop straight = polyline({{0, -1, 0}, {0, 1, 0}});
  const CurveLoop kinked = polyline({{0, -2, 0}, {0, -1, 0}, {1, 0, 0}, {0, 1, 0}, {0, 2, 0}});
};

}  // namespace

TEST_F(CutLinePlacement, CrossesBothSidesWithTheUpperPartOnItsRight) {
  const struct {
    const char* what;
    double x;
    CutLineLook look;
    const char *primary, *secondary;
  } cases[] = {
      {"turned", 5, {&straight, 1, pi / 4}, "(7,-2,1)-(3,2,1)", "none"},
      {"shifted at the start", 0, {&straight, 1, pi / 4}, "(4,-2,1)-(0,2,1)", "none"},
      {"double", 5, {&straight, 1, 0, 0.5}, "(5,-2,1)-(5,2,1)", "(5.5,-2,1)-(5.5,2,1)"},
      {"both shifted at the end", 9, {&straight, 1, pi / 4, 0.5}, "(9.5,-2,1)-(5.5,2,1)", "(10,-2,1)-(6,2,1)"},
      {"no room for two", 5, {&kinked, 1, pi / 4, 8}, "(5,-2,1)-(5,2,1)", "none"},
      {"without a shape", 5, {nullptr, 1, pi / 4}, "(5,-2,1)-(5,2,1)", "none"},
      {"with a symbol", 5, {&kinked, 1}, "(5,-2,1)-(5,-0.5,1)-(5.5,0,1)-(5,0.5,1)-(5,2,1)", "none"},
      {"with too large a symbol", 5, {&kinked, 50}, "(5,-2,1)-(5,-1.6,1)-(6.6,0,1)-(5,1.6,1)-(5,2,1)", "none"},
      {"turned far, with too large a symbol",
       5,
       {&kinked, 50, pi / 3},
       "(8.4641,-2,1)-(6.3333,-0.7698,1)-(5.7698,1.3333,1)-(3.6667,0.7698,1)-(1.5359,2,1)",
       "none"},
  };
  for (const auto& c : cases) {
    const PlacedCutLines lines = place(c.x, c.look);
    EXPECT_EQ(show(lines.primary), c.primary) << c.what;
    EXPECT_EQ(show(lines.secondary), c.secondary) << c.what;
  }
}

// A turned line misses the thin post of a spiral, whose gap lies beside the lowest treads. It ends at the post below
// the gap, not above it.
TEST_F(CutLinePlacement, StaysOnItsSideOfTheGapInASpiral) {
  constexpr double thin = 0.65, wide = 5.5, turn = 5.3;
  const CurveLoopPair inner = round(thin, -turn), outer = round(wide, -turn);
  const XYZ outwards(std::cos(0.5), -std::sin(0.5), 0);
  const PlacedCutLines lines =
      placeCutLines(polyline({outwards * thin, outwards * wide}), 1.5, {inner, outer}, {&straight, 1, pi / 12});
  ASSERT_TRUE(lines.primary);
  const std::string ends = show(lines.primary.get());
  EXPECT_NE(ends.find("(0.65,0,1.5)"), std::string::npos) << ends;
}

// Turned as far as the look asks, one of the two would miss it. The sides of a spiral that turns far have several arcs.
TEST_F(CutLinePlacement, TwoLinesFitBesideThePostOfASpiral) {
  for (const double thin : {0.65, 1.3, 3.})
    for (const double turn : {-6., 6.})
      for (const int numArcs : {1, 2})
        for (const double share : {0.1, 0.4, 0.95}) {
          const double wide = thin + 3.3;
          const CurveLoopPair inner = round(thin, turn, numArcs), outer = round(wide, turn, numArcs);
          const XYZ outwards(std::cos(share * turn), std::sin(share * turn), 0);
          const CutLineLook look{&straight, 1, pi / 4, 0.3};
          const PlacedCutLines lines =
              turn > 0 ? placeCutLines(polyline({outwards * thin, outwards * wide}), 10 * share, {inner, outer}, look)
                       : placeCutLines(polyline({outwards * wide, outwards * thin}), 10 * share, {outer, inner}, look);
          EXPECT_TRUE(lines.secondary && !lines.isPlain) << thin << " " << turn << " " << numArcs << " " << share;
        }
}

// The inner side has a stringer, beyond whose corner the nosing runs along its next leg.
TEST_F(CutLinePlacement, TurnsToASideThatTheNosingPassesAlsoWithoutRoomForTheLook) {
  const CurveLoopPair inner = bent(0, 0), outer = bent(4, 4);
  const PlacedCutLines lines =
      placeCutLines(polyline({{0.25, 0.05, 0}, {4, 0.05, 0}}), 1.5, {inner, outer}, {&straight, 1, 0, 8});
  EXPECT_TRUE(lines.isPlain);
  EXPECT_EQ(show(lines.primary), "(4,0.0827,1.5)-(-0.7395,0,1.5)");
}

TEST_F(CutLinePlacement, EndsNearTheCornerThatTheNosingPassesHoweverItIsTurned) {
  for (const double hand : {1, -1})
    for (const double turn : {pi / 7, -pi / 7}) {
      const CurveLoopPair inner = bent(0, 0, hand), outer = bent(4, 4, hand);
      const PlacedCutLines lines =
          placeCutLines(polyline({{0.25 * hand, 0.05, 0}, {4 * hand, 0.05, 0}}), 1.5,
                        hand > 0 ? RunSides{inner, outer} : RunSides{outer, inner}, {&kinked, 0.2, turn});
      ASSERT_TRUE(lines.primary && !lines.isPlain);
      EXPECT_LT(vecDist(lines.primary->first()->getEnd(0), lines.primary->last()->getEnd(1)), 5) << hand << turn;
    }
}

// A riser may be drawn either way.
TEST_F(CutLinePlacement, AreTheSameWhicheverWayTheNosingRuns) {
  const CurveLoopPair inner = bent(0, 0), outer = bent(4, 4);
  for (const double ahead : {0.3, 0.6, 1., 1.5, 2., 3.})
    for (const double turn : {-pi / 4, pi / 7, pi / 4}) {
      const XYZ atPost(0, 0, 0), atWall(4, ahead, 0);
      const CutLineLook look{&straight, 0.2, turn, 0.4};
      const auto lines = placeCutLines(polyline({atPost, atWall}), 1.5, {inner, outer}, look),
                 others = placeCutLines(polyline({atWall, atPost}), 1.5, {inner, outer}, look);
      EXPECT_EQ(show(lines.primary), show(others.primary)) << ahead << " " << turn;
      EXPECT_EQ(show(lines.secondary), show(others.secondary)) << ahead << " " << turn;
    }
}

// The sides are arcs that flare towards the foot and end behind its nosing, as those of wide stringers do.
TEST_F(CutLinePlacement, MovesBetweenSidesThatEndBehindTheNosing) {
  const auto flaring = [](double hand) {
    Owner<GArc> arc = levelArc({4, 6 * hand, 0}, 3, hand * 1.15 * pi, hand * 1.5 * pi);
    CurveLoopPair side{makeOwner<CurveLoop>(), makeOwner<CurveLoop>()};
    side.second->append(generateHelixFromArc(*arc, 0, 2));
    side.first->append(std::move(arc));
    return side;
  };
  const CurveLoopPair onLeft = flaring(1), onRight = flaring(-1);
  const XYZ foot = onLeft.first->first()->getEnd(0);
  for (const double rotation : {0., pi / 7}) {
    const PlacedCutLines lines =
        placeCutLines(polyline({{0, 6, 0}, {0, -6, 0}}), 0.5, {onLeft, onRight}, {&kinked, 0.2, rotation});
    ASSERT_TRUE(lines.primary) << rotation;
    EXPECT_TRUE(lines.isPlain);
    EXPECT_EQ(show(lines.primary), show(polyline({{foot.x, -foot.y, 0.5}, {foot.x, foot.y, 0.5}}))) << rotation;
  }
}

// Going on beyond its ends, the arc of the left side would come back through the run.
TEST_F(CutLinePlacement, ReachesTheSideAcrossFromOneThatBulges) {
  const double radius = 2.5, start = 2.9, end = pi - start;
  CurveLoopPair bulging{makeOwner<CurveLoop>(), makeOwner<CurveLoop>()};
  bulging.first->append(levelArc({5, 1, 0}, radius, start, end));
  bulging.second->append(generateHelixFromArc(*levelArc({5, 1, 0}, radius, start, end), 0, 2));
  const PlacedCutLines lines = placeCutLines(polyline({{5, 3.5, 0}, {5, -2, 0}}), 1, {bulging, right}, {&kinked, 1});
  EXPECT_EQ(show(lines.primary), "(5,-2,1)-(5,0.25,1)-(5.5,0.75,1)-(5,1.25,1)-(5,3.5,1)");
}

// Round steps that open by a right angle, about a platform or an open middle of that radius.
TEST_F(CutLinePlacement, FollowsABentNosingOnlyWhereAStraightLineWouldLeaveTheSteps) {
  const auto radial = [](double angle) {
    const XYZ way(std::cos(angle), std::sin(angle), 0);
    return CurveLoopPair{owned(polyline({way, way * 10})), owned(polyline({way, way * 10 + zAxis * 5}))};
  };
  const auto nosing = [](double radius) {
    CurveLoop loop;
    loop.append(levelArc({}, radius, 0, pi / 2));
    return loop;
  };
  const CurveLoopPair sideAtStart = radial(0), sideAtEnd = radial(pi / 2);
  const CurveLoop cut = nosing(6), outermost = nosing(10);
  for (const double middle : {1., 4., 4.5, 6.}) {
    const CurveLoop innermost = nosing(middle);
    const bool leavesSteps = middle > 6 * std::sqrt(0.5);
    for (const RunSides& sides : {RunSides{sideAtStart, sideAtEnd, &outermost, &innermost},
                                  RunSides{sideAtEnd, sideAtStart, &innermost, &outermost}})
      EXPECT_EQ(placeCutLines(cut, 2, sides, {&kinked, 0.2}).isPlain, leavesSteps) << middle;
  }
}

TEST_F(CutLinePlacement, FindsTheNosingsAtTheCut) {
  OwnerArr<CurveLoop> owners;
  Arr<const CurveLoop*> nosings;
  for (double x = 0; x <= 10; x += 2) {
    owners.append(owned(polyline({{x, 2, 1 + x / 2}, {x, -2, 1 + x / 2}})));
    nosings.append(owners.back().get());
  }
  EXPECT_EQ(findCutNosing(nosings, 0.5, true), nosings[0]);
  EXPECT_EQ(findCutNosing(nosings, 3, true), nosings[1]) << "a tread at the cut is not below it";
  EXPECT_EQ(findCutNosing(nosings, 3.1, true), nosings[2]);
  EXPECT_EQ(findCutNosing(nosings, 3.1, false), nosings[3]);
  EXPECT_EQ(findCutNosing(nosings, 7, false), nosings[5]);

  const CurveLoop between = polyline({{5, -2, 0}, {5, 2, 0}}), over = polyline({{7, -2, 0}, {1, 2, 0}});
  EXPECT_EQ(findNosingElevationAtCut(between, nosings, left, false), 3);
  EXPECT_EQ(findNosingElevationAtCut(between, nosings, left, true), 4);
  EXPECT_EQ(findNosingElevationAtCut(over, nosings, left, false), 2);
  EXPECT_EQ(findNosingElevationAtCut(over, nosings, left, true), 4);
}
