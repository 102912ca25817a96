/*
 * Drives a document through a seeded series of random steps and demands that it stays sound, that
 * it loads as it was saved, and that undo, cancelling and refusals bring back the former state. A
 * step goes from runStep through work into an edit mode or straight to transact, which puts
 * several calls of edit into one transaction. The dice come from the seed and a number, so the
 * same step repeated on m_loaded rolls the same there. The lines given to tell make up m_history,
 * the account of how the document came to its state.
 */
#include "hard/Session.h"

#include <numeric>

#include "Lumora/GRep.h"
#include "Tarvek/DebugLog.h"
#include "TolvaneDB/Command.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/UndoStack.h"
#include "Velkin/DBView.h"
#include "Velkin/Path3d.h"
#include "fixtures/House.h"
#include "fixtures/OlderDocument.h"
#include "railing/rail/ContinuousRail.h"
#include "railing/rail/RailPathEditModeMgr.h"

namespace {

constexpr double rounding = 1e-12;  // a load computes anew what a move has carried along

// A lottery: an edit of weight 3 puts in three lots, one of weight 1 a single lot. The chosen edit
// is used after the loop over the families has ended, so a family must hand out edits that outlive
// it.
const Edit& chooseEdit(User& user, Edit::Place place, bool needsRun) {
  std::vector<const Edit*> lots;
  for (const Edits family : {newRunEdits(), stairsEdits(), railingEdits(), multistoryEdits(), annotationEdits(),
                             olderStairsEdits(), buildingEdits()}) {
    for (const Edit& edit : family)
      if (edit.place & place) lots.insert(lots.end(), static_cast<std::size_t>(edit.weight), &edit);
    // With needsRun the lots come from newRunEdits alone, so that family has to stay at the front
    // of the list.
    if (needsRun) break;
  }
  return *user.oneOf(lots);
}

bool isEmptyStairsOpen(const ADocument& document) {
  return std::ranges::any_of(document.all<StairsElement>(), [](const StairsElement* stairs) {
    return stairs->isInEditMode() && stairs->getStairsRunsAndLandings().empty();
  });
}

// The set sorts the texts and drops repeated ones, so the line in the history does not depend on
// the order of the failures: B, A, A gives " A B".
std::string reportedErrors(const ADocument& document) {
  std::set<std::string> texts;
  for (const auto& failure : document.reportedFailures())
    if (failure->isError()) texts.insert(" " + failure->getDescriptionText().utf8());
  return std::accumulate(texts.begin(), texts.end(), std::string());
}

}  // namespace

Session::Session(unsigned seed, Settings settings)
    : m_seed(seed), m_hasCurves(seed % 7 == 0), m_settings(std::move(settings)) {
  // Whole division: 10 steps become 2, and 3 steps become none.
  if (m_hasCurves) m_settings.numSteps /= 4;
  // Seed 1 gets a fresh metric document, seed 2 a fresh imperial one, seed 3 a stored one. The
  // stored names go by seed / 3, so seeds 3, 6 and 9 take the entries 1, 2 and 3, starting over at
  // the end of the list.
  if (seed % 3) {
    m_document = std::make_unique<ADocument>(seed % 2 ? DisplayUnitSystem::Metric : DisplayUnitSystem::Imperial);
  } else {
    static const std::vector<std::string> older = namesOfOlderDocuments();
    const std::string& name = older[seed / 3 % older.size()];
    m_history = "from " + name + "\n";
    OlderDocument stored(name);
    const auto loaded = stored.load({.beforeUpgrades = stored.lacksAllUpgrades() ? repairOldest : nullptr});
    // The session works on a second load from bytes, as loaded and stored end with this block.
    m_document = ADocument::fromBytes(loaded->toBytes());
  }
}

User Session::userAt(ADocument& document, int number) const {
  return {document, {m_seed, static_cast<unsigned>(number)}, m_hasCurves};
}

void Session::run() {
  Transaction transaction(m_document.get(), "furnish");
  User user = userAt(*m_document, 0);
  furnish(user);
  require(transaction.commit() == TransactionStatus::Committed, "the empty building is refused");
  for (int step = 1; step <= m_settings.numSteps; ++step)
    if (!skips(100 * step)) runStep(100 * step);
  tell(*m_document, "delete everything\n");
  requireNothingLeftBehind(*m_document);
  m_inspector.requireSound(*m_document);
}

void Session::runStep(int number) {
  ADocument& document = *m_document;
  // In step 100 this is number 199, while transactions and edits reach 145 at most, so none of
  // them shares these dice.
  User user = userAt(document, number + 99);
  // Rolled before the work, because the state to compare with must be taken now if the step is to
  // be undone.
  const bool undoes = user.oneIn(6);
  const Inspector::State before = undoes ? m_inspector.stateOf(document) : Inspector::State();
  const std::size_t numEntries = document.undoStack().numEntries();
  work(document, number);
  m_inspector.requireWholeSolids(document);
  m_inspector.requireSameWhenLoaded(document);
  if (number % 300 == 0) m_inspector.requireSameLayouts(document);
  if (m_loaded) {
    work(*m_loaded, number);
    m_inspector.requireState(*m_loaded, m_inspector.stateOf(document), "the loaded document goes another way",
                             rounding);
  }

  if (undoes) {
    tell(document, "undo\n");
    // How many entries a step leaves depends on what was committed, so the loop goes by the count
    // from before the work. The loaded document is undone as often, or the two would enter the
    // next step in different states.
    while (document.undoStack().numEntries() > numEntries) {
      require(document.undo(), "undo is refused");
      if (m_loaded) m_loaded->undo();
    }
    m_inspector.requireState(document, before, "undo is not exact");
    m_inspector.requireSound(document);
  }
  if (const Arr<DBView*> views = document.all<DBView>(); user.oneIn(8)) {
    const DBView& view = *user.oneOf(views);
    tell(document, "draw " + nameOf(view) + "\n");
    const Inspector::State undrawn = m_inspector.stateOf(document);
    view.draw();
    m_inspector.requireState(document, undrawn, "drawing changes the document");
  }
  if (user.oneIn(3)) m_loaded = nullptr;
  // The last step loads whatever the dice say, unless it is skipped altogether. A new load
  // replaces the one in use.
  if (user.oneIn(12) || number == 100 * m_settings.numSteps) m_loaded = saveAndLoad();
}

void Session::work(ADocument& document, int number) {
  User user = userAt(document, number);
  const int numStairs = document.all<StairsElement>().count();
  const bool isEmpty = number == 100 && document.all<Sketch>().empty();
  try {
    // An empty document gets its first stairs in step 100 for certain. Otherwise the chance is one
    // in 5 without stairs and one in 30 with one, and from two stairs on no more are started here.
    if (user.oneIn(isEmpty ? 1 : numStairs ? 30 : 5) && numStairs < 2) return workInStairs(user, number, true);
    if (user.oneIn(3)) return workInStairs(user, number, false);
    if (user.oneIn(10)) return workInRailPath(user, number);
  } catch (const NothingToEdit&) {
  }
  // Reached when the dice choose no edit mode, or when one gave up with NothingToEdit.
  transact(document, number + 10, Edit::Outside);
}

void Session::workInStairs(User& user, int number, bool onNewStairs) {
  ADocument& document = user.document;
  const Inspector::State before = m_inspector.stateOf(document);
  StairsEditScope scope(&document, "stairs");
  try {
    if (onNewStairs) {
      const Arr<Level*> levels = document.all<Level>();
      if (levels.count() < 2) throw NothingToEdit();
      // The level above the base must exist: with two levels pick(1) leaves 0, with more the
      // stairs begin on the first or the second.
      const int base = user.pick(std::min(2, levels.count() - 1));
      scope.start(levels[base]->getId(), levels[base + 1]->getId());
    } else {
      scope.start(user.idOf<StairsElement>());
    }
  } catch (const ApplicationException&) {
    return m_inspector.requireState(document, before, "a refused start changes the document");
  }
  tell(document, std::to_string(number) + (onNewStairs ? " new stairs\n" : " edit stairs" + user.notes() + "\n"));
  for (int i = 1, count = 1 + user.pick(4); i <= count; ++i) transact(document, number + 10 * i, Edit::InStairs);
  if (!user.oneIn(10)) {
    tell(document, "finish\n");
    // Emptied so that the errors read after a refusal come from this commit and not from an
    // earlier transaction.
    document.reportedFailures().clear();
    const Err refusal = scope.commit();
    printTrace(document);
    if (!refusal) return m_inspector.requireSound(document);
    require(!reportedErrors(document).empty(), "the mode cannot be finished, and nobody says why");
    tell(document, "finishing is refused" + reportedErrors(document) + "\n");
  }
  // Reached by choice one time in ten, and otherwise after a refused finish, from which cancelling
  // must still lead back to the start.
  tell(document, "cancel\n");
  require(scope.cancel() == ErrCode::ok, "the mode cannot be cancelled");
  m_inspector.requireState(document, before, "cancelling is not exact");
}

void Session::workInRailPath(User& user, int number) {
  ADocument& document = user.document;
  const ElementId path = user.some<ContinuousRail>(&ContinuousRail::getPath3d).getPath3d()->getId();
  const Inspector::State before = m_inspector.stateOf(document);
  tell(document, std::to_string(number) + " edit rail" + user.notes() + "\n");
  if (RailPathEditModeMgr::startEditing(&document, path))
    return m_inspector.requireState(document, before, "a refused start changes the document");
  transact(document, number + 10, Edit::InRailPath);
  if (!user.oneIn(5)) {
    tell(document, "finish\n");
    // Unlike with stairs, a refused finish needs no reported error here.
    if (!RailPathEditModeMgr::endEditing(&document)) return m_inspector.requireSound(document);
  }
  tell(document, "cancel\n");
  require(RailPathEditModeMgr::cancelEditing(&document) == ErrCode::ok, "the mode cannot be cancelled");
  m_inspector.requireState(document, before, "cancelling is not exact");
}

void Session::transact(ADocument& document, int number, Edit::Place place) {
  if (skips(number)) return;
  User user = userAt(document, number);
  const Inspector::State before = m_inspector.stateOf(document);
  Transaction transaction(&document, "edit");
  int numDone = 0;
  // A skipped edit keeps its number: without 112, the edits 111 and 113 still roll their own dice.
  for (int i = 1, count = user.oneIn(3) ? 1 : 2 + user.pick(4); i <= count; ++i)
    if (!skips(number + i)) numDone += edit(document, number + i, place);
  const bool regenerates = document.regenerate() == ErrCode::ok;
  printTrace(document);
  if (regenerates) requireAtRest(document);
  // Replaces what earlier transactions reported, so that the texts told below belong to this one.
  document.reportedFailures() = document.undoStack().failures();
  // What is rolled back here cannot be committed in the next line, so a failed regeneration and a
  // refused commit share one branch.
  if (!regenerates) transaction.rollBack();
  if (transaction.commit() != TransactionStatus::Committed) {
    tell(document, std::to_string(number) + " is rolled back" + reportedErrors(document) + "\n");
    return m_inspector.requireState(document, before, "a refused transaction changes the document");
  }
  tell(document, std::to_string(number) + " is committed\n");
  if (&document == m_document.get()) m_numKeptEdits += numDone;
  m_inspector.requireSound(document);
}

bool Session::edit(ADocument& document, int number, Edit::Place place) {
  User user = userAt(document, number);
  catchUp(&document);  // as public operations do outside a part
  // All attempts share this part. An edit therefore has to throw NothingToEdit before it changes
  // anything, or the change would be charged to the next attempt.
  SubTransaction part(&document);
  part.start();
  for (int attempt = 0; attempt < 20; ++attempt) {
    const Edit& edit = chooseEdit(user, place, isEmptyStairsOpen(document));
    if (m_settings.printing) std::fprintf(stderr, "(%d tries %s)\n", number, edit.name);
    user.forgetNotes();
    std::string refusal;
    try {
      edit.apply(user);
    } catch (const NothingToEdit&) {
      continue;
    } catch (const Refused&) {
      refusal = " (refused)";
    } catch (const ApplicationException& exception) {
      refusal = std::string(" (refused: ") + exception.what() + ")";
    }
    tell(document, "  " + std::to_string(number) + " " + edit.name + user.notes() + refusal + "\n");
    m_numEdits += &document == m_document.get();
    if (refusal.empty()) return part.commit() == TransactionStatus::Committed;
    // Taken between the refusal and the roll back: if the roll back alters this state, the refused
    // edit had already changed something.
    const Inspector::State refused = m_inspector.stateOf(document);
    part.rollBack();
    m_inspector.requireState(document, refused,
                             std::string("a refused ") + edit.name + " leaves something to take back");
    break;
  }
  return false;
}

std::unique_ptr<ADocument> Session::saveAndLoad() {
  tell(*m_document, "save and load\n");
  return ADocument::fromBytes(m_document->toBytes());  // whose solids nobody has asked for
}

void Session::printTrace(const ADocument& document) const {
  if (m_settings.printing > 1) std::fputs(document.regeneration().trace().toText().c_str(), stderr);
}

void Session::tell(const ADocument& document, const std::string& text) {
  const std::string line = (&document == m_document.get() ? "" : "      loaded: ") + text;
  m_history += line;
  // Taking the warnings empties the list, so a warning is judged once, with the next line told.
  // The check comes last, when that line is already in the history.
  const std::vector<DebugWarning> warnings = std::exchange(debugWarnings(), {});
  if (m_settings.printing) {
    for (const DebugWarning& warning : warnings)
      std::fprintf(stderr, "(warning %s:%d %s)\n", warning.file.c_str(), warning.line, warning.message.c_str());
    std::fputs(line.c_str(), stderr);
  }
  requireOrderlyRegeneration(warnings);
}
