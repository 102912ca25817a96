/*
 * Checks the path a user sketches along a run. The helper recognises the plain straight run, with
 * risers at y = 0, 1, 2 and 3, and hands its risers in walking order to the check together with
 * the path. The tests then look at the validity, the direction, the joined segments and the named
 * failure.
 */
#include "layout/StairsPathCheck.h"

#include <gtest/gtest.h>

#include "layout/Sketches.h"

namespace {

// Both flags start as true, so a false one shows that the call has written it.
struct PathResult {
  Err err = 0;
  bool isValid = true, isReversed = true;
  FailureDefinitionId failure;
  OwnerArr<GCurve> segments;
};
PathResult check(const OwnerArr<GCurve>& path, bool withRisers = true) {
  const Recognised run = recognise(straightRun());
  const Arr<RiserChain> noRisers;
  const Arr<int> noOrder;
  // The path keeps its curves; the call gets only pointers to them.
  Arr<const GCurve*> borrowed;
  for (const Owner<GCurve>& curve : path) borrowed.append(curve.get());
  PathResult result;
  result.err =
      checkSketchedRunPath(borrowed,
                           withRisers ? SortedArrayConstIterator<RiserChain>(&run.run.risers, &run.run.walk.order[0])
                                      : SortedArrayConstIterator<RiserChain>(&noRisers, &noOrder),
                           result.segments, &result.isValid, &result.failure, &result.isReversed);
  return result;
}

}  // namespace

TEST(StairsPathCheck, APathGoesFromTheFirstRiserToTheLastOrBack) {
  for (bool down : {false, true}) {
    const XYZ top{1, 3, 0}, middle{1, 2, 0};
    // The first curve sets the direction. Going up, the second curve is drawn against it and
    // belongs before it, yet the path is valid and not reversed.
    const PathResult result = check(curves(down ? line(top, middle) : line(middle, top), line(middle, {2, 0, 0})));
    EXPECT_EQ(result.err, 0);
    EXPECT_TRUE(result.isValid);
    EXPECT_EQ(result.isReversed, down);
    EXPECT_EQ(result.segments.count(), 2);
  }
}

TEST(StairsPathCheck, APathEndsOnItsRisersAsExactlyAsItCanBeDrawn) {
  // Both ends are 0.0003 off their risers and pass; a single end 0.01 off does not.
  EXPECT_TRUE(check(curves(line({1, 0.0003, 0}, {1, 3.0003, 0}))).isValid);
  EXPECT_FALSE(check(curves(line({1, 0.01, 0}, {1, 3, 0}))).isValid);
}

TEST(StairsPathCheck, APathBackwardsIsReversedAlsoWhenItMissesARiser) {
  // The path starts on the last riser and ends on the first, but its middle piece climbs to z = 2
  // and passes above the risers at y = 2 and y = 1.
  const PathResult result =
      check(curves(line({1, 3, 0}, {1, 2.5, 0}), line({1, 2.5, 0}, {1, 0, 2}), line({1, 0, 2}, {1, 0, 0})));
  EXPECT_FALSE(result.isValid);
  EXPECT_TRUE(result.isReversed);
}

TEST(StairsPathCheck, NamesWhatIsWrongWithAPath) {
  const struct {
    const char* name;
    OwnerArr<GCurve> path;
    // A bad path is normally reported by isValid and the failure, with err 0. Only the path that
    // returns to its first riser also gives 1.
    Err err;
    FailureDefinitionId failure;
  } cases[] = {
      {"empty", {}, 0, AscendraFailures::InvalidStairsPathFailure},
      {"two chains", curves(line({1, 0, 0}, {1, 3, 0}), line({2, 0, 0}, {2, 3, 0})), 0,
       SketchFailures::MutipleStairsPathInOneRunFailure},
      {"closed", curves(arc({}, 1, 0, pi), arc({}, 1, pi, twoPi)), 0, AscendraFailures::InvalidStairsPathFailure},
      {"too short", curves(line({1, 0, 0}, {1, 0.001, 0})), 0, CurveFailures::TooShort},
      {"ends before the last riser", curves(line({1, 0, 0}, {1, 2.5, 0})), 0,
       AscendraFailures::PathDoesntJoinToBorderRisersFailure},
      {"returns to the first riser", curves(line({1, 0, 0}, {1.5, 0.5, 0}), line({1.5, 0.5, 0}, {2, 0, 0})), 1,
       AscendraFailures::PathDoesntJoinToBorderRisersFailure},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const PathResult result = check(c.path);
    EXPECT_FALSE(result.isValid);
    EXPECT_EQ(result.err, c.err);
    EXPECT_EQ(result.failure, c.failure);
  }
  // The path itself is good, so the lack of risers is what fails.
  EXPECT_EQ(check(curves(line({1, 0, 0}, {1, 3, 0})), false).failure, AscendraFailures::NotEnoughRisers);
}
