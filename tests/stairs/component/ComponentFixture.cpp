/*
 * Builds the stairs, runs and landings that the component tests work on, all within the fixture's
 * one open transaction. The constructor makes the types and the level first, because addStairs()
 * reads them. Runs and landings then attach to the current stairs by its id. Joins are left to the
 * tests, apart from those an automatic landing may bring.
 */
#include "stairs/component/ComponentFixture.h"

#include "Velkin/PlaneRef.h"
#include "Velkin/Sketch.h"
#include "stairs/component/StairsCurveData.h"
#include "stairs/component/StairsRunAndLandingUtils.h"
#include "stairs/run/StairsStraightRunCell.h"

ComponentTest::ComponentTest() {
  // The pointer is taken before the move, after which the document owns the type.
  const auto addType = [&](auto owned) {
    auto* type = owned.get();
    document.addSymbol(std::move(owned));
    return type;
  };
  runType = addType(makeOwner<StairsRunType>(&document));
  landingType = addType(makeOwner<StairsLandingType>(&document));
  stairsType = addType(makeOwner<StairsType>(&document));
  stairsType->setRunTypeId(runType->getId());
  stairsType->setLandingTypeId(landingType->getId());
  stairsType->setMaxRiserHeight(0.5);
  ground = &add<Level>(0.);
  stairs = &addStairs();
  debugWarnings().clear();
}

StairsElement& ComponentTest::addStairs() {
  StairsElement* added = StairsElement::create(&document, stairsType->getId());
  added->setBaseLevelId(ground->getId());
  // With risers of 0.5 this height takes 20 of them.
  added->setStairsHeight_(10);
  added->setActualRiserHeight(0.5);
  added->setActualTreadDepth(treadDepth);
  return *added;
}

StairsRun& ComponentTest::run(const XYZ& start, int numRisers) {
  StairsRun& run = *StairsRun::create(&document, stairs->getId(), false, false);
  run.addCell(makeOwner<StairsStraightRunCell>());
  // A run has one tread fewer than risers, so 4 risers from the origin give a path from y = 0 to y
  // = 3 and a top at 4 * 0.5 = 2.
  const GLine path(start, start + XYZ(0, (numRisers - 1) * treadDepth, 0));
  run.getCommonRunCellFW()->setBasePath(&path);
  run.setActualRunWidth(4);
  run.setBottomElevation(start.z);
  run.setTopElevation(start.z + numRisers * 0.5);
  FailureDefinitionId failure;
  ElementIdSet failing;
  // The layout comes first, as the boundaries are worked out from it.
  EXPECT_EQ(run.generateRunLayout(), ErrCode::ok);
  EXPECT_EQ(run.generateIntAndBdryInfo(&failure, &failing), ErrCode::ok);
  return run;
}

StairsLanding& ComponentTest::landing(double height, const CurveLoop& outline) {
  Sketch* sketch = createSketch(&document, newOnDatumPlaneRef(*ground));
  StairsRunAndLandingUtils::createCurveElemsFromGCurves(outline, &document, sketch, StairsCurveData::Boundary);
  StairsLanding& landing =
      *StairsLanding::createSketchedLanding(&document, stairs->getId(), invalidElementId, sketch->getId());
  sketch->setUserId(landing.getId());
  landing.setBaseElevation_(height);
  shape();
  return landing;
}

StairsLanding& ComponentTest::landingAbove(const StairsRun& run, double gap) {
  const XYZ end = run.getCommonRunCell()->getBasePath()[0]->getEnd(1);
  // For a run that ends at (0,3) and no gap, the landing covers x from -2 to 2 and y from 3 to 7.
  const double x = end.x, y = end.y + gap;
  return landing(run.getTopElevation(), {{x - 2, y, 0}, {x + 2, y, 0}, {x + 2, y + 4, 0}, {x - 2, y + 4, 0}});
}

StairsLanding& ComponentTest::automaticLanding(StairsRun& lower, StairsRun& upper) {
  using Ends = StairsComponentLogicJoinEndType;
  shape();
  StairsLanding* landing =
      StairsLanding::createAutomaticLanding(&document, &lower, &upper, Ends::ET_RunEnd, Ends::ET_RunStart);
  EXPECT_EQ(document.regenerate(), ErrCode::ok);
  return *landing;
}

void ComponentTest::shape() {
  // The mode lasts until the end of this function, so later regenerations snap again.
  const DebugModes::DebugModeScope loose("Stairs_DontSnapStairsComponent");
  EXPECT_EQ(document.regenerate(), ErrCode::ok);
}

void ComponentTest::lift(StairsLanding& landing, double height) {
  stairs->setBaseLevelOffset_(height);
  landing.setBaseElevation_(height);
  // The offset goes to 0 and not to its former value, so a test that has set another one must set
  // it again.
  stairs->setBaseLevelOffset_(0);
}

void ComponentTest::displace(StairsRun& run) {
  for (auto& curve : run.getCommonRunCellFW()->getBasePathFW()) curve->move({10, 0, 0});
  shape();
}

std::string joinsOf(const StairsRunAndLanding& component) {
  std::string text;
  for (const StairsLogicJoin& join : component.getLogicJoinInfo().getAllJoins())
    text += (text.empty() ? "" : " ") + std::to_string(join.getThisElementId().asInteger64()) + "-" +
            std::to_string(join.getPeerElementId().asInteger64());
  return text;
}
