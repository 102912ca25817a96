/*
 * Exercises entering, using and leaving the stairs edit mode, mostly by comparing a text picture
 * of the document before and after. A typical test starts the mode through StairsEditScope or
 * StairsEditModeMgr, edits inside it and then commits, cancels or undoes. To make a start or an
 * end fail at a chosen point, a Spoiler element is put into the document and switched on through
 * its static members. The last test mixes all kinds of edits at random and checks that undo still
 * leads back to the beginning.
 */
#include <random>

#include "Tarvek/ADDTable.h"
#include "Tarvek/DebugModes.h"
#include "Tarvek/Exceptions.h"
#include "TolvaneDB/EditModeEvents.h"
#include "TolvaneDB/FailureMessage.h"
#include "Velkin/DBViewPlan.h"
#include "fixtures/House.h"
#include "frame/AscendraFailures.h"
#include "frame/EditModeSession.h"
#include "railing/element/BaseRailing.h"
#include "stairs/annotation/StairsPathElement.h"
#include "stairs/element/StairsEditModeMgr.h"
#include "stairs/element/StairsEditScope.h"
#include "stairs/element/StairsFixture.h"

namespace {

// Spoils a regeneration, or the commit after it, or takes all stairs away, when the document regenerates with it.
class Spoiler : public Element {
  RUNTIME_CLASS(Spoiler, Element)
 public:
  enum Way { Regeneration, Deletion, Commit };
  // Both switches are static, so they outlive a test and act on every Spoiler in any document. A
  // test that turns isOn on must turn it off again, or later regenerations would be spoiled too.
  inline static Way way = Regeneration;
  inline static bool isOn = false;
  using Element::Element;

  class Step : public RegenStep {
    RUNTIME_CLASS(Step, RegenStep)
   public:
    using RegenStep::RegenStep;
    Err execute(const ControlledDocAccess& access, Arr<Atom>* parents) override;
  };
  void getDetermRegenSteps(OwnerArr<RegenStep>& steps) const override {
    // The Spoiler's id goes into the atom, and execute() reads it back through getAtom().id when
    // it posts a failure.
    steps.append(makeOwner<Step>(Atom(9003, getId())));
  }
};
using SpoilerStep = Spoiler::Step;

// Any stairs that is made or touched wakes it.
Err Spoiler::Step::execute(const ControlledDocAccess& access, Arr<Atom>* parents) {
  ADocument& document = *access.getDocument();
  // A call with parents only collects what the step depends on. It has to return before the
  // spoiling below, whatever isOn says.
  if (parents) {
    for (const StairsElement* stairs : document.all<StairsElement>())
      parents->append(Atom(AtomKind::element, stairs->getId()));
    return ErrCode::ok;
  }
  if (!isOn) return ErrCode::ok;
  if (way == Regeneration) return ErrCode::failed;
  if (way == Deletion) {
    // The deletion is deferred because the loop is still walking over the very stairs it wants to
    // remove.
    for (const StairsElement* stairs : document.all<StairsElement>()) document.deleteElementDeferred(stairs->getId());
    return ErrCode::ok;
  }
  // The step reports success here, so the regeneration passes and it is the posted failure that
  // makes the commit fail afterwards.
  document.postFailure(makeOwner<FailureMessage>(AscendraFailures::StairsTopLowerThanBaseFailure, getAtom().id));
  return ErrCode::ok;
}

// Returns 1 without looking at the failures. Handed to commit(), it forces a refusal although
// nothing in the document is wrong.
struct RefusingPreprocessor : IFailuresPreprocessor {
  int preprocessFailures(FailuresAccessor&) override { return 1; }
};

class EditModeTest : public StairsTest {
 protected:
  // All that a start or an end may leave behind.
  std::string state() const {
    // Builds one line such as "editing 12, group, 3 entries, elements 10 11 12*", where a star
    // marks an element that is being edited. It records ids and flags but no values, so a test
    // that cares about an elevation or a riser count has to compare that separately.
    const EditModeMgr* open = document.getOpenEditMode();
    std::string text = open ? "editing " + std::to_string(open->getEditedElemId().asInteger64()) : "idle";
    text += document.undoStack().isGroupOpen() ? ", group" : "";
    text += document.undoStack().isTransactionOpen() ? ", transaction" : "";
    text += ", " + std::to_string(document.undoStack().numEntries()) + " entries, elements";
    for (const auto& [id, element] : document.elements())
      text += " " + std::to_string(id.asInteger64()) + (element->getIsEdited() ? "*" : "");
    return text;
  }
  // Meant for starts that are expected to succeed, since the element found for the returned id is
  // dereferenced at once.
  StairsElement& newStairs(StairsEditScope& scope) {
    return *document.get<StairsElement>(scope.start(ground->getId(), upper->getId()));
  }
};

}  // namespace

RUNTIME_CLASS_IMPL(Spoiler, 1)
RUNTIME_CLASS_TEST_ONLY(SpoilerStep)

TEST_F(EditModeTest, NewStairsIsOneStepOfUndo) {
  const std::string before = state();
  StairsEditScope scope(&document, "Stairs");
  const StairsElement& stairs = newStairs(scope);
  EXPECT_TRUE(StairsEditScope::isInStairsEditMode(&document, stairs.getId()));
  EXPECT_EQ(stairs.getStairsHeight(), 10);
  EXPECT_LE(stairs.getActualRiserHeight(), stairs.getStairsType()->getMaxRiserHeight());
  EXPECT_GE(stairs.getActualTreadDepth(), stairs.getStairsType()->getMinTreadDepth());

  // The run has to be added before the commit, because a stairs without components is dropped when
  // the mode ends.
  edit([&] { run(const_cast<StairsElement&>(stairs), 0, 10); });
  EXPECT_EQ(scope.commit(), ErrCode::ok);
  EXPECT_FALSE(stairs.isInEditMode());
  EXPECT_FALSE(stairs.getIsEdited());
  // The last entry bears the name given to the scope. Together with the single undo() below this
  // shows that the start, the edit and the end were merged into one entry.
  EXPECT_EQ(document.undoStack().entryName(document.undoStack().numEntries() - 1), "Stairs");
  EXPECT_EQ(document.regenerate(), ErrCode::ok);
  // Zero rounds mean that the commit left nothing behind for a later regeneration to do.
  EXPECT_EQ(document.regeneration().trace().rounds, 0);

  EXPECT_TRUE(document.undo());
  EXPECT_EQ(state(), before);
}

TEST_F(EditModeTest, CancelLeavesNothing) {
  const std::string before = state();
  StairsEditScope scope(&document, "Stairs");
  StairsElement& stairs = newStairs(scope);
  edit([&] { run(stairs, 0, 10); });
  EXPECT_EQ(scope.cancel(), ErrCode::ok);
  EXPECT_EQ(state(), before);
}

TEST_F(EditModeTest, EachStepInTheModeCanBeUndone) {
  const std::string before = state();
  StairsEditScope scope(&document, "Stairs");
  StairsElement& stairs = newStairs(scope);
  const std::string entered = state();
  edit([&] { run(stairs, 0, 10); });
  // The first undo takes back only the run and stays in the mode, while the second takes back the
  // start itself and so leaves the mode.
  EXPECT_TRUE(document.undo());
  EXPECT_EQ(state(), entered);
  EXPECT_TRUE(document.undo());
  EXPECT_EQ(state(), before);
}

TEST(FinishedStairs, AnUndoneEndLeadsBackIntoAModeThatCanBeEnded) {
  House house({.turns = {FlightPlan::Left}, .getsRailings = true});
  ADocument& document = house.document;
  // The plan is added while the mode is already open, so the cancel at the end of the test has to
  // remove it along with the stairs.
  house.edit([&] { document.addElement(makeOwner<DBViewPlan>(&document, house.ground)); });
  const std::string open = storedForm(document);
  const auto finish = [&] {
    // Without assimilation the end stays an undo step of its own, so one undo() returns to the
    // open mode instead of to the time before it.
    FinishEditingOptions options{.assimilate = false};
    return StairsEditModeMgr::finish(&document, options);
  };
  // The second round ends a mode that undo restored. Railings or paths left over from the first
  // round would show up as more than two railings or one path.
  for (int time = 0; time < 2; ++time) {
    EXPECT_EQ(finish(), ErrCode::ok);
    EXPECT_EQ(document.all<BaseRailing>().size(), 2u);
    EXPECT_EQ(document.all<StairsPathElement>().size(), 1u);
    EXPECT_TRUE(document.undo());
    EXPECT_EQ(storedForm(document), open);
  }
  EXPECT_EQ(getStairsEditModeMgrForWrite(&document)->cancel(&document), ErrCode::ok);
  EXPECT_TRUE(document.all<StairsElement>().empty());
  EXPECT_TRUE(document.all<DBViewPlan>().empty());
  EXPECT_FALSE(document.getOpenEditMode());
}

TEST_F(EditModeTest, StairsWithoutComponentsIsNotKept) {
  const std::string before = state();
  StairsEditScope scope(&document, "Stairs");
  newStairs(scope);
  // The commit succeeds and still removes the empty stairs. As state() is back to its old value,
  // no undo entry remains either.
  EXPECT_EQ(scope.commit(), ErrCode::ok);
  EXPECT_EQ(state(), before);

  StairsElement& old = stairsBetween(*ground, *upper);
  const ElementId id = old.getId();
  // A stairs that existed before the mode is treated the same way: start() returns its own id, and
  // the commit deletes it because it has no components.
  EXPECT_EQ(scope.start(id), id);
  edit([&] { getStairsEditModeMgrForWrite(&document)->addConnectedLevels({level(20).getId()}); });
  EXPECT_EQ(scope.commit(), ErrCode::ok);
  EXPECT_EQ(document.getElement(id), nullptr);
  EXPECT_TRUE(getStairsEditModeMgr(&document)->getConnectedLevels().empty()) << "the next stairs would serve them";
  EXPECT_EQ(document.getOpenEditMode(), nullptr);
  EXPECT_FALSE(document.undoStack().isGroupOpen());

  // The mode of one that is gone, as that of a storey which lost its upper level, can be finished too.
  scope.start(stairsBetween(*ground, *upper).getId());
  Transaction deletion(&document, "Delete");
  document.deleteElementAndChildren(getStairsEditModeMgr(&document)->getEditedElemId());
  deletion.commit();
  EXPECT_EQ(scope.commit(), ErrCode::ok);
  EXPECT_EQ(document.getOpenEditMode(), nullptr);
}

TEST_F(EditModeTest, RefusedEndLeavesTheModeOpen) {
  StairsElement& stairs = stairsBetween(*ground, *upper);
  StairsElement& empty = stairsBetween(*ground, *upper);
  edit([&] { run(stairs, 0, 10); });
  // Runs once with a stairs that would be kept and once with an empty one that the commit would
  // delete, as a refusal has to restore the mode in both cases.
  for (const StairsElement* edited : {&stairs, &empty}) {
    StairsEditScope scope(&document, "Stairs");
    scope.start(edited->getId());
    const std::string open = state();
    std::vector<int> notices;
    const SelfRegisteringEventObserver<FrameworkNotice> observer(
        "frame", [&](const auto& notice) { notices.push_back(notice.code); });
    EXPECT_EQ(scope.commit(makeOwner<RefusingPreprocessor>()), ErrCode::failed);
    EXPECT_EQ(state(), open);
    EXPECT_TRUE(edited->isInEditMode());
    // The refused commit sends exactly one notice, a refresh, although state() finds nothing
    // changed.
    EXPECT_EQ(notices, std::vector{FrameworkNotice::refresh});
    {
      // An open transaction stands in the way of the commit too. Its block has to close before the
      // next comparison, as state() would report the transaction.
      Transaction busy(&document, "busy");
      EXPECT_EQ(scope.commit(), ErrCode::failed);
    }
    EXPECT_EQ(state(), open);
    EXPECT_EQ(scope.cancel(), ErrCode::ok);
  }
}

TEST_F(EditModeTest, ARefusedEndSaysWhy) {
  StairsElement& stairs = stairsBetween(*ground, *upper);
  edit([&] {
    run(stairs, 0, 10);
    document.addElement(makeOwner<Spoiler>(&document));
  });
  StairsEditScope scope(&document, "Stairs");
  scope.start(stairs.getId());
  for (const Spoiler::Way way : {Spoiler::Regeneration, Spoiler::Commit}) {
    // Emptied in each round, so that entry 0 below belongs to this refusal and not to the one
    // before.
    document.reportedFailures().clear();
    Spoiler::way = way;
    Spoiler::isOn = true;
    EXPECT_EQ(scope.commit(), ErrCode::failed);
    // Switched off before the ASSERT, which would leave the test at once and keep the spoiling on
    // for others.
    Spoiler::isOn = false;
    ASSERT_FALSE(document.reportedFailures().empty());
    EXPECT_EQ(document.reportedFailures()[0]->getFailureDefinitionId(),
              way == Spoiler::Regeneration ? FailureDefinitionId(RegenerationFailures::CannotRegenerate)
                                           : FailureDefinitionId(AscendraFailures::StairsTopLowerThanBaseFailure));
  }
  // The same scope still commits after two refusals, once nothing spoils the end any more.
  EXPECT_EQ(scope.commit(), ErrCode::ok);
}

TEST_F(EditModeTest, FailedStartLeavesTheDocumentAsItWas) {
  StairsElement& stairs = stairsBetween(*ground, *upper);
  edit([&] { document.addElement(makeOwner<Spoiler>(&document)); });
  StairsEditModeMgr& mode = *getStairsEditModeMgrForWrite(&document);
  // The starts below work with ids only, so they need no reference to a stairs that the Deletion
  // way takes away in between.
  const ElementId stairsId = stairs.getId(), typeId = standard->getId(), base = ground->getId(), top = upper->getId();
  const std::string before = state();

  // Each entry calls another overload of startEditing(): the first edits an existing stairs, the
  // others make a new one. The Spoiler depends on stairs, so both kinds wake it.
  const struct {
    const char* what;
    std::function<ElementId()> start;
  } starts[] = {
      {"existing", [&] { return mode.startEditing(&document, stairsId, "edit", false, true); }},
      {"of a type", [&] { return mode.startEditing(&document, typeId, base, top, "new", false, true); }},
      {"between levels", [&] { return mode.startEditing(&document, base, top, "new", false, true); }},
      {"with a height", [&] { return mode.startEditing(&document, base, 9.0, "new", false, true); }},
  };
  for (const auto& [what, start] : starts) {
    for (const Spoiler::Way way : {Spoiler::Regeneration, Spoiler::Deletion, Spoiler::Commit}) {
      Spoiler::way = way;
      Spoiler::isOn = true;
      // Four starts and three ways give twelve failures, and each must leave the document as it
      // was, also when the stairs to be edited vanished during the start.
      EXPECT_EQ(start(), invalidElementId) << what;
      EXPECT_EQ(state(), before) << what;
    }
    Spoiler::isOn = false;
    // The Spoiler is still in the document but switched off. That the same start now works shows
    // that it alone caused the failures above.
    EXPECT_TRUE(start().isValid()) << what;
    EXPECT_EQ(mode.cancel(&document), ErrCode::ok);
    EXPECT_EQ(state(), before) << what;
  }
  Spoiler::isOn = true;
  // The first of the two flags is true here, which turns a failed start into an exception instead
  // of an invalid id. The way is still Commit, left over from the loop.
  EXPECT_THROW(mode.startEditing(&document, stairsId, "strict", true, true), InvalidOperationException);
  Spoiler::isOn = false;
  EXPECT_EQ(state(), before);
}

TEST_F(EditModeTest, FailedStartTakesBackWhatItCommitted) {
  const std::string before = state();
  // Commits its change and only then reports failure, so enter() cannot rely on an open
  // transaction being rolled back and has to undo finished work.
  const auto moveLevelAndFail = [&] {
    Transaction transaction(&document, "first step");
    upper->setElevation(11);
    EXPECT_EQ(transaction.commit(), TransactionStatus::Committed);
    return ErrCode::failed;
  };
  EXPECT_EQ(EditModeSession::enter(document, moveLevelAndFail), ErrCode::failed);
  // state() holds no elevations, so the move from 10 to 11 would go unnoticed without this check.
  EXPECT_EQ(upper->getElevation(), 10);
  EXPECT_EQ(state(), before);
}

TEST_F(EditModeTest, StartRefusesWhatMakesNoStairs) {
  StairsEditModeMgr& mode = *getStairsEditModeMgrForWrite(&document);
  const std::string before = state();
  // A height of zero, a top below the base and an id without an element give an invalid id even
  // with the throwing flag set. Only a level passed in the place of the type raises an exception.
  EXPECT_EQ(mode.startEditing(&document, ground->getId(), 0.0, "flat", true, true), invalidElementId);
  EXPECT_EQ(mode.startEditing(&document, upper->getId(), ground->getId(), "down", true, true), invalidElementId);
  EXPECT_EQ(mode.startEditing(&document, ElementId(4711), "nothing", true, true), invalidElementId);
  EXPECT_THROW(mode.startEditing(&document, ground->getId(), ground->getId(), upper->getId(), "type", true, true),
               ArgumentException);
  EXPECT_EQ(state(), before);
}

// The mode object itself may be new, and then goes with the transaction.
TEST_F(EditModeTest, FailedStartMayTakeTheNewModeAlong) {
  const ElementId stairsId = stairsBetween(*ground, *upper).getId();
  edit([&] { document.addElement(makeOwner<Spoiler>(&document)); });
  const std::string before = state();
  Spoiler::way = Spoiler::Regeneration;
  Spoiler::isOn = true;
  {
    // The transaction is opened before the mode object is asked for and is never committed, so
    // whatever was made for the start disappears at the end of the block.
    Transaction transaction(&document, "start");
    EXPECT_NE(getStairsEditModeMgrForWrite(&document)->startEditing(&document, stairsId, false, "start", true),
              ErrCode::ok);
  }
  Spoiler::isOn = false;
  EXPECT_EQ(getStairsEditModeMgr(&document), nullptr);
  EXPECT_EQ(state(), before);
}

TEST_F(EditModeTest, OneModeAtATime) {
  StairsElement& other = stairsBetween(*ground, *upper);
  StairsEditScope scope(&document, "Stairs");
  newStairs(scope);
  const std::string open = state();
  // The scope throws where the mode's own call returns failed. The single comparison of state()
  // afterwards covers both attempts.
  EXPECT_THROW(StairsEditScope(&document, "Second").start(other.getId()), InvalidOperationException);
  EXPECT_EQ(getStairsEditModeMgrForWrite(&document)->startEditing(&document, other.getId(), false, "second", true),
            ErrCode::failed);
  EXPECT_EQ(state(), open);
}

TEST_F(EditModeTest, ScopeNamesTheWrongArgument) {
  EXPECT_THROW(StairsEditScope(nullptr, "Stairs"), ArgumentNullException);
  EXPECT_THROW(StairsEditScope(&document, ""), ArgumentException);
  StairsEditScope scope(&document, "Stairs");
  // Joins the name of the blamed argument and the message into one text, so each check covers
  // both. A start that goes through would give "none".
  const auto complaint = [&](const Element& base, const Element& top) {
    try {
      scope.start(base.getId(), top.getId());
    } catch (const ArgumentException& exception) {
      return exception.getArgument() + ": " + exception.getMessage();
    }
    return AString("none");
  };
  EXPECT_EQ(complaint(*standard, *upper), "baseLevelId: It is not a Level's id.");
  EXPECT_EQ(complaint(*ground, *standard), "topLevelId: It is not a Level's id.");
  EXPECT_EQ(complaint(*ground, *ground), "topLevelId: Top level should be higher than base level.");
}

// While a stairs is edited no stairs follows the levels; afterwards all do.
TEST_F(EditModeTest, OtherStairsFollowTheirLevelsAgain) {
  StairsElement& stairs = stairsBetween(*ground, *upper);
  StairsElement& other = stairsBetween(*ground, *upper);
  edit([&] { run(stairs, 0, 10); });
  StairsEditScope scope(&document, "Stairs");
  scope.start(stairs.getId());
  // Changes the other stairs while it does not follow its levels. The level move after the commit
  // then shows whether it has been connected to them again.
  edit([&] { other.setTriserNumberBaseIndex(2); });
  EXPECT_EQ(scope.commit(), ErrCode::ok);
  edit([&] { upper->setElevation(12); });
  EXPECT_EQ(risersOf(other), "20 risers of 0.6 over 12");
  EXPECT_TRUE(document.regeneration().findStaleElements().empty());
}

TEST_F(EditModeTest, StairsCatchUpWithLevelsThatMovedInTheMode) {
  StairsElement& stairs = stairsBetween(*ground, *upper);
  StairsElement& other = stairsBetween(*ground, *upper);
  edit([&] { run(stairs, 0, 10); });
  StairsEditScope scope(&document, "Stairs");
  scope.start(stairs.getId());
  // The level moves before the mode ends and no edit follows, so the commit itself has to bring
  // both stairs up to the height of 12, that is 20 risers of 0.6.
  edit([&] { upper->setElevation(12); });
  EXPECT_EQ(scope.commit(), ErrCode::ok);
  EXPECT_EQ(risersOf(other), "20 risers of 0.6 over 12");
  EXPECT_EQ(risersOf(stairs), "20 risers of 0.6 over 12");
}

TEST_F(EditModeTest, ComponentsJoinTheEditedStairsWhenTheyAreKept) {
  StairsEditScope scope(&document, "Stairs");
  StairsElement& stairs = newStairs(scope);
  edit([&] {
    auto owned = makeOwner<TestComponent>(&document, stairs.getId(), 0, 10);
    // The plain pointer is taken first, because owned is moved into the document two lines later.
    TestComponent* preview = owned.get();
    preview->setTransientBeforeAddingToDocument();
    document.addElement(std::move(owned));
    // A transient component names its stairs but is not listed there until makePermanent() is
    // called.
    EXPECT_TRUE(stairs.getStairsRunsAndLandings().empty());
    preview->makePermanent(&document);
    EXPECT_EQ(stairs.getStairsRuns(), ElementIdSet{preview->getId()});
  });
  scope.cancel();
}

TEST_F(EditModeTest, OnlyLevelsBeyondTheStairsCanBeConnected) {
  Level *within = nullptr, *roof = nullptr;
  edit([&] { within = &level(5), roof = &level(20); });
  StairsEditScope scope(&document, "Stairs");
  newStairs(scope);
  StairsEditModeMgr& mode = *getStairsEditModeMgrForWrite(&document);
  // The stairs reaches from 0 to 10: ground and upper are its own ends, within lies at 5 between
  // them, and standard is no level at all. Only roof at 20 is beyond.
  for (const Element* element : {static_cast<Element*>(ground), static_cast<Element*>(within),
                                 static_cast<Element*>(upper), static_cast<Element*>(standard)})
    EXPECT_FALSE(mode.canAddConnectedLevel(element)) << element->getId().asInteger64();
  EXPECT_TRUE(mode.canAddConnectedLevel(roof));

  edit([&] {
    mode.addConnectedLevels({roof->getId()});
    EXPECT_TRUE(mode.canRemoveConnectedLevel(roof));
    // within was never connected. It is passed over without keeping roof from being removed.
    mode.removeConnectedLevels({roof->getId(), within->getId()});
  });
  EXPECT_TRUE(mode.getConnectedLevels().empty());
}

TEST_F(EditModeTest, PicksStayWithinTheStairsOrAmongLevels) {
  StairsElement& stairs = stairsBetween(*ground, *upper);
  StairsElement& other = stairsBetween(*ground, *upper);
  const Element *own = nullptr, *foreign = nullptr, *roof = nullptr;
  edit([&] { own = &run(stairs, 0, 10), foreign = &run(other, 0, 10), roof = &level(20); });
  StairsEditScope scope(&document, "Stairs");
  scope.start(stairs.getId());
  StairsEditModeMgr& mode = *getStairsEditModeMgrForWrite(&document);
  // Strings together the names of the elements that the mode accepts, so "own" means that the run
  // of the edited stairs can be picked and the other two cannot.
  const auto inside = [&] {
    std::string text;
    for (const auto& [name, element] :
         {std::pair("own", own), std::pair("foreign", foreign), std::pair("roof", static_cast<const Element*>(roof))})
      if (!mode.isOutOfModeElement(*element)) text += name;
    return text;
  };
  EXPECT_EQ(inside(), "own");
  mode.setIsPickingLevels(true);
  EXPECT_EQ(inside(), "roof");
  DebugModes::DebugModeScope multiSelection("ImprovedMultiSelectionForMS");
  // With this debug mode on, the picking flag no longer decides. What counts is the editor type,
  // which has to be set before levels are accepted.
  EXPECT_EQ(inside(), "");
  ConnectLevelsEditModeMgr::setEditorType(ConnectLevelsEditModeMgr::AddLevels);
  EXPECT_EQ(inside(), "roof");
  // The editor type is set through the class and not through the mode object, so it is put back by
  // hand, whereas the debug mode ends with its scope.
  ConnectLevelsEditModeMgr::setEditorType(ConnectLevelsEditModeMgr::NoPicking);
  scope.cancel();
  mode.setIsPickingLevels(false);
  // Once the mode is cancelled, even the run of the stairs that was edited is refused.
  EXPECT_EQ(inside(), "");
}

// Whatever happens in which order, each regeneration settles, kept answers stay true and undo leads back to the start.
TEST_F(EditModeTest, RandomEditsSettle) {
  StairsElement& stairs = stairsBetween(*ground, *upper);
  StairsElement& other = stairsBetween(*ground, *upper);
  edit([&] {
    run(stairs, 0, 5);
    run(other, 0, 10);
  });
  const ElementId steep = standard->getId();
  ElementId flat;
  edit([&] { flat = type(0.5).getId(); });
  // Counted after the set-up, so the undo loop at the end stops before it would take the stairs or
  // the types away.
  const std::size_t entries = document.undoStack().numEntries();
  const std::string before = state();
  const std::string risers = risersOf(stairs) + risersOf(other);

  // The fixed seed gives the same sequence in every run. The remainder in pick() keeps it alike on
  // every platform, which the standard distributions do not promise.
  std::mt19937 random(7);
  const auto pick = [&](int count) { return static_cast<int>(random() % static_cast<unsigned>(count)); };
  StairsEditScope scope(&document, "Stairs");
  for (int step = 0; step < 300; ++step) {
    StairsElement& one = pick(2) ? stairs : other;
    const int action = pick(8);
    // Action 0 with an active scope and action 1 without one fall through to the last branch,
    // where every action below 3 moves the level to a height from 8 to 15.
    if (action == 0 && !scope.isActive()) {
      scope.start(one.getId());
    } else if (action == 1 && scope.isActive()) {
      EXPECT_EQ(pick(2) ? scope.commit() : scope.cancel(), ErrCode::ok);
    } else {
      edit([&] {
        if (action < 3) upper->setElevation(8 + pick(8));
        if (action == 3) one.setBaseLevelOffset(pick(3) * 0.25);
        if (action == 4) one.changeTypeId(pick(2) ? steep : flat);
        // Switches back and forth between a stairs bound to the upper level and one without a top
        // level.
        if (action == 5) one.setTopLevelId(one.getTopLevelId().isValid() ? invalidElementId : upper->getId());
        if (action == 6) one.setDesiredNumberOfRisers(15 + pick(9));
        if (action == 7) one.setTriserNumberBaseIndex(pick(5));
      });
    }
    // Stops at the first stale element. Step and action are enough to find the place again, as the
    // sequence is fixed.
    ASSERT_TRUE(document.regeneration().findStaleElements().empty()) << "step " << step << ", action " << action;
  }
  // A mode that is still open has to be closed first, since the state to return to was taken while
  // idle.
  if (scope.isActive()) scope.cancel();
  while (document.undoStack().numEntries() > entries) document.undo();
  EXPECT_EQ(state(), before);
  EXPECT_EQ(risersOf(stairs) + risersOf(other), risers);
}
