/*
 * Checks how the loose boundary and riser curves of a sketch become a run with its risers in
 * walking order. Known sketches are recognised as drawn to get a reference walk, then moved,
 * flipped and shuffled, and the new walk must be the old one at the new place. Other tests cover
 * risers that share ends, the failures named for bad sketches, and a layout that has to survive a
 * failed reconstruction. The random generators have fixed seeds and are passed by reference, so
 * each draw depends on those before it.
 */
#include "layout/SketchRecognition.h"

#include <gtest/gtest.h>

#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/DocAccess.h"
#include "TolvaneDB/FailureMessage.h"
#include "fixtures/Loops.h"
#include "layout/Sketches.h"
#include "layout/StairsRunLayoutInfo.h"

namespace {

// The sizes are asserted before anything is indexed. A failed ASSERT leaves only this helper, so a
// caller that must stop has to ask HasFailure itself.
void expectSameWalk(const Walk& walk, const Walk& expected) {
  ASSERT_EQ(walk.size(), expected.size());
  for (std::size_t i = 0; i < walk.size(); ++i) {
    EXPECT_LT(vecDist(walk[i].first, expected[i].first), 1e-6) << "left end of riser " << i;
    EXPECT_LT(vecDist(walk[i].second, expected[i].second), 1e-6) << "right end of riser " << i;
  }
}

using Random = std::mt19937;
double between(Random& random, double low, double high) { return std::uniform_real_distribution(low, high)(random); }

// Turning about the vertical and shifting keeps the sketch level and its lengths unchanged.
Trf randomPlace(Random& random) {
  Trf turn, shift;
  turn.setToRotation({0, 0, 1}, between(random, 0, twoPi));
  shift.setToTranslation({between(random, -200, 200), between(random, -200, 200), between(random, -20, 20)});
  return Trf::concatTrf(shift, turn);
}

// Boundaries and risers of one sketch need the same place, or they would no longer meet. About
// half of the curves are turned round, and the shuffle also decides which boundary comes first.
void scramble(OwnerArr<GCurve>& curves, const Trf& place, Random& random) {
  for (Owner<GCurve>& curve : curves) {
    curve->transform(place);
    if (random() % 2) curve->flip();
  }
  std::ranges::shuffle(curves, random);
}

struct RunCase {
  const char* name;
  // A function, because each round changes the curves of its sketch and needs new ones.
  Sketch (*make)();
  bool mayStretchRisers;  // not when they meet each other
};
const RunCase runs[] = {{"straight", straightRun, true},
                        {"arc", arcRun, true},
                        {"winder", winderRun, false},
                        {"starts with a winder", startingWinder, false}};

}  // namespace

// Two risers at one place would leave a tread without depth.
TEST(SketchRecognition, RisersMayNotCoincide) {
  // All three have too much at y = 1: a second whole riser drawn backwards, two pieces with a gap
  // of 1 between them, or a whole riser plus two pieces that cover it again.
  Sketch twice = straightRun(), halves = straightRun(), bent = straightRun();
  twice.risers.append(line({3, 1, 0}, {0, 1, 0}));
  halves.risers[1] = line({0, 1, 0}, {1, 1, 0});
  halves.risers.append(line({2, 1, 0}, {3, 1, 0}));
  bent.risers.append(line({0, 1, 0}, {1, 1, 0}));
  bent.risers.append(line({1, 1, 0}, {3, 1, 0}));
  for (const Sketch* sketch : {&twice, &halves, &bent}) {
    const Recognised result = recognise(*sketch);
    EXPECT_NE(result.err, 0);
    EXPECT_TRUE(result.failure.isValid());
  }
  // The bent sketch only has to fail with some valid failure; the reason is fixed for the other
  // two.
  EXPECT_EQ(recognise(twice).failure, AscendraFailures::RisersAtSameLocation);
  EXPECT_EQ(recognise(halves).failure, AscendraFailures::RisersAtSameLocation);

  Sketch gap = straightRun();
  // The pieces end at 1.5 and 1.502. A gap of 0.002 is closed, so they make one riser and the
  // count stays at 4.
  gap.risers[1] = line({0, 1, 0}, {1.5, 1, 0});
  gap.risers.append(line({1.502, 1, 0}, {3, 1, 0}));
  const Recognised closed = recognise(gap);
  ASSERT_EQ(closed.err, 0);
  EXPECT_EQ(closed.run.risers.count(), 4);
}

// However a run is drawn, its risers are walked in one order. Only which boundary is drawn first is left to the user:
// the walk keeps it on its left.
TEST(SketchRecognition, LayoutDoesNotDependOnHowTheSketchWasDrawn) {
  Random random(7);
  for (const RunCase& run : runs) {
    SCOPED_TRACE(run.name);
    const Recognised drawn = recognise(run.make());
    ASSERT_EQ(drawn.err, 0);
    const Walk walk = walkOf(drawn.run);

    for (int round = 0; round < 60; ++round) {
      Sketch sketch = run.make();
      // The sketches list the curves of one boundary first and then as many of the other, so the
      // half tells them apart: two and two for the winders, one and one for the others.
      const std::size_t half = sketch.boundaries.size() / 2;
      for (std::size_t i = 0; i < sketch.boundaries.size(); ++i) sketch.boundaries[i]->setId(i < half ? 1 : 2);
      // Each end moves by up to half a foot, so a riser may stop short of a boundary or run past
      // it. The walk must not change, as it is compared where the boundaries are met.
      if (run.mayStretchRisers)
        for (Owner<GCurve>& riser : sketch.risers)
          riser->boundCurve(between(random, -0.5, 0.5), riser->getEndParam(1) + between(random, -0.5, 0.5));
      const Trf place = randomPlace(random);
      scramble(sketch.boundaries, place, random);
      scramble(sketch.risers, place, random);

      Recognised result = recognise(sketch);
      ASSERT_EQ(result.err, 0) << "round " << round;
      Walk expected = walk;
      // With the second boundary drawn first, that one is on the left, so the walk goes the other
      // way and the sides change places. The straight run then starts at y = 3 with its left end
      // at x = 3.
      if (sketch.boundaries[0]->getId() == 2) {
        std::ranges::reverse(expected);
        for (auto& [left, right] : expected) std::swap(left, right);
      }
      for (auto& [left, right] : expected) left = place.transformPoint(left), right = place.transformPoint(right);
      expectSameWalk(walkOf(result.run), expected);

      StairsRunLayoutInfo layout;
      // The run is moved away here, so its walk has to be read before.
      layout.takeOver(std::move(result.run));
      EXPECT_EQ(layout.validate(), 0) << "every riser runs from the left to the right boundary";
      // Stops at the first bad round, also when the failure arose inside expectSameWalk.
      if (HasFailure()) FAIL() << "round " << round;
    }
  }
}

TEST(SketchRecognition, RisersThatShareEndsKeepTheirOrder) {
  using Chains = std::vector<std::vector<XYZ>>;
  const Chains straight{{{0, 0, 0}, {0, 3, 0}}, {{3, 0, 0}, {3, 3, 0}}};
  const XYZ end{0, 3, 0}, left{0, 1.5, 0}, right{3, 1.5, 0};
  // In the fan four risers leave one point, so only their far ends tell the order. The pair with
  // both ends in common differs only in its bends, at y = 1 and y = 2. In the zigzag each riser
  // shares an end with the one before.
  const std::tuple<const char*, Chains, Chains> cases[] = {
      {"a fan round the end of a boundary",
       {{{0, 0, 0}, end}, {{3, 0, 0}, {3, 6, 0}, {-3, 6, 0}, {-3, 3, 0}}},
       {{{0, 0, 0}, {3, 0, 0}}, {end, {3, 3, 0}}, {end, {2, 6, 0}}, {end, {-2, 6, 0}}, {end, {-3, 3, 0}}}},
      {"two with both ends in common",
       straight,
       {{{0, 0, 0}, {3, 0, 0}}, {left, {1.5, 1, 0}, right}, {left, {1.5, 2, 0}, right}, {end, {3, 3, 0}}}},
      {"a zigzag", straight, {{{0, 0, 0}, {3, 0, 0}}, {{0, 0, 0}, right}, {left, right}, {left, {3, 3, 0}}}}};
  // Each line bears the number of its chain.
  const auto draw = [](const Chains& chains, OwnerArr<GCurve>& lines) {
    for (std::size_t i = 0; i < chains.size(); ++i)
      for (Owner<GCurve>& piece : polyline(chains[i]).relinquishCurves()) {
        // All pieces of a bent riser get the same number, so it does not matter which of them
        // comes first in the recognised chain.
        piece->setId(static_cast<CurveId>(i));
        lines.append(std::move(piece));
      }
  };
  Random random(11);
  for (const auto& [name, boundaries, risers] : cases)
    for (int round = 0; round < 12; ++round) {
      SCOPED_TRACE(name);
      Sketch sketch;
      draw(boundaries, sketch.boundaries);
      draw(risers, sketch.risers);
      const Trf place = randomPlace(random);
      scramble(sketch.boundaries, place, random);
      scramble(sketch.risers, place, random);
      const Recognised found = recognise(sketch);
      ASSERT_EQ(found.err, 0);
      std::vector<CurveId> order;
      for (int riser : found.run.walk.order[0]) order.push_back(found.run.risers[riser].getCurve(0)->getId());
      // Sorting alone would not show a riser that was lost or joined to another.
      EXPECT_EQ(order.size(), risers.size());
      // The shuffle decides which boundary leads, so the numbers may run up or down, but must not
      // be mixed.
      EXPECT_TRUE(std::ranges::is_sorted(order) || std::ranges::is_sorted(order, std::greater()));
    }
}

TEST(SketchRecognition, NamesWhatIsWrongWithASketch) {
  const auto failureOf = [](Sketch sketch) {
    const Recognised result = recognise(sketch);
    EXPECT_EQ(result.err, 1);
    EXPECT_TRUE(result.run.risers.empty()) << "nothing is taken over";
    return result.failure;
  };
  // The run is good without the added riser, so the failure must come from that one.
  const auto withRiser = [](Owner<GCurve> riser) {
    Sketch sketch = straightRun();
    sketch.risers.append(std::move(riser));
    return sketch;
  };
  EXPECT_EQ(failureOf({}), SketchFailures::StairNotEnoughBoundaryCurvesError);
  Sketch noRisers = straightRun();
  noRisers.risers.clear();
  EXPECT_EQ(failureOf(std::move(noRisers)), SketchFailures::StairNotEnoughRiserCurvesError);
  // It crosses the riser at y = 1 in the middle, at x = 1.5.
  EXPECT_EQ(failureOf(withRiser(line({0, 0.5, 0}, {3, 1.5, 0}))),
            AscendraFailures::StairsCrossingRisersDisallowedFailure);
  EXPECT_EQ(failureOf(withRiser(line({0, 1.2, 0}, {0, 1.8, 0}))), AscendraFailures::PartOfRiserLiesOnBoundaryFailure);
  // This one is parallel to both boundaries and lies between them, so it meets neither.
  EXPECT_EQ(failureOf(withRiser(line({1, 1.2, 0}, {1, 1.8, 0}))),
            AscendraFailures::StairsOtherThan2IntsByRiserAndBoundaryFailure);
}

TEST(SketchRecognition, AFailedReconstructionKeepsTheLayout) {
  ADocument document;
  StairsRunLayoutInfo layout;
  layout.takeOver(recognise(straightRun()).run);
  // The empty sketch fails with 1. The layout must keep its four risers and stay valid, and the
  // document must get exactly one failure.
  EXPECT_EQ(layout.reconstruct(ControlledDocAccess(&document), {}, false), 1);
  EXPECT_EQ(layout.numRisers(), 4);
  EXPECT_EQ(layout.validate(), 0);
  ASSERT_EQ(document.reportedFailures().size(), 1u);
  EXPECT_EQ(document.reportedFailures()[0]->getFailureDefinitionId(),
            SketchFailures::StairNotEnoughBoundaryCurvesError);
}
