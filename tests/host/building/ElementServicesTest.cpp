/*
 * Tests services around single elements: collecting, moving datums, controls on curves, picks and
 * the handling of warnings. Most checks run inside the edit, so they see the state before the
 * commit. A failed ASSERT there leaves just the lambda, and the edit still tries to commit. The
 * last test opens its own transaction, since it has to set options on it.
 */
#include "TolvaneDB/ElemRecAccess.h"
#include "TolvaneDB/ElementCollector.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/MoveHelper.h"
#include "TolvaneDB/PostedWarning.h"
#include "Velkin/Controls.h"
#include "Velkin/CurveElem.h"
#include "Velkin/DBViewPlan.h"
#include "Velkin/RefPlane.h"
#include "Velkin/Sketch.h"
#include "Velkin/SketchPlane.h"
#include "host/building/Building.h"

namespace {
using ElementServices = Building;

TEST_F(ElementServices, ACollectorSkipsWhatIsDeletedOnItsWay) {
  edit([&] {
    const Level* roof = add<Level>(20.);
    DBViewPlan* plan = add<DBViewPlan>(ground->getId());
    const PlanRegion* region = plan->addPlanRegion({}, {});
    EXPECT_EQ(FilteredElementCollector(&document).ownedByView(plan->getId()).getElementIterator().getCurrent(), region);
    EXPECT_EQ(ElemRecAccess(&document, plan->getId()).getChildren(), ElementIdSet{region->getId()});

    // The iterator is made before the level is deleted, so it has to notice the deletion on its
    // way: from ground it goes straight to roof.
    auto levels = FilteredElementCollector(&document).ofClass(Level::s_GetARunTimeClass()).getElementIterator();
    document.deleteElementAndChildren(upper->getId());
    EXPECT_EQ(levels.getCurrent(), ground);
    levels.moveNext();
    EXPECT_EQ(levels.getCurrent(), roof);
    levels.moveNext();
    EXPECT_TRUE(levels.isDone());
    EXPECT_EQ(getAllLevelIds(document), (ElementIdSet{ground->getId(), roof->getId()}));
  });
}

TEST_F(ElementServices, DatumsAndSketchPlanesMove) {
  edit([&] {
    RefPlane* datum = add<RefPlane>(Plane({1, 0, 0}, {1, 0, 0}));
    const SketchPlane* onDatum = add<SketchPlane>(newOnDatumPlaneRef(*datum));
    const SketchPlane* fixed = add<SketchPlane>(DummyPlaneRef(Plane({0, 0, 2}, zAxis)));
    // The datum and the sketch plane on it are both in the list. The plane must move once, to
    // (3,0,1), and not twice, to (5,0,2).
    ASSERT_EQ(transformElements(document, {datum->getId(), onDatum->getId(), fixed->getId(), upper->getId()},
                                shiftBy({2, 0, 1})),
              ErrCode::ok);
    EXPECT_EQ(show(onDatum->getTrf().origin), "(3,0,1)") << "once, with its datum";
    EXPECT_EQ(show(fixed->getTrf().origin), "(2,0,3)");
    // A level takes only the height of the shift: 10 + 1.
    EXPECT_EQ(upper->getElevation(), 11);

    MoveHelper& helper = *datum->getMoveHelper();
    // The origin goes from (3,0,1) to (0,3,1) by the turn, to (0,-3,1) by the mirror and to
    // (0,-3,2) by the move. The turn also brings the normal from the x axis onto the y axis.
    ASSERT_EQ(helper.rotatePick(GLine({}, zAxis), pi / 2, Pick(datum->getId()), nullptr), ErrCode::ok);
    ASSERT_EQ(helper.mirror(Plane({}, {0, 1, 0}), {}, nullptr), ErrCode::ok);
    ASSERT_EQ(datum->movePick({0, 0, 1}, Pick(datum->getId()), nullptr), ErrCode::ok);
    XYZ x, y, normal, origin;
    datum->getPlaneVecs(x, y, normal, origin);
    EXPECT_EQ(show(origin), "(0,-3,2)");
    EXPECT_TRUE(vecsAreParallel(normal, {0, 1, 0}));
  });
}

TEST_F(ElementServices, AControlFollowsTheEndOfItsCurveAndDiesWithIt) {
  edit([&] {
    const ElementId line = createSketch(&document, ground->getOrCreateSketchPlaneId())
                               ->drawCurve(makeOwner<GLine>(XYZ(), XYZ(4, 0, 0)))
                               ->getId();
    EXPECT_EQ(show(*add<CurveElemEndControl>(line, 1)->getPosition()), "(4,0,0)");
    document.deleteElementAndChildren(line);
    // The control goes with its curve at once, before the edit is committed.
    EXPECT_TRUE(document.all<ControlElem>().empty());
  });
}

TEST_F(ElementServices, APickBecomesAReferenceAndComesBack) {
  const ElemPick pick(ground->getId(), {3, 5, 8});
  GeomRef reference;
  ElemPick back;
  ASSERT_EQ(ground->convertPickToGeomRef(pick, reference), ErrCode::ok);
  // The reference id is the last number of the pick, yet the way back must restore the 3 and the 5
  // as well.
  EXPECT_EQ(reference.getReferenceId(), 8);
  ASSERT_EQ(ground->convertGeomRefToPick(reference, back), ErrCode::ok);
  EXPECT_EQ(back, pick);
}

TEST_F(ElementServices, APreprocessorCanDropAllWarnings) {
  struct Silencer : IFailuresPreprocessor {
    int preprocessFailures(FailuresAccessor& accessor) override {
      // Runs during the commit: the posted warning gives a severity above zero, and dropping it
      // brings that down to zero.
      EXPECT_GT(accessor.getSeverity(), 0);
      accessor.deleteAllWarnings();
      EXPECT_EQ(accessor.getSeverity(), 0);
      return 0;
    }
  };
  FailureHandlingOptions options;
  options.setFailuresPreprocessor(makeOwner<Silencer>());
  Transaction transaction(&document, "warn");
  // The options have to be in place before the commit, which is when the preprocessor is called.
  transaction.setFailureHandlingOptions(std::move(options));
  document.postFailure(
      BasicWarning(ground->getId(), BasicWarningType::RailingOffHost).createBasicFailureMessage(&document, false));
  EXPECT_EQ(transaction.commit(), TransactionStatus::Committed);
  // The commit succeeds and the dropped warning is not reported.
  EXPECT_TRUE(document.reportedFailures().empty());
}

}  // namespace
