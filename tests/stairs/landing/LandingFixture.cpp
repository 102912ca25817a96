#include "stairs/landing/LandingFixture.h"

StairsLanding& LandingTest::landingBetween(const StairsRun& lower, const StairsRun& upper) {
  ElementId id;
  edit([&] { id = StairsLanding::createAutomaticLanding(&document, lower.getId(), upper.getId()).front(); });
  return *document.get<StairsLanding>(id);
}

StairsLanding& LandingTest::straightLanding() {
  lower = &addRun({0, 0, 0}, {7, 0, 0});
  upper = &addRun({10, 0, 4}, {15, 0, 4});
  return landingBetween(*lower, *upper);
}

StairsLanding& LandingTest::uShapedLanding() {
  lower = &addRun({0, 0, 0}, {7, 0, 0});
  upper = &addRun({7, 4, 4}, {2, 4, 4});
  return landingBetween(*lower, *upper);
}

StairsLanding& LandingTest::sketchedLanding(double baseElevation) {
  StairsLanding* landing = nullptr;
  edit([&] {
    const CurveLoop boundary = closedPolyline({{0, 0, 0}, {4, 0, 0}, {4, 2, 0}, {0, 2, 0}});
    landing = StairsLanding::createSketchedLanding(&document, stairs->getId(), &boundary, baseElevation);
  });
  return *landing;
}
