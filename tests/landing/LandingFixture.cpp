/*
 * Sets up stairs between two levels and offers ways to add runs and landings to them. The
 * constructor commits a house with a stairs type and levels at 0 and 10, then opens an edit scope
 * that stays open as a member. The other methods make their changes through edit and return
 * references to the new elements.
 */
#include "landing/LandingFixture.h"

#include "Velkin/Level.h"
#include "type/StairsType.h"
#include "type/StairsUtils.h"

LandingTest::LandingTest() {
  // The list outlives a single test, so warnings from an earlier one must not count here.
  debugWarnings().clear();
  ElementId ground, top;
  {
    Transaction transaction(&document, "house");
    StairsUtils::ensureStairsRelatedTypesExist(&document);
    auto* type = document.get<StairsType>(StairsUtils::getDefaultStairsTypeId(&document));
    // A rise of 10 with risers of at most 0.5 needs at least 20 of them.
    type->setMaxRiserHeight(0.5);
    type->setMinTreadDepth(1);
    type->setMinRunWidth(3);
    ground = document.addElement(makeOwner<Level>(&document, 0.));
    top = document.addElement(makeOwner<Level>(&document, 10.));
    document.regenerate();
    transaction.commit();
  }
  scope = std::make_unique<StairsEditScope>(&document, "stairs");
  stairs = document.get<StairsElement>(scope->start(ground, top));
}

LandingTest::~LandingTest() = default;

StairsRun& LandingTest::run(const XYZ& from, const XYZ& to) {
  StairsRun* run = nullptr;
  edit([&] {
    const GLine path(from, to);
    run = StairsRun::createStraightRun(&document, stairs->getId(), &path, StairsRunLocationPathJustification::Center);
  });
  return *run;
}

StairsLanding& LandingTest::landingBetween(const StairsRun& lower, const StairsRun& upper) {
  ElementId id;
  edit([&] { id = StairsLanding::createAutomaticLanding(&document, lower.getId(), upper.getId()).front(); });
  return *document.get<StairsLanding>(id);
}

// The upper run starts at height 4, which is 8 risers of 0.5, and 3 further along the same line.
// That gap is what the landing fills.
StairsLanding& LandingTest::straightLanding() {
  lower = &run({0, 0, 0}, {7, 0, 0});
  upper = &run({10, 0, 4}, {15, 0, 4});
  return landingBetween(*lower, *upper);
}

StairsLanding& LandingTest::uShapedLanding() {
  lower = &run({0, 0, 0}, {7, 0, 0});
  // Starts beside the end of the lower run, 4 to the side, and leads back the other way.
  upper = &run({7, 4, 4}, {2, 4, 4});
  return landingBetween(*lower, *upper);
}

StairsLanding& LandingTest::sketchedLanding(double baseElevation) {
  StairsLanding* landing = nullptr;
  edit([&] {
    // The boundary is drawn at height 0; the height of the landing is passed separately.
    const CurveLoop boundary = closedPolyline({{0, 0, 0}, {4, 0, 0}, {4, 2, 0}, {0, 2, 0}});
    landing = StairsLanding::createSketchedLanding(&document, stairs->getId(), &boundary, baseElevation);
  });
  return *landing;
}
