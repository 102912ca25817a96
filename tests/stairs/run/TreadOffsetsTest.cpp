#include "stairs/component/StairsRunAndLandingUtils.h"

#include "stairs/landing/StairsLandingType.h"
#include "stairs/run/RunFixture.h"
#include "stairs/run/StairsRunType.h"

namespace Utils = StairsRunAndLandingUtils;

// Treads 0.2 thick with a nosing of 0.1, on risers 0.05 thick.
class TreadOffsetsTest : public JoinedRunsTest {
 protected:
  TreadOffsetsTest() {
    edit([&] {
      auto& runType = *document.get<StairsRunType>(type().getRunTypeId());
      runType.setHasTread(true);
      runType.setTreadThickness(0.2);
      runType.setNosingLength(0.1);
      runType.setNosingProfileTypeId(invalidElementId);
      runType.setHasRiser(true);
      runType.setRiserThickness(0.05);
      runType.setRiserIsSlanted(false);
      runType.setRiserTreadConnection(StairsRiserToTreadConnection::TreadUnderRiser);
      document.get<StairsLandingType>(type().getLandingTypeId())->setUseSameTriserAsRun(true);
    });
  }
  // "front rear"
  static std::string offsets(const StairsRun& run, int tread, bool treadOutline, double riserTan = 0) {
    double front = 0, rear = 0;
    EXPECT_EQ(Utils::computeFrontAndRearOffset(&run, riserTan, tread, treadOutline, &front, &rear, nullptr, false),
              ErrCode::ok);
    char text[60];
    std::snprintf(text, sizeof text, "%g %g", front, rear);
    return text;
  }
};

TEST_F(TreadOffsetsTest, TreadsReachPastTheirRisers) {
  EXPECT_EQ(offsets(lower, 3, true), "0 0.15");
  EXPECT_EQ(offsets(lower, 3, false), "0.15 0.15");
  EXPECT_EQ(offsets(lower, 3, false, 0.75), "0.3125 0.3125") << "a leaning riser is thicker, and behind a thick tread";
  EXPECT_EQ(offsets(upper, 0, false), "0.15 0.15");
  edit([&] {
    lower.setEndWithRiser(false);
    upper.setBeginWithRiser(false);
  });
  EXPECT_EQ(offsets(lower, 6, false), "0.15 0");
  EXPECT_EQ(offsets(lower, 6, true), "0 0");
  EXPECT_EQ(offsets(upper, 0, false), "0 0.15");
  EXPECT_EQ(Utils::computeFrontAndRearOffset(landing, 0, 0, true, nullptr, nullptr, nullptr, false),
            ErrCode::badArgument);
}

TEST_F(TreadOffsetsTest, ALandingMeetsTheTreadsBesideIt) {
  crs::Map<ElementId, double> offsets;
  Utils::computeTreadOrFillerOffset(&document, landing->getId(), offsets, false, false);
  EXPECT_DOUBLE_EQ(offsets[lower.getId()], -0.15);
  EXPECT_DOUBLE_EQ(offsets[upper.getId()], 0.15);
  Utils::computeTreadOrFillerOffset(&document, landing->getId(), offsets, true, false);
  EXPECT_DOUBLE_EQ(offsets[lower.getId()], 0);
  EXPECT_DOUBLE_EQ(offsets[upper.getId()], 0.15);
}

TEST_F(TreadOffsetsTest, RisersJoinALandingOfTheirMaterial) {
  EXPECT_FALSE(Utils::canJoinTriserBetweenElem(&lower, landing)) << "the riser stands apart from the tread";
  edit([&] {
    document.get<StairsRunType>(type().getRunTypeId())->setRiserTreadConnection(StairsRiserToTreadConnection::JoinAll);
  });
  EXPECT_TRUE(Utils::canJoinTriserBetweenElem(landing, &lower));
  EXPECT_FALSE(Utils::canJoinTriserBetweenElem(&upper, &lower));
}
