/*
 * Builds the stairs that the reference tests measure, between levels at 0 and 10. The order of the
 * steps matters: openStairs enters the edit mode, the runs and the landing are made in it, and
 * finishStairs commits it and gives up the scope.
 */
#include "stairs/reference/ReferenceFixture.h"

#include "stairs/element/StairsRailings.h"

#include "Velkin/Level.h"
#include "stairs/element/StairsType.h"
#include "stairs/element/StairsUtils.h"

ReferenceTest::ReferenceTest() {
  change([&] {
    StairsUtils::ensureStairsRelatedTypesExist(document.get());
    auto* type = document->get<StairsType>(StairsUtils::getDefaultStairsTypeId(document.get()));
    type->setMaxRiserHeight(0.5);
    type->setMinTreadDepth(1);
    type->setMinRunWidth(3);
    setRailingsTypeForStairs(document.get(), RailingsTypeChoice::none, false);
    m_ground = document->addElement(makeOwner<Level>(document.get(), 0.));
    m_top = document->addElement(makeOwner<Level>(document.get(), 10.));
  });
}

void ReferenceTest::openStairs() {
  // One session serves several edits until finishStairs ends it.
  if (scope) return;
  scope = std::make_unique<StairsEditScope>(document.get(), "stairs");
  if (stairsId.isValid())
    scope->start(stairsId);
  else
    stairsId = scope->start(m_ground, m_top);
}

void ReferenceTest::finishStairs() {
  ASSERT_TRUE(scope);
  EXPECT_EQ(scope->commit(), ErrCode::ok);
  scope = nullptr;
}

StairsRun& ReferenceTest::addRun(const XYZ& from, const XYZ& to) {
  StairsRun* run = nullptr;
  edit([&] {
    const GLine path(from, to);
    run = StairsRun::createStraightRun(document.get(), stairsId, &path, StairsRunLocationPathJustification::Center);
  });
  runIds.append(run->getId());
  return *run;
}

void ReferenceTest::build(Shape shape, Turn turn) {
  // The lower run climbs 8 risers to 4 and the upper one 12 more to 10, over 11 treads in each
  // shape. In the L the upper axis is at 8.5, half a run width past 7; in the U the axes are 4
  // apart, which leaves a gap of 1 between runs 3 wide.
  const double side = turn == Turn::Left ? 1 : -1;
  addRun({0, 0, 0}, {7, 0, 0});
  if (shape == Shape::Straight) addRun({10, 0, 4}, {21, 0, 4});
  if (shape == Shape::LShape) addRun({8.5, 1.5 * side, 4}, {8.5, 12.5 * side, 4});
  if (shape == Shape::UShape) addRun({7, 4 * side, 4}, {-4, 4 * side, 4});
  if (shape != Shape::OneRun)
    edit([&] { landingId = StairsLanding::createAutomaticLanding(document.get(), runIds[0], runIds[1]).front(); });
  finishStairs();
}
