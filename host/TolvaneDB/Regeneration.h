#pragma once
#include <map>
#include <memory>
#include <set>
#include <string>

#include "Tarvek/AString.h"
#include "TolvaneDB/Cell.h"
#include "TolvaneDB/RegenStep.h"

class FailureMessage;
class GeomStep;
class MatchMaking;
class RegenGraph;

using AtomPredicate = std::function<bool(const Atom&)>;

// Work that waits for the next round. A scope of undo keeps a copy from its opening and puts it back at a rollback.
struct PendingWork {
  // A step is known again by its atom and its class; a finish has no class.
  using StepKey = std::pair<Atom, const ARuntimeClass*>;

  Arr<Atom> touched;  // in order, each once
  std::set<Atom> isTouched;
  std::map<ElementId, AtomPredicate> queued;  // all nodes, or the listed steps whose atom passes
  std::vector<std::shared_ptr<RegenStep>> offered;
  std::vector<std::shared_ptr<AfterExecutionCallback>> callbacks;
  std::set<ElementId> deferredDeletions;
  std::set<StepKey> leftOver;
  std::set<ElementId> inDoubt;             // elements to be finished once more outside every sub-transaction
  const ARuntimeClass* givenTo = nullptr;  // all of it comes from values that were given to elements of this class

  bool isEmpty() const;
  void touch(const Atom& atom);
};

// What happened in a regeneration, in order: atoms that fired, steps that ran, callbacks.
struct RegenTrace {
  enum class Event { Fired, Ran, Callback };
  struct Entry {
    Event event = Event::Ran;
    int round = 0;
    Atom atom;
    const char* className = "";
    bool changed = false;
    Err result = 0;
  };
  std::vector<Entry> entries;
  int rounds = 0;

  std::string toText() const;
};

// Brings a document up to date: rounds of steps in dependency order over the whole document, each followed by callbacks
// and deferred deletions, until nothing is left. The page docs/regeneration.md explains the algorithm.
class Regeneration {
 public:
  explicit Regeneration(ADocument& document);
  ~Regeneration();

  Err regenerate();
  // Why the last call of `regenerate` failed, for when no failure was posted that says so.
  struct Breakdown {
    ElementId element;
    AString reason;  // the text of the exception, if it was one

    bool hasHappened() const { return element.isValid() || !reason.isEmpty(); }
  };
  const Breakdown& breakdown() const { return m_breakdown; }
  // Asks all elements, and builds those that lie on no island.
  void startAfterLoad();
  // Geometry steps and finishes of these elements run once, wake nobody and change no data. Leaves a running
  // regeneration and the open transaction as they are.
  void runQuietPass(const std::vector<ElementId>& ids);
  // Runs the nodes of one element now; 1 when one failed. What follows from it waits for the next regeneration.
  Err makeConsistent(ElementId id);

  void markAtomTouched(const Atom& atom);
  void queue(ElementId id, AtomPredicate filter = nullptr);
  void offer(Owner<RegenStep> step);
  void post(Owner<AfterExecutionCallback> callback);
  void deleteDeferred(const ElementIdSet& ids);
  void leaveInDoubt(ElementId id) { m_pending.inDoubt.insert(id); }

  bool isRunning() const { return m_depth > 0; }
  // While steps run, whatever they touch, post or delete is work of the round.
  bool isNodeRunning() const { return m_round != nullptr; }
  // Its steps make solids that are not stored; what is stored of solids stays as it is.
  bool isQuietPassRunning() const;
  GeomStep* runningSolidStep() const;
  bool hasPendingWork() const { return !m_pending.isEmpty() || mustJudgeDoubts(); }
  const PendingWork& pendingWork() const { return m_pending; }
  void setPendingWork(PendingWork pending) { m_pending = std::move(pending); }
  // While a value is given to an element of a class (see GivenValue in Command.h), what it leaves to do is marked so.
  const ARuntimeClass*& givingTo() { return m_givingTo; }
  bool hasOnlyValuesOf(const ARuntimeClass* elementClass) const {
    return m_pending.isEmpty() || m_pending.givenTo == elementClass;
  }
  bool isNew(ElementId id) const { return m_pending.queued.contains(id); }  // and serves nobody yet
  RegenStepRepository& repository();

  // The document reports what could change an element's steps or their parents: announcements, additions, removals and
  // rollbacks.
  void onElementAdded(ElementId id);
  void onElementsCopied(const crs::Map<ElementId, ElementId>& newIds);
  void onElementChanged(ElementId id);
  void onElementRemoved(ElementId id);
  void onGeomStepAdded(const GeomStep& step);
  void onGeomStepRemoved(const Element& element);
  void onFailurePosted(const std::shared_ptr<FailureMessage>& failure);

  // Of the last call of `regenerate`, with what its callbacks regenerated.
  const RegenTrace& trace() const { return m_trace; }
  // For comparisons: ask every element in each round instead of only those that may have changed.
  void setAskEverything(bool on) { m_askEverything = on; }
  // Elements whose kept answers are out of date though nothing told so; empty when all is well.
  std::vector<ElementId> findStaleElements() const;

 private:
  class Repository;
  class Round;
  struct Answer {
    ElementId element;
    bool isOfStep;  // not of a geometry step or a finish
    Err result;
  };

  bool mustJudgeDoubts() const;
  void noteAct();
  PendingWork& addWork();
  void runRound(std::vector<Answer>& answers);
  void leaveSolidsOfUpgrades();
  void markDue(Round& round);
  void runCallbacks();
  void deleteDying();
  Err answerOf(const std::vector<Answer>& answers);
  void withdrawFailures(const PendingWork::StepKey& poster);

  ADocument& m_document;
  PendingWork m_pending;
  RegenTrace m_trace;
  Breakdown m_breakdown;
  bool m_askEverything = false;
  const ARuntimeClass* m_givingTo = nullptr;
  int m_depth = 0;           // calls of `regenerate` that run, one in another's callback
  int m_numRounds = 0;       // ever
  Round* m_round = nullptr;  // whose steps run
  std::unique_ptr<RegenStepRepository> m_repository;
  std::unique_ptr<RegenGraph> m_graph;
  std::unique_ptr<MatchMaking> m_matchMaking;
  std::map<PendingWork::StepKey, std::vector<std::weak_ptr<FailureMessage>>> m_posted;  // failures by what posted them
};
