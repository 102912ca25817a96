#include "fixtures/House.h"
#include "fixtures/ShapedRuns.h"

namespace {

// The parameter: a spiral, a winder or a sketched run below a landing and a straight run.
class CombinedEditsOfShapes : public ShapedRunsTest, public testing::WithParamInterface<int> {};

TEST_P(CombinedEditsOfShapes, RiserHeightAndTreadDepthGiveWhatTheyGiveOneAfterTheOther) {
  const StairsRun& lower = GetParam() == 0   ? addSpiral(6, 1.2)
                           : GetParam() == 1 ? addWinder(11, 2, true)
                                             : addSketched(RunSketch::flared(4));
  const StairsRun& upper = addRunAfter(lower, 3, 4);
  edit([&] { StairsLanding::createAutomaticLanding(&document, lower.getId(), upper.getId()); });
  const auto risers = [&] { stairs->setDesiredNumberOfRisers(25); };
  const auto depth = [&] { stairs->setActualTreadDepth(1.1); };

  edit([&] { risers(), depth(); });
  const std::string together = describe(*stairs);
  document.undo();
  edit(risers);
  edit(depth);
  EXPECT_EQ(together, describe(*stairs));
}
INSTANTIATE_TEST_SUITE_P(Each, CombinedEditsOfShapes, testing::Range(0, 3));

}  // namespace
