/*
 * Checks a sketch through its whole life: regeneration, tags, editing, deletion, undo, saving and
 * moving. Most tests start from the joined square, change it and compare the text made by shapeOf.
 * Changes to curves show in that text at once, whereas a new height of the level or plane arrives
 * only with regenerate, which also tells how often the sketch's step ran with a changed result.
 */
#include "Velkin/Sketch.h"

#include "Tarvek/TrfInfo.h"
#include "TolvaneDB/UndoStack.h"
#include "TolvaneDBCore/HostFailures.h"
#include "curves/CurveElemIdTable.h"
#include "host/velkin/SketchUser.h"
#include "layout/SketchCurves.h"

namespace {

// One line for each curve in the order of the sketch, start before end, then the count of loops.
const char* const square10 = "0,0,0 10,0,0\n10,0,0 10,10,0\n10,10,0 0,10,0\n0,10,0 0,0,0\n1 loops";

TEST(Sketch, NeighboursFollowACurve) {
  SquareOnLevel square;
  square.side(1).move({2, 0, 0});
  EXPECT_EQ(shapeOf(*square.sketch), "0,0,0 12,0,0\n12,0,0 12,10,0\n12,10,0 0,10,0\n0,10,0 0,0,0\n1 loops");
  EXPECT_EQ(square.regenerate(), 1);
}

TEST(Sketch, ItsStepRunsWhenSomethingChanged) {
  SquareOnLevel square;
  // The fixture has already regenerated, so a fresh square has nothing left to do.
  EXPECT_EQ(square.regenerate(), 0);
  // Neither writing equal ends nor renaming the level may count as a change, or the step would run
  // for nothing.
  CDUtil::setLineEnds(square.side(0), {0, 0, 0}, {10, 0, 0});  // as it was
  square.level->setName("Street");
  EXPECT_EQ(square.regenerate(), 0);
  CDUtil::setLineEnds(square.side(0), {0, 1, 0}, {10, 1, 0});
  EXPECT_EQ(square.regenerate(), 1);
  square.document.deleteElementAndChildren(square.side(2).getId());
  EXPECT_EQ(square.regenerate(), 1);
  EXPECT_EQ(square.sketch->getAllElements().size(), 3u);
}

// Runs once with a plain change and once within an edit. In the plain case nothing checks the size
// before the commit, so the commit itself has to notice, roll back and restore the square. In an
// edit, finishEditing refuses first and the commit rolls back all the same.
TEST(Sketch, NobodyReadsOneThatIsTooLarge) {
  for (const bool isOpen : {false, true}) {
    SquareOnLevel square;
    Transaction transaction(&square.document, "far");
    if (isOpen) square.sketch->startEditing();
    square.side(1).move({1e6, 0, 0});
    if (isOpen) EXPECT_NE(square.sketch->finishEditing(), ErrCode::ok);
    EXPECT_EQ(transaction.commit(), TransactionStatus::RolledBack);
    ASSERT_FALSE(square.document.reportedFailures().empty());
    EXPECT_EQ(square.document.reportedFailures()[0]->getFailureDefinitionId(), SketchFailures::TooLarge);
    EXPECT_EQ(shapeOf(*square.sketch), square10);
  }
}

TEST(Sketch, TagsAreNeverUsedAgain) {
  SquareOnLevel square;
  const ElementId second = square.side(1).getId();
  EXPECT_TRUE(square.sketch->removeCurveElem(second));
  // The curve is no longer in the sketch, so a second removal reports false.
  EXPECT_FALSE(square.sketch->removeCurveElem(second));
  const CurveElem* added = square.addCurve(makeOwner<GLine>(XYZ(10, 0, 0), XYZ(10, 10, 0)));

  const ControlledDocAccess access(&square.document);
  EXPECT_EQ(getSketchGeomCurve(&access, added->getId()), added->getGeomCurve());
  EXPECT_FALSE(getSketchGeomCurve(&access, square.sketch->getId()));

  const CurveElemIdTable table(square.sketch);
  // The table gives the tag and not the position. The square used tags 1 to 4, so the new curve
  // gets 5 although 2 is free again and the sketch has only four curves.
  EXPECT_EQ(table.getIndexOfElementId(added->getId()), 5);
  EXPECT_EQ(table.getIndexOfElementId(second), -1);
  EXPECT_EQ(square.sketch->getCurveElementIdFromTag(5), added->getId());
  OwnerArr<CurveLoop> loops;
  ASSERT_EQ(square.sketch->getCurveLoops(loops), ErrCode::ok);
  // The added curve was never joined to its neighbours; that its ends meet theirs is enough to
  // close the loop.
  ASSERT_EQ(loops.size(), 1u);
  std::set<CurveId> tags;
  for (const auto& curve : loops[0]->getCurveArray()) tags.insert(curve->getId());
  EXPECT_EQ(tags, (std::set<CurveId>{1, 3, 4, 5}));
}

TEST(Sketch, DiesWithItsUserAndWithItsLevel) {
  for (bool withLevel : {false, true}) {
    SquareOnLevel square;
    square.document.deleteElementAndChildren(withLevel ? square.level->getId() : square.user->getId());
    // Without its user only the level is left. With the level everything goes, the user included,
    // since SketchUser names its sketch as a strong parent.
    EXPECT_EQ(square.document.elements().size(), withLevel ? 0u : 1u);
  }
}

TEST(Sketch, SurvivesUndoAndSaving) {
  SquareOnLevel square;
  {
    Transaction edit(&square.document, "Edit");
    square.side(1).move({2, 0, 0});
    // Breaks the joints of side 0, so that undo has joints to restore and not just positions.
    square.side(0).detachAll();
    square.document.deleteElementAndChildren(square.side(3).getId());
    square.level->setElevation(3);
    square.regenerate();
    ASSERT_EQ(edit.commit(), TransactionStatus::Committed);
  }
  // Three sides that do not close still count as one loop.
  EXPECT_EQ(shapeOf(*square.sketch), "0,0,3 12,0,3\n12,0,3 12,10,3\n12,10,3 0,10,3\n1 loops");
  ASSERT_TRUE(square.document.undo());
  EXPECT_EQ(shapeOf(*square.sketch), square10);

  const std::unique_ptr<ADocument> loaded = ADocument::fromBytes(square.document.toBytes());
  const auto* sketch = loaded->get<Sketch>(square.sketch->getId());
  ASSERT_TRUE(sketch);
  EXPECT_EQ(shapeOf(*sketch), square10);
  // The loaded document has no UnrecordedWrites as the fixture has, so the move needs a
  // transaction.
  Transaction edit(loaded.get(), "Edit");
  loaded->get<CurveElem>(sketch->getAllElements()[1])->move({2, 0, 0});  // the joints are there
  EXPECT_EQ(sketch->getCurveElem(sketch->getAllElements()[0])->getGeomCurve()->getEnd(1), XYZ(12, 0, 0));
}

TEST(Sketch, MovesAsAWhole) {
  SquareOnLevel square;
  EXPECT_EQ(genericTrfSketchBasedElem(*square.user, {}, TrfInfo(shift({1, 2, 3})), nullptr), ErrCode::ok);
  // The level stays, and so does the height.
  EXPECT_EQ(shapeOf(*square.sketch), "1,2,0 11,2,0\n11,2,0 11,12,0\n11,12,0 1,12,0\n1,12,0 1,2,0\n1 loops");
  // The vertical part of the shift, 3, is dropped because the plane lies on the level.
  EXPECT_EQ(square.regenerate(), 1);
  // By the length of a side, so that no curve may follow another one on the way.
  square.sketch->move({0, 10, 0});
  square.sketch->move({0, -10, 0});
  EXPECT_EQ(square.side(3).getCurveDriver()->getElemsAtControlJoin(1).size(), 2u);

  // This plane has a fixed position of its own instead of one on the level, so the vertical part
  // of a move now counts: 8 + 1 = 9. The other parts, -1 and -2, take back the shift from the
  // start of the test.
  const ElementId plane = square.document.addElement(
      makeOwner<SketchPlane>(&square.document, DummyPlaneRef(Plane({0, 0, 8}, zAxis)), square.sketch->getId()));
  square.sketch->setSketchPlaneId(plane);
  square.sketch->move({-1, -2, 1});
  square.regenerate();
  EXPECT_EQ(square.sketch->getTrf().origin.z, 9);
  EXPECT_EQ(shapeOf(*square.sketch), "0,0,9 10,0,9\n10,0,9 10,10,9\n10,10,9 0,10,9\n0,10,9 0,0,9\n1 loops");
}

TEST(Sketch, AFreeCurveIsBroughtIntoThePlane) {
  SquareOnLevel square;
  square.level->setElevation(5);
  // At 5 the curve already lies in the plane, at 8 it has to be brought down; both must end at 5.
  for (double height : {5, 8}) {
    const ElementId id = square.document.addElement(makeOwner<CurveElem>(
        &square.document, makeOwner<GLine>(XYZ(0, 0, height), XYZ(1, 0, height)), invalidElementId, invalidElementId));
    auto& curve = *square.document.get<CurveElem>(id);
    curve.setSketchPlaneId(square.sketch->getSketchPlaneId());
    square.regenerate();
    EXPECT_EQ(curve.getGeomCurve()->getEnd(1), XYZ(1, 0, 5)) << height;
  }
}

TEST(Sketch, AnEditEndsWithAValidShapeOnly) {
  SquareOnLevel square;
  Transaction edit(&square.document, "Edit");
  square.sketch->startEditing();
  // The list closes up after the first deletion, so the second pass deletes what was side 1. Two
  // curves remain, one fewer than SketchUserHelper accepts, and the edit stays open so that the
  // shape can be mended.
  for (int i = 0; i < 2; ++i) square.document.deleteElementAndChildren(square.side(0).getId());
  EXPECT_NE(square.sketch->finishEditing(), ErrCode::ok);
  EXPECT_TRUE(square.sketch->isBeingEdited());
  EXPECT_EQ(square.document.undoStack().failures().size(), 1u);

  // Refused by allowCurveType_SH_impl, as a full circle is not bound. The arc below is, and brings
  // the count back to three.
  EXPECT_FALSE(square.sketch->drawCurve(makeOwner<GArc>()));  // a full circle
  const CurveElem* drawn = square.sketch->drawCurve(makeOwner<GArc>(XYZ(5, 0, 0), 5, XYZ(1, 0, 0), XYZ(0, 1, 0), 0, 3));
  ASSERT_TRUE(drawn);
  EXPECT_EQ(drawn->getCell<NumberOnCurve>()->number, 7);
  EXPECT_EQ(square.sketch->finishEditing(), ErrCode::ok);
  EXPECT_FALSE(square.sketch->isBeingEdited());
  EXPECT_EQ(edit.commit(), TransactionStatus::Committed);
}

}  // namespace
