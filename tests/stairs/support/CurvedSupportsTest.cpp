#include "Supports.h"
#include "fixtures/ShapedRuns.h"
#include "frame/AscendraFailures.h"

namespace {
class CurvedSupports : public ShapedRunsTest {
 protected:
  StairsSupport& supportOf(const StairsRun& run, int side) {
    return *document.get<StairsSupport>(run.getSupportsOfSide(side).front());
  }
};
}  // namespace

TEST_F(CurvedSupports, AHelixKeepsTheDepthOfItsSection) {
  StairsRun& run = addSpiral(4, -pi / 2);
  edit([&] { run.setExtendBelowRiserBase(-3); });
  for (const int side : {0, 1}) {
    const StairsSupport& stringer = supportOf(run, side);
    const auto& helix = *as<GCylindricalHelix>(stringer.getSupportPathCurve());
    const double middle = helix.getRadius() + (side ? -0.1 : 0.1);
    EXPECT_NEAR(helix.getRadius(), side ? 2.5 : 5.5, 1e-9);
    EXPECT_NEAR(volumeOf(stringer), 0.2 * helix.approxLength() * middle / helix.getRadius(), 1e-4);
  }
  auto& section = *document.get<StairsSupportType>(type().getRightSideSupportTypeId());
  EXPECT_EQ(refusalOf([&] { section.setWidth(2.6); }), AscendraFailures::StairsStringerCannotBeCreated);
}

TEST_F(CurvedSupports, AHelixGoesStraightOnToTheLanding) {
  const StairsRun& spiral = addSpiral(4, pi / 2);
  const double alone = volumeOf(supportOf(spiral, 1));
  const StairsRun& straight = addRunAfter(spiral, 3, 3);
  edit([&] { StairsLanding::createAutomaticLanding(&document, spiral.getId(), straight.getId()); });

  const StairsSupport& outer = supportOf(spiral, 1);
  const SupportCurveEnd top = outer.getPathEnd(1);
  const double level = outer.getNonShortJoinedSupportAtEnd(1).support->getSupportPathCurve()->getEnd(0).z;
  const double slope = std::asin(top.tangent().z), link = (level - top.point().z) / std::sin(slope);
  EXPECT_EQ(outer.getGeometry()->numSolids(), 1);
  EXPECT_NEAR(outer.getGeometry()->computeBBox()->getMax().z, level, 1e-6);
  EXPECT_NEAR(volumeOf(outer) - alone, 0.2 * (link + (std::tan(slope) - std::tan(slope / 2)) / 2), 1e-4);
}
