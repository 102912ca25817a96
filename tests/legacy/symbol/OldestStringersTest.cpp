#include "SketchedSolids.h"
#include "fixtures/Drawings.h"

namespace {

class OldestStringers : public SketchedSolids {
 protected:
  static constexpr int none = 0, bothSides = 1, middle = 3, all = 7;
  const double cosine = 1 / std::hypot(1, 0.5);

  OldestStringers() {
    setStoredVersion(3);
    type().setAttrVersion(2);
    type().setNosingLength(0);
    type().setStringerOffset(0.25);
    type().setAllStringersPosition(none);
  }
  double volume() const {
    double result = 0;
    symbol().getGeometry()->computeVolume(result);
    return result;
  }
  // What they add to the bare stairs.
  double volumeOfStringers(int position, bool open) {
    type().setAllStringersPosition(none);
    regenerate();
    const double bare = volume();
    type().setAllStringersPosition(position);
    type().setOpenSideStringers(open);
    regenerate();
    EXPECT_EQ(flags(), std::vector<int>());
    return volume() - bare;
  }
};

TEST_F(OldestStringers, StraightOnesHaveTheirMeasures) {
  drawStraight();
  finish();
  // The inner corners of the steps lie on z = x / 2 - 0.25; the floor takes a triangle off.
  const double below = 0.5 / cosine, underFloor = std::pow(0.25 + below, 2);
  const double plate = 0.2 * (7 * below + 7 * 0.25 - underFloor);
  EXPECT_NEAR(volumeOfStringers(bothSides, true), 2 * plate, 1e-6);
  EXPECT_NEAR(volumeOfStringers(middle, false), plate, 1e-6);
  EXPECT_NEAR(box().getMax().y, 1.5, 1e-6);
  EXPECT_NEAR(volumeOfStringers(bothSides, false), 2 * 0.2 * (7 * 1.25 / cosine - underFloor), 1e-6);
  EXPECT_NEAR(box().getMax().y, 1.7, 1e-6);
  EXPECT_NEAR(box().getMin().z, 0, 1e-6);
}

TEST_F(OldestStringers, OlderHeightRuleMeasuresUpright) {
  setStoredField("m_useOldStringerHeightDef", true);
  drawStraight();
  finish();
  EXPECT_NEAR(volumeOfStringers(bothSides, false), 2 * 0.2 * (7 * 1.25 - 0.25), 1e-6);
}

TEST_F(OldestStringers, TurnAtALanding) {
  drawLShape();
  finish();
  for (const int version : {3, 2}) {
    setStoredVersion(version);
    EXPECT_GT(volumeOfStringers(bothSides, false), 4);
    EXPECT_NEAR(box().getMax().x, 6.2, 1e-6);
    EXPECT_NEAR(box().getMin().y, -1.7, 1e-6);
  }
  setStoredVersion(3);
  EXPECT_GT(volumeOfStringers(all, true), 3);
  EXPECT_NEAR(box().getMax().x, 6, 1e-6);
}

TEST_F(OldestStringers, AlongArcsTheyAreClosed) {
  drawCurved();
  finish();
  EXPECT_GT(volumeOfStringers(all, true), 3);
  EXPECT_NEAR(box().getMax().x, 6.7, 1e-3);
}

// The line crosses the middle at x = 4.
TEST_F(OldestStringers, PlanBreaksAtTheCutLine) {
  type().setCutlineJagged(false);
  type().setAllStringersPosition(bothSides);
  drawStraight();
  finish();
  ASSERT_EQ(transaction.commit(), TransactionStatus::Committed);
  DBViewPlan& view = addPlan(document, ground);
  setCutHeight(view, 2.2);
  const Drawing plan(view);
  EXPECT_NEAR(plan.lengthOf({ElementId(-2000935)}), 6 + 3.5 * 3, 1e-6);
  EXPECT_NEAR(plan.lengthOf({ElementId(-2000124)}), 4 * 3 + 2 * 0.2, 1e-6);
}

}  // namespace
