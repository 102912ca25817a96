/*
 * Checks the reference geometry of stairs runs by place, by count and by tag: paths, boundaries,
 * nosings, risers, support paths, tread faces and bounding planes. Most tests use one straight
 * run, 7 long and 3 wide, whose 8 risers climb to 4, and the expected texts follow from these
 * numbers. They change the run or its type through the fixture's helpers and then read the curves
 * again from the same run. The last test draws an L-shaped run instead and follows the ids of its
 * boundary curves through mirroring and through reversed sketch lines.
 */
#include "Lumora/Annotations.h"
#include "Orbisk/Geometry.h"
#include "Orbisk/Plane.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/MoveElements.h"
#include "Velkin/CurveElem.h"
#include "Velkin/Sketch.h"
#include "fixtures/ShapedRuns.h"
#include "frame/AscendraFailures.h"
#include "stairs/element/StairsType.h"
#include "stairs/reference/ReferenceFixture.h"
#include "stairs/reference/StairsRunLayoutGStep.h"
#include "stairs/run/StairsCommonRunCell.h"
#include "stairs/run/StairsRunType.h"

namespace {
// The run is built in the constructor, and the test framework makes a new fixture object for each
// test, so a test may change the run or its type without touching the others.
class RunReferenceTest : public ReferenceTest {
 protected:
  RunReferenceTest() { build(Shape::OneRun); }
  StairsRunType& runType() { return *document->get<StairsRunType>(run(0).getTypeId()); }
};

XYZ normalOf(const Face& face) { return face.evaluate({0, 0}).normal; }
// The cast is dereferenced at once, so this is for planar faces only.
const Plane& planeOf(const Face* face) { return *as<Plane>(face->getSurface()); }

TEST_F(RunReferenceTest, PathsAndBoundariesInPlanAndInSpace) {
  const StairsRun& run = this->run(0);
  EXPECT_EQ(show(run.getRunPath2D()), "(0,0,0)-(7,0,0)");
  // In space the path starts at the first nosing, 0.5 above the base, and climbs 3.5 over 7 treads
  // to reach 4.
  EXPECT_EQ(show(run.getRunPath3D()), "(0,0,0.5)-(7,0,4)");
  EXPECT_EQ(show(run.getLeftBoundary2D()), "(0,1.5,0)-(7,1.5,0)");
  EXPECT_EQ(show(run.getRightBoundary2D()), "(0,-1.5,0)-(7,-1.5,0)");
  EXPECT_EQ(show(run.getLeftBoundary3D()), "(0,1.5,0.5)-(7,1.5,4)");
  EXPECT_EQ(show(run.getRightBoundary3D()), "(0,-1.5,0.5)-(7,-1.5,4)");
  ASSERT_EQ(run.getLeftQuarter3D()->numCurves(), 7);
  // Quarter lines lie halfway between the path and a boundary: 1.5 / 2 = 0.75.
  EXPECT_EQ(show(run.getLeftQuarter2D()->first()->getEnd(0)), "(0,0.75,0)");
  EXPECT_EQ(show(run.getLeftQuarter3D()->last()->getEnd(1)), "(7,0.75,4)");
  EXPECT_EQ(show(run.getRightQuarter3D()->first()->getEnd(0)), "(0,-0.75,0.5)");
  ASSERT_EQ(run.getPoints().count(), 2);
  EXPECT_EQ(show(run.getPoints()[1]->position), "(7,0,0)");
}

TEST_F(RunReferenceTest, RisersLieBehindTheirNosings) {
  change([&] { runType().setNosingLength(0.25); });
  const StairsRun& run = this->run(0);
  ASSERT_EQ(run.getOrderedNosingCurvesRef().count(), 8);
  ASSERT_EQ(run.getOrderedRiserCurvesRef().count(), 8);
  EXPECT_EQ(show(run.getOrderedNosingCurvesRef()[1]), "(1,1.5,1)-(1,-1.5,1)");
  // The nosing stays at x = 1 and the riser moves back by the nosing length, to 1 + 0.25.
  EXPECT_EQ(show(run.getOrderedRiserCurvesRef()[1]), "(1.25,1.5,1)-(1.25,-1.5,1)");
  EXPECT_EQ(show(run.getOrderedRiserCurvesRef()[7]), "(7.25,1.5,4)-(7.25,-1.5,4)");
  // In plan the end risers keep to the nosing lines, so these are at 0 and 7, not at 0.25 and
  // 7.25.
  EXPECT_EQ(show(run.getStartRiser2D()->getEnd(0)), "(0,1.5,0)");
  EXPECT_EQ(show(run.getEndRiser2D()->getEnd(0)), "(7,1.5,0)");

  edit([&] { this->run(0).setEndWithRiser(false); });
  EXPECT_EQ(run.getOrderedRiserCurvesRef().count(), run.getOrderedNosingCurvesRef().count() - 1);
  // This adds to the edit before it: now both end risers are left out, which makes two fewer than
  // the nosings.
  edit([&] { this->run(0).setBeginWithRiser(false); });
  EXPECT_EQ(run.getOrderedRiserCurvesRef().count(), run.getOrderedNosingCurvesRef().count() - 2);
}

TEST_F(RunReferenceTest, SupportsReachOutwards) {
  edit([&] {
    auto* type = document->get<StairsType>(stairs().getTypeId());
    type->setHasIntermediateSupport(true);
    type->setNumberOfIntermediateSupports(2);
  });
  const StairsRun& run = this->run(0);
  // The exterior line lies one stringer width beyond the boundary, so the width is added on the
  // left, where y is positive, and subtracted on the right.
  EXPECT_NEAR(run.getLeftSupportExterior2D()->first()->getEnd(0).y, 1.5 + run.getLeftStringerWidth(), 1e-9);
  EXPECT_NEAR(run.getRightSupportExterior2D()->first()->getEnd(0).y, -1.5 - run.getRightStringerWidth(), 1e-9);
  ASSERT_EQ(run.getAllSupportPathCurveLoops().count(), 2);
  EXPECT_EQ(run.getAllSupportPathCurveLoops()[0]->first()->getEnd(0).y, 1.5);
  // A curve's id, cast to int, is the tag by which the run finds the side, the curve and the
  // existence status again.
  const int leftTag = static_cast<int>(run.getAllSupportPathCurveLoops()[0]->first()->getId());
  EXPECT_EQ(run.getSupportSideIndex(leftTag), 0);
  EXPECT_EQ(run.getSupportPathCurveFromTag(leftTag), run.getAllSupportPathCurveLoops()[0]->first());
  EXPECT_TRUE(run.getSupportExistenceStatusMap().contains(leftTag));
  ASSERT_EQ(run.getAllIntermediateSupportPathCurveLoops().count(), 2);
  // Two supports cut the width of 3 into thirds, and the first is counted from the right: -1.5 + 3
  // / 3 = -0.5.
  EXPECT_NEAR(run.getAllIntermediateSupportPathCurveLoops()[0]->first()->getEnd(0).y, -0.5, 1e-9);
}

TEST_F(RunReferenceTest, FacesOfTreadsLookUp) {
  const StairsRun& run = this->run(0);
  const Arr<const Face*> treads = run.getTreadTopFaces();
  ASSERT_EQ(treads.count(), 7);
  for (int i = 0; i < 7; ++i) {
    const Face& tread = *treads[static_cast<std::size_t>(i)];
    EXPECT_EQ(show(normalOf(tread)), "(0,0,1)");
    // Tread i lies at the height of riser i, so tread 0 is at 0.5 and not at the base.
    EXPECT_DOUBLE_EQ(planeOf(&tread).getOrigin().z, run.getHeightAtRiserNew(i));
    EXPECT_EQ(run.getGeometryFromId(tread.getTag()), &tread);
  }
  EXPECT_EQ(show(normalOf(*run.getOutlineFaceInPlan())), "(0,0,1)");
  EXPECT_EQ(planeOf(run.getOutlineFaceInPlan()).getOrigin().z, 0);
}

TEST_F(RunReferenceTest, SheetsBoundTheRun) {
  const StairsRun& run = this->run(0);
  // The normals do not all point outwards: the back planes at x = 7 face -x just as the front ones
  // do. Planes along the run have their origin at mid-length, 3.5, except the centre one, which
  // starts at 0.
  const struct {
    const Face* face;
    const char *origin, *normal;
  } expected[] = {
      {run.getFrontRefFace(), "(0,0,0)", "(-1,0,0)"},    {run.getFronterRefFace(), "(0,0,0)", "(-1,0,0)"},
      {run.getBackRefFace(), "(7,0,0)", "(-1,0,0)"},     {run.getBackerRefFace(), "(7,0,0)", "(-1,0,0)"},
      {run.getLeftRefFace(0), "(3.5,1.5,0)", "(0,1,0)"}, {run.getRightRefFace(0), "(3.5,-1.5,0)", "(0,-1,0)"},
      {run.getBottomRefFace(), "(3.5,0,0)", "(0,0,-1)"}, {run.getTopRefFace(), "(3.5,0,4)", "(0,0,1)"},
      {run.getCenterRefFace(), "(0,0,0)", "(0,-1,0)"}};
  for (const auto& [face, origin, normal] : expected) {
    ASSERT_TRUE(face) << origin;
    EXPECT_EQ(show(planeOf(face).getOrigin()), origin);
    EXPECT_EQ(show(planeOf(face).getNorm()), normal) << origin;
    EXPECT_EQ(run.getGeometryFromId(face->getTag()), face);
  }
  EXPECT_EQ(run.getAllLeftRefFaces().count(), 1);
  EXPECT_EQ(run.getAllRightRefFaces().count(), 1);
}

TEST_F(RunReferenceTest, TreadsAreNumberedAlongReferenceCurvesOnly) {
  using Options = StairsNumberSystemReferenceOption;
  const StairsRun& run = this->run(0);
  // Goes from option to tag and back, so two options with the same tag would fail.
  for (const Options::Enum option :
       {Options::Center, Options::Left, Options::Right, Options::LeftQuarter, Options::RightQuarter})
    EXPECT_EQ(run.getStairsNumberSystemReferenceOptionFromTag(run.getNumberSystemReferenceCurveTag(option)), option);
  for (const Face* tread : run.getTreadTopFaces())
    for (const auto& edge : tread->getFirstLoop()->getCurveArray())
      EXPECT_FALSE(run.isValidStairsNumberSystemReferenceTag(static_cast<int>(edge->getId())));
}

TEST_F(RunReferenceTest, KeepsItsCurvesWhileItHasNoLocationPath) {
  StairsRun& run = this->run(0);
  Transaction transaction(document.get(), "edit");
  // Without a base path the layout step has nothing to lay out. It is run directly on the run, so
  // that its failure message can be read while the transaction is still open.
  run.getCommonRunCellFW()->getBasePathFW().clear();
  run.getGeomStepsForWrite().find<StairsRunLayoutGStep>()->regen(&run);
  const auto failures = FailuresAccessor(*document).getFailureMessages();
  ASSERT_EQ(failures.size(), 1u);
  EXPECT_EQ(failures[0]->getFailureDefinitionId(), AscendraFailures::InvalidLocationLineJustificationFailure);
  // The step must leave the earlier curves and points in place when it fails, not empty them.
  EXPECT_EQ(show(run.getRunPath2D()), "(0,0,0)-(7,0,0)");
  EXPECT_EQ(run.getPoints().count(), 2);
  transaction.rollBack();
}
class DrawnRunReferenceTest : public ShapedRunsTest {};

TEST_F(DrawnRunReferenceTest, EachLegKeepsItsIdsWhenItIsMirroredAndWhenALineIsDrawnFromItsOtherEnd) {
  RunSketch sketch;
  // The left side turns at (3,1.5) and the right side at (6,-1.5), so each has two legs, and the
  // second leg is 3 wide like the first.
  for (const CurveLoop& side :
       {polyline({{0, 1.5, 0}, {3, 1.5, 0}, {3, 6, 0}}), polyline({{0, -1.5, 0}, {6, -1.5, 0}, {6, 6, 0}})})
    for (const auto& curve : side.getCurveArray()) sketch.boundaries.appendCopy(*curve);
  for (const double x : {0, 1, 2, 3}) sketch.risers.append(makeOwner<GLine>(XYZ(x, 1.5, 0), XYZ(x, -1.5, 0)));
  for (const double y : {2, 3, 4, 5, 6}) sketch.risers.append(makeOwner<GLine>(XYZ(3, y, 0), XYZ(6, y, 0)));
  sketch.path = polyline({{0, 0, 0}, {4.5, 0, 0}, {4.5, 6, 0}});
  const StairsRun& run = addSketched(sketch);
  // Maps each boundary curve's id to its middle, moved by the given transform. Both sides go into
  // one map, so it does not matter if mirroring swaps left and right, and a middle stays the same
  // when its curve is reversed.
  const auto findLegs = [&](const Trf& place) {
    std::map<CurveId, std::string> middles;
    for (const CurveLoop* side : {run.getLeftBoundary2D(), run.getRightBoundary2D()})
      for (const auto& curve : side->getCurveArray())
        middles[curve->getId()] = show(place.transformPoint(curve->evaluate(0.5, true)));
    return middles;
  };
  const auto before = findLegs({});
  ASSERT_EQ(before.size(), 4u);

  Trf mirror;
  mirror.setToMirror({9, 0, 0}, {1, 0, 0});
  // The run is mirrored in the plane x = 9 on both passes. After the first, a middle at x = 1.5 is
  // at 16.5, and mirroring it again for the comparison gives 1.5; after the second the run is
  // back, so the identity is used.
  for (const Trf& place : {mirror, Trf()}) {
    edit([&] { EXPECT_EQ(transformElements(document, {run.getId()}, mirror), ErrCode::ok); });
    EXPECT_EQ(findLegs(place), before);
  }
  const auto& lines = *document.get<Sketch>(run.getSketchId());
  // Lines reversed in earlier passes stay reversed, so the ids are checked with one to four lines
  // turned round.
  for (int i = 0; i < 4; ++i) {
    edit([&] {
      auto& line = *document.get<CurveElem>(lines.getAllElements()[i]);
      const auto [from, to] = line.getGeomCurve()->getEnds();
      document.get<Sketch>(run.getSketchId())->startEditing();
      CDUtil::setLineEnds(line, to, from);
      EXPECT_EQ(document.get<Sketch>(run.getSketchId())->finishEditing(), ErrCode::ok);
    });
    EXPECT_EQ(findLegs({}), before) << i;
  }
}

}  // namespace
