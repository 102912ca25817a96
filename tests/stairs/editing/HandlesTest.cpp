#include "Editing.h"
#include "Lumora/Annotations.h"
#include "TolvaneDB/SketchHelper.h"
#include "Velkin/CurveElem.h"
#include "Velkin/Sketch.h"
#include "fixtures/Drawings.h"
#include "fixtures/OlderDocument.h"
#include "frame/AscendraFailures.h"
#include "frame/BuiltInParameters.h"
#include "frame/DLLAccess_AscendraDBImpl.h"
#include "stairs/editing/Previews.h"
#include "stairs/editing/StairsControls.h"
#include "stairs/landing/LandingCurvesCreationParams.h"
#include "stairs/run/sketched/StairsSketchedRunCell.h"
#include "stairs/run/winder/StairsWinderRunCell.h"

namespace {

class RunHandles : public ShapedRunsTest {
 protected:
  // Each handle along its arrow or its run, and back by undo.
  void expectAllDraggable(StairsRun& run, int count) {
    crs::Set<Pick> picks;
    run.getCommonRunCell()->getPicks4KnownShapeHandleCtrls(picks);
    EXPECT_EQ(picks.count(), count);
    const std::string before = describe(*stairs);
    const double width = run.getActualRunWidth();
    for (const Pick& pick : picks) {
      SCOPED_TRACE(getPickedTag(&pick));
      ShapeHandleControlData handle;
      run.getMoveHelper()->getShapeHandleControlDataImpl(&document, nullptr, pick, handle);
      XYZ way = asUnitOrZero(handle.arrow);
      if (way == XYZ() && run.getMoveHelper()->getSpecialAllowedDir(&pick, way, nullptr, nullptr)) way = {-0.3, 1, 0};
      way = way * (way.z < 0 ? -0.8 : 0.8);
      // The middle leg of a winder may be as short as it can be.
      const bool isReversed = drag(document, pick, way);
      if (isReversed) ASSERT_TRUE(run.isWinderRun() && !drag(document, pick, -way));
      EXPECT_TRUE(describe(*stairs) != before || run.getActualRunWidth() != width);
      if (!isReversed) EXPECT_GE(run.getActualRunWidth(), width) << "the arrows of the sides point outwards";
      EXPECT_EQ(findFaults(document), "");
      document.undo();
      ASSERT_EQ(describe(*stairs), before);
    }
  }
  const GCurve& leg(const StairsRun& run, int i) { return *run.getCommonRunCell()->getBasePath()[i]; }
};

TEST_F(RunHandles, OfAStraightRun) { expectAllDraggable(addRun({0, 0, 1}, {6, 0, 1}), 6); }
TEST_F(RunHandles, OfASpiralRun) { expectAllDraggable(addSpiral(5, 1, Justification::Center, 1), 9); }
TEST_F(RunHandles, OfAWinderWithTwoLegs) {
  expectAllDraggable(addWinder(13, 2, true, StairsWinderStyle::Balanced, Justification::Center, 1), 10);
}
TEST_F(RunHandles, OfAWinderWithThreeLegs) {
  expectAllDraggable(addWinder(17, 3, false, StairsWinderStyle::Balanced, Justification::Center, 1), 13);
}

TEST_F(RunHandles, AWinderKeepsItsTreadsWhenALegOrSideIsDragged) {
  StairsRun& run = addWinder(14, 2, true);
  const XYZ corner = leg(run, 0).getEnd(1);
  const auto secondLeg = [&] { return handleOf(run, run.getCommonRun2DBoundaryCurveRefs(true)[1]); };
  EXPECT_EQ(drag(document, secondLeg(), {0, 0.5, 3}), 0);
  EXPECT_AT(leg(run, 0).getEnd(1), corner + XYZ(0, 0.5, 0));

  const std::string before = storedForm(document);
  EXPECT_NE(drag(document, secondLeg(), {0, 30, 0}), 0);
  EXPECT_NE(drag(document, handleOf(run, run.getLeftRefFace(0)), {4, 0, 0}), 0);
  EXPECT_EQ(storedForm(document), before);

  const double right = run.getRightBoundary2D()->first()->getEnd(0).x;
  EXPECT_EQ(drag(document, handleOf(run, run.getLeftRefFace(0)), {-1, 0, 0}), 0);
  EXPECT_NEAR(run.getActualRunWidth(), 4, 1e-9);
  EXPECT_NEAR(run.getRightBoundary2D()->first()->getEnd(0).x, right, 1e-9);
  EXPECT_EQ(run.getActualNumberOfRisers(), 14);

  XYZ direction;
  const Pick front = handleOf(run, run.getFrontRefFace());
  EXPECT_EQ(run.getMoveHelper()->getSpecialAllowedDir(&front, direction, nullptr, nullptr), 0);
  EXPECT_AT(direction, XYZ(0, 1, 0));
}

TEST_F(RunHandles, WhatIsJoinedToAWinderFollows) {
  StairsRun& winder = addWinder(12, 2, true);
  StairsRun& next = addRunAfter(winder, 4, 5);
  edit([&] { StairsLanding::createAutomaticLanding(&document, winder.getId(), next.getId()); });
  const XYZ gap = leg(next, 0).getEnd(0) - leg(winder, 1).getEnd(1);
  EXPECT_EQ(drag(document, handleOf(winder, winder.getCommonRun2DBoundaryCurveRefs(true)[1]), {0, 0.5, 0}), 0);
  EXPECT_AT(leg(next, 0).getEnd(0) - leg(winder, 1).getEnd(1), gap);

  for (const auto& [face, way] : {std::pair(&StairsRun::getBackRefFace, XYZ(-1.2, 0, 0)),
                                  std::pair(&StairsRun::getFronterRefFace, XYZ(0, -1, 0))}) {
    const double top = winder.getTopElevation();
    EXPECT_EQ(drag(document, handleOf(winder, (winder.*face)()), way), 0);
    EXPECT_NEAR(winder.getTopElevation(), top + 0.5, 1e-9);
    EXPECT_NEAR(next.getBottomElevation(), top + 0.5, 1e-9);
    EXPECT_EQ(findFaults(document), "");
  }
}

TEST_F(RunHandles, DimensionsMeasureTheOuterSideAndChangeTheWidth) {
  StairsRun& run = addWinder(12, 2, false);
  const OwnerArr<Dimension> dimensions = selfDimsOf(run);
  ASSERT_EQ(dimensions.count(), 3);
  EXPECT_NEAR(dimensions[0]->getValue(), leg(run, 0).approxLength() + 1.5, 1e-9);
  EXPECT_TRUE(dimensions[0]->isSegSizedLikeControl());
  Arr<TempDimData> references;
  run.getRefsToDimensionFrom(false, Pick(run.getId()), references);
  EXPECT_EQ(references.count(), 8);

  StairsRun& straight = addRun({20, 0, 6}, {25, 0, 6});
  references.clear();
  straight.getRefsToDimensionFrom(false, Pick(straight.getId()), references);
  EXPECT_EQ(references.count(), 6);
  DLLAccess_AscendraDBImpl service;
  for (const auto& dimension : selfDimsOf(straight))
    edit([&] {
      for (const double value : {dimension->getValue() + 1, 1e9, std::nan("")})
        service.changeStairsComponentByTempDim({}, *dimension, value);
    });
  EXPECT_NEAR(straight.getActualRunWidth(), 4, 1e-9);
  EXPECT_EQ(straight.getActualNumberOfTreads(), 5);
}

TEST_F(RunHandles, AnEndControlFollowsItsRunAndDiesWithIt) {
  StairsRun& run = addRun({0, 0, 0}, {6, 0, 0});
  ElementId id;
  edit([&] { id = document.addElement(StairsRunEndControl::create(&document, run.getId(), 1)); });
  drag(document, handleOf(run, run.getBackRefFace()), {2, 0, 0});
  EXPECT_AT(document.get<StairsRunEndControl>(id)->getOrigin(), XYZ(8, 0, run.getActualHeight()));
  const auto graphics = document.getElement(id)->generateGRep(addPlan(document, stairs->getBaseLevelId()), nullptr);
  ASSERT_TRUE(graphics);
  EXPECT_AT(as<GControl>(graphics->getSubNode(0))->position, XYZ(8, 0, run.getActualHeight()));
  edit([&] { document.deleteElementAndChildren(run.getId()); });
  EXPECT_FALSE(document.getElement(id));
}

TEST_F(RunHandles, PreviewsShowRisersOutlineAndTheLandingToCome) {
  using namespace StairsRunAndLandingUtils;
  StairsRun &first = addRun({0, 0, 0}, {6, 0, 0}), &second = addRun({8, 2, 3.5}, {8, 7, 3.5});
  const GLine line({0, 0, 0}, {10.4, 0, 0});
  OwnerArr<GCurve> sides, risers, outline;
  ASSERT_EQ(computeRunPreviewBoundariesAndRiserLines(&line, &first, 12, &sides, &risers), 0);
  EXPECT_AT(sides[0]->getEnd(1), XYZ(10.4, 1.5, 0));
  ASSERT_EQ(risers.count(), 11);
  EXPECT_AT(risers.back()->getEnd(1), XYZ(10, -1.5, 0));
  ASSERT_EQ(computeRunPreviewOutline(&line, &first, 12, &outline), 0);
  ASSERT_EQ(outline.count(), 10);
  EXPECT_AT(outline[3]->getEnd(1), XYZ(12, -1.5 - first.getRightStringerWidth(), 0));
  OwnerArr<RawSnap> snaps;
  getTreadDepthSnapsBesideRun(&line, 3, 1, false, &snaps);
  EXPECT_AT(snaps[0]->curve->getEnd(1), XYZ(7.4, -4, 0));

  Arr<ElementId> landings;
  edit([&] { landings = StairsLanding::createAutomaticLanding(&document, first.getId(), second.getId()); });
  const auto* landing = document.get<StairsLanding>(landings[0]);
  auto preview = makeOwner<CurveLoop>();
  ASSERT_EQ(LandingCurvesUtils::createLandingPreview(landing, &second, &leg(second, 0), &preview), 0);
  EXPECT_EQ(preview->numCurves(),
            landing->getBoundaryCurvesRaw()->numCurves() + landing->getLandingPath()->numCurves());
  EXPECT_AT(LandingCurvesCreationParams::create(*landing, second.getId(), shiftBy({0, 1, 0}))
                ->getCurrentRunData()
                .centerLine->getEnd(0),
            XYZ(8, 3, 3.5));
  EXPECT_NE(LandingCurvesUtils::createLandingPreview(stairs, &line, &first, &preview), 0) << "not at the top";
}

TEST_F(RunHandles, APreviewShowsTheLandingWhileTheNextRunIsDrawn) {
  addRun({0, 0, 0}, {7, 0, 0});
  const GLine path({9, 2, 4}, {9, 7, 4});
  auto preview = makeOwner<CurveLoop>();
  StairsRun* drawn = nullptr;
  edit([&] {
    drawn =
        StairsRun::createStraightRun(&document, stairs->getId(), makeOwner<GLine>(path), Justification::Center, true);
    drawn->setBottomElevation(4);
  });
  EXPECT_EQ(LandingCurvesUtils::createLandingPreview(stairs, &path, drawn, &preview), ErrCode::ok);
  EXPECT_EQ(preview->numCurves(), 6 + 2);
}

TEST_F(RunHandles, APreviewKeepsTheWidenedSidesOfItsLanding) {
  const StairsRun &lower = addRun({0, 0, 0}, {7, 0, 0}), &upper = addRun({9, 2, 4}, {9, 7, 4});
  edit([&] { StairsLanding::createAutomaticLanding(&document, lower.getId(), upper.getId()); });
  StairsLanding& landing = *document.all<StairsLanding>().front();
  edit([&] { landing.getAutomaticLandingCellForWrite()->getRightOffsetsFW() = {0.25, 0.5}; });
  const auto cornersOf = [](const CurveLoop& loop) {
    Outline box;
    for (const auto& curve : loop.getCurveArray()) box.grow(atHeight(curve->getEnd(0), 0));
    return show(box.getMin()) + show(box.getMax());
  };
  for (const StairsRun* run : {&lower, &upper}) {
    Owner<GCurve> path = leg(*run, 0).copy();
    if (run == &lower) path->flip();
    auto preview = makeOwner<CurveLoop>();
    ASSERT_EQ(LandingCurvesUtils::createLandingPreview(&landing, run, path.get(), &preview), 0);
    EXPECT_EQ(cornersOf(*preview), cornersOf(*landing.getBoundaryCurvesRaw()));
  }
}

TEST_F(RunHandles, ASideThatGoesOutAndBackLeavesTheRunAsWideAsItsTypeWantsIt) {
  edit([&] { type().setMinRunWidth(3.3); });
  for (StairsRun* run : {&addRun({20, 0, 0}, {26, 0, 0}), &addSpiral(5, 1), &addWinder(14, 2, true)})
    for (const double distance : {0.1, 0.7, 1.3}) {
      ShapeHandleControlData handle;
      const Pick side = handleOf(*run, run->getLeftRefFace(0));
      run->getMoveHelper()->getShapeHandleControlDataImpl(&document, nullptr, side, handle);
      EXPECT_EQ(drag(document, side, asUnitOrZero(handle.arrow) * distance), 0);
      run->getMoveHelper()->getShapeHandleControlDataImpl(&document, nullptr, side, handle);
      EXPECT_EQ(drag(document, side, asUnitOrZero(handle.arrow) * -distance), 0);
      EXPECT_EQ(run->getActualRunWidth(), 3.3);
    }
}

TEST_F(RunHandles, ASpiralTurnsAboutItsAxisAndTakesARadius) {
  StairsRun& run = addSpiral(5, 1);
  XYZ normal, point;
  ASSERT_TRUE(run.getMoveHelper()->getRotationPlane(nullptr, normal, point));
  EXPECT_AT(normal, zAxis);
  edit([&] { run.getMoveHelper()->setRefRadius(GeomRef(run.getId(), run.getCenterRefFace()->getTag()), 7, nullptr); });
  EXPECT_NEAR(as<GCylindricalHelix>(&leg(run, 0))->getRadius(), 7, 1e-9);
}

TEST_F(RunHandles, AnObliqueRightTurnIsDimensionedOnItsOuterSide) {
  StairsRun& run = addWinder(14, 2, false);
  ASSERT_EQ(drag(document, handleOf(run, run.getBackRefFace()), {0, 1.5, 0}), 0);
  ASSERT_GT(leg(run, 1).unitTangent(0, true).y, 0.1);
  EXPECT_NEAR(selfDimsOf(run)[0]->getCurve()->getEnd(0).x, -1.5, 1e-9);
}

TEST_F(RunHandles, AFilletIsNoHandle) {
  StairsRun& run = addWinder(14, 2, true);
  edit([&] {
    run.setParameterValue(ElementId(WinderParameter::filletRadius), DoubleParameterValue(0.5));
    run.setParameterValue(ElementId(WinderParameter::hasFillet), IntegerParameterValue(1));
  });
  const CurveLoop& left = *run.getLeftBoundary2D();
  ASSERT_EQ(left.numCurves(), 3);
  ShapeHandleControlData handle;
  const auto offers = [&](int i) {
    return run.getMoveHelper()->getShapeHandleControlDataImpl(&document, nullptr, handleOf(run, left.getCurve(i)),
                                                              handle);
  };
  EXPECT_FALSE(offers(1));
  ASSERT_TRUE(offers(2));
  EXPECT_AT(atHeight(handle.position, 0), leg(run, 1).evaluate(0.5, true));
  int legIndex = -1;
  EXPECT_TRUE(
      run.getWinderRunCell()->isShapeControlSideFaceRef(run.getAllLeftRefFaces().back()->getTag(), &legIndex, nullptr));
  EXPECT_EQ(legIndex, 1);
}

TEST_F(RunHandles, ASketchWhosePathMissesTheRisersIsRefused) {
  StairsRun& run = addSketched(RunSketch::flared(4));
  const SketchHelper& helper = *run.getSketchHelper();
  Arr<ElementId> path;
  run.getSketchedRunCell()->getStairsPathCurveIds(&path);
  Transaction undone(&document, "sketch");
  MoveHelper::genericTrfOneElem(*document.getElement(path.front()), TrfInfo(shiftBy({0, 50, 0})), nullptr);
  FailureDefinitionId failure;
  EXPECT_NE(helper.validateSketch(*helper.getSketch(), nullptr, &failure), 0);
  EXPECT_EQ(failure, SketchFailures::SketchedRunInvalidPath);
}

TEST(LandingEditing, TheDepthIsTypedIntoItsDimension) {
  for (FlightPlan::Turn turn : {FlightPlan::BackOnTheLeft, FlightPlan::BackOnTheRight}) {
    House house({.turns = {turn}});
    ElementId view;
    house.edit([&] { view = house.document.addElement(makeOwner<DBViewPlan>(&house.document, house.ground)); });
    const OwnerArr<Dimension> dimensions = selfDimsOf(house.landing(0), view);
    ASSERT_EQ(dimensions.count(), 1);
    house.edit([&] { DLLAccess_AscendraDBImpl().changeStairsComponentByTempDim({}, *dimensions[0], 6); });
    EXPECT_NEAR(selfDimsOf(house.landing(0), view)[0]->getValue(), 6, 1e-9);
    house.edit([&] { EXPECT_NE(house.landing(0).getAutomaticLandingCellForWrite()->changeLandingDepth(1e9), 0); });
  }
}

TEST_F(RunHandles, ALandingThatComesToLeadRoundACornerLosesItsMiddleLines) {
  const StairsRun &lower = addRun({0, 0, 0}, {7, 0, 0}), &upper = addRun({7, 4, 4}, {2, 4, 4});
  edit([&] { StairsLanding::createAutomaticLanding(&document, lower.getId(), upper.getId()); });
  const StairsAutomaticLandingCell& cell = *document.all<StairsLanding>().front()->getAutomaticLandingCell();
  EXPECT_TRUE(cell.getUShapeInnerMiddleDragLine() && cell.getUShapeOuterMiddleDragLine());
  const GLine axis({8, 3, 0}, {8, 3, 1});
  edit([&] { EXPECT_EQ(transformElements(document, {upper.getId()}, rotationAbout(axis, -pi / 2)), 0); });
  EXPECT_FALSE(cell.isUShape());
  EXPECT_FALSE(cell.getUShapeInnerMiddleDragLine() || cell.getUShapeOuterMiddleDragLine());
}

TEST(LandingEditing, AnOlderLandingGetsItsMiddleLinesFromItsOutline) {
  House house({.turns = {FlightPlan::BackOnTheLeft}});
  house.edit([&] { house.landing(0).getAutomaticLandingCellForWrite()->changeLandingDepth(6); });
  house.scope->commit();
  Transaction older(&house.document, "older");
  house.landing(0).getAutomaticLandingCellForWrite()->resetShape();
  const auto loaded = OlderDocument(house.document).with("before InitializeUShapeLandingMiddleLines").load();
  const auto* cell = loaded->get<StairsLanding>(house.landings[0])->getAutomaticLandingCell();
  ASSERT_TRUE(cell->getUShapeOuterMiddleLine());
  EXPECT_NEAR(cell->getLandingDepth(), 6, 1e-9);
}

TEST(LandingEditing, AHandleDoesNotMoveAPinnedRunAndSaysSo) {
  House house({.turns = {FlightPlan::Left}});
  house.edit([&] { setPositionLocked(house.run(0), true); });
  const std::string before = storedForm(house.document);
  const Pick handle = handleOf(house.landing(0), house.landing(0).getAutomaticLandingCell()->getPrevDragHandleLine());
  EXPECT_NE(drag(house.document, handle, {-1, 0, 0}), 0);
  EXPECT_TRUE(wasReported(house.document, AscendraFailures::LandingShapeHandleOnPinnedRunFailure));
  EXPECT_EQ(storedForm(house.document), before);
}

TEST_F(RunHandles, ALandingHandleAtASpiralTravelsOnItsCircle) {
  StairsRun& spiral = addSpiral(5, 1);
  StairsRun& next = addRunAfter(spiral, 4, 4);
  edit([&] { StairsLanding::createAutomaticLanding(&document, spiral.getId(), next.getId()); });
  StairsLanding& landing = *document.all<StairsLanding>().front();
  const Pick handle = handleOf(landing, landing.getAutomaticLandingCell()->getPrevDragHandleLine());
  Owner<AObject> circle;
  XYZ direction;
  EXPECT_EQ(landing.getMoveHelper()->getActualMoveDir(&handle, direction), ErrCode::notApplicable);
  ASSERT_TRUE(landing.getMoveHelper()->getConstrainingGeom(handle, circle, nullptr));
  EXPECT_NEAR(as<GArc>(circle.get())->getRadius(), 5, 1e-9);
  const DBViewPlan view(&document, stairs->getBaseLevelId());
  EXPECT_TRUE(
      as<GArc>(landing.getAutomaticLandingCell()->getDragCurveForShapeHandle(&view, getPickedTag(&handle)).get()));
}

}  // namespace
