/*
 * Checks three ways of crossing risers with the outlines around them. intersectRiserWithBoundaries
 * finds curve and parameters on both sides for a riser in place; findBackShiftedRiserIntersection
 * follows one boundary from a known position to a riser moved along it;
 * findRiserIntersectionsWithLoop looks for the lowest crossing with a closed profile. Parameters
 * are lengths from the start on straight curves and angles on arcs, and the expected numbers rely
 * on that.
 */
#include "stairs/component/RiserMeetings.h"

#include <gtest/gtest.h>

#include "fixtures/Loops.h"
#include "fixtures/Records.h"

using namespace StairsRailingGRepConstructionUtils;

namespace {
Arr<BdryCurveInfo> boundaryOf(const CurveLoop& loop) {
  Arr<BdryCurveInfo> boundary(loop.getCurveArray().size());
  for (std::size_t i = 0; i < boundary.size(); ++i) boundary[i].setCurve(*loop.getCurve(static_cast<int>(i)));
  return boundary;
}

// Keeps its results between calls; -1 stands for what no call has written yet.
struct Meeting {
  int left = -1, right = -1;
  double leftOnRiser = -1, rightOnRiser = -1, onLeft = -1, onRight = -1;
  Err find(const GCurve* riser, const Arr<BdryCurveInfo>& l, const Arr<BdryCurveInfo>& r, bool bounded = true,
           bool extend = false) {
    return intersectRiserWithBoundaries(riser, l, r, &left, &right, &leftOnRiser, &rightOnRiser, &onLeft, &onRight,
                                        bounded, extend);
  }
};

TEST(RiserMeetings, LieOnBothBoundaries) {
  const Arr<BdryCurveInfo> left = boundaryOf(polyline({{0, 0, 0}, {0, 2, 0}, {0, 5, 0}})),
                           right = boundaryOf(polyline({{4, 0, 0}, {4, 5, 0}}));
  const GLine riser({-1, 3, 0}, {5, 3, 0}), shortRiser({1, 3, 0}, {3, 3, 0});
  Meeting meeting;
  ASSERT_EQ(meeting.find(&riser, left, right), ErrCode::ok);
  // At y = 3 the left boundary is in its second curve, which starts at 2, hence 1 along it. The
  // riser starts at x = -1 and so meets x = 0 and x = 4 at 1 and 5.
  EXPECT_EQ(meeting.left, 1);
  EXPECT_EQ(meeting.right, 0);
  EXPECT_DOUBLE_EQ(meeting.leftOnRiser, 1);
  EXPECT_DOUBLE_EQ(meeting.rightOnRiser, 5);
  EXPECT_DOUBLE_EQ(meeting.onLeft, 1);
  EXPECT_DOUBLE_EQ(meeting.onRight, 3);

  EXPECT_EQ(Meeting().find(&shortRiser, left, right), ErrCode::failed);
  // Unbounded, the riser is prolonged: from its start at x = 1 it is -1 to the left side. The
  // meeting still holds 1 from before, so this -1 is a result and not the initial value.
  ASSERT_EQ(meeting.find(&shortRiser, left, right, false), ErrCode::ok);
  EXPECT_DOUBLE_EQ(meeting.leftOnRiser, -1);
}

TEST(RiserMeetings, OneSideWithoutAnyIsAFailure) {
  const Arr<BdryCurveInfo> left = boundaryOf(polyline({{0, 0, 0}, {0, 5, 0}}));
  const GLine riser({-1, 3, 0}, {5, 3, 0});
  Meeting meeting;
  EXPECT_EQ(meeting.find(&riser, left, {}), ErrCode::failed);
  // The left side is met, but its index is not written when the right one fails.
  EXPECT_EQ(meeting.left, -1);
  double onRiser = 0;
  EXPECT_EQ(intersectRiserWithBoundaries(&riser, left, {}, nullptr, nullptr, &onRiser, nullptr, nullptr, nullptr, true,
                                         false),
            ErrCode::ok)
      << "the right side was not asked for";
}

TEST(RiserMeetings, AMissingRiserIsAFailureWithAWarning) {
  const Arr<BdryCurveInfo> boundary = boundaryOf(polyline({{0, 0, 0}, {0, 5, 0}}));
  // Empties the list, so that only the warning of the next call is compared.
  takeWarnings();
  EXPECT_EQ(Meeting().find(nullptr, boundary, boundary), ErrCode::failed);
  EXPECT_EQ(takeWarnings(), std::vector<std::string>{"No riser curve."});
}

TEST(RiserMeetings, TheOneNearestToAnEndCounts) {
  // The boundary crosses the riser at 2, at 5 and at 7 of 10.
  const Arr<BdryCurveInfo> zigzag =
      boundaryOf(polyline({{2, -1, 0}, {2, 1, 0}, {5, 1, 0}, {5, -1, 0}, {7, -1, 0}, {7, 1, 0}}));
  const GLine riser({0, 0, 0}, {10, 0, 0});
  Meeting meeting;
  ASSERT_EQ(meeting.find(&riser, zigzag, zigzag), ErrCode::ok);
  // The crossings are 2, 5 and 3 away from the nearer end of the riser, so the one at 2, on the
  // first curve, wins.
  EXPECT_EQ(meeting.left, 0);

  int end = -1;
  const Owner<GArc> circle = levelArc({0, 0, 0}, 2, 0, twoPi);
  EXPECT_NEAR(distanceToNearestEndParam(*circle, twoPi - 0.01, end), 0.01, 1e-9);
  EXPECT_EQ(end, 0) << "both ends are equally near";
  EXPECT_DOUBLE_EQ(distanceToNearestEndParam(riser, 8, end), 2);
  EXPECT_EQ(end, 1);
}

// Whether it ends before its boundaries or beyond them.
TEST(RiserMeetings, LieNextToTheEndsOfARoundRiser) {
  const double first = 0.7, last = 2.3, radius = 2;
  // A radial line from 1 to 3, which crosses the riser's circle of radius 2 at the given angle.
  const auto boundaryAt = [&](double angle) {
    const XYZ outwards(std::cos(angle), std::sin(angle), 0);
    return boundaryOf(polyline({outwards, outwards * 3}));
  };
  // With -0.1 the arc is too short and is met only because it is not bounded; 1e-12 puts its ends
  // almost exactly on the boundaries.
  for (const double beyond : {-0.1, 1e-12, 0.1}) {
    const Owner<GArc> riser = levelArc({}, radius, first - beyond, last + beyond);
    Meeting meeting;
    ASSERT_EQ(meeting.find(riser.get(), boundaryAt(first), boundaryAt(last), false), ErrCode::ok);
    EXPECT_NEAR(meeting.leftOnRiser, first, 1e-9);
    EXPECT_NEAR(meeting.rightOnRiser, last, 1e-9);
  }
}

TEST(RiserMeetings, FollowARiserThatMovesUpTheRun) {
  const auto upwards = chainOf<BoundaryChain>({{0, 0, 0}, {0, 2, 0}, {0, 5, 0}, {0, 7, 0}});
  const auto downwards = chainOf<BoundaryChain>({{0, 7, 0}, {0, 5, 0}, {0, 2, 0}, {0, 0, 0}});
  // Behind their corner they are all but parallel to the riser, which meets the one far off and the other one not.
  const auto turning = chainOf<BoundaryChain>({{0, 0, 0}, {0, 2, 0}, {-6, 2.6, 0}}),
             turningLess = chainOf<BoundaryChain>({{0, 0, 0}, {0, 2, 0}, {-4, 2.4, 0}}),
             aslant = chainOf<BoundaryChain>({{0, 0, 0}, {0, 2, 0}, {-6, 3, 0}});
  const auto roundPost = chainOf<BoundaryChain>({{0, 0, 0}, {0, 2, 0}, {-1, 2, 0}, {-1, 0, 0}, {0, 0, 0}, {0, 1, 0}});
  // The boundary goes round a post 0.3 wide that starts at y = 2.1. A riser moved to 2.5 lies past
  // a post that ends at 2.3 and meets the boundary 0.2 behind it, but cuts the outer side of one
  // that ends at 2.8, 0.4 along that side.
  const auto aroundPost = [](double end) {
    return chainOf<BoundaryChain>({{0, 0, 0}, {0, 2.1, 0}, {0.3, 2.1, 0}, {0.3, end, 0}, {0, end, 0}, {0, 5, 0}});
  };
  const auto thinPost = aroundPost(2.3), thickPost = aroundPost(2.8);
  // Where the corner, moved up by 0.5, falls at a right angle onto a curve that rises 1 in 10:
  // about 0.05 along it. That is the place left when no meeting is found there.
  const double beside = 0.5 * std::sin(std::atan(0.1));
  const struct {
    const BoundaryChain& boundary;
    bool goesUpstairs;
    double riserY;
    ChainPosition from, to;
    bool found;
  } cases[] = {
      {upwards, true, 3, {1, 1}, {1, 1.5}, true},
      {upwards, true, 2, {0, 2}, {1, 0.5}, true},
      {upwards, true, 2, {1, 0}, {1, 0.5}, true},
      {upwards, true, 7, {2, 2}, {2, 2}, false},  // past the end of the boundary
      {downwards, false, 2, {2, 0}, {1, 2.5}, true},
      {downwards, false, 2, {1, 3}, {1, 2.5}, true},
      {downwards, false, 7, {0, 0}, {0, 0}, false},
      {turning, true, 2, {0, 2}, {1, beside}, false},
      {turningLess, true, 2, {0, 2}, {1, beside}, false},
      {aslant, true, 2, {0, 2}, {1, std::hypot(3, 0.5)}, true},  // as the sides of a winder at its slender treads
      {roundPost, true, 2, {0, 2}, {1, 0}, false},               // not at its end, a turn later
      {thinPost, true, 2, {0, 2}, {4, 0.2}, true},
      {thickPost, true, 2, {0, 2}, {2, 0.4}, true},
  };
  // The riser moves 0.5 up the run. From 1 on the second upward curve, y = 3, that leads to 1.5;
  // the downward boundary is followed against its direction, so y = 2.5 is 2.5 along the curve
  // that starts at 5.
  for (const auto& c : cases) {
    const auto riser = chainOf<RiserChain>({{0, c.riserY, 0}, {4, c.riserY, 0}});
    ChainPosition place = c.from;
    // Starts as the opposite of what is expected, so the call has to write it.
    bool found = !c.found;
    EXPECT_EQ(findBackShiftedRiserIntersection(&riser, &place.segId, &place.param, -0.5, true, &c.boundary,
                                               c.goesUpstairs, nullptr, found),
              ErrCode::ok);
    EXPECT_EQ(found, c.found);
    EXPECT_EQ(place.segId, c.to.segId) << c.riserY;
    EXPECT_NEAR(place.param, c.to.param, 1e-9) << c.riserY;
  }
}

TEST(RiserMeetings, MovedRisersNeedTheirArguments) {
  const auto boundary = chainOf<BoundaryChain>({{0, 0, 0}, {0, 2, 0}});
  const auto riser = chainOf<RiserChain>({{0, 1, 0}, {4, 1, 0}});
  int index = 0;
  double param = 1;
  bool found = true;
  takeWarnings();
  const auto find = [&](const RiserChain* r, int* i, double* p, double shift, const BoundaryChain* b) {
    return findBackShiftedRiserIntersection(r, i, p, shift, true, b, true, nullptr, found);
  };
  // A shift of 0 is refused just like a null riser, boundary or position.
  EXPECT_EQ(find(&riser, &index, &param, 0, &boundary), ErrCode::badArgument);
  EXPECT_EQ(find(&riser, nullptr, &param, -1, &boundary), ErrCode::badArgument);
  EXPECT_EQ(find(&riser, &index, nullptr, -1, &boundary), ErrCode::badArgument);
  EXPECT_EQ(find(nullptr, &index, &param, -1, &boundary), ErrCode::badArgument);
  EXPECT_EQ(find(&riser, &index, &param, -1, nullptr), ErrCode::badArgument);
  EXPECT_FALSE(found);
  EXPECT_EQ(takeWarnings().size(), 5u);
}

TEST(RiserMeetings, TheLowestPointOfALoopOnALine) {
  const CurveLoop profile = closedPolyline({{1, 0, 0}, {3, 0, 0}, {3, 4, 0}, {1, 4, 0}});
  const auto find = [&](const XYZ& from, const XYZ& to, const XYZ& initial, const XYZ& limit, bool byX) {
    XYZ result;
    findRiserIntersectionsWithLoop(profile, from, to, initial, limit, result, byX);
    return show(result);
  };
  // The line crosses the sides at x = 1 and x = 3, and the smaller x wins because byX is set;
  // without it the smaller y does. If no crossing lies below the limit, the initial point remains
  // the result.
  EXPECT_EQ(find({0, 2, 0}, {5, 2, 0}, {9, 9, 0}, {9, 9, 0}, true), "(1,2,0)");
  EXPECT_EQ(find({0, 2, 0}, {5, 2, 0}, {0, 9, 0}, {0, 0, 0}, true), "(0,9,0)") << "nothing lies before the limit";
  EXPECT_EQ(find({2, -1, 0}, {2, 5, 0}, {9, 9, 0}, {9, 9, 0}, false), "(2,0,0)");
  EXPECT_EQ(find({1, -1, 0}, {1, 5, 0}, {9, 9, 0}, {9, 9, 0}, false), "(1,0,0)") << "along a side";
}
}  // namespace
