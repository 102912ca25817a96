/*
 * Checks positions on a curve loop, the ranges between two of them, and pairs of a plan loop with
 * a 3D loop. A position is a loop, a curve index and a parameter on that curve; it refers to the
 * loop by address, so the loop must outlive it. Ranges are built from positions and then extracted
 * as new loops, and a pair applies one plan range to both of its forms. Misuse shows up as a false
 * or empty result, in some cases with a warning.
 */
#include <gtest/gtest.h>

#include "curves/CurveLoopPair.h"
#include "fixtures/Loops.h"

using namespace StairsGRepUtils;

namespace {
using Warnings = std::vector<std::string>;

// Three lines of length 2, 3 and 5.
CurveLoop stairLoop() { return polyline({{0, 0, 0}, {2, 0, 0}, {2, 3, 0}, {7, 3, 0}}); }

// The end of one curve and the start of the next are the same place, as with 0:2 and 1:0.
// Parameters 5e-10 apart count as equal, those 1e-6 apart do not.
TEST(CurveLoopPosition, IsOrderedAlongTheLoop) {
  const CurveLoop loop = stairLoop();
  const struct {
    int curveA;
    double paramA;
    int curveB;
    double paramB;
    int expected;  // -1 before, 0 the same place, 1 after
  } cases[] = {
      {0, 1, 0, 1.5, -1},  {0, 1, 0, 1 + 5e-10, 0}, {1, 0, 0, 1, 1},  {0, 2, 1, 0, 0}, {0, 2 - 1e-6, 1, 0, -1},
      {0, 2, 1, 1e-6, -1}, {0, 0, 1, 0, -1},        {0, 2, 2, 0, -1}, {1, 3, 2, 0, 0},
  };
  for (const auto& c : cases) {
    const CurveLoopPosition a(&loop, c.curveA, c.paramA), b(&loop, c.curveB, c.paramB);
    SCOPED_TRACE(testing::Message() << c.curveA << ":" << c.paramA << " and " << c.curveB << ":" << c.paramB);
    EXPECT_EQ(a.isBefore(b), c.expected < 0);
    EXPECT_EQ(a.isAtOrBefore(b), c.expected <= 0);
    EXPECT_EQ(a.isAtOrAfter(b), c.expected >= 0);
    EXPECT_EQ(a == b, c.expected == 0);
    EXPECT_EQ(a != b, c.expected != 0);
    EXPECT_EQ(b.isBefore(a), c.expected > 0);
  }
}

// The two loops have the same shape but are different objects, and that alone forbids comparison.
// Both == and != then answer false, so neither may be read as the opposite of the other. Default
// positions are not even equal to each other.
TEST(CurveLoopPosition, CannotBeComparedAcrossLoops) {
  const CurveLoop loop = stairLoop(), other = stairLoop();
  const CurveLoopPosition a(loop, 0), b(other, 1);
  takeWarnings();
  EXPECT_FALSE(a.isBefore(b));
  EXPECT_FALSE(a == b);
  EXPECT_FALSE(a != b);
  EXPECT_FALSE(CurveLoopPosition() == CurveLoopPosition());
  EXPECT_EQ(takeWarnings(), Warnings(4, "different curve loops"));
}

TEST(CurveLoopPosition, KnowsItsPoint) {
  const CurveLoop loop = stairLoop();
  EXPECT_EQ(show(CurveLoopPosition(loop, 0).getPoint()), "(0,0,0)");
  EXPECT_EQ(show(CurveLoopPosition(loop, 1).getPoint()), "(7,3,0)");
  EXPECT_EQ(show(CurveLoopPosition(&loop, 1, 2).getPoint()), "(2,2,0)");
  EXPECT_EQ(show(CurveLoopPosition(&loop, 1, 2).getTangent()), "(0,1,0)");
  takeWarnings();
  // The loop has curves 0 to 2, so index 3 falls back to the origin and warns.
  EXPECT_EQ(show(CurveLoopPosition(&loop, 3, 0).getPoint()), "(0,0,0)");
  EXPECT_EQ(takeWarnings(), (Warnings{"invalid point", "null curve in curve loop"}));
}

TEST(CurveLoopRange, IsCutOutOfTheLoop) {
  const CurveLoop loop = stairLoop();
  const CurveLoopPosition a(&loop, 0, 1), b(&loop, 2, 4);
  EXPECT_EQ(show(extractCurveLoopBetween(a, b)), "(1,0,0)-(2,0,0)-(2,3,0)-(6,3,0)");
  // Here the order of the positions does not matter, and the result runs along the loop. A range
  // given directly is not sorted: from b to a it yields nothing.
  EXPECT_EQ(show(extractCurveLoopBetween(b, a)), "(1,0,0)-(2,0,0)-(2,3,0)-(6,3,0)");
  const auto onOneCurve = extractCurveLoopBetween({&loop, 2, 4}, {&loop, 2, 1});
  EXPECT_EQ(show(onOneCurve), "(3,3,0)-(6,3,0)");
  // A cut piece keeps the id of its curve, here index 2 with id 3.
  EXPECT_EQ(onOneCurve->first()->getId(), 3u);
  EXPECT_EQ(show(extractRangeCurveLoop({b, a, true})), "none");
  EXPECT_EQ(show(extractRangeCurveLoop(makeWholeLoopRange(loop))), show(loop));

  const CurveLoop other = stairLoop();
  EXPECT_EQ(show(extractCurveLoopBetween(a, {other, 1})), "none");

  const auto [before, after] = splitCurveLoopAtPosition({&loop, 1, 1});
  EXPECT_EQ(show(before), "(0,0,0)-(2,0,0)-(2,1,0)");
  EXPECT_EQ(show(after), "(2,1,0)-(2,3,0)-(7,3,0)");
}

// Either name of the joint gives the same split, without a piece of length zero. Extracting
// between the two names, however, gives a loop whose ends coincide, not an empty result.
TEST(CurveLoopRange, NothingOfLengthZeroIsLeftAtAJoint) {
  const CurveLoop loop = stairLoop();
  for (const CurveLoopPosition& joint : {CurveLoopPosition(&loop, 0, 2), CurveLoopPosition(&loop, 1, 0)}) {
    const auto [before, after] = splitCurveLoopAtPosition(joint);
    EXPECT_EQ(show(before), "(0,0,0)-(2,0,0)");
    EXPECT_EQ(show(after), "(2,0,0)-(2,3,0)-(7,3,0)");
  }
  EXPECT_EQ(show(extractCurveLoopBetween({&loop, 0, 2}, {&loop, 1, 0})), "(2,0,0)-(2,0,0)");
  EXPECT_EQ(show(extractCurveLoopBetween({&loop, 1, 0}, {&loop, 0, 2})), "(2,0,0)-(2,0,0)");
}

// The loop is 10 long, so 0.8 lies 3 along the last curve, at x 5. Above 1 the whole part is
// dropped, making 1.8 the same as 0.8, but a ratio within tolerance of 1 stays at the end. A
// negative ratio loses its sign: -0.3 is 3 along, at (2,1,0).
TEST(CurveLoopRange, PositionAtLengthRatio) {
  const CurveLoop loop = stairLoop();
  const struct {
    double ratio;
    const char* expected;
  } cases[] = {
      {0, "(0,0,0)"},   {1, "(7,3,0)"},   {1.0000000001, "(7,3,0)"}, {0.1, "(1,0,0)"},  {0.2, "(2,0,0)"},
      {0.5, "(2,3,0)"}, {0.8, "(5,3,0)"}, {1.8, "(5,3,0)"},          {-0.3, "(2,1,0)"},
  };
  for (const auto& c : cases)
    EXPECT_EQ(show(getPositionAtLengthRatio(loop, c.ratio).getPoint()), c.expected) << c.ratio;
  EXPECT_EQ(show(getMidPoint(loop)), "(2,3,0)");

  // So near to the end that no curve reaches further.
  const CurveLoop shortLoop = polyline({{0, 0, 0}, {0.1, 0, 0}, {0.2, 0, 0}});
  EXPECT_EQ(show(getPositionAtLengthRatio(shortLoop, 0.999999997).getPoint()), "(0.2,0,0)");
}

// The distance is straight, not along the loop: (2,2,0) is sqrt(8) from the start though 4 along.
// From the other end, (2,2,0) is sqrt(25 + 1) away. No point is 20 away, so the range becomes
// unusable.
TEST(CurveLoopRange, IsShortenedByAStraightDistance) {
  const CurveLoop loop = stairLoop();
  const struct {
    int end;
    double distance;
    bool expected;
    const char* remains;
  } cases[] = {
      {0, 0, true, "(0,0,0)-(2,0,0)-(2,3,0)-(7,3,0)"},     {0, 1, true, "(1,0,0)-(2,0,0)-(2,3,0)-(7,3,0)"},
      {0, std::sqrt(8), true, "(2,2,0)-(2,3,0)-(7,3,0)"},  {1, 2, true, "(0,0,0)-(2,0,0)-(2,3,0)-(5,3,0)"},
      {1, std::sqrt(26), true, "(0,0,0)-(2,0,0)-(2,2,0)"}, {0, 20, false, "none"},
  };
  for (const auto& c : cases) {
    CurveLoopRange range = makeWholeLoopRange(loop);
    EXPECT_EQ(shortenRangeAtEnd(range, c.end, c.distance), c.expected) << c.distance;
    EXPECT_EQ(show(extractRangeCurveLoop(range)), c.remains) << c.distance;
  }

  // A negative distance is refused without touching the range. A distance of 3 would put the start
  // at parameter 4, past the end at 2.
  CurveLoopRange range{{&loop, 2, 1}, {&loop, 2, 2}, true};
  EXPECT_FALSE(shortenRangeAtEnd(range, 0, -1));
  EXPECT_TRUE(range.valid);
  EXPECT_FALSE(shortenRangeAtEnd(range, 0, 3)) << "the ends cross";

  const CurveLoop empty;
  CurveLoopRange nothing = makeWholeLoopRange(empty);
  EXPECT_FALSE(shortenRangeAtEnd(nothing, 0, 1));
}

TEST(CurveLoopPair, IsValidWhenTheCurvesMatchInPlan) {
  const auto pairOf = [](const std::vector<XYZ>& plan, const std::vector<XYZ>& spatial) {
    return CurveLoopPair(owned(polyline(plan)), owned(polyline(spatial)));
  };
  CurveLoopPair pair = pairOf({{0, 0, 0}, {2, 0, 0}, {2, 3, 0}}, {{0, 0, 1}, {2, 0, 2}, {2, 3, 5}});
  EXPECT_TRUE(pair.isValid());
  EXPECT_TRUE(pairOf({}, {}).isValid());
  // Heights may differ, but each pair of curves must have the same ends in plan, and the curve
  // counts must agree.
  EXPECT_FALSE(pairOf({{0, 0, 0}, {2, 0, 0}}, {{0, 0, 1}, {2.1, 0, 2}}).isValid());
  EXPECT_FALSE(pairOf({{0, 0, 0}, {2, 0, 0}}, {{0, 0, 1}, {1, 0, 1}, {2, 0, 2}}).isValid());
  EXPECT_FALSE(CurveLoopPair().isValid());
  EXPECT_FALSE(CurveLoopPair().clone());

  const Owner<CurveLoopPair> copy = pair.clone();
  // The first vector moves the plan loop, the second the 3D loop; the clone has loops of its own
  // and stays.
  pair.move({0, 0, 1}, {1, 0, 0});
  EXPECT_EQ(show(copy->first), "(0,0,0)-(2,0,0)-(2,3,0)");
  EXPECT_EQ(show(pair.first), "(0,0,1)-(2,0,1)-(2,3,1)");
  EXPECT_EQ(show(pair.second), "(1,0,1)-(3,0,2)-(3,3,5)");
}

TEST(CurveLoopPair, BothFormsAreCutAtTheSamePlaces) {
  const CurveLoopPair pair(owned(polyline({{0, 0, 0}, {2, 0, 0}, {2, 4, 0}})),
                           owned(polyline({{0, 0, 0}, {2, 0, 2}, {2, 4, 4}})));
  // The range is given in plan parameters and carried over by place: 2 of 4 along the second plan
  // curve is height 3, halfway from 2 to 4.
  const auto part = makeCurveLoopPair({{pair.first.get(), 0, 1}, {pair.first.get(), 1, 2}, true}, pair);
  ASSERT_TRUE(part);
  EXPECT_EQ(show(part->first), "(1,0,0)-(2,0,0)-(2,2,0)");
  EXPECT_EQ(show(part->second), "(1,0,1)-(2,0,2)-(2,2,3)");
  EXPECT_FALSE(makeCurveLoopPair(makeWholeLoopRange(*pair.second), pair)) << "a range of the 3D loop";
}
}  // namespace
