#include <functional>
#include <random>

#include "stairs/component/StairsRunAndLandingUtils.h"
#include "stairs/run/RunFixture.h"

// Whatever the user does in whatever order: an edit fails as a whole, or leaves runs and landing fitting together.
TEST_F(JoinedRunsTest, StillFitAfterRandomEdits) {
  std::mt19937 random(7);
  const auto pick = [&](int count) { return static_cast<int>(random() % static_cast<unsigned>(count)); };
  const auto state = [&] {
    return places() + " / " + std::to_string(lower.getActualRunWidth()) + std::to_string(stairs->getActualTreadDepth());
  };
  const auto upOrDown = [&] { return pick(2) ? 0.5 : -0.5; };
  const std::function<void(StairsRun&)> edits[] = {
      [&](StairsRun&) { stairs->setActualTreadDepth(0.8 + 0.1 * pick(5)); },
      [&](StairsRun&) { stairs->setDesiredNumberOfRisers(18 + pick(6)); },
      [&](StairsRun& run) { run.setBeginWithRiser(!run.getBeginWithRiser()); },
      [&](StairsRun& run) { run.setEndWithRiser(!run.getEndWithRiser()); },
      [&](StairsRun& run) { StairsRunAndLandingUtils::changeRunWidth(&run, 3 + 0.25 * pick(4)); },
      [&](StairsRun&) { lower.setBottomElevation(0.5 * pick(3)); },
      [&](StairsRun&) { upper.setTopElevation(upper.getTopElevation() + upOrDown()); },
      [&](StairsRun&) { landing->setBaseElevation_(landing->getBaseElevation() + upOrDown()); }};
  int numCommitted = 0;
  for (int i = 0; i < 200; ++i) {
    const std::string before = state();
    StairsRun& run = pick(2) ? lower : upper;
    const std::size_t action = random() % std::size(edits);
    Transaction transaction(&document, "edit");
    edits[action](run);
    document.regenerate();
    EXPECT_TRUE(document.regeneration().findStaleElements().empty());
    if (transaction.commit() != TransactionStatus::Committed) {
      EXPECT_EQ(state(), before);
      continue;
    }
    ++numCommitted;
    for (const StairsRun* fitted : {&lower, &upper})
      EXPECT_NEAR(baseLineOf(*fitted).approxLength(), fitted->getActualNumberOfTreads() * stairs->getActualTreadDepth(),
                  1e-6)
          << "edit " << i << ", action " << action << ": " << before << " -> " << state();
    EXPECT_NEAR(lower.getTopElevation(), landing->getBaseElevation(), 1e-6) << i << ", " << action << ": " << before;
    EXPECT_NEAR(upper.getBottomElevation(), landing->getBaseElevation(), 1e-6) << i << ", " << action << ": " << before;
    if (HasFailure()) return;
    if (pick(6) == 0 && state() != before) {
      document.undo();
      EXPECT_EQ(state(), before);
    }
  }
  EXPECT_GT(numCommitted, 100);
}
