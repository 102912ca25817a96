/*
 * Checks the layout data of runs and landings: tread and run records, riser heights, tread
 * numbers, contours, plan faces, boundaries and the stored form. Most cases lay out a run through
 * the fixture, change or damage its layout, call one generating method and compare the records.
 * The numbers follow from risers of 0.5, treads of 1 and a width of 4. Failures come back in two
 * ways: the methods return an error, while the regeneration step returns ok and posts the failure
 * in the document.
 */
#include "Orbisk/GeomGenerator.h"
#include "Orbisk/Geometry.h"
#include "Orbisk/Surface.h"
#include "Tarvek/ADumpContext.h"
#include "Tarvek/Engine.h"
#include "frame/AscendraFailures.h"
#include "stairs/component/ComponentFixture.h"
#include "stairs/component/ComponentRegenSteps.h"
#include "stairs/component/TreadLoops.h"

namespace {
using Ends = StairsComponentLogicJoinEndType;

using Layout = ComponentTest;

TEST_F(Layout, ARunReportsItsTreadsAndRunRecords) {
  runType->setHasTread(true);
  runType->setTreadThickness(0.1);
  runType->setStructuralDepth(0.7);
  StairsRun& run = this->run({0, 0, 3}, 5);
  ASSERT_EQ(run.generateTreadRunInfo(), ErrCode::ok);
  // Five risers, numbered 0 to 4, enclose four treads.
  ASSERT_EQ(run.getStairsTreadInfos().count(), 4);
  ASSERT_EQ(run.getStairsRunInfos().count(), 1);
  const StairsRunInfo& info = *run.getStairsRunInfos()[0];
  EXPECT_EQ(info.m_firstRiser, 0);
  EXPECT_EQ(info.m_lastRiser, 4);
  EXPECT_NEAR(info.m_slope, 0.5, 1e-9);
  // The run starts at 3 and its first riser leads to 3.5. The tread of 0.1 and the structure of
  // 0.7 lie below that, which puts the cut at 2.7.
  EXPECT_NEAR(info.m_cutElev, info.m_origin.z - 0.8, 1e-9);
  EXPECT_NEAR(info.m_origin.z, 3.5, 1e-9);
}

TEST_F(Layout, HeightsDependOnHowARunBegins) {
  StairsRun& run = this->run({0, 0, 3}, 4);
  EXPECT_DOUBLE_EQ(run.getHeightAtRiserNew(0), 3.5);
  EXPECT_TRUE(run.isRealRiser(0) && run.isRealRiser(3));
  run.setBeginWithRiser(false);
  run.setEndWithRiser(false);
  EXPECT_DOUBLE_EQ(run.getHeightAtRiserNew(0), 3);
  EXPECT_DOUBLE_EQ(run.getHeightAtRiserNew(2), 4);
  EXPECT_FALSE(run.isRealRiser(0) || run.isRealRiser(3));
  EXPECT_TRUE(run.isRealRiser(1));
}

TEST_F(Layout, TreadsAreCountedThroughTheStairs) {
  StairsRun& lower = run({}, 4);
  StairsLanding& landing = landingAbove(lower);
  // Starts where the landing ends: at y = 3 + 4 and at the height of four risers, 2.
  StairsRun& upper = run({0, 7, 2}, 3);
  StairJoinUtils::makeOneLogicJoin(&lower, Ends::ET_RunEnd, &landing, Ends::ET_Landing);
  StairJoinUtils::makeOneLogicJoin(&upper, Ends::ET_RunStart, &landing, Ends::ET_Landing);
  lower.generateTreadRunInfo();
  EXPECT_EQ(lower.getNumberOfTreads(), 3);
  EXPECT_EQ(landing.getNumberOfTreads(), 1);
  // Numbers start at 0 and go on from one component to the next: the lower run has 0 to 2, the
  // landing 3, and the upper run begins at 4.
  EXPECT_EQ(lower.getStartTreadNumber(), 0);
  EXPECT_EQ(landing.getStartTreadNumber(), 3);
  EXPECT_EQ(upper.getStartTreadNumber(), 4);
  EXPECT_EQ(upper.getStartRunInfoNum(), 2);
}

TEST_F(Layout, ContoursGoRoundEachTread) {
  StairsRun& run = this->run({}, 3);
  run.setEndWithRiser(false);
  const Arr<TreadContour> contours = run.getTreadContours();
  ASSERT_EQ(contours.count(), 2);
  const TreadContour& first = contours[0];
  EXPECT_EQ(show(first.lower) + " " + show(first.right) + " " + show(first.upper) + " " + show(first.left),
            "(-2,0,0)-(2,0,0) (2,0,0)-(2,1,0) (2,1,0)-(-2,1,0) (-2,1,0)-(-2,0,0)");
  EXPECT_DOUBLE_EQ(first.upperHeight - first.lowerHeight, 0.5);
  EXPECT_DOUBLE_EQ(contours[1].upperHeight, contours[1].lowerHeight) << "the last tread is level";
}

TEST_F(Layout, APlanFaceIsWhatACutLoopLeavesOfTheTread) {
  const StairsRun& run = this->run({}, 3);
  const StairsRunLayoutInfo& layout = run.getCompatibleCrvInfo();
  const auto faceWithin = [&](const CurveLoop* cutLoop) -> std::string {
    LocalGeomGenerator generator;
    Geometry geometry;
    geometry.setGeomGenerator(&generator);
    Face* face = nullptr;
    EXPECT_EQ(run.generateOnePlanGRepFace(geometry, layout.getRiserItorAtIdx(0), layout.getRiserItorAtIdx(1), 7, 5,
                                          cutLoop, nullptr, &face),
              ErrCode::ok);
    return face ? show(face->computeBBox().getMin()) + show(face->computeBBox().getMax()) : "none";
  };
  // The tread covers x from -2 to 2 and y from 0 to 1, so it shares with the corner loop only x
  // from 1 to 2 and y from 0.5 to 1. The other loop lies beside it and leaves no face, which still
  // counts as ok.
  const CurveLoop corner = closedPolyline({{1, 0.5, 0}, {3, 0.5, 0}, {3, 2, 0}, {1, 2, 0}}),
                  apart = closedPolyline({{5, 0, 0}, {6, 0, 0}, {6, 1, 0}});
  EXPECT_EQ(faceWithin(nullptr), "(-2,0,7)(2,1,7)");
  EXPECT_EQ(faceWithin(&corner), "(1,0.5,7)(2,1,7)");
  EXPECT_EQ(faceWithin(&apart), "none");
}

TEST_F(Layout, TheSidesOfTheLastTreadGoOnAlongTheLanding) {
  StairsRun& run = this->run({}, 4);
  StairsLanding& landing = landingAbove(run);
  Owner<CurveLoop> left, right;
  run.getBdryExtCrvByRiser(3, 0, left, right, false, landing.getId());
  EXPECT_EQ(show(left), "none") << "without an offset";
  StairJoinUtils::makeOneLogicJoin(&run, Ends::ET_RunEnd, &landing, Ends::ET_Landing);
  shape();
  // No landing is named this time, but the join exists by now. The last riser is at y = 3, and the
  // offset of 0.5 takes both sides on to 3.5.
  run.getBdryExtCrvByRiser(3, 0.5, left, right, false, invalidElementId);
  EXPECT_EQ(show(left) + " " + show(right), "(-2,3.5,0)-(-2,3,0) (2,3,0)-(2,3.5,0)");
}

TEST_F(Layout, PartsOfAnOutlineNameTheirComponent) {
  StairsRun& run = this->run({}, 4);
  CurveLoop outline;
  LocalGeomGenerator generator;
  const StairsRunLayoutInfo& layout = run.getCompatibleCrvInfo();
  StairsRailingGRepConstructionUtils::makeComponentTreadLoopFromLayout(
      &generator, 16, &outline, layout, layout.begin(), layout.getRiserItorAtIdx(1), 0, 0, nullptr, &run, 0, 0, true);
  for (const bool withSides : {false, true}) {
    OwnerArr<Surface> starts, ends;
    // Starts with a foreign id to show that the call replaces the contents of the list and does
    // not add to them.
    Arr<ElementId> components{ElementId(77)};
    const auto parts = run.extractPartOfStairsLoop(&outline, &generator, withSides, true, withSides, false, 0, starts,
                                                   ends, &components);
    ASSERT_EQ(parts.count(), 1);
    EXPECT_EQ(parts[0]->numCurves(), withSides ? 3 : 1);
    EXPECT_EQ(starts.count() + ends.count(), 2);
    EXPECT_EQ(components, withSides ? Arr<ElementId>{} : Arr<ElementId>{run.getId()});
  }
}

TEST_F(Layout, WithoutRisersThereIsAFailureAndTheOldRecordsStay) {
  StairsRun& run = this->run({}, 4);
  run.generateTreadRunInfo();
  // Risers and their order are cleared together, so that the order doesn't name risers that are
  // gone.
  run.getCompatibleCrvInfoForWrite().getRisersFW().clear();
  run.getCompatibleCrvInfoForWrite().getRiserOrderFW().clear();
  FailureDefinitionId failure;
  ElementIdSet failing;
  ASSERT_EQ(run.generateIntAndBdryInfo(&failure, &failing), ErrCode::ok);
  EXPECT_EQ(run.generateTreadRunInfo(), ErrCode::failed);
  // The three records from the first call are still there, since a failed call leaves them alone.
  EXPECT_EQ(run.getStairsTreadInfos().count(), 3);
}

// Boundaries that are full circles.
void closeBoundaries(StairsRun& run) {
  for (BoundaryChain& boundary : run.getCompatibleCrvInfoForWrite().getBdriesFW()) {
    boundary = BoundaryChain();
    boundary.acquireToBack(levelArc({}, 2, 0, pi), 1, -1, false, false);
    boundary.acquireToBack(levelArc({}, 2, pi, twoPi), 2, -1, false, false);
  }
}

TEST_F(Layout, ClosedBoundariesAreReported) {
  StairsRun& run = this->run({}, 4);
  closeBoundaries(run);
  FailureDefinitionId failure;
  // The foreign id shows that the set is emptied even when the call fails.
  ElementIdSet failing{ElementId(77)};
  EXPECT_EQ(run.generateIntAndBdryInfo(&failure, &failing), ErrCode::failed);
  EXPECT_EQ(failure, FailureDefinitionId(SketchFailures::StairClosedBoundariesError));
  EXPECT_TRUE(failing.empty());

  EXPECT_EQ(StairsComponentIntAndBdryInfoRegenStep(run.getId()).execute(&document, nullptr), ErrCode::ok);
  EXPECT_TRUE(hasFailure(SketchFailures::StairClosedBoundariesError));
}

TEST_F(Layout, AFailureWithoutANameIsNotPosted) {
  StairsRun& run = this->run({}, 4);
  // Without any boundaries the call fails but names no failure, so the step has nothing to post
  // and still returns ok.
  run.getCompatibleCrvInfoForWrite().getBdriesFW().clear();
  FailureDefinitionId failure;
  ElementIdSet failing;
  ASSERT_NE(run.generateIntAndBdryInfo(&failure, &failing), ErrCode::ok);
  ASSERT_FALSE(failure.isValid());
  EXPECT_EQ(StairsComponentIntAndBdryInfoRegenStep(run.getId()).execute(&document, nullptr), ErrCode::ok);
  EXPECT_EQ(numFailures(), 0);
  EXPECT_TRUE(run.getLeftBdry().empty());
}

TEST_F(Layout, BoundarySegmentsLeadToTheirSketchLines) {
  StairsRun& run = this->run({}, 4);
  closeBoundaries(run);
  // Only segments 0 and 1 exist. One past the end fails, while a negative segment or a third side
  // is a bad argument. In each of these cases the id is reset to -1, which is why it starts as 5
  // below.
  const struct {
    int side, segment;
    Err err;
    int id;
  } cases[] = {{0, 1, ErrCode::ok, 2},
               {1, 0, ErrCode::ok, 1},
               {0, 2, ErrCode::failed, -1},
               {2, 0, ErrCode::badArgument, -1},
               {0, -1, ErrCode::badArgument, -1}};
  for (const auto& c : cases) {
    ElementId id(5);
    EXPECT_EQ(run.getBoundaryCurveElemId(c.side, c.segment, &id), c.err) << c.side << " " << c.segment;
    EXPECT_EQ(id, ElementId(c.id)) << c.side << " " << c.segment;
  }
  EXPECT_THROW(run.getBoundaryCurveElemId(0, 0, nullptr), ArgumentNullException);
}

TEST_F(Layout, AStoredComponentComesBackWhole) {
  StairsRun& run = this->run({}, 4);
  StairsLanding& landing = landingAbove(run);
  StairJoinUtils::makeOneLogicJoin(&run, Ends::ET_RunEnd, &landing, Ends::ET_Landing);
  run.generateTreadRunInfo();
  run.addStringer(ElementId(99));
  run.setSupportExistenceStatusMap(3, StairsSupportExistenceType::Deleted);
  run.flipMirror();
  shape();
  // Set after the last regeneration, so that 4 is the value that gets stored.
  run.setBaseRiserIndex(4);
  ASSERT_EQ(transaction.commit(), TransactionStatus::Committed);

  const auto loaded = ADocument::fromBytes(document.toBytes());
  // Read through the base class, since the stored members checked here are reached without knowing
  // that it is a run.
  const auto* copy = loaded->get<StairsRunAndLanding>(run.getId());
  ASSERT_NE(copy, nullptr);
  EXPECT_EQ(copy->getStairsId(), stairs->getId());
  EXPECT_EQ(copy->getConnections()[0], run.getConnections()[0]);
  EXPECT_EQ(copy->getNumOfRisersLinesInLayoutInfo(), 4);
  EXPECT_EQ(copy->getOrderedStairs().count(), 4);
  EXPECT_EQ(copy->getStairsTreadInfos().count(), 3);
  EXPECT_EQ(copy->getStringerArr(), run.getStringerArr());
  EXPECT_EQ(copy->getSupportExistenceStatusMap(), run.getSupportExistenceStatusMap());
  EXPECT_TRUE(copy->getIsMirrored());
  EXPECT_EQ(copy->getBaseRiserIndex(), 4);

  ADumpContext dump;
  copy->dump(dump);
  EXPECT_NE(dump.getText().utf8().find("Total 1 Joins:\n   Join 0: this id ("), std::string::npos);
}

}  // namespace
