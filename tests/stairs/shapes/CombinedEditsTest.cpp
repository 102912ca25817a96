#include "fixtures/House.h"
#include "fixtures/ShapedRuns.h"
#include "stairs/support/StairsSupportType.h"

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
// The landing is drawn, and holds on to the run.
TEST_P(CombinedEditsOfShapes, ARunStaysAtTheLandingAboveItWhenItOrItsStringerGetsWider) {
  if (GetParam() == 2) return;
  StairsRun& lower = GetParam() == 0 ? addSpiral(6, 1.2) : addWinder(11, 2, true);
  const StairsRun& upper = addRunAfter(lower, 3, 4);
  edit([&] {
    const ElementId id = StairsLanding::createAutomaticLanding(&document, lower.getId(), upper.getId()).front();
    document.regenerate();
    document.get<StairsLanding>(id)->convertToSketched(&document);
    lower.setLocationLineJustification(StairsRunLocationPathJustification::RightExterior);
  });
  const auto [left, right] = riserEndsOf(lower).back();
  const double place = vecLength2d(left);
  edit([&] { document.get<StairsSupportType>(type().getRightSideSupportTypeId())->setWidth(0.6); });
  EXPECT_GT(std::abs(vecLength2d(riserEndsOf(lower).back()[0]) - place), 0.1);
  edit([&] { lower.setActualRunWidthForAPI(2.6); });
  for (const XYZ& end : std::array(riserEndsOf(lower).back()))
    EXPECT_NEAR(pntLineDist(end, GLine(left, right)), 0, 1e-6);
  EXPECT_EQ(findFaults(document), "");
}

INSTANTIATE_TEST_SUITE_P(Each, CombinedEditsOfShapes, testing::Range(0, 3));

}  // namespace
