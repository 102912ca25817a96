/*
 * Checks how the heights along a path are put together from one profile per curve, without a real
 * stairs: a plain element holds ready-made profiles, and two helpers registered for its class hand
 * out those profiles and two risers. Each test sets the profiles first and then lays a path of as
 * many curves on the element.
 */
#include <gtest/gtest.h>

#include "TolvaneDB/Element.h"
#include "TolvaneDB/HeightHelper.h"
#include "fixtures/Loops.h"
#include "railing/host/CurvesAlongStairs.h"

namespace {

// Along x: a landing at height 0 whose last riser stands at 2, then risers of 0.5 at every foot.
class MadeUpStairs : public Element {
  RUNTIME_CLASS(MadeUpStairs, Element)
 public:
  Arr<HeightProfile> profiles;  // by curve id, from 1; an empty one is unknown
};

struct MadeUpHeights : HeightHelper {
  using HeightHelper::HeightHelper;
  HeightParamInfo getHeightParamInfo() const override { return {}; }
  Err getHeightsAlongCurve(const GCurve& curve, HeightProfile& profile, int) const override {
    // Curve 1 reads entry 0, so the element needs an entry for each curve that is asked about, if
    // only an empty one, which is reported as a failure.
    profile = as<MadeUpStairs>(getElement())->profiles[static_cast<int>(curve.getId()) - 1];
    return profile.empty() ? ErrCode::failed : ErrCode::ok;
  }
};

struct MadeUpRisers : OlderStairsRisers {
  explicit MadeUpRisers(const Element&) {}
  bool isARamp() const override { return false; }
  double getRiserHeight() const override { return 0.5; }
  double getSlope() const override { return 0.5; }
  Riser getRiserAtHeight(double height) const override {
    return {height == 0 ? &first : height == 0.5 ? &second : nullptr, {}};
  }
  GLine first{{2, -1, 0}, {2, 1, 0}}, second{{3, -1, 0}, {3, 1, 0}};
};

}  // namespace

RUNTIME_CLASS_TEST_ONLY(MadeUpStairs)

namespace {

const HelperImpl::HelperFactory<MadeUpHeights, HeightHelper::FactorySlot> madeUpHeights(
    MadeUpStairs::s_GetARunTimeClass());
const HelperImpl::HelperFactory<MadeUpRisers, OlderStairsRisers::FactorySlot> madeUpRisers(
    MadeUpStairs::s_GetARunTimeClass());

TEST(CurvesAlongStairs, AJointOnATreadGetsItsShareOfTheRiseInBothDirections) {
  MadeUpStairs stairs;
  stairs.profiles = {{{0, 0}, {2, 0}, {2.25, 0}}, {{0, 0}, {0.75, 0.5}, {2.75, 1.5}}};
  const auto up = generateCurvesAlongStairs3X(false, &stairs, polyline({{0, 0, 0}, {2.25, 0, 0}, {5, 0, 0}}), 0);
  EXPECT_TRUE(up.isAllForward);
  // The joint at 2.25 lies 0.25 beyond the riser at 2, and the next riser stands at 3, so it gets
  // a quarter of the rise of 0.5, which is 0.125, where both profiles gave 0.
  EXPECT_NEAR(up.profiles[0].back().second, 0.125, 1e-9);
  EXPECT_NEAR(up.profiles[1].front().second, 0.125, 1e-9);

  stairs.profiles = {{{2.75, 0}, {2, 0.5}, {0, 1.5}}, {{0, 0}, {2.25, 0}}};
  const auto down = generateCurvesAlongStairs3X(false, &stairs, polyline({{5, 0, 0}, {2.25, 0, 0}, {0, 0, 0}}), 0);
  EXPECT_FALSE(down.isAllForward);
  EXPECT_EQ(down.profiles[1], (HeightProfile{{2.25, 0}, {0, 0.125}}));
}

TEST(CurvesAlongStairs, ACurveBesideTheHostStaysLevel) {
  MadeUpStairs stairs;
  stairs.profiles = {{}, {{0, 7}, {1, 8}}, {}};
  const auto heights =
      generateCurvesAlongStairs3X(false, &stairs, polyline({{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {4, 0, 0}}), 7);
  EXPECT_TRUE(heights.startsOffHost);
  // The curves without a profile take the height at which the middle one meets them, 7 before it
  // and 8 behind it, along their whole length.
  EXPECT_EQ(heights.profiles, (Arr<HeightProfile>{{{0, 7}, {1, 7}}, {{0, 7}, {1, 8}}, {{0, 8}, {2, 8}}}));
}

}  // namespace
