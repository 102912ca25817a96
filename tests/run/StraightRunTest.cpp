#include "run/RunFixture.h"

TEST_F(RunTest, IsCreatedOnTheRiserLinesOfItsStairs) {
  const StairsRun& run = straightRun(7);
  EXPECT_EQ(placeOf(run), "0..4 over 0..7");
  EXPECT_EQ(run.getActualNumberOfRisers(), 8);
  EXPECT_EQ(run.getActualNumberOfTreads(), 7);
  EXPECT_EQ(run.getCompatibleCrvInfo().numRisers(), 8);
  EXPECT_EQ(stairs->getActualNumberOfRisers(), 8);
  EXPECT_TRUE(stairs->getStairsRuns().contains(run.getId()));
}
