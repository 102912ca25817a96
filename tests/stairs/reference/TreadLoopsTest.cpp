/*
 * Draws the loop around a single tread and checks its corners, the ids that name its sides, the
 * effect of offsets, and the calls that have to fail. A loop is put together from the two risers
 * and the boundaries between them, and its ids come from a generator or, without one, from side
 * and position. Most tests use a plain layout of four risers or chains made by hand; the last two
 * take the layout from a built stairs, where the tread reaches into a landing. Loops are compared
 * as text.
 */
#include "stairs/component/TreadLoops.h"

#include <gtest/gtest.h>

#include "Orbisk/GeomGenerator.h"
#include "curves/StairsGapTagHelper.h"
#include "fixtures/Loops.h"
#include "layout/Layouts.h"
#include "stairs/reference/ReferenceFixture.h"
#include "sweep/tread/StairsLoopParts.h"

using namespace StairsRailingGRepConstructionUtils;

namespace {
std::string idsOf(const CurveLoop& loop) {
  std::string text;
  for (const auto& curve : loop.getCurveArray()) text += (text.empty() ? "" : " ") + std::to_string(curve->getId());
  return text;
}

TEST(TreadLoops, RunAroundTheTreadAndNameItsSides) {
  const OpenLayout layout = fourRisers();
  CurveLoop loop;
  ASSERT_EQ(makeComponentTreadLoop(&loop, layout, layout.getRiserItorAtIdx(1), layout.getRiserItorAtIdx(2)),
            ErrCode::ok);
  EXPECT_EQ(show(loop), "(0,4,0)-(0,3,0)-(4,3,0)-(4,3.5,0)-(4,4,0)-(0,4,0)");
  // Without a generator the id is the side, 0 left, 1 front, 2 right and 3 back, plus 10 for each
  // earlier curve of that side. The right boundary is divided at y 3.5, so its second curve is 12.
  EXPECT_EQ(idsOf(loop), "0 1 2 12 3");
  EXPECT_FALSE(loop.isOpen());
  EXPECT_TRUE(loop.isCCW());
}

TEST(TreadLoops, FollowTheirOffsets) {
  const OpenLayout layout = fourRisers();
  const auto outline = [&](double front, double back, double left, double right) {
    CurveLoop loop;
    LocalGeomGenerator generator;
    const StairsGapTagHelper gaps(generator);
    EXPECT_EQ(
        makeComponentTreadLoopFromLayout(&generator, 16, &loop, layout, layout.getRiserItorAtIdx(1),
                                         layout.getRiserItorAtIdx(2), front, back, &gaps, nullptr, left, right, true),
        ErrCode::ok);
    // Moving a side must not cost a curve its history, from which the side is read.
    for (const auto& curve : loop.getCurveArray())
      EXPECT_NE(getStairsLoopCurveType(&generator, curve->getId()), StairsLoopCurveType::None);
    return show(loop);
  };
  EXPECT_EQ(outline(0, 0, 0, 0), "(0,4,0)-(0,3,0)-(4,3,0)-(4,3.5,0)-(4,4,0)-(0,4,0)");
  // Positive offsets push a side outwards: 0.5 takes the front from y 3 to 2.5, and below 0.25
  // takes the back from y 4 to 4.25. The corner at y 3.5 follows only the side offset, to x 6.
  EXPECT_EQ(outline(0.5, 0, 0, 0), "(0,4,0)-(0,2.5,0)-(4,2.5,0)-(4,3.5,0)-(4,4,0)-(0,4,0)");
  EXPECT_EQ(outline(0, 0.25, 0, 0), "(0,4.25,0)-(0,3,0)-(4,3,0)-(4,3.5,0)-(4,4.25,0)-(0,4.25,0)");
  EXPECT_EQ(outline(0, 0, 1, 2), "(-1,4,0)-(-1,3,0)-(6,3,0)-(6,3.5,0)-(6,4,0)-(-1,4,0)");
}

TEST(TreadLoops, KeepTheirIdsFromOneTimeToTheNext) {
  const OpenLayout layout = fourRisers();
  // Shared by all calls below, because it is the generator that remembers which id belongs to
  // which history.
  LocalGeomGenerator generator;
  const auto make = [&](int front) {
    CurveLoop loop;
    makeComponentTreadLoopFromLayout(&generator, 16, &loop, layout, layout.getRiserItorAtIdx(front),
                                     layout.getRiserItorAtIdx(front + 1), 0, 0, nullptr, nullptr, 0, 0, false);
    return idsOf(loop);
  };
  const std::string first = make(0), second = make(1);
  EXPECT_NE(first, second);
  // Asked for in the opposite order, so ids handed out merely by counting calls would not match.
  EXPECT_EQ(make(1), second);
  EXPECT_EQ(make(0), first);
}

TEST(TreadLoops, MissingDataIsAFailure) {
  OpenLayout layout = fourRisers();
  CurveLoop loop;
  takeWarnings();
  // Four risers have the indices 0 to 3, so there is no riser 4 to close this tread at the back.
  EXPECT_EQ(makeComponentTreadLoop(&loop, layout, layout.getRiserItorAtIdx(3), layout.getRiserItorAtIdx(4)),
            ErrCode::failed);
  EXPECT_EQ(takeWarnings(), std::vector<std::string>{"Can not find intersection information."});
  layout.getBdriesFW().clear();
  EXPECT_EQ(makeComponentTreadLoop(&loop, layout, layout.begin(), layout.last()), ErrCode::failed);
  EXPECT_EQ(addBoundaryChainToLoop(nullptr, &loop, nullptr, 0, true, false, 0), ErrCode::badArgument);
  EXPECT_EQ(addBoundaryChainPartToLoop(nullptr, &loop, nullptr, 0, true, 0, 0, 0, 0, 0), ErrCode::badArgument);
  // The same loop went through all the calls above, and none of them may leave a curve in it.
  EXPECT_TRUE(loop.isEmpty());
}

TEST(TreadLoops, ExtensionsLieBeforeOrAfterTheirBoundary) {
  const auto boundary = chainOf<BoundaryChain>({{0, 0, 0}, {0, 2, 0}, {0, 5, 0}});
  const CurveLoop above = polyline({{0, 6, 9}, {0, 5, 9}}), upwards = polyline({{0, 5, 9}, {0, 6, 9}});
  CurveLoop left, right;
  // The part is given by two pairs of curve index and distance along that curve: 1, 3 is y 2 + 3 =
  // 5 and 0, 1 is y 1. The left side runs downwards, so its extension comes first; the right side
  // runs upwards, so there it comes last.
  addBoundaryChainPartToLoop(&boundary, &left, nullptr, 0, true, 1, 3, 0, 1, 0, -1, &above);
  addBoundaryChainPartToLoop(&boundary, &right, nullptr, 0, false, 0, 1, 1, 3, 0, -1, &upwards);
  EXPECT_EQ(show(left), "(0,6,0)-(0,5,0)-(0,2,0)-(0,1,0)");
  // Numbering follows the finished loop, so the extension takes the first number here and the last
  // one on the right.
  EXPECT_EQ(idsOf(left), "0 10 20");
  EXPECT_EQ(show(right), "(0,1,0)-(0,2,0)-(0,5,0)-(0,6,0)");
  EXPECT_EQ(idsOf(right), "2 12 22");
}

TEST(TreadLoops, RisersOfSeveralCurvesAreNamedByTheirOrderAlsoWhenReversed) {
  const auto riser = chainOf<RiserChain>({{0, 3, 0}, {2, 4, 0}, {4, 3, 0}});
  CurveLoop front, back;
  addBoundaryChainToLoop(&riser, &front, nullptr, 0, true, false, 0);
  addBoundaryChainToLoop(&riser, &back, nullptr, 0, false, true, 0);
  EXPECT_EQ(idsOf(front), "1 11");
  // Walked backwards, the second curve comes first but keeps the number of its place in the riser,
  // 13.
  EXPECT_EQ(idsOf(back), "13 3");
  EXPECT_EQ(show(back), "(4,3,0)-(2,4,0)-(0,3,0)");
}

TEST(TreadLoops, ASideThatCannotBeOffsetIsAFailure) {
  RiserChain riser;
  // Moving an arc of radius 1 inwards by 1 leaves no curve, and that has to be reported.
  riser.acquireToBack(levelArc({}, 1, 0, pi), 1, -1, false, false);
  CurveLoop loop;
  EXPECT_EQ(addBoundaryChainToLoop(&riser, &loop, nullptr, 0, true, false, -1), ErrCode::failed);
}

// The last tread of a run reaches half a foot into the landing above.
TEST_F(ReferenceTest, TreadsReachIntoTheLandingAlsoOnAMirroredRun) {
  build(Shape::Straight);
  LocalGeomGenerator generator;
  const auto makeLastTread = [&] {
    // Read inside the lambda, so that the second call sees the layout as it is after flipMirror.
    const StairsRunLayoutInfo& layout = run(0).getCompatibleCrvInfo();
    CurveLoop loop;
    EXPECT_EQ(makeComponentTreadLoopFromLayout(&generator, 16, &loop, layout, layout.getRiserItorAtIdx(6),
                                               layout.getRiserItorAtIdx(7), 0, 0.5, nullptr, &run(0), 0, 0, true),
              ErrCode::ok);
    return loop;
  };
  const auto sideOf = [&](const CurveLoop& loop) { return getStairsLoopCurveType(&generator, loop.first()->getId()); };
  const CurveLoop plain = makeLastTread();
  EXPECT_EQ(show(plain), "(7.5,1.5,0)-(7,1.5,0)-(6,1.5,0)-(6,-1.5,0)-(7,-1.5,0)-(7.5,-1.5,0)-(7.5,1.5,0)");
  EXPECT_EQ(sideOf(plain), StairsLoopCurveType::Left);
  edit([&] {
    run(0).flipMirror();
    const CurveLoop mirrored = makeLastTread();
    EXPECT_EQ(show(mirrored), show(plain));
    // The first curve still lies at y 1.5, but mirroring changes the name of that side from left
    // to right.
    EXPECT_EQ(sideOf(mirrored), StairsLoopCurveType::Right);
  });
}

// The landing is drawn a hair aside of the flight.
TEST_F(ReferenceTest, TreadsFollowALandingThatFlares) {
  build(Shape::OneRun);
  const double top = run(0).getTopElevation();
  const CurveLoop outline =
      closedPolyline({{7, -1.499, top}, {8, -3, top}, {9, -1.5, top}, {9, 1.5, top}, {8, 3, top}, {7, 1.501, top}});
  edit([&] { StairsLanding::createSketchedLanding(document.get(), stairsId, &outline, top); });
  const StairsRunLayoutInfo& layout = run(0).getCompatibleCrvInfo();
  CurveLoop loop;
  ASSERT_EQ(makeComponentTreadLoopFromLayout(nullptr, 16, &loop, layout, layout.getRiserItorAtIdx(6),
                                             layout.getRiserItorAtIdx(7), 0, 0.5, nullptr, &run(0), 0, 0, true),
            ErrCode::ok);
  // The last curve is the back edge, at x 7 + 0.5. That is halfway along the slanting sides of the
  // landing, which go from about y 1.5 to 3, so the ends lie near 2.25 and not at the run's own
  // 1.5.
  for (const XYZ& corner : loop.last()->getEnds()) EXPECT_NEAR(std::abs(corner.y), 2.25, 0.01) << show(loop);
}
}  // namespace
