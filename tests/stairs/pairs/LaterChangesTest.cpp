#include "TolvaneDB/UndoStack.h"
#include "fixtures/House.h"
#include "fixtures/OpenStairs.h"
#include "railing/element/BaseRailing.h"
#include "railing/type/BaseRailingAttr.h"
#include "stairs/landing/StairsAutomaticLandingCell.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/multistory/MultistoryStairs.h"
#include "stairs/support/StairsSupportType.h"

namespace {

// What a later change of a transaction does to an earlier one.
class LaterChanges : public OpenStairsTest {
 protected:
  StairsLanding& join(const StairsRun& lower, const StairsRun& upper) {
    edit([&] { landingId = StairsLanding::createAutomaticLanding(&document, lower.getId(), upper.getId())[0]; });
    return *document.get<StairsLanding>(landingId);
  }
  ElementId landingId;
};

TEST_F(LaterChanges, MayAskForWhatTheEarlierOneDid) {
  StairsRun &lower = addRun({0, 0, 0}, {5, 0, 0}), &upper = addRun({9, 0, 3}, {14, 0, 3});
  StairsLanding& landing = join(lower, upper);
  // The landing has followed the run before it gets the same height.
  edit([&] {
    lower.setRelativeTopElevationForAPI(3.5);
    landing.setRelativeBaseElevation(3.5);
  });
  EXPECT_NEAR(lower.getTopElevation(), 3.5, 1e-9);
  EXPECT_NEAR(landing.getBaseElevation(), 3.5, 1e-9);
  EXPECT_NEAR(upper.getBottomElevation(), 3.5, 1e-9);
  EXPECT_EQ(upper.getActualNumberOfRisers(), 6);
}

TEST_F(LaterChanges, TakeTheErrorsOfADeletedRunAlong) {
  StairsRun &lower = addRun({0, 0, 0}, {5, 0, 0}), &upper = addRun({9, 0, 3}, {14, 0, 3});
  join(lower, upper);
  edit([&] {
    lower.setRelativeTopElevationForAPI(3.5);
    document.deleteElementAndChildren(lower.getId());
  });
  EXPECT_EQ(stairs->getStairsRuns().count(), 1);
}

// The components above follow the top that is given, by itself or with a path, not the riser.
TEST_F(LaterChanges, ARunTradesItsLastRiserForATread) {
  StairsRun &lower = addRun({0, 0, 0}, {5, 0, 0}), &upper = addRun({9, 0, 3}, {14, 0, 3});
  StairsLanding& landing = join(lower, upper);
  for (const bool byPath : {false, true})
    for (const double top : {3., 2.5, 3.5}) {
      SCOPED_TRACE(top);
      edit([&] {
        lower.setEndWithRiser(false);
        const GLine path({5 - 2 * top, 0, 0}, {5, 0, 0});
        byPath ? void(StairsRun::setLocationPathForStraightRun(&lower, &path))
               : lower.setRelativeTopElevationForAPI(top);
      });
      EXPECT_NEAR(lower.getTopElevation(), top, 1e-9);
      EXPECT_NEAR(landing.getBaseElevation(), top, 1e-9);
      EXPECT_NEAR(upper.getBottomElevation(), top, 1e-9);
      EXPECT_NEAR(upper.getTopElevation(), top + 3, 1e-9);
      EXPECT_EQ(lower.getActualNumberOfTreads(), std::lround(top / 0.5));
      EXPECT_NEAR(lower.getStairsPath()->first()->getEnd(0).x, 5 - 2 * top, 1e-9);
      EXPECT_NEAR(upper.getStairsPath()->first()->getEnd(0).x, 9, 1e-9);
      document.undo();
    }
}

TEST_F(LaterChanges, TheLastDepthOfALandingHolds) {
  StairsRun &lower = addRun({0, 0, 0}, {7, 0, 0}), &upper = addRun({7, 4, 4}, {0, 4, 4});
  StairsLanding& landing = join(lower, upper);
  edit([&] {
    for (const double depth : {5., 3.5})
      EXPECT_EQ(landing.getAutomaticLandingCellForWrite()->changeLandingDepth(depth), ErrCode::ok);
  });
  EXPECT_NEAR(landing.getAutomaticLandingCell()->getLandingDepth(), 3.5, 1e-9);
}

// The stairs needs as many risers as its new limits ask for, and no fewer than its runs have left.
TEST_F(LaterChanges, LevelsAndTypesSeeTheRunsAsTheyAre) {
  StairsRun& run = addRun({0, 0, 0}, {19, 0, 0});
  const auto shorten = [&] { run.setRelativeTopElevationForAPI(8); };
  edit([&] {
    shorten();
    type().setMaxRiserHeight(0.6);
  });
  EXPECT_NEAR(stairs->getActualRiserHeight(), 10. / 17, 1e-9);
  document.undo();
  ASSERT_EQ(scope->commit(), ErrCode::ok);
  edit([&] {
    shorten();
    document.get<Level>(stairs->getTopLevelId())->setElevation(9.3);
  });
  EXPECT_NEAR(stairs->getActualRiserHeight(), 9.3 / 19, 1e-9);
}

TEST_F(LaterChanges, LevelsThatMoveOneAfterAnotherMoveTogether) {
  StairsRun& run = addRun({0, 0, 0}, {19, 0, 0});
  ASSERT_EQ(scope->commit(), ErrCode::ok);
  edit([&] {
    for (ElementId id : {stairs->getBaseLevelId(), stairs->getTopLevelId()}) {
      auto* level = document.get<Level>(id);
      level->setElevation(level->getElevation() + 9.5);
    }
  });
  EXPECT_EQ(run.getActualNumberOfRisers(), 20);
  EXPECT_NEAR(run.getTopElevation(), 19.5, 1e-9);
}

TEST_F(LaterChanges, ALandingThatIsDeletedHasPassedTheEarlierOnesOn) {
  StairsRun &lower = addRun({0, 0, 0}, {5, 0, 0}), &upper = addRun({9, 0, 3}, {14, 0, 3});
  const ElementId landing = join(lower, upper).getId();
  const std::function<void()> changes[] = {[&] { lower.setRelativeTopElevationForAPI(4); },
                                           [&] { stairs->setActualTreadDepth(1.2); }};
  const std::size_t numEntries = document.undoStack().numEntries();
  for (const auto& change : changes) {
    std::set<std::string> seen;
    for (const bool isTogether : {false, true}) {
      if (!isTogether) edit(change);
      edit([&] {
        if (isTogether) change();
        document.deleteElementAndChildren(landing);
      });
      seen.insert(describe(*stairs));
      while (document.undoStack().numEntries() > numEntries) document.undo();
    }
    EXPECT_EQ(seen.size(), 1);
  }
}

// Only a run that hangs on the outer edge of its stringer moves when that gets wider.
TEST_F(LaterChanges, ANewJustificationMovesNothing) {
  StairsRun& run = addRun({0, 0, 0}, {9, 0, 0});
  edit([&] {
    for (StairsSupportType* support : document.all<StairsSupportType>()) support->setWidth(0.4);
    run.setLocationLineJustification(StairsRunLocationPathJustification::LeftExterior);
  });
  EXPECT_NEAR(run.getStairsPath()->first()->getEnd(0).y, 0, 1e-9);
}

TEST_F(LaterChanges, AMultistoryStairsFitsItsStairsAsItIs) {
  addRun({0, 0, 0}, {19, 0, 0});
  ASSERT_EQ(scope->commit(), ErrCode::ok);
  edit([&] {
    stairs->setDesiredNumberOfRisers(25);
    MultistoryStairs::create(stairs);
  });
  EXPECT_NEAR(stairs->getTopLevelOffset(), -2, 1e-9);
}

TEST_F(LaterChanges, AMemberThatLosesARunIsNotStretched) {
  const StairsRun& lower = addRun({0, 0, 0}, {9, 0, 0});
  const ElementId upper = addRun({12, 0, 5}, {21, 0, 5}).getId();
  ASSERT_EQ(scope->commit(), ErrCode::ok);
  edit([&] {
    MultistoryStairs::create(stairs);
    document.deleteElementAndChildren(upper);
  });
  EXPECT_NEAR(lower.getTopElevation(), 5, 1e-9);
}

// The first offset gives the member 19 risers, from which the next count follows.
TEST_F(LaterChanges, ANewLevelFollowsTheOffsetBeforeIt) {
  addRun({0, 0, 0}, {19, 0, 0});
  ASSERT_EQ(scope->commit(), ErrCode::ok);
  edit([&] { MultistoryStairs::create(stairs); });
  const std::function<void()> offset = [&] { stairs->setTopLevelOffset(-0.7); }, level = [&] {
    stairs->setBaseLevelId(document.addElement(makeOwner<Level>(&document, -0.5)));
  };
  edit(offset);
  edit(level);
  const double riserHeight = stairs->getActualRiserHeight();
  document.undo();
  document.undo();
  edit([&] {
    offset();
    level();
  });
  EXPECT_NEAR(stairs->getActualRiserHeight(), riserHeight, 1e-9);
}

// The member is stretched over its story when its riser goes, not once more when its top is given.
TEST_F(LaterChanges, TheTopOfAMemberHoldsAfterItsLastRiserWent) {
  StairsRun& run = addRun({0, 0, 0}, {19, 0, 0});
  ASSERT_EQ(scope->commit(), ErrCode::ok);
  edit([&] { MultistoryStairs::create(stairs); });
  edit([&] {
    run.setEndWithRiser(false);
    run.setRelativeTopElevationForAPI(9);
  });
  EXPECT_NEAR(run.getTopElevation(), 9, 1e-9);
}

TEST_F(LaterChanges, TakeTheNewRailingsOfADeletedRunAlong) {
  addRun({0, 0, 0}, {9, 0, 0});
  const StairsRun& upper = addRun({13, 0, 5}, {22, 0, 5});
  ASSERT_EQ(scope->commit(), ErrCode::ok);
  ElementIdSet railings;
  edit([&] {
    BaseRailing::addDefaultStairsRailingType(&document);
    railings = BaseRailing::create(&document, stairs->getId(), document.all<BaseRailingAttr>()[0]->getId(),
                                   RailingPlacementPosition::Treads);
    document.deleteElementAndChildren(upper.getId());
  });
  EXPECT_EQ(railings.count(), 4);
  EXPECT_EQ(document.all<BaseRailing>().count(), 2);
}

// Each remaining tread keeps its place.
TEST_F(LaterChanges, BothEndsOfAFreeRunMoveForThemselves) {
  StairsRun& run = addRun({0, 0, 0}, {9, 0, 0});
  const std::function<void()> bottom = [&] { run.setRelativeBottomElevationForAPI(0.5); },
                              top = [&] { run.setRelativeTopElevationForAPI(4.5); };
  for (const bool bottomFirst : {true, false}) {
    edit([&] {
      (bottomFirst ? bottom : top)();
      (bottomFirst ? top : bottom)();
    });
    const Owner<CurveLoop> path = run.getStairsPath();
    EXPECT_NEAR(path->first()->getEnd(0).x, 1, 1e-9);
    EXPECT_NEAR(path->first()->getEnd(1).x, 8, 1e-9);
    document.undo();
  }
}

}  // namespace
