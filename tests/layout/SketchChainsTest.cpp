/*
 * Joins loose sketch curves into chains, first the two boundaries, then the risers, whose joining
 * needs the boundary chains, and compares points, ids and failures. The helpers return error,
 * failure id and chains together. In the sketches a curve's id is 100 plus its place, so a list of
 * ids shows which curves a chain took and in what order. The last test edits a single chain
 * directly by adding curves, flipping and merging.
 */
#include "layout/SketchChains.h"

#include <gtest/gtest.h>

#include "fixtures/Records.h"
#include "layout/Sketches.h"

namespace {

struct Boundaries {
  Err err;
  FailureDefinitionId failure;
  Arr<BoundaryChain> chains;
};
Boundaries joinBoundaries(const OwnerArr<GCurve>& sketch, bool flip = false) {
  Boundaries result;
  result.err = connectBoundaryCurves(sketched(sketch), true, flip, result.chains, &result.failure);
  return result;
}

struct Risers {
  Err err;
  FailureDefinitionId failure;
  Arr<RiserChain> chains;
};
// Between boundaries at x = 0 and x = 3.
Risers joinRisers(const OwnerArr<GCurve>& sketch, bool autoJoin = true) {
  const Boundaries boundaries = joinBoundaries(curves(line({0, -5, 0}, {0, 9, 0}), line({3, -5, 0}, {3, 9, 0})));
  Risers result;
  result.err = connectRiserCurves(sketched(sketch), autoJoin, boundaries.chains, result.chains, &result.failure);
  return result;
}

// Checks both ends of every segment, so a gap or a curve that runs against its chain is found too.
void expectChain(const CurveChain& chain, std::vector<XYZ> points) {
  ASSERT_EQ(chain.numSegments(), static_cast<int>(points.size()) - 1);
  for (int i = 0; i < chain.numSegments(); ++i)
    for (int end : {0, 1})
      EXPECT_LT(vecDist(chain.getCurve(i)->getEnd(end), points[static_cast<std::size_t>(i + end)]), 1e-9)
          << "segment " << i << ", end " << end;
}

std::vector<std::int64_t> sketchLines(const CurveChain& chain) {
  std::vector<std::int64_t> ids;
  for (const auto& [segment, data] : chain.curveElems) ids.push_back(data.curveElemId());
  return ids;
}

}  // namespace

TEST(SketchChains, BoundariesRunAsTheirFirstCurveWasDrawn) {
  // The second curve stands before the first one and was drawn the other way.
  const OwnerArr<GCurve> sketch =
      curves(line({0, 2, 0}, {0, 5, 0}), line({3, 0, 0}, {3, 5, 0}), nullptr, line({0, 2, 0}, {0, 0, 0}));
  const Boundaries drawn = joinBoundaries(sketch);
  ASSERT_EQ(drawn.err, 0);
  // Curve 103 runs as drawn and curve 100 is turned round. The null at place 2 is passed over but
  // still counts for the ids.
  expectChain(drawn.chains[0], {{0, 5, 0}, {0, 2, 0}, {0, 0, 0}});
  EXPECT_EQ(sketchLines(drawn.chains[0]), (std::vector<std::int64_t>{100, 103}));
  expectChain(drawn.chains[1], {{3, 0, 0}, {3, 5, 0}});
  expectChain(joinBoundaries(sketch, true).chains[1], {{3, 5, 0}, {3, 0, 0}});
}

TEST(SketchChains, BoundariesThatAreNotTwoOpenChainsAreRefused) {
  const auto failureOf = [](OwnerArr<GCurve> sketch) {
    const Boundaries result = joinBoundaries(sketch);
    EXPECT_NE(result.err, 0);
    return result.failure;
  };
  EXPECT_EQ(failureOf({}), SketchFailures::StairNotEnoughBoundaryCurvesError);
  EXPECT_EQ(failureOf(curves(line({0, 0, 0}, {0, 3, 0}), line({0, 3, 0}, {3, 3, 0}))),
            SketchFailures::StairOnlyOneConnectedBoundaryError);
  EXPECT_EQ(failureOf(curves(line({0, 0, 0}, {0, 3, 0}), line({1, 0, 0}, {1, 3, 0}), line({2, 0, 0}, {2, 3, 0}))),
            SketchFailures::StairTooManyConnectedBoundariesError);
  // The two half circles close into a ring; the line alone would be a proper boundary.
  EXPECT_EQ(failureOf(curves(arc({}, 1, 0, pi), arc({}, 1, pi, twoPi), line({2, 0, 0}, {2, 3, 0}))),
            SketchFailures::StairClosedBoundariesError);
  EXPECT_EQ(failureOf(curves(line({0, 0, 0}, {0, 0.001, 0}), line({1, 0, 0}, {1, 3, 0}))), CurveFailures::TooShort);
}

// The ends lie apart by less than the vertex tolerance, on one line, where nothing can be moved to a meeting.
TEST(SketchChains, NoSegmentIsLostInATinyGap) {
  const Boundaries result =
      joinBoundaries(curves(line({0, 0, 0}, {0, 2, 0}), line({0, 2.0003, 0}, {0, 5, 0}), line({3, 0, 0}, {3, 5, 0})));
  ASSERT_EQ(result.err, 0);
  // The gap of 0.0003 is closed by joining the two curves, not by dropping one.
  EXPECT_EQ(result.chains[0].numSegments(), 2);
}

TEST(SketchChains, RisersAreJoinedEndToEnd) {
  const Risers result =
      joinRisers(curves(line({0, 0, 0}, {3, 0, 0}), line({2, 3, 0}, {1, 2, 0}),  // the middle of a bent riser
                        line({0, 4, 0}, {1.5, 4, 0}), line({0, 2, 0}, {1, 2, 0}), line({3, 4, 0}, {1.5, 4, 0}),
                        line({3, 3, 0}, {2, 3, 0})));
  ASSERT_EQ(result.err, 0);
  ASSERT_EQ(result.chains.count(), 3);
  expectChain(result.chains[0], {{0, 0, 0}, {3, 0, 0}});
  // Curves 5 and 1 run as drawn and curve 3 is turned round; the joining goes by shared ends, not
  // by the order in the sketch.
  expectChain(result.chains[1], {{3, 3, 0}, {2, 3, 0}, {1, 2, 0}, {0, 2, 0}});
  EXPECT_EQ(sketchLines(result.chains[1]), (std::vector<std::int64_t>{105, 101, 103}));
  // The auxiliary index is the place in the sketch, here 5 for the first segment.
  EXPECT_EQ(result.chains[1].curveElems.getCurveData(0)->auxIdx(), 5);
  expectChain(result.chains[2], {{0, 4, 0}, {1.5, 4, 0}, {3, 4, 0}});
}

TEST(SketchChains, RisersMayShareBothEndsOnTheBoundaries) {
  const auto bow = [](double x) { return GArc::create3PntArc({x, 0, 0}, {1.5, 0.8, 0}, {3, 0, 0}); };
  // Both risers start at (0, 0) and end at (3, 0), but meeting on the boundaries keeps them apart.
  // Begun at x = 0.5, they meet inside the run and are refused.
  EXPECT_EQ(joinRisers(curves(line({0, 0, 0}, {3, 0, 0}), bow(0))).chains.count(), 2);
  EXPECT_EQ(joinRisers(curves(line({0.5, 0, 0}, {3, 0, 0}), bow(0.5))).failure,
            AscendraFailures::StairsCrossingRisersDisallowedFailure);
}

TEST(SketchChains, RisersThatMeetWronglyAreRefused) {
  EXPECT_EQ(joinRisers(curves(line({0, 0, 0}, {3, 0, 0}))).failure, SketchFailures::StairNotEnoughRiserCurvesError);
  EXPECT_EQ(joinRisers(curves(line({0, 0, 0}, {3, 1, 0}), line({0, 1, 0}, {3, 0, 0}))).failure,
            AscendraFailures::StairsCrossingRisersDisallowedFailure);
  const XYZ inside{1, 1, 0}, onBoundary{0, 1, 0};
  const auto star = [](XYZ centre) {
    return curves(line(centre, {3, 0, 0}), line(centre, {3, 1, 0}), line(centre, {3, 2, 0}));
  };
  EXPECT_EQ(joinRisers(star(inside)).failure, SketchFailures::StairNotEnoughRiserCurvesError);
  // On a boundary two of the three curves join into one chain, whereas the same star inside the
  // run is refused.
  const Risers fan = joinRisers(star(onBoundary));
  EXPECT_EQ(fan.err, 0);
  EXPECT_EQ(fan.chains.count(), 2) << "the third curve stays alone";
}

TEST(SketchChains, AutoJoinTrimsOvershootsOfRisers) {
  const auto overshoot = [] { return curves(line({0, 0, 0}, {1.002, 0, 0}), line({1, -0.002, 0}, {1, 3, 0})); };
  // Each curve runs 0.002 past the crossing at (1, 0). Joining cuts these stubs off; without it
  // they count as a crossing.
  EXPECT_EQ(joinRisers(overshoot()).chains.count(), 1);
  EXPECT_EQ(joinRisers(overshoot(), false).failure, AscendraFailures::StairsCrossingRisersDisallowedFailure);
}

TEST(SketchChains, AClosedRiserStartsOnABoundary) {
  // The sketch begins at (1, 0), inside the run; the chain is shifted round to begin at (0, 1), on
  // the wall x = 0. As a loop it names that point first and last.
  const Risers square = joinRisers(curves(line({1, 0, 0}, {1, 1, 0}), line({1, 1, 0}, {0, 1, 0}),
                                          line({0, 1, 0}, {0, 0, 0}), line({0, 0, 0}, {1, 0, 0})));
  ASSERT_EQ(square.chains.count(), 1);
  EXPECT_TRUE(square.chains[0].isLoop());
  expectChain(square.chains[0], {{0, 1, 0}, {0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}});
}

TEST(CurveChainEditing, KeepsSegmentsInOrder) {
  CurveChain chain = chainOf<CurveChain>({{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {3, 0, 0}});
  chain.acquireToBack(line({7, 0, 0}, {8, 0, 0}), 9, -1, false, true);
  EXPECT_EQ(chain.numSegments(), 3) << "a curve that does not fit is refused";
  // The line is drawn away from the chain's start and has to be turned to lead into it.
  chain.acquireAsHead(line({0, 0, 0}, {0, 1, 0}), 4, -1, true, true);
  EXPECT_EQ(sketchLines(chain), (std::vector<std::int64_t>{4, 10, 11, 12}));

  // Reverses the order of the segments and the direction of each curve, so the new head becomes
  // the tail.
  chain.flipWithGCurves();
  expectChain(chain, {{3, 0, 0}, {2, 0, 0}, {1, 0, 0}, {0, 0, 0}, {0, 1, 0}});

  CurveChain front = chainOf<CurveChain>({{5, 0, 0}, {4, 0, 0}, {3, 0, 0}}),
             back = chainOf<CurveChain>({{0, 1, 0}, {0, 2, 0}, {0, 3, 0}});
  // True puts the other chain in front, false behind. Merging takes its segments, so a second
  // merge finds it empty.
  EXPECT_EQ(chain.merge(nullptr, front, true), RiserMergeResult::Merged);
  EXPECT_EQ(chain.merge(nullptr, back, false), RiserMergeResult::Merged);
  expectChain(chain,
              {{5, 0, 0}, {4, 0, 0}, {3, 0, 0}, {2, 0, 0}, {1, 0, 0}, {0, 0, 0}, {0, 1, 0}, {0, 2, 0}, {0, 3, 0}});
  EXPECT_EQ(chain.merge(nullptr, front, true), RiserMergeResult::OtherEmpty);
  EXPECT_EQ(chain.merge(nullptr, chain, true), RiserMergeResult::SameChain);
}
