/*
 * Checks the comparing and placing behind the walking order of risers: which of two meetings on a
 * boundary comes first, the ring that collects them, insertion by a comparator, and the side of a
 * boundary on which a point lies. The meetings are made by hand with meetingAt, on segment 0, so
 * that side, parameter and direction can be set freely.
 */
#include "layout/RiserOrder.h"

#include <gtest/gtest.h>

#include "layout/RiserIntersection.h"
#include "layout/Sketches.h"

namespace {

RiserMeeting meetingAt(double param, RiserSide side, bool isReverse = false) {
  RiserMeeting meeting;
  meeting.boundarySegId = 0;
  meeting.boundaryParam = param;
  meeting.inside.side = side;
  meeting.isReverse = isReverse;
  return meeting;
}

}  // namespace

TEST(RiserOrder, FollowsTheSideOnWhichTheRisersLeave) {
  for (bool isReverse : {false, true})
    for (RiserSide side : {RiserSide::Left, RiserSide::Right}) {
      const RiserMeeting low = meetingAt(1, side, isReverse), high = meetingAt(2, side, isReverse);
      // Left meetings go up with the parameter and right ones go down; isReverse swaps the two.
      const bool ascending = (side == RiserSide::Left) != isReverse;
      EXPECT_EQ(isInfoLessOnBoundary(low, high), ascending);
      EXPECT_EQ(isInfoLessOnBoundary(high, low), !ascending);
    }
  // With different sides the side decides: the right one goes first although its parameter is
  // larger, and when reversed the left one does.
  EXPECT_TRUE(isInfoLessOnBoundary(meetingAt(2, RiserSide::Right), meetingAt(1, RiserSide::Left)));
  EXPECT_TRUE(isInfoLessOnBoundary(meetingAt(2, RiserSide::Left, true), meetingAt(1, RiserSide::Right, true)));
}

TEST(RiserOrder, TheRingIsTheSameWhateverThePushOrder) {
  std::vector<RiserMeeting> meetings;
  for (int i = 0; i < 9; ++i) meetings.push_back(meetingAt(i, RiserSide::Left));
  std::mt19937 random(3);
  for (int round = 0; round < 20; ++round) {
    std::ranges::shuffle(meetings, random);
    CyclicRiserQueue ring;
    for (const RiserMeeting& meeting : meetings) ring.push(meeting);
    // Positions past the ninth wrap round: at(9) is the meeting at 0 again.
    for (std::size_t i = 0; i < 18; ++i) EXPECT_EQ(ring.at(i).boundaryParam, static_cast<double>(i % 9));
  }
}

TEST(RiserOrder, InsertionStaysInBoundsWhateverTheComparatorAnswers) {
  std::mt19937 random(5);
  // The unary plus turns the lambdas into function pointers, so that the list has one element
  // type.
  const auto answers = {+[](int, int, std::mt19937&) { return true; }, +[](int, int, std::mt19937&) { return false; },
                        +[](int, int, std::mt19937& random) { return random() % 2 == 0; }};
  for (const auto& answer : answers) {
    std::vector<int> items;
    for (int i = 0; i < 50; ++i) insertInOrder(items, i, [&](int a, int b) { return answer(a, b, random); });
    // Such comparators give no usable order, so the items are sorted again and only checked for
    // being complete.
    std::ranges::sort(items);
    for (int i = 0; i < 50; ++i) EXPECT_EQ(items[static_cast<std::size_t>(i)], i) << "every item stands there once";
  }
}

TEST(RiserOrder, JudgesTheSideOfABoundary) {
  BoundaryChain corner;  // up, then to the right
  corner.acquireToBack(line({0, 0, 0}, {0, 2, 0}), -1, -1, false, true);
  corner.acquireToBack(line({0, 2, 0}, {2, 2, 0}), -1, -1, false, true);
  struct {
    XYZ point;
    RiserSide side;
    std::optional<double> endAngle;
  } const cases[] = {
      {{-0.1, 1, 0}, RiserSide::Left, {}},
      {{0.1, 1, 0}, RiserSide::Right, {}},
      {{-0.1, 2.1, 0}, RiserSide::Left, {}},  // beyond the joint
      {{0, 1, 0}, RiserSide::Undecided, {}},
      {{-0.1, -0.1, 0}, RiserSide::Left, 7 * pi / 4},  // below the head, where the chain leaves downwards
      {{0.1, -0.1, 0}, RiserSide::Right, pi / 4},
      {{0, -0.1, 0}, RiserSide::Undecided, 0.},
      {{2.1, 2.1, 0}, RiserSide::Left, pi / 4},  // past the tail
  };
  // endAngle is there only for points beyond an end of the chain and is measured counterclockwise
  // from the direction in which the chain would go on. Past the head that is straight down, so
  // (0.1, -0.1) gives pi / 4 and (-0.1, -0.1) gives 7 * pi / 4.
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.point.x << ", " << c.point.y);
    const auto judged = judgeSideOfBoundary(nullptr, corner, c.point);
    ASSERT_TRUE(judged);
    EXPECT_EQ(judged->side, c.side);
    ASSERT_EQ(judged->endAngle.has_value(), c.endAngle.has_value());
    EXPECT_NEAR(judged->endAngle.value_or(0), c.endAngle.value_or(0), 1e-9);
  }
  EXPECT_FALSE(judgeSideOfBoundary(nullptr, BoundaryChain(), {}));
}
