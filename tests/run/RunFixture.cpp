#include "run/RunFixture.h"

RunTest::RunTest(double maxRiserHeight) {
  debugWarnings().clear();
  ElementId ground, upper;
  {
    Transaction transaction(&document, "house");
    StairsUtils::ensureStairsRelatedTypesExist(&document);
    auto* type = document.get<StairsType>(StairsUtils::getDefaultStairsTypeId(&document));
    type->setMaxRiserHeight(maxRiserHeight);
    type->setMinTreadDepth(1);
    type->setMinRunWidth(3);
    ground = document.addElement(makeOwner<Level>(&document, 0.));
    upper = document.addElement(makeOwner<Level>(&document, 10.));
    document.regenerate();
    transaction.commit();
  }
  scope = std::make_unique<StairsEditScope>(&document, "stairs");
  stairs = document.get<StairsElement>(scope->start(ground, upper));
}

RunTest::~RunTest() = default;

StairsRun& RunTest::straightRun(int numTreads, const XYZ& start, Justification::Enum justification) {
  StairsRun* run = nullptr;
  edit([&] {
    const GLine path(start, start + XYZ(numTreads, 0, 0));
    run = StairsRun::createStraightRun(&document, stairs->getId(), &path, justification);
  });
  return *run;
}

std::string placeOf(const StairsRun& run) {
  const GLine* line = static_cast<const StairsStraightRunCell*>(run.getStairsRunCell())->getBaseLine();
  char text[100];
  std::snprintf(text, sizeof text, "%g..%g over %g..%g", run.getBottomElevation(), run.getTopElevation(),
                line->getEnd(0).x, line->getEnd(1).x);
  return text;
}

JoinedRunsTest::JoinedRunsTest() : lower(straightRun(7)), upper(straightRun(6, {11, 0, 4})) {
  edit([&] {
    const Arr<ElementId> ids = StairsLanding::createAutomaticLanding(&document, lower.getId(), upper.getId());
    landing = document.get<StairsLanding>(ids.front());
  });
}

std::string JoinedRunsTest::places() const {
  char elevation[40];
  std::snprintf(elevation, sizeof elevation, ", %g, ", landing->getBaseElevation());
  return placeOf(lower) + elevation + placeOf(upper);
}
