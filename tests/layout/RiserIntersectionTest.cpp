/*
 * Checks two steps: intersectRiserCurvesOnBoundaries finds where risers meet the boundaries, with
 * one meeting per riser and boundary, and orderRisersOnBoundaries puts the risers in walking
 * order, here with one boundary that goes round and serves as both sides. The sides stand at x = 0
 * and x = 3, and a riser is meant to end on them.
 */
#include "layout/RiserIntersection.h"

#include <gtest/gtest.h>

#include "layout/Sketches.h"

namespace {

template <class Chain>
Arr<Chain> chainsOf(OwnerArr<GCurve> curves) {
  Arr<Chain> chains(curves.size());
  for (std::size_t i = 0; i < curves.size(); ++i) chains[i].acquireToBack(std::move(curves[i]), -1, -1, false, true);
  return chains;
}

// A half ring of one boundary that goes up on the left, round, and down on the right.
Arr<BoundaryChain> hairpin() {
  // Segment 0 is the left side, 1 the turn and 2 the right side; the tests below rely on these
  // indexes.
  Arr<BoundaryChain> boundary(1);
  boundary[0].acquireToBack(line({0, 0, 0}, {0, 5, 0}), -1, -1, false, true);
  boundary[0].acquireToBack(line({0, 5, 0}, {3, 5, 0}), -1, -1, false, true);
  boundary[0].acquireToBack(line({3, 5, 0}, {3, 0, 0}), -1, -1, false, true);
  return boundary;
}

}  // namespace

TEST(RiserIntersection, EveryRiserMeetsEveryBoundaryOnce) {
  const auto walls = chainsOf<BoundaryChain>(curves(line({0, 0, 0}, {0, 5, 0}), line({3, 0, 0}, {3, 5, 0})));
  const auto failureOf = [&](OwnerArr<GCurve> risers) {
    FailureDefinitionId failure;
    EXPECT_NE(
        intersectRiserCurvesOnBoundaries(nullptr, chainsOf<RiserChain>(std::move(risers)), walls, nullptr, &failure),
        0);
    return failure;
  };
  // The first riser starts at x = -1 and so crosses the left wall within its length instead of
  // ending on it. The second runs along that wall, and the third ends at x = 0.001, far from the
  // right wall.
  EXPECT_EQ(failureOf(curves(line({-1, 1, 0}, {3, 1, 0}))), AscendraFailures::RiserIntWithBoundaryMoreThanOnceFailure);
  EXPECT_EQ(failureOf(curves(line({0, 1, 0}, {0, 2, 0}))), AscendraFailures::PartOfRiserLiesOnBoundaryFailure);
  EXPECT_EQ(failureOf(curves(line({0, 1, 0}, {0.001, 1, 0}))), AscendraFailures::UnexpectedCurveIntersectionFailure);
  // As many meetings as risers, but two of one riser.
  EXPECT_EQ(failureOf(curves(GArc::create3PntArc({0, 1, 0}, {1, 2, 0}, {0, 3, 0}),
                             GArc::create3PntArc({3, 1, 0}, {2, 2, 0}, {3, 3, 0}))),
            AscendraFailures::RiserIntWithBoundaryMoreThanOnceFailure);
}

TEST(RiserIntersection, MeetingsStandInTheOrderOfTheBoundary) {
  Arr<BoundaryChain> boundaries(2);
  // This boundary is drawn downwards, so y = 4 comes first and y = 1 last. Its two segments join
  // at y = 2, where riser 1 ends.
  boundaries[0].acquireToBack(line({0, 5, 0}, {0, 2, 0}), -1, -1, false, true);
  boundaries[0].acquireToBack(line({0, 2, 0}, {0, 0, 0}), -1, -1, false, true);
  boundaries[1].acquireToBack(line({3, 0, 0}, {3, 5, 0}), -1, -1, false, true);
  const auto risers =
      chainsOf<RiserChain>(curves(line({0, 1, 0}, {3, 1, 0}), line({0, 2, 0}, {3, 2, 0}), line({0, 4, 0}, {3, 4, 0})));
  Arr<Arr<RiserMeeting>> meetings;
  ASSERT_EQ(intersectRiserCurvesOnBoundaries(nullptr, risers, boundaries, &meetings, nullptr), 0);
  const auto order = [&](std::size_t side) {
    std::vector<int> riserIdxes;
    for (const RiserMeeting& meeting : meetings[side]) riserIdxes.push_back(meeting.riserIdx);
    return riserIdxes;
  };
  EXPECT_EQ(order(0), (std::vector{2, 1, 0})) << "the riser at the joint is met once";
  EXPECT_EQ(order(1), (std::vector{0, 1, 2}));
}

TEST(RiserIntersection, ASingleBoundaryGivesLeftAndRightEnds) {
  // Riser 0 is drawn from right to left and is the highest, so going up the left side gives 1, 2,
  // 0.
  const auto risers =
      chainsOf<RiserChain>(curves(line({3, 3, 0}, {0, 3, 0}), line({0, 1, 0}, {3, 1, 0}), line({0, 2, 0}, {3, 2, 0})));
  for (bool flip : {false, true}) {
    RiserWalk walk;
    ASSERT_EQ(orderRisersOnBoundaries(nullptr, risers, hairpin(), flip, walk, nullptr), 0);
    EXPECT_EQ(walk.order[0], flip ? (Arr<int>{0, 2, 1}) : (Arr<int>{1, 2, 0}));
    ASSERT_EQ(walk.meetings.size(), 2u);
    // Flipping turns the walk round but does not swap the sides: list 0 stays on segment 0 and
    // list 1 on segment 2.
    for (std::size_t k = 0; k < 3; ++k) {
      EXPECT_EQ(walk.meetings[0][k].boundarySegId, 0);
      EXPECT_EQ(walk.meetings[1][k].boundarySegId, 2);
    }
  }
  // Across the turn instead: the ends do not pair.
  RiserWalk walk;
  // Along the boundary the ends come as 0, 0, 1, 1. Risers from side to side are nested instead,
  // as in 1, 2, 0, 0, 2, 1.
  const auto crossing = chainsOf<RiserChain>(curves(line({0, 1, 0}, {0.5, 5, 0}), line({3, 1, 0}, {2.5, 5, 0})));
  EXPECT_NE(orderRisersOnBoundaries(nullptr, crossing, hairpin(), false, walk, nullptr), 0);
  EXPECT_EQ(orderRisersOnBoundaries(nullptr, crossing, {}, false, walk, nullptr), ErrCode::badArgument);
}

// Risers 0 and 1 share the left end, 1 and 2 the right one. The last two share both, and only
// their middle points at y = 2.5 and 3.5 tell which comes first.
TEST(RiserIntersection, RisersWithCommonEndsOnASingleBoundaryAreOrderedHoweverTheyAreDrawn) {
  // A zigzag, then two that share both ends.
  const std::vector<XYZ> drawn[] = {{{0, 1, 0}, {3, 1, 0}},
                                    {{0, 1, 0}, {3, 2, 0}},
                                    {{0, 2, 0}, {3, 2, 0}},
                                    {{0, 3, 0}, {1.5, 2.5, 0}, {3, 3, 0}},
                                    {{3, 3, 0}, {1.5, 3.5, 0}, {0, 3, 0}}};
  // Starts sorted, so the loop runs through the 120 orders in which five risers can be handed
  // over.
  std::vector<int> places{0, 1, 2, 3, 4};
  do {
    Arr<RiserChain> risers;
    for (int place : places) {
      RiserChain& riser = risers.emplace_back();
      for (std::size_t i = 1; i < drawn[place].size(); ++i)
        riser.acquireToBack(line(drawn[place][i - 1], drawn[place][i]), -1, -1, false, true);
    }
    RiserWalk walk;
    ASSERT_EQ(orderRisersOnBoundaries(nullptr, risers, hairpin(), false, walk, nullptr), 0);
    std::vector<int> walked;
    // walk.order holds indexes into the shuffled array; places leads back to the row in drawn.
    for (int riser : walk.order[0]) walked.push_back(places[static_cast<std::size_t>(riser)]);
    ASSERT_EQ(walked, (std::vector{0, 1, 2, 3, 4}));
  } while (std::ranges::next_permutation(places).found);
}
