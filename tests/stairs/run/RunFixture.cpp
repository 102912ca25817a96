#include "stairs/run/RunFixture.h"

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
