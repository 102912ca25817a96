// How the edit mode of a real stairs ends, and what it leaves.
#include "TolvaneDB/CopyElements.h"
#include "TolvaneDB/EditModeEvents.h"
#include "TolvaneDB/UndoStack.h"
#include "fixtures/House.h"

namespace {

// A house comes with its edit mode open. The constructor commits that mode, so a test begins
// outside it and calls reopen when it needs to be inside.
class EditModeEnds : public testing::Test {
 protected:
  EditModeEnds() { EXPECT_EQ(house.scope->commit(), ErrCode::ok); }

  // A second stairs between the same levels.
  StairsElement& copyOfStairs() {
    // The map leads from the original ids to those of the copies, which is how the new stairs is
    // found again.
    crs::Map<ElementId, ElementId> newIds;
    house.edit([&] { copyElementsInPlace(&document, {house.stairsId}, newIds); });
    return *document.get<StairsElement>(newIds[house.stairsId]);
  }
  void reopen() { house.scope->start(house.stairsId); }
  void moveUpperLevel(double elevation) {
    ASSERT_EQ(house.edit([&] { house.level(house.upper).setElevation(elevation); }), TransactionStatus::Committed);
  }

  House house{{"", {FlightPlan::BackOnTheLeft}}};
  // This refers into the house and so has to be declared after it.
  ADocument& document = house.document;
};

TEST_F(EditModeEnds, ChosenRiserHeightsStay) {
  // The two heights are chosen on either side of the edit mode, one before it opens and one
  // inside. Ending the mode must recompute neither, hence the exact comparison.
  StairsElement& other = copyOfStairs();
  house.edit([&] { other.setActualRiserHeight(0.45); });
  reopen();
  house.edit([&] { house.stairs().setActualRiserHeight(0.47); });
  EXPECT_EQ(house.scope->commit(), ErrCode::ok);
  EXPECT_EQ(other.getActualRiserHeight(), 0.45);
  EXPECT_EQ(house.stairs().getActualRiserHeight(), 0.47);
}

TEST_F(EditModeEnds, ALevelThatMovedByWholeRisersIsFollowed) {
  StairsElement& other = copyOfStairs();
  // The level goes down by exactly two risers, so the stairs can follow by dropping risers without
  // changing their height.
  const double lowered = 10 - 2 * other.getActualRiserHeight();
  const std::string before = describe(other);
  // The expected result is produced outside the mode first and then undone, so that the second
  // half can be compared with it.
  moveUpperLevel(lowered);
  const std::string followed = describe(other);
  ASSERT_NE(followed, before);
  document.undo();

  reopen();
  const double riserHeight = other.getActualRiserHeight();
  moveUpperLevel(lowered);
  // While the mode is open the other stairs keeps its riser height. Its full description is
  // compared after the commit.
  EXPECT_EQ(other.getActualRiserHeight(), riserHeight);
  EXPECT_EQ(house.scope->commit(), ErrCode::ok);
  EXPECT_EQ(describe(other), followed);
  EXPECT_EQ(findFaults(document), "");
}

TEST_F(EditModeEnds, AScopeThatDiesCancels) {
  const std::string before = storedForm(document);
  reopen();
  moveUpperLevel(11);
  // Destroying the scope without a commit has to take back the level move as well, though that had
  // a committed transaction of its own.
  house.scope.reset();
  EXPECT_EQ(document.getOpenEditMode(), nullptr);
  EXPECT_TRUE(storedForm(document) == before);
}

TEST_F(EditModeEnds, ADocumentSavedInTheModeLoadsOutsideIt) {
  reopen();
  moveUpperLevel(11);
  // The bytes are written while the mode is open. The loaded stairs must equal what committing the
  // original gives afterwards.
  const auto loaded = ADocument::fromBytes(document.toBytes());
  EXPECT_EQ(loaded->getOpenEditMode(), nullptr);
  const auto& stairs = *loaded->get<StairsElement>(house.stairsId);
  EXPECT_FALSE(stairs.getIsEdited());
  EXPECT_EQ(house.scope->commit(), ErrCode::ok);
  EXPECT_EQ(describe(stairs), describe(house.stairs()));
}

TEST_F(EditModeEnds, OneUndoBringsAnEmptiedStairsBack) {
  const std::string before = storedForm(document);
  reopen();
  house.edit([&] { document.deleteElementsAndChildren(ElementIdSet(house.stairs().getStairsRunsAndLandings())); });
  EXPECT_EQ(house.scope->commit(), ErrCode::ok);
  EXPECT_EQ(document.getElement(house.stairsId), nullptr);
  // Ending the mode removed the emptied stairs, and a single undo covers the deletion, the end and
  // the start of the mode.
  EXPECT_TRUE(document.undo());
  EXPECT_EQ(document.getOpenEditMode(), nullptr);
  EXPECT_TRUE(storedForm(document) == before);
}

TEST_F(EditModeEnds, ATransactionThatACancelTookBackSaysSo) {
  reopen();
  Transaction cancelled(&document, "cancelled");
  SubTransaction inner(&document);
  inner.start();
  EXPECT_EQ(house.scope->cancel(), ErrCode::ok);

  // A new transaction and a subtransaction are open when the old objects are used, so an old one
  // that acted on whatever is open now would be noticed.
  Transaction later(&document, "later");
  SubTransaction laterInner(&document);
  laterInner.start();
  EXPECT_EQ(inner.rollBack(), TransactionStatus::Error);
  EXPECT_EQ(cancelled.commit(), TransactionStatus::RolledBack);
  EXPECT_EQ(document.undoStack().depth(), 2);
}

TEST_F(EditModeEnds, AScopeWhoseStartWasUndoneLeavesLaterModesAlone) {
  reopen();
  // The undo takes back the start of the mode, while the scope object lives on and must know that
  // it is inactive.
  document.undo();
  EXPECT_FALSE(house.scope->isActive());
  StairsEditScope later(&document, "later");
  const ElementId id = later.start(house.ground, house.upper);
  EXPECT_EQ(house.scope->cancel(), ErrCode::failed);
  EXPECT_EQ(house.scope->commit(), ErrCode::failed);
  // Not even the destructor of the old scope may cancel the mode that another scope has opened
  // since.
  house.scope.reset();
  EXPECT_TRUE(StairsEditScope::isInStairsEditMode(&document, id));
}

TEST_F(EditModeEnds, ACopyIsNotEdited) {
  reopen();
  EXPECT_FALSE(copyOfStairs().getIsEdited());
}

TEST_F(EditModeEnds, ObserversHearOfStartAndEnd) {
  std::string heard;
  const SelfRegisteringEventObserver<OnStartEditingEvent> starts("starts", [&](const auto&) { heard += "start, "; });
  const SelfRegisteringEventObserver<OnEndOrCancelEditingEvent> ends("ends", [&](const auto& event) {
    heard += event.how == EndEditingMode::End ? "end" : "cancel";
    // The id is invalid when the stairs was emptied and removed, and then nothing is added to the
    // text.
    heard += event.editedId == house.stairsId ? " of the stairs" : event.editedId.isValid() ? " of another" : "";
    // A modifiable document shows that the event of an end comes while changes are still possible.
    // On a cancel it comes when they are not.
    heard += document.isModifiable() ? " before the commit, " : ", ";
  });
  const SelfRegisteringEventObserver<FrameworkNotice> notices("notices", [&](const auto&) { heard += "refresh"; });

  reopen();
  house.scope->commit();
  // The exchange empties the text for the next round as it is compared.
  EXPECT_EQ(std::exchange(heard, {}), "start, end of the stairs before the commit, refresh");
  reopen();
  house.scope->cancel();
  EXPECT_EQ(std::exchange(heard, {}), "start, cancel of the stairs, refresh");
  reopen();
  house.edit([&] { document.deleteElementsAndChildren(ElementIdSet(house.stairs().getStairsRunsAndLandings())); });
  house.scope->commit();
  EXPECT_EQ(heard, "start, end before the commit, refresh");
}

}  // namespace
