/*
 * Builds run layouts in two ways, by recognising sketched curves and by generating them from a
 * path, and checks that both agree. Generation takes two steps: the path first gives boundary and
 * riser curves, then a layout is made from these, keeping the places of risers it already has.
 * Other tests validate layouts and ask them for risers beside a place, places between risers, and
 * the outlines of treads. Positions count along the walk, not in storage.
 */
#include <gtest/gtest.h>

#include "Orbisk/CurveLoop.h"
#include "layout/Sketches.h"
#include "layout/StairsRunLayoutInfo.h"

namespace {

StairsRunLayoutInfo layoutOf(Sketch sketch, bool flip = false) {
  StairsRunLayoutInfo layout;
  Recognised result = recognise(sketch, flip);
  EXPECT_EQ(result.err, 0);
  layout.takeOver(std::move(result.run));
  return layout;
}

struct PathCurves {
  Err err = 0;
  OwnerArr<GCurve> boundaries, risers;
};
PathCurves layOut(const GCurve* path, double width, double treadDepth, int riserCount, XYZ normal = zAxis) {
  PathCurves result;
  result.err = StairsRunLayoutInfo().generateRunLayoutCrvs(path, normal, width, treadDepth, riserCount,
                                                           result.boundaries, result.risers);
  return result;
}

// Gives each side a list of one curve. The curves are taken over, so the same ones cannot serve a
// sketch afterwards, and there must be two boundaries to move from.
Err generate(StairsRunLayoutInfo& layout, PathCurves curves) {
  std::array<OwnerArr<GCurve>, 2> sides;
  for (std::size_t side : {0, 1}) sides[side].append(std::move(curves.boundaries[side]));
  return layout.generateRunLayout(sides, curves.risers);
}

// The first segment starts at the left because a valid riser runs from left to right. The position
// must be in range, as the iterator's result is used unchecked.
XYZ leftEnd(const StairsRunLayoutInfo& layout, int position) {
  return layout.getRiserItorAtIdx(position).get()->getCurve(0)->getEnd(0);
}

}  // namespace

TEST(RunLayout, APathGivesTheSameLayoutAsItsSketch) {
  struct {
    const char* name;
    Owner<GCurve> path;
    double width, step;
    int risers;
  } const cases[] = {{"line", line({1, 2, 0}, {5, 5, 0}), 3, 1, 5},
                     {"arc", arc({}, 4, 0.5, 3), 3, 0.25, 9},
                     {"clockwise arc", GArc::create3PntArc({-4, 0, 0}, {0, 4, 0}, {4, 0, 0}), 3, 0.3, 9},
                     {"nearly a full turn", arc({}, 4, 0, 6.28), 3, 0.2, 31}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    PathCurves drawn = layOut(c.path.get(), c.width, c.step, c.risers);
    ASSERT_EQ(drawn.err, 0);
    StairsRunLayoutInfo generated;
    ASSERT_EQ(generate(generated, layOut(c.path.get(), c.width, c.step, c.risers)), 0);
    EXPECT_EQ(generated.validate(), 0);
    EXPECT_TRUE(generated.IsLeadingLeft());
    EXPECT_TRUE(generated.doesLeadingGoUpstairs());

    const StairsRunLayoutInfo recognised = layoutOf({std::move(drawn.boundaries), std::move(drawn.risers)});
    ASSERT_EQ(recognised.numRisers(), c.risers);
    EXPECT_EQ(recognised.getRiserOrder(), generated.getRiserOrder());
    EXPECT_EQ(recognised.IsLeadingLeft(), generated.IsLeadingLeft());
    for (int i = 0; i < c.risers; ++i)
      for (bool left : {true, false}) {
        const auto* a = recognised.getRiserIntInfoPtr(recognised.getRiserItorAtIdx(i), left);
        const auto* b = generated.getRiserIntInfoPtr(generated.getRiserItorAtIdx(i), left);
        EXPECT_EQ(a->boundarySegId, b->boundarySegId);
        EXPECT_NEAR(a->boundaryParam, b->boundaryParam, 1e-9);
      }
    for (int i = 0; i < c.risers; ++i) {
      // Depth is measured in the path's own parameter. For the nearly full turn the last riser is
      // at 30 * 0.2 = 6.0, still below 6.28.
      const XYZ onPath = c.path->evaluate(c.path->getEndParam(0) + i * c.step);
      EXPECT_NEAR(vecDist(leftEnd(generated, i), onPath), c.width / 2, 1e-9);
    }
  }
}

TEST(RunLayout, PathsThatCarryNoRunAreRefused) {
  const Owner<GCurve> path = line({0, 0, 0}, {4, 0, 0}), circle = arc({}, 4, 0, twoPi), tight = arc({}, 1, 0, 2);
  EXPECT_EQ(layOut(path.get(), 3, 1, 4).err, 0);
  // The path must hold one tread per riser: 4 * 1 just fits a length of 4, 4 * 1.000001 does not.
  EXPECT_EQ(layOut(path.get(), 3, 1 + 1e-6, 4).err, ErrCode::badArgument) << "too short";
  EXPECT_EQ(layOut(nullptr, 3, 1, 4).err, ErrCode::badArgument);
  EXPECT_EQ(layOut(path.get(), 0, 1, 4).err, ErrCode::badArgument);
  EXPECT_EQ(layOut(path.get(), 3, -1, 4).err, ErrCode::badArgument);
  EXPECT_EQ(layOut(path.get(), 3, 1, 0).err, ErrCode::badArgument);
  EXPECT_EQ(layOut(path.get(), 3, 1, 4, {}).err, ErrCode::badArgument);
  // The path is long enough, 4 * 0.5 = 2, but half the width, 1.5, exceeds the radius 1.
  EXPECT_NE(layOut(tight.get(), 3, 0.5, 4).err, 0) << "the inner boundary vanishes";
}

TEST(RunLayout, RisersKeepTheirPlacesWhenTheRunIsLaidOutAgain) {
  const Owner<GCurve> path = line({0, 0, 0}, {0, 9, 0});
  Sketch sketch = straightRun();
  // Storage runs against the walk here, so the generation has to fit the new curves into existing
  // places instead of simply numbering them upwards.
  std::ranges::reverse(sketch.risers);
  StairsRunLayoutInfo layout = layoutOf(std::move(sketch));
  EXPECT_EQ(layout.getRiserOrder(), (Arr<int>{3, 2, 1, 0}));

  ASSERT_EQ(generate(layout, layOut(path.get(), 3, 2, 4)), 0);
  EXPECT_EQ(layout.getRiserOrder(), (Arr<int>{3, 2, 1, 0}));
  for (int i = 0; i < 4; ++i) EXPECT_NEAR(leftEnd(layout, i).y, 2 * i, 1e-9);
  EXPECT_EQ(layout.validate(), 0);

  // The count shrinks from 4 to 2 and then grows to 3; the order has to follow without pointing at
  // risers that are gone.
  for (int count : {2, 3}) {
    ASSERT_EQ(generate(layout, layOut(path.get(), 3, 2, count)), 0);
    EXPECT_EQ(layout.numRisers(), count);
    EXPECT_EQ(layout.validate(), 0);
  }
}

TEST(RunLayout, AFailedGenerationChangesNothing) {
  StairsRunLayoutInfo layout = layoutOf(straightRun());
  const Owner<GCurve> path = line({0, 0, 0}, {0, 9, 0});
  PathCurves broken = layOut(path.get(), 3, 1, 5);
  // This riser lies at y = 20, far from a path that ends at y = 9. The layout still having 4
  // risers, not 5, shows that nothing was taken over.
  broken.risers[2] = line({0, 20, 0}, {1, 20, 0});
  EXPECT_EQ(generate(layout, std::move(broken)), 1);
  EXPECT_EQ(layout.numRisers(), 4);
  EXPECT_EQ(layout.validate(), 0);
}

TEST(RunLayout, ValidationFindsWhatDoesNotFit) {
  StairsRunLayoutInfo layout = layoutOf(straightRun());
  EXPECT_EQ(layout.validate(), 0);
  // Turning a riser round leaves it in place but swaps its ends, and that alone makes the layout
  // invalid.
  layout.getRisersFW()[1].flipWithGCurves();
  EXPECT_EQ(layout.validate(), 1) << "a riser from right to left";
  EXPECT_EQ(StairsRunLayoutInfo().validate(), 1);
}

TEST(RunLayout, FlipWalksTheOtherWay) {
  const StairsRunLayoutInfo up = layoutOf(straightRun()), down = layoutOf(straightRun(), true);
  EXPECT_EQ(leftEnd(up, 0), XYZ(0, 0, 0));
  // Walking down, the first riser is the top one and left is the other side, hence x = 3.
  EXPECT_EQ(leftEnd(down, 0), XYZ(3, 3, 0));
  EXPECT_TRUE(up.IsLeadingLeft());
  EXPECT_FALSE(down.IsLeadingLeft());
  EXPECT_EQ(down.validate(), 0);
}

TEST(RunLayoutQueries, IteratorsStayInRange) {
  const StairsRunLayoutInfo layout = layoutOf(straightRun());
  EXPECT_EQ(layout.getRiserItorAtIdx(2).position(), 2);
  EXPECT_TRUE(layout.getRiserItorAtIdx(4).isDone());
  EXPECT_TRUE(layout.getRiserItorAtIdx(-1).isDone());
  EXPECT_TRUE(StairsRunLayoutInfo().getRiserItorAtIdx(0).isDone());

  Owner<CurveLoop> loop;
  // With true the curves come in reverse, starting at the right end (3, 1).
  EXPECT_EQ(layout.getRiserCurvesAt(layout.getRiserItorAtIdx(1), true, loop), 0);
  EXPECT_EQ(loop->first()->getEnd(0), XYZ(3, 1, 0));
  EXPECT_EQ(layout.getRiserCurvesAt(layout.getRiserItorAtIdx(4), false, loop), 1);
}

TEST(RunLayoutQueries, FindsTheRisersBesideAPlace) {
  const StairsRunLayoutInfo layout = layoutOf(arcRun());  // risers every 0.4 from 0, boundary from -0.1
  const struct {
    double param;
    int before, after;
    double ratio;
  } cases[] = {{-0.05, 0, 0, 0.5}, {0.8, 1, 2, 1}, {0.9, 2, 3, 0.25}, {4.6, 11, 12, 0.5}};
  // Before the first riser, both iterators stay on it and the ratio counts from the start of the
  // boundary: 0.05 of 0.1. A place on riser 2 belongs to the tread below it, with ratio 1. For 0.9
  // the ratio is 0.1 / 0.4.
  for (const auto& c : cases) {
    SCOPED_TRACE(c.param);
    StairsRunLayoutInfo::RiserIterator before = layout.begin(), after = before;
    double ratio = -1;
    ASSERT_EQ(layout.findAdjacentRisers(true, 0, c.param, &before, &after, &ratio), 0);
    EXPECT_EQ(before.position(), c.before);
    EXPECT_EQ(after.position(), c.after);
    EXPECT_NEAR(ratio, c.ratio, 1e-6);
  }
}

TEST(RunLayoutQueries, FindsPlacesBetweenRisers) {
  const StairsRunLayoutInfo layout = layoutOf(winderRun());
  int segment = -1;
  double param = 0;
  const auto find = [&](bool left, int first, int second, double proportion) {
    return layout.getPositionBetweenRisers(left, layout.getRiserItorAtIdx(first), layout.getRiserItorAtIdx(second),
                                           proportion, segment, param);
  };
  // From (3, 4.5) round the corner at (3, 6) to (0, 6).
  ASSERT_EQ(find(false, 4, 6, 0.5), 0);
  // The way is 1.5 to the corner and 3 after it. Half of 4.5 is 2.25, so 0.75 remains on segment
  // 1.
  EXPECT_EQ(segment, 1);
  EXPECT_NEAR(param, 0.75, 1e-9);
  ASSERT_EQ(find(false, 4, 6, 0), 0);
  EXPECT_EQ(segment, 0);
  EXPECT_NEAR(param, 4.5, 1e-9);
  EXPECT_EQ(find(false, 4, 6, 1.1), 1);

  // Winders that meet in one point have no length between them.
  for (double proportion : {0., 0.5, 1.}) {
    ASSERT_EQ(find(true, 3, 5, proportion), 0);
    // With no length to share out, the three proportions tried give the place of riser 3.
    EXPECT_EQ(param, layout.getRiserIntInfoPtr(layout.getRiserItorAtIdx(3), true)->boundaryParam);
  }
}

// Also where the boundaries lead down the stairs, as in the mirror image of a sketch.
TEST(RunLayoutQueries, FindsACornerBetweenItsRisers) {
  for (const bool flip : {false, true}) {
    SCOPED_TRACE(flip);
    Sketch sketch = winderRun();
    for (OwnerArr<GCurve>* lines : {&sketch.boundaries, &sketch.risers})
      for (Owner<GCurve>& curve : *lines) {
        const auto mirror = [&](int end) { return XYZ(-curve->getEnd(end).x, curve->getEnd(end).y, 0); };
        if (flip) curve = line(mirror(0), mirror(1));
      }
    const StairsRunLayoutInfo layout = layoutOf(std::move(sketch), flip);
    const bool isLeft = flip;  // the outer side
    EXPECT_EQ(layout.doesBoundaryGoUpstairs(isLeft), !flip);
    StairsRunLayoutInfo::RiserIterator before = layout.begin(), after = before;
    double ratio = -1, param = 0;
    int segment = -1;
    const BoundaryChain& outer = isLeft ? *layout.getLeftBdryPtr() : *layout.getRightBdryPtr();
    const XYZ corner = outer.getCurve(0)->getEnd(1);
    ASSERT_EQ(layout.findAdjacentRisers(isLeft, 0, outer.getEndParam(nullptr, 0, false), &before, &after, &ratio), 0);
    EXPECT_EQ(before.position(), 4);
    EXPECT_EQ(after.position(), 5);
    ASSERT_EQ(layout.getPositionBetweenRisers(isLeft, before, after, ratio, segment, param), 0);
    // Compared as points, because the corner is both the end of segment 0 and the start of segment
    // 1.
    EXPECT_LT(vecDist(outer.getCurve(segment)->evaluate(param), corner), 1e-9);
  }
}

TEST(RunLayoutQueries, CutsTreadsOutOfTheRun) {
  const StairsRunLayoutInfo layout = layoutOf(winderRun());
  const auto at = [&](int position) { return layout.getRiserItorAtIdx(position); };
  // A plain tread has 4 curves. The bent riser 1 adds one to the treads on either side of it.
  // Winders that meet on the inside lose one, but tread 4 gains one again at the outer corner.
  const int curvesOfTread[] = {5, 5, 4, 3, 4, 3, 4, 4};
  for (int i = 0; i < 8; ++i) {
    SCOPED_TRACE(i);
    Owner<CurveLoop> tread;
    ASSERT_EQ(layout.getCurveLoopBetweenRisers(nullptr, at(i), at(i + 1), tread), 0);
    ASSERT_TRUE(tread);
    EXPECT_EQ(tread->numCurves(), curvesOfTread[i]);
    EXPECT_FALSE(tread->isOpen());
    EXPECT_TRUE(tread->isCCW());
  }
  Owner<CurveLoop> left, right;
  // One riser for both ends encloses nothing and is refused.
  EXPECT_EQ(layout.getBdryCrvsBetweenRisers(nullptr, at(2), at(2), left, right), ErrCode::badArgument);
  ASSERT_EQ(layout.getBdryCrvsBetweenRisers(nullptr, at(0), at(2), left, right), 0);
  // Appends to the loops of the call before: right still starts at riser 0, and left now ends at
  // riser 7.
  ASSERT_EQ(layout.getBdryCrvsBetweenRisers(nullptr, at(2), at(7), left, right), 0) << "the loops are extended";
  EXPECT_EQ(left->last()->getEnd(1), XYZ(-1, 3, 0));
  EXPECT_EQ(right->first()->getEnd(0), XYZ(3, 0, 0));
  EXPECT_TRUE(right->isContinuousWithinTolerance());
}

TEST(RunLayoutQueries, OffsetsARiserDownTheRun) {
  const StairsRunLayoutInfo layout = layoutOf(winderRun());
  Owner<CurveLoop> left, right;
  // The bent riser.
  ASSERT_EQ(layout.getBdryCrvsBetweenRiserAndAOffset(nullptr, layout.getRiserItorAtIdx(1), 0.25, left, right), 0);
  ASSERT_EQ(left->numCurves(), 1);
  // The offset goes down the run, so the piece ends at the riser, y = 1, and starts more than 0.2
  // lower on the left.
  EXPECT_LT(left->first()->getEnd(0).y, 0.8);
  EXPECT_NEAR(left->first()->getEnd(1).y, 1, 1e-9);
  EXPECT_NEAR(right->first()->getEnd(1).y, 1, 1e-9);
}
