/*
 * Brings a document up to date in rounds. What is reported through markAtomTouched, queue, offer
 * and post gathers in m_pending; regenerate then repeats runRound until no work is left, a round
 * fails, or the limit is reached. Each round updates the graph, moves the pending work into a
 * Round, runs it, tells the helpers and the match making, and only then runs callbacks and
 * deletions, whose own reports feed the next round. makeConsistent and runQuietPass run a Round of
 * their own for chosen elements and pass changes on differently.
 */
#include "TolvaneDB/Regeneration.h"

#include <sstream>

#include "Quarlo/MatchMaker.h"
#include "Tarvek/DebugLog.h"
#include "Tarvek/ScopedValue.h"
#include "TolvaneDB/ADocWarnings.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Command.h"
#include "TolvaneDB/Element.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/Islands.h"
#include "TolvaneDB/RegenHelper.h"
#include "TolvaneDB/RegenRound.h"
#include "TolvaneDB/UndoStack.h"

namespace {
// Work left after the 20th round makes regenerate fail before a 21st begins.
constexpr int maxRounds = 20;

std::set<ElementId> elementsIn(const RegenTrace& trace) {
  std::set<ElementId> ids;
  for (const RegenTrace::Entry& entry : trace.entries) ids.insert(entry.atom.id);
  return ids;
}

// The kernel may work without end with numbers out of all measure, so what is due is looked at first.
ElementId findUnsound(const ADocument& document, const PendingWork& pending) {
  // Both kinds of work may name the same element; the set has each one examined once.
  std::set<ElementId> due;
  for (const Atom& atom : pending.touched) due.insert(atom.id);
  for (const auto& [id, passes] : pending.queued) due.insert(id);
  const auto found = std::ranges::find_if(due, [&](ElementId id) {
    const Element* element = document.getElement(id);
    return element && !findStoringFault(*element).isEmpty();
  });
  return found == due.end() ? invalidElementId : *found;
}

// The nodes that runQuietPass may run, and that leaveSolidsOfUpgrades holds back from it.
bool isMadeQuietly(const RegenNode& node) { return node.isGeometry() || node.kind == RegenNode::Kind::Finish; }
}  // namespace

class Regeneration::Repository : public RegenStepRepository {
 public:
  explicit Repository(Regeneration& regeneration) : m_regeneration(regeneration) {}
  Err addStep(Owner<RegenStep> step, const ControlledDocAccess&) override {
    if (!step) return ErrCode::badArgument;
    // Inside a round the answer is that of Round::addStep, which may refuse the step; outside one
    // the step is only stored, so ok says nothing yet about whether it will run.
    if (m_regeneration.m_round) return m_regeneration.m_round->addStep(std::shared_ptr<RegenStep>(step.relinquish()));
    m_regeneration.offer(std::move(step));
    return ErrCode::ok;
  }

 private:
  Regeneration& m_regeneration;
};

Regeneration::Regeneration(ADocument& document)
    : m_document(document),
      m_repository(std::make_unique<Repository>(*this)),
      m_graph(std::make_unique<RegenGraph>(document)),
      m_matchMaking(std::make_unique<MatchMaking>()) {}
Regeneration::~Regeneration() = default;

RegenStepRepository& Regeneration::repository() { return *m_repository; }

bool Regeneration::isQuietPassRunning() const { return m_round && m_round->isQuiet(); }
GeomStep* Regeneration::runningSolidStep() const { return m_round ? m_round->runningSolidStep() : nullptr; }

// -- Rounds

Err Regeneration::regenerate() {
  if (m_round) return ErrCode::ok;  // the outer call goes on until nothing is left
  // Only the outermost call starts afresh. A nested one adds to the same trace and breakdown,
  // which the outer call still needs. Posters whose failures have all expired are forgotten here,
  // as are those with an empty list, for which all_of is true.
  if (m_depth == 0) {
    m_trace = {};
    m_breakdown = {};
    std::erase_if(m_posted, [](const auto& posted) {
      return std::all_of(posted.second.begin(), posted.second.end(), [](const auto& f) { return f.expired(); });
    });
  }
  // This comes before any pending work is taken, so a refusal leaves that work in place. The
  // breakdown names the element and its fault.
  if (m_depth == 0 && m_document.undoStack().isTransactionOpen())
    if (const ElementId unsound = findUnsound(m_document, m_pending); unsound.isValid()) {
      m_breakdown = {unsound, findStoringFault(*m_document.getElement(unsound))};
      return ErrCode::failed;
    }
  const ScopedValue depth(m_depth, m_depth + 1);

  std::vector<Answer> answers;
  // Answers of all the rounds gather in one list, so a failure in round 1 still counts when round
  // 2 ends without one.
  for (int round = 1; hasPendingWork(); ++round) {
    if (round > maxRounds) {
      m_breakdown = {m_trace.entries.empty() ? ElementId() : m_trace.entries.back().atom.id,
                     "Regeneration does not come to an end."};
      dbgWarn(__FILE__, __LINE__, m_breakdown.reason);
      return ErrCode::failed;
    }
    try {
      runRound(answers);
    } catch (const std::exception& exception) {
      m_breakdown.reason = exception.what();
      dbgWarn(__FILE__, __LINE__, AString("Regeneration was left by an exception: ") + exception.what());
      return ErrCode::failed;
    }
  }
  // Reached only when the loop ends with nothing left; the early returns above leave the warnings
  // as they are.
  ADocWarnings::dropOutdated(m_document, elementsIn(m_trace));
  return answerOf(answers);
}

void Regeneration::runRound(std::vector<Answer>& answers) {
  ++m_trace.rounds;
  // The graph must be current before markDue, which looks up the nodes to wake in it.
  m_graph->update(m_askEverything);
  ElementIdSet finished;
  {
    // The block ends the Round before helpers, callbacks and deletions run. The finished set is
    // copied out because it belongs to the Round.
    Round round(*this);
    markDue(round);
    round.run();
    answers.insert(answers.end(), round.answers().begin(), round.answers().end());
    finished = round.finished();
  }
  // Elements are looked up by id for each call, so one that is gone by then is skipped. Each
  // helper gets the whole set, not just its own element.
  for (ElementId id : finished)
    if (Element* element = m_document.getElement(id))
      if (RegenHelper* helper = element->getRegenHelper()) helper->postRegenUpdate(&m_document, finished);
  m_matchMaking->run(m_document, finished);
  runCallbacks();
  deleteDying();
}

// Takes the pending work into the round.
void Regeneration::markDue(Round& round) {
  // Each list is exchanged for an empty one before it is walked, so that work reported meanwhile
  // is kept and not lost or mixed in. Without a filter every node of the element wakes; with one,
  // only Listed nodes whose atom passes.
  for (const auto& [id, passes] : std::exchange(m_pending.queued, {}))
    for (const auto& node : m_graph->nodesOf(id))
      if (!passes || (node->kind == RegenNode::Kind::Listed && passes(node->atom))) round.wake(*node);
  // An atom alone may be computed by several nodes, so the step class must match too. A null class
  // matches nodes that have none.
  for (const auto& [atom, stepClass] : std::exchange(m_pending.leftOver, {}))
    m_graph->forEachComputing(atom, [&](RegenNode& node) {
      if (node.stepClass == stepClass) round.wake(node);
    });
  // While a sub-transaction is open the doubts stay in m_pending and are judged by a later round.
  if (mustJudgeDoubts())
    for (ElementId id : std::exchange(m_pending.inDoubt, {}))
      if (RegenNode* finish = m_graph->finishOf(id)) round.wake(*finish);
  // Steps offered for an element that no longer exists are dropped here.
  for (const auto& step : std::exchange(m_pending.offered, {}))
    if (m_document.getElement(step->getAtom().id)) round.addStep(step);
  // Must be cleared along with touched: an atom left in isTouched would be ignored by
  // PendingWork::touch the next time it changes.
  m_pending.isTouched.clear();
  round.fireAll(std::exchange(m_pending.touched, {}), nullptr);
}

bool Regeneration::mustJudgeDoubts() const {
  return !m_pending.inDoubt.empty() && !m_document.undoStack().isSubTransactionOpen();
}

// In order of posting, those that are posted meanwhile included. One that throws stays to be done.
void Regeneration::runCallbacks() {
  while (!m_pending.callbacks.empty()) {
    // The shared pointer keeps the callback alive once its entry is erased. Erasing first means
    // that a nested regeneration does not find it and run it again. If A posts C while B waits,
    // the order is A, B, C.
    const std::shared_ptr<AfterExecutionCallback> callback = m_pending.callbacks.front();
    m_pending.callbacks.erase(m_pending.callbacks.begin());
    try {
      const Err result = callback->run(&m_document);
      m_trace.entries.push_back({RegenTrace::Event::Callback, m_trace.rounds, {}, "callback", true, result});
    } catch (...) {
      m_pending.callbacks.insert(m_pending.callbacks.begin(), callback);
      throw;
    }
  }
}

void Regeneration::deleteDying() {
  // Both sources are joined into one set, so an element named by both is deleted once and all go
  // in a single call.
  ElementIdSet dying = m_graph->takeMoribund();
  for (ElementId id : std::exchange(m_pending.deferredDeletions, {})) dying.insert(id);
  if (!dying.empty()) m_document.deleteElementsAndChildren(dying);
}

// Failures in a plain transaction wait for its commit; in a sub-transaction the caller must learn of them at once.
Err Regeneration::answerOf(const std::vector<Answer>& answers) {
  // The first step answer whose element still exists decides. Answers that are not of a step, or
  // whose element has been deleted, do not count here.
  for (const Answer& answer : answers) {
    if (!answer.isOfStep || !m_document.getElement(answer.element)) continue;
    m_breakdown.element = answer.element;
    return answer.result;
  }
  if (!m_document.undoStack().isSubTransactionOpen()) return ErrCode::ok;
  const FailureList failures = m_document.undoStack().failuresOfInnermostScope();
  // Warnings alone leave the answer ok.
  const bool hasError = std::any_of(failures.begin(), failures.end(), [](const auto& f) { return f->isError(); });
  return hasError ? ErrCode::failed : ErrCode::ok;
}

// -- One element, and all after a load

Err Regeneration::makeConsistent(ElementId id) {
  // Inside a round the element is only queued, so ok does not mean that it is consistent yet.
  if (m_round) {
    queue(id);
    return ErrCode::ok;
  }
  m_graph->update(m_askEverything);
  // Only this element's nodes are woken; the atoms they fire are kept for the next regeneration
  // instead of waking readers now.
  Round round(*this, Round::Passing::ToNextRegeneration);
  try {
    for (const auto& node : m_graph->nodesOf(id)) round.wake(*node);
    round.run();
  } catch (const std::exception& exception) {
    dbgWarn(__FILE__, __LINE__, AString("A step was left by an exception: ") + exception.what());
    return ErrCode::failed;
  }
  // Stricter than answerOf: any answer at all counts as failure.
  return round.answers().empty() ? ErrCode::ok : ErrCode::failed;
}

void Regeneration::startAfterLoad() {
  m_graph->update(false);
  // Needs the updated graph, since it walks from the pending work to everything downstream.
  leaveSolidsOfUpgrades();
  m_document.islands().start(*m_graph);
  m_graph->forgetChanges();  // or the next round would ask all that read the mainland
}

// Solids that rest on what upgrades have left to do are made by the regeneration that ends the load.
void Regeneration::leaveSolidsOfUpgrades() {
  // A walk over the graph: reached admits each node once, so the walk ends even where nodes form a
  // cycle. From a touched atom it starts at the nodes that compute it and those that read it.
  std::set<RegenNode*> reached;
  std::vector<RegenNode*> open;
  const auto add = [&](RegenNode& node) {
    if (reached.insert(&node).second) open.push_back(&node);
  };
  for (const Atom& atom : m_pending.touched) {
    m_graph->forEachComputing(atom, add);
    m_graph->forEachReader(atom, add);
  }
  // Filters are disregarded, so this may hold back more than will be due, but not less.
  for (const auto& [id, passes] : m_pending.queued)
    for (const auto& node : m_graph->nodesOf(id)) add(*node);
  while (!open.empty()) {
    const RegenNode& node = *open.back();
    open.pop_back();
    m_graph->forEachNext(node, add);
  }
  // runQuietPass skips these keys during the load, and markDue wakes their nodes later.
  for (const RegenNode* node : reached)
    if (isMadeQuietly(*node)) m_pending.leftOver.emplace(node->atom, node->stepClass);
}

void Regeneration::runQuietPass(const std::vector<ElementId>& ids) {
  // Must be read before the lines below set m_isLoading and empty m_pending. Outside a load the
  // set is empty and nothing is held back.
  const auto leftOver = m_document.m_isLoading ? m_pending.leftOver : std::set<PendingWork::StepKey>();
  // It sees the document as the load does; what it touches and posts is dropped.
  const ScopedValue loading(m_document.m_isLoading, true);
  const ScopedValue currentView(m_document.m_currentViewId, {});
  const ScopedValue reportedFailures(m_document.m_reportedFailures, {});
  const ScopedValue openFailures(m_document.undoStack().failures(), {});
  // The real pending work is put aside and comes back when the scope ends, along with the trace
  // and the outer round.
  const ScopedValue pending(m_pending, {});
  const ScopedValue trace(m_trace, {});
  const ScopedValue outerRound(m_round, nullptr);

  Round round(*this, Round::Passing::Nowhere);
  for (ElementId id : ids)
    for (const auto& node : m_graph->nodesOf(id))
      if (isMadeQuietly(*node) && !leftOver.contains({node->atom, node->stepClass})) round.wake(*node);
  // A step that throws costs its own result, not the document.
  const auto runsThrough = [&] {
    try {
      // Called again after an exception, this goes on with what is still due. The loop ends only
      // when a call comes through, so a node that threw must no longer be due.
      round.run();
      return true;
    } catch (const std::exception& exception) {
      return dbgWarnAnd(false, __FILE__, __LINE__, AString("A step was left by an exception: ") + exception.what());
    }
  };
  while (!runsThrough()) continue;
}

// -- What the document reports

void Regeneration::markAtomTouched(const Atom& atom) {
  // Touches by a running node stay with the round, which can then name that node as their source;
  // others wait in m_pending.
  if (m_round && m_round->isNodeRunning())
    m_round->touch(atom);
  else
    addWork().touch(atom);
}

void Regeneration::queue(ElementId id, AtomPredicate filter) {
  noteAct();
  const auto [at, isNew] = addWork().queued.try_emplace(id, filter);
  // A null filter means the whole element and wins over any other. Two real filters are joined: if
  // one passes atom X and the other Y, both X and Y pass.
  if (isNew || !at->second) return;
  if (!filter)
    at->second = nullptr;
  else
    at->second = [a = at->second, b = std::move(filter)](const Atom& atom) { return a(atom) || b(atom); };
}

void Regeneration::offer(Owner<RegenStep> step) {
  if (step) addWork().offered.emplace_back(step.relinquish());
}

void Regeneration::post(Owner<AfterExecutionCallback> callback) {
  noteAct();
  if (callback) addWork().callbacks.emplace_back(callback.relinquish());
}

void Regeneration::deleteDeferred(const ElementIdSet& ids) {
  noteAct();
  addWork().deferredDeletions.insert(ids.begin(), ids.end());
}

void Regeneration::onElementAdded(ElementId id) {
  if (m_repository->queuesNewElements()) queue(id);
}

// A copy is as settled as its original. It follows what that has yet to follow, and makes its solids and graphics,
// which are not copied.
void Regeneration::onElementsCopied(const crs::Map<ElementId, ElementId>& newIds) {
  // Walks a copy, because markAtomTouched may append to the very list being read.
  for (const Atom& atom : Arr<Atom>(m_pending.touched))
    if (const ElementId* copy = newIds.lookup(atom.id)) markAtomTouched({atom.kind, *copy, atom.third});
  for (const auto& [atom, stepClass] : std::set(m_pending.leftOver))
    if (const ElementId* copy = newIds.lookup(atom.id))
      m_pending.leftOver.emplace(Atom(atom.kind, *copy, atom.third), stepClass);
  for (const auto& [original, copy] : newIds) {
    if (const auto queued = m_pending.queued.find(original); queued != m_pending.queued.end())
      queue(copy, queued->second);
    if (m_pending.inDoubt.contains(original)) leaveInDoubt(copy);
    for (const Owner<GeomStep>& step : m_document.getElement(copy)->getGeomSteps().all()) onGeomStepAdded(*step);
    // The null class is the key under which markDue finds a node on the element atom without a
    // step class.
    m_pending.leftOver.emplace(Atom(AtomKind::element, copy), nullptr);
  }
}

void Regeneration::onElementChanged(ElementId id) {
  noteAct();
  m_graph->onChanged(id);
  m_matchMaking->onChanged(id);
}

void Regeneration::onElementRemoved(ElementId id) {
  m_pending.queued.erase(id);
  m_graph->onRemoved(id);
  m_matchMaking->onChanged(id);
  if (isRunning()) return;  // a step may say why the element goes
  std::vector<PendingWork::StepKey> posters;
  for (const auto& [poster, failures] : m_posted)
    if (poster.first.id == id) posters.push_back(poster);
  for (const PendingWork::StepKey& poster : posters) withdrawFailures(poster);
}

void Regeneration::onGeomStepAdded(const GeomStep& step) {
  // The key holds number and class, not the step itself, so nothing dangles if the step goes
  // before the next round.
  m_pending.leftOver.emplace(Atom(AtomKind::geomStep, step.getElement()->getId(), step.getNumber()),
                             step.getRuntimeClass_());
}

// What the step did to the solid must be undone.
void Regeneration::onGeomStepRemoved(const Element& element) {
  // All solid steps are left over, not only later ones, since they change one solid in place.
  for (const Owner<GeomStep>& step : element.getGeomSteps().all())
    if (step->isSolidStep()) onGeomStepAdded(*step);
}

void Regeneration::noteAct() {
  if (m_round) m_round->noteAct();
}

PendingWork& Regeneration::addWork() {
  // Judged anew at each addition, before the caller's entry is in the list.
  m_pending.givenTo = hasOnlyValuesOf(m_givingTo) ? m_givingTo : nullptr;
  return m_pending;
}

// -- Failures

void Regeneration::onFailurePosted(const std::shared_ptr<FailureMessage>& failure) {
  // Failures posted outside a running node are not recorded, so no step can withdraw them.
  if (m_round && m_round->isNodeRunning()) m_posted[m_round->notePostedFailure(failure->isError())].push_back(failure);
}

void Regeneration::withdrawFailures(const PendingWork::StepKey& poster) {
  const auto posted = m_posted.find(poster);
  if (posted == m_posted.end()) return;
  FailureList& open = m_document.undoStack().failures();
  // Matches by identity, so an equal message from another step stays open.
  for (const std::weak_ptr<FailureMessage>& failure : posted->second) std::erase(open, failure.lock());
  // Those that an outer scope still holds may come back with a rollback.
  std::erase_if(posted->second, [](const std::weak_ptr<FailureMessage>& failure) { return failure.expired(); });
}

// -- Pending work and trace

bool PendingWork::isEmpty() const {
  // Doubts are not counted, as they are due only when mustJudgeDoubts holds.
  return touched.empty() && queued.empty() && offered.empty() && callbacks.empty() && deferredDeletions.empty() &&
         leftOver.empty();
}

void PendingWork::touch(const Atom& atom) {
  // Atoms of kind 0 are ignored. Touching A, B, A leaves A, B: the set filters repeats while the
  // array keeps the order of first touch.
  if (atom.kind != 0 && isTouched.insert(atom).second) touched.append(atom);
}

std::vector<ElementId> Regeneration::findStaleElements() const { return m_graph->findStale(); }

std::string RegenTrace::toText() const {
  std::ostringstream text;
  int round = 0;
  for (const Entry& entry : entries) {
    // Rounds count from 1, so the first entry prints a heading too. A changed step of class
    // DoNothingStep on atom (4, 120, 7) then gives "ran (4, 120, 7) DoNothingStep: changed"; a
    // third of -1 is left out.
    if (entry.round != round) text << "round " << (round = entry.round) << '\n';
    const Atom& atom = entry.atom;
    if (entry.event == Event::Callback) {
      text << "  callback";
    } else {
      text << (entry.event == Event::Fired ? "    fired (" : "  ran (") << atom.kind << ", " << atom.id.asInteger64();
      if (atom.third != -1) text << ", " << atom.third;
      text << ')';
    }
    if (entry.event == Event::Ran) text << ' ' << entry.className << (entry.changed ? ": changed" : ": no change");
    if (entry.result != ErrCode::ok) text << ", answer " << entry.result;
    text << '\n';
  }
  return text.str();
}
