/*
 * Measures how run bodies and the landing interlock when their ends are cut with notches. The
 * fixture sets up a precast stairs of two runs and one landing with a notch extension of zero, and
 * keeps the volumes of the three bodies. A test then changes the notch settings of the stairs type
 * and compares the new volumes with the kept ones, mostly by arithmetic on the cross-section of a
 * tab. The last test looks at the posted warnings instead.
 */
#include "fixtures/Solids.h"
#include "frame/AscendraFailures.h"
#include "stairs/solid/JoinedGeometry.h"
#include "stairs/solid/SolidHouse.h"

namespace {

// Both runs meet the landing with a tread.
class Notches : public testing::Test, public SolidHouse {
 protected:
  Notches() : SolidHouse({"Straight", {FlightPlan::Straight}, 3, 7}, StairsConstructionMethod::Precast) {
    change([&] { run(0).setEndWithRiser(false); });
    change([&] { run(1).setBeginWithRiser(false); });
    change([&] {
      landingType().setThickness(1);
      type().setGeomUnjoinedEndCutStyle(StairsGeomUnjoinedEndCutStyle::Notch);
      type().setNotchExtension(0);
    });
    // Must come after the changes above: with an extension of 0 there is neither tab nor nib, so
    // later differences come from the notches alone.
    plain = volumes();
  }
  XYZ volumes() { return {volumeOf(bodyOf(run(0))), volumeOf(bodyOf(landing(0))), volumeOf(bodyOf(run(1)))}; }
  // Dividing by the width leaves areas of cross-sections, in the order lower run, landing, upper
  // run.
  std::string gained() { return show((volumes() - plain) / sizes().width); }

  XYZ plain;
};

TEST_F(Notches, TabsLieInRecessesOfTheLanding) {
  change([&] { type().setNotchExtension(0.4); });
  // A tab is 0.4 long and 0.3 thick, so a run gains 0.4 * 0.3 = 0.12 and the landing loses that
  // twice.
  EXPECT_EQ(gained(), "(0.12,-0.24,0.12)");
  ASSERT_EQ(run(0).getGeoms2CutFloor().count(), 1);
  EXPECT_NEAR(volumeOf(*run(0).getGeoms2CutFloor()[0]), 0.12 * sizes().width, 1e-7);

  // Behind and below the tab, and a slit through the rest of the slab.
  change([&] {
    type().setNotchHorizontalGap(0.1);
    type().setNotchVerticalGap(0.05);
  });
  const double slab = landing(0).getThickness() - sizes().tread;
  // The recess grows to 0.4 + 0.1 = 0.5 by 0.3 + 0.05 = 0.35, while the tab stays at 0.12. Below
  // the recess the horizontal gap of 0.1 goes on through the remaining slab - 0.35.
  EXPECT_EQ(gained(), show(XYZ(0.12, -2 * (0.5 * 0.35 + 0.1 * (slab - 0.35)), 0.12)));
}

// The tread of a run goes on over its tab, and that of the landing over its nib.
TEST_F(Notches, FitWhereTheLandingHasAnotherTreadThanItsRuns) {
  for (const double reach : {0.4, -0.2})
    for (const double tread : {0., 0.05, 0.3}) {
      change([&] {
        type().setNotchExtension(reach);
        landingType().setUseSameTriserAsRun(false);
        landingType().setHasTread(tread > 0);
        landingType().setTreadThickness(tread);
      });
      // The underside of a tab lies at the tread of the run plus 0.3, and the body of the landing
      // begins under its own tread. The cut is therefore as high as the difference. A negative
      // reach turns the loss into a gain.
      EXPECT_NEAR(volumes().y - plain.y, -2 * reach * (sizes().tread + 0.3 - tread) * sizes().width, 1e-7) << tread;
      for (int i : {0, 1})
        for (const ElementId part : {run(i).getId(), run(i).getTriserSymId()})
          EXPECT_LT(commonVolume(shapeOf(document.getElement(part)), shapeOf(&landing(0))), 1e-7) << tread;
    }
}

TEST_F(Notches, NibsOfTheLandingLieInNotches) {
  change([&] {
    type().setNotchExtension(-0.2);
    type().setNotchWidthStyle(StairsNotchWidthStyle::Custom);
    type().setNotchCustomWidth(sizes().width / 2);
  });
  // A nib of 0.2 * 0.3 over half the width is 0.03 per unit of width. The runs lose it and the
  // landing gains it at both ends.
  EXPECT_EQ(gained(), "(-0.03,0.06,-0.03)");
  EXPECT_TRUE(run(0).getGeoms2CutFloor().empty());
}

TEST_F(Notches, TheSolidOfTheStairsHasRoomAroundItsTabs) {
  change([&] {
    type().setNotchExtension(0.4);
    type().setNotchVerticalGap(0.05);
    StairsCopyGeomGStep::addToStairs(&stairs());
  });
  const XYZ parts = volumes();
  // Beside a tab 0.4 long the vertical gap takes 0.05 more from the landing than the tab fills,
  // once for either run.
  EXPECT_NEAR(volumeOf(*stairs().getGeometry()), parts.x + parts.y + parts.z + 2 * 0.4 * 0.05 * sizes().width, 1e-7);
}

TEST_F(Notches, WarnOfWhatCannotWork) {
  change([&] {
    type().setNotchExtension(0.4);
    // The landing is 1 thick, so a notch of 1.5 cannot fit, and the run gets no solid to cut the
    // floor with.
    type().setNotchThickness(1.5);
  });
  EXPECT_TRUE(warnsOf(AscendraFailures::NotchThicknessIsLargerThanLandingWarning));
  EXPECT_TRUE(run(0).getGeoms2CutFloor().empty());
  change([&] { run(0).setEndWithRiser(true); });
  EXPECT_TRUE(warnsOf(AscendraFailures::RunIsJoiningLandingWithRiserSoNotchDoesNotWorkWarning));

  const std::function<void()> waysToNoNotches[] = {
      [&] { type().setGeomUnjoinedEndCutStyle(StairsGeomUnjoinedEndCutStyle::StraightCut); },
      [&] {
        for (const StairsType* other : document.all<StairsType>())
          if (other->getConstructionMethod() == StairsConstructionMethod::Assembled)
            return void(stairs().changeTypeId(other->getId()));
        ADD_FAILURE() << "no assembled type";
      }};
  for (const auto& way : waysToNoNotches) {
    change(way);
    EXPECT_FALSE(warnsOf(AscendraFailures::NotchThicknessIsLargerThanLandingWarning));
    EXPECT_FALSE(warnsOf(AscendraFailures::RunIsJoiningLandingWithRiserSoNotchDoesNotWorkWarning));
    // Brings back the state with warnings, so the next way starts from the same stairs. The check
    // after it proves that.
    document.undo();
    EXPECT_TRUE(warnsOf(AscendraFailures::RunIsJoiningLandingWithRiserSoNotchDoesNotWorkWarning));
  }
}

}  // namespace
