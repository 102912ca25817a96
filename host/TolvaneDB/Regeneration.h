#pragma once
#include <set>

#include "TolvaneDB/Cell.h"
#include "TolvaneDB/RegenStep.h"

using AtomPredicate = std::function<bool(const Atom&)>;

// Work that waits for the next round. A scope of undo keeps a copy from its opening and puts it back at a rollback.
struct PendingWork {
  Arr<Atom> touched;  // in order, each once
  std::set<Atom> isTouched;
  std::map<ElementId, AtomPredicate> queued;  // all nodes, or the listed steps whose atom passes
  std::vector<std::shared_ptr<RegenStep>> offered;
  std::vector<std::shared_ptr<AfterExecutionCallback>> callbacks;
  std::set<ElementId> deferredDeletions;
  std::vector<std::pair<Atom, const ARuntimeClass*>> leftOver;

  bool isEmpty() const;
  void touch(const Atom& atom);
};

// What a round did, for tests and for a puzzled developer.
struct RegenTrace {
  struct Entry {
    int round = 0;
    Atom atom;
    const char* className = "";
    bool changed = false;
    Err result = 0;
  };
  std::vector<Entry> entries;
  std::vector<Atom> lastFired;  // kept when there were too many rounds
  int rounds = 0;
};

// Brings a document up to date: rounds of steps in dependency order over the whole document, each followed by callbacks
// and deferred deletions, until nothing is left. The page docs/regeneration.md explains the algorithm.
class Regeneration {
 public:
  explicit Regeneration(ADocument& document);
  ~Regeneration();

  Err regenerate();
  // After a load: geometry steps and finishes of all elements run once, wake nobody and change no data.
  void runQuietPass();
  // Runs the nodes of one element now; 1 when a step failed.
  Err makeConsistent(ElementId id);

  void markAtomTouched(const Atom& atom);
  void queue(ElementId id, AtomPredicate filter = nullptr);
  void offer(Owner<RegenStep> step);
  void post(Owner<AfterExecutionCallback> callback);
  void deleteDeferred(const ElementIdSet& ids);

  bool isNodeRunning() const;
  bool hasPendingWork() const { return !m_pending.isEmpty(); }
  const PendingWork& pendingWork() const { return m_pending; }
  void setPendingWork(PendingWork pending) { m_pending = std::move(pending); }
  RegenStepRepository& repository();

  // The document reports what could change an element's steps or their parents: announcements, additions, removals and
  // rollbacks.
  void onElementChanged(ElementId id);
  void onElementRemoved(ElementId id);

  RegenTrace& trace() { return m_trace; }
  // For comparisons: ask every element in each round instead of only those that may have changed.
  void setAskEverything(bool on) { m_askEverything = on; }

 private:
  struct Round;
  ADocument& m_document;
  PendingWork m_pending;
  RegenTrace m_trace;
  bool m_askEverything = false;
  std::unique_ptr<Round> m_round;  // the running one
};
