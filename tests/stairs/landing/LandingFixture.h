#pragma once
#include "fixtures/Loops.h"
#include "fixtures/OpenStairs.h"
#include "stairs/landing/StairsLanding.h"

class LandingTest : public OpenStairsTest {
 protected:
  StairsLanding& landingBetween(const StairsRun& lower, const StairsRun& upper);
  // The lower run goes 7 treads along x and ends at (7, 0, 4), 3 before the upper one.
  StairsLanding& straightLanding();
  // The upper run comes back beside the lower one, 1 apart.
  StairsLanding& uShapedLanding();
  // 4 x 2, at that height above the bottom.
  StairsLanding& sketchedLanding(double baseElevation);

  StairsRun *lower = nullptr, *upper = nullptr;
};
