/*
 * Checks the reference geometry of landings: drag handles, path, top face, side faces and support
 * paths. The automatic landings come from the fixture's build, whose lower run ends at x = 7 and
 * height 4, so these numbers return in the expected points. The sketched landing is made directly
 * in the edit mode and is checked mainly for what it lacks.
 */
#include "Orbisk/Geometry.h"
#include "stairs/landing/StairsAutomaticLandingCell.h"
#include "stairs/reference/ReferenceFixture.h"
#include "stairs/reference/StairsLandingRefGStep.h"

namespace {
TEST_F(ReferenceTest, ALandingAroundACornerHasTwoHandles) {
  build(Shape::LShape);
  const StairsAutomaticLandingCell& cell = *landing().getAutomaticLandingCell();
  // The handle is 0.2 long and centred on the end of the lower run.
  EXPECT_EQ(show(cell.getPrevDragHandleLine()->getEnds()[0]), "(7,0.1,4)");
  EXPECT_EQ(show(cell.getPrevDragHandleLine()->getEnds()[1]), "(7,-0.1,4)");
  EXPECT_TRUE(cell.getNextDragHandleLine());
  EXPECT_FALSE(cell.getUShapeInnerMiddleDragLine());
  EXPECT_EQ(show(landing().getLandingPath()->first()->getEnd(0)), "(7,0,4)");
}

TEST_F(ReferenceTest, ALandingAroundThreeSidesIsDraggedByItsMiddleLines) {
  build(Shape::UShape);
  const StairsAutomaticLandingCell& cell = *landing().getAutomaticLandingCell();
  ASSERT_TRUE(cell.getUShapeInnerMiddleDragLine() && cell.getUShapeOuterMiddleDragLine());
  EXPECT_EQ(cell.getUShapeInnerMiddleDragLine()->getEnd(0).x, 7);
  // The outer line lies 3 beyond the inner one, as much as a run is wide.
  EXPECT_EQ(cell.getUShapeOuterMiddleDragLine()->getEnd(0).x, 10);
  EXPECT_TRUE(cell.getNextDragHandleLine());
}

TEST_F(ReferenceTest, ALandingHasATopFaceAndBandsUnderItsFreeEdges) {
  for (const Turn turn : {Turn::Left, Turn::Right}) {
    // With a valid stairs id the fixture would reopen the old stairs, and build takes its two runs
    // from the front of runIds, so both must be cleared before the second turn.
    stairsId = landingId = invalidElementId;
    runIds.clear();
    build(Shape::LShape, turn);
    // The bare name would already mean the reference being declared, so this-> is needed.
    const StairsLanding& landing = this->landing();
    ASSERT_TRUE(landing.getTopFace());
    EXPECT_EQ(show(landing.getTopFace()->evaluate({0, 0}).normal), "(0,0,1)");
    EXPECT_EQ(landing.getGeometryFromId(landing.getTopFace()->getTag()), landing.getTopFace());
    EXPECT_EQ(landing.getBoundaryCurvesRef()->first()->getEnd(0).z, 4);
    EXPECT_EQ(landing.getSideFaceArr().count(), 2);
    for (const auto& face : landing.getSideFaceArr()) {
      EXPECT_DOUBLE_EQ(face->getSurface()->evaluate({0, 0}).point.z, 3);
      EXPECT_EQ(landing.getGeometryFromId(face->getTag()), face.get());
    }
    ASSERT_EQ(landing.getAllSupportPathCurveLoops().count(), 1);
    EXPECT_EQ(landing.getAllSupportPathCurveLoops()[0]->numCurves(), 2);
    EXPECT_EQ(landing.getAllSupportPathCurveLoops()[0]->first()->getEnd(0).z, 4);
  }
}

TEST_F(ReferenceTest, ASketchedLandingHasNeitherBandsNorHandles) {
  edit([&] {
    const CurveLoop boundary = closedPolyline({{0, 0, 0}, {0, 2, 0}, {4, 2, 0}, {4, 0, 0}});  // clockwise
    landingId = StairsLanding::createSketchedLanding(document.get(), stairsId, &boundary, 2)->getId();
  });
  // The normal points up although the boundary runs clockwise.
  EXPECT_EQ(show(landing().getTopFace()->evaluate({0, 0}).normal), "(0,0,1)");
  EXPECT_TRUE(landing().getSideFaceArr().empty());
  StairsLandingRefGStep step;
  change([&] {
    EXPECT_EQ(StairsLandingRefGStep::addPrevNextDragHandleLines(&landing(), &step), ErrCode::ok);
    EXPECT_EQ(StairsLandingRefGStep::addUShapeMiddleDragLine(&landing(), 0, &step), ErrCode::ok);
    EXPECT_EQ(StairsLandingRefGStep::addUShapeMiddleDragLine(nullptr, 0, &step), ErrCode::badArgument);
  });
  // The step still has no geometry: the first two calls succeed without adding a line, and the
  // null landing is refused.
  EXPECT_EQ(step.getMaxId(), noGeomId);
}
}  // namespace
