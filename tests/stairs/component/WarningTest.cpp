#include "Drumvel/CleanPairGStep.h"
#include "Drumvel/Floor.h"
#include "TolvaneDB/ADocWarnings.h"
#include "fixtures/Loops.h"
#include "frame/AscendraFailures.h"
#include "stairs/component/AscendraBasicWarning.h"
#include "stairs/component/ComponentFixture.h"

namespace {
using Warning = AscendraBasicWarning;

struct Warnings : ComponentTest {
  // After a regeneration, which drops what no longer holds.
  int countKept(const Warning& warning) {
    document.regenerate();
    return static_cast<int>(std::ranges::count_if(
        ADocWarnings::get(&document)->getKept().getAll(),
        [&](const auto& kept) { return as<Warning>(kept.get()) && kept->internalCompare(warning) == 0; }));
  }
};

TEST_F(Warnings, EachTypeIsAboutANumberOfElements) {
  for (int type = 0; type <= 18; ++type) {
    const bool isDefined = type >= 1 && type <= 17 && type != 12, isOfTwo = type == 6 || type == 10;
    for (const bool two : {false, true}) {
      const ElementIdSet ids = two ? ElementIdSet{ElementId(5), ElementId(9)} : ElementIdSet{ElementId(5)};
      const auto message = Warning(ids, static_cast<Warning::Type>(type)).createBasicFailureMessage(&document, false);
      ASSERT_EQ(message != nullptr, isDefined && two == isOfTwo) << type;
      if (!message) continue;
      EXPECT_EQ(message->getRefsToShow(), ids) << type;
      EXPECT_EQ(message->getSeverity(), FailureSeverity::Warning) << type;
    }
  }
}

TEST(StairsWarning, IsOrderedByTypeThenSizeThenIds) {
  const auto make = [](std::initializer_list<int> ids, int type) {
    ElementIdSet set;
    for (int id : ids) set.insert(ElementId(id));
    return Warning(set, static_cast<Warning::Type>(type));
  };
  const Warning rising[] = {make({7, 8, 9}, 2), make({5}, 8),    make({9}, 8),
                            make({1, 2}, 8),    make({1, 3}, 8), make({1}, 9)};
  for (int a = 0; a < 6; ++a)
    for (int b = 0; b < 6; ++b) EXPECT_EQ(rising[a].internalCompare(rising[b]), (a > b) - (a < b)) << a << " " << b;
}

TEST_F(Warnings, AreKeptOnceAndGoWithTheirElement) {
  StairsRun& run = this->run({}, 4);
  const Warning warning(run.getId(), Warning::ContinuousRailNotContinuous);
  warning.updateWarning(&document, true);
  warning.updateWarning(&document, true);
  EXPECT_EQ(countKept(warning), 1);
  warning.updateWarning(&document, false);
  EXPECT_EQ(countKept(warning), 0);
  warning.updateWarning(&document, true);
  document.deleteElementAndChildren(run.getId());
  EXPECT_EQ(countKept(warning), 0);
}

TEST_F(Warnings, AStairsOnAFloorMayBeOlderOrYoungerThanTheFloor) {
  stairsType->setConstructionMethod(StairsConstructionMethod::CastInPlace);
  OwnerArr<CurveLoop> outline;
  outline.append(owned(closedPolyline({{0, 0, 0}, {9, 0, 0}, {0, 9, 0}})));
  const ElementId level = document.addElement(makeOwner<Level>(&document, 0.));
  const auto addFloor = [&] { return Floor::create<Floor>(&document, level, outline, 1)->getId(); };
  const ElementId olderFloor = addFloor();
  StairsElement& between = addStairs();
  const ElementId youngerFloor = addFloor();
  document.regenerate();
  for (ElementId floor : {olderFloor, youngerFloor}) {
    const Warning warning(ElementIdSet{between.getId(), floor}, Warning::CannotExtendToFloorStructureLayer);
    EXPECT_FALSE(warning.isStillValid(&document)) << "not joined yet";
    CleanPairGStep::addCleanPairStep(&between, floor);
    EXPECT_TRUE(warning.isStillValid(&document));
    stairsType->setConstructionMethod(StairsConstructionMethod::Precast);
    EXPECT_FALSE(warning.isStillValid(&document)) << "no longer cast in place";
    stairsType->setConstructionMethod(StairsConstructionMethod::CastInPlace);
  }
}

TEST_F(Warnings, OnlyUShapedAutomaticLandingsAreTooShallow) {
  const auto mayBeTooShallow = [&](const StairsLanding& landing) {
    return Warning(landing.getId(), Warning::LandingDepthIsLessThanRunWidth).isStillValid(&document);
  };
  EXPECT_FALSE(mayBeTooShallow(landingAbove(run({}, 4))));
  EXPECT_FALSE(mayBeTooShallow(automaticLanding(run({20, 0, 0}, 4), run({20, 7, 2}, 4))));
  StairsRun& back = run({45, 0, 2}, 4);
  back.getCommonRunCellFW()->flip();
  EXPECT_TRUE(mayBeTooShallow(automaticLanding(run({40, 0, 0}, 4), back)));
}

}  // namespace
