#pragma once
#include <set>

#include "Orbisk/Geometry.h"
#include "TolvaneDB/RegenGraph.h"
#include "TolvaneDB/Regeneration.h"

// The steps of one round: finds which nodes are due, and runs them in dependency order.
class Regeneration::Round {
 public:
  // What becomes of the atoms that fire: they wake their readers, nobody, or are kept for the next regeneration.
  enum class Passing { ToReaders, Nowhere, ToNextRegeneration };

  Round(Regeneration& regeneration, Passing passing = Passing::ToReaders);
  ~Round();
  Round(const Round&) = delete;

  void wake(RegenNode& node);
  // Passes atoms on, each once; by the node that computed or touched them, or by none when they come from outside.
  void fireAll(const Arr<Atom>& atoms, const RegenNode* by);
  Err addStep(std::shared_ptr<RegenStep> step);
  void run();  // until nothing is due

  // What the running node does from inside.
  bool isNodeRunning() const { return m_running != nullptr; }
  void touch(const Atom& atom) { m_touches.append(atom); }
  void noteAct() { m_hasActed = true; }
  // Answers the node that posts.
  PendingWork::StepKey notePostedFailure(bool isError) {
    m_hasPostedError |= isError;
    return {m_running->atom, m_running->stepClass};
  }
  bool isQuiet() const { return m_passing == Passing::Nowhere; }
  // The solid step that runs, else null.
  GeomStep* runningSolidStep() const { return m_solidStep; }

  const std::vector<Answer>& answers() const { return m_answers; }
  const ElementIdSet& finished() const { return m_finished; }

 private:
  struct IsBefore {
    bool operator()(const RegenNode* a, const RegenNode* b) const { return *a < *b; }
  };
  using Queue = std::set<RegenNode*, IsBefore>;
  // Edges that may be left out to open a cycle.
  enum class Ignored { Nothing, OrderOfOffered, AllOrderOnly };

  RegenNode::State& stateOf(RegenNode& node) const;
  void wakeWhereSolidIsKept(RegenNode& node);
  void leaveOver(RegenNode& node);
  void fire(const Atom& atom, const RegenNode* by);
  void markDownstream(RegenNode& node);
  void passOn(const Atom& atom);

  RegenNode* next();
  RegenNode* nextInCycle();
  RegenNode* findBlocker(RegenNode& node, Ignored ignored);
  template <class F>
  void forEachUpstream(const RegenNode& node, Ignored ignored, F&& isLast) const;

  struct Work {
    bool changed = false;
    Err result = 0;
  };
  void runNode(RegenNode& node);
  Work work(RegenNode& node);
  Work runStep(RegenStep& step);
  Work runGeometryStep(Element& element, const RegenNode& node);
  Work runFinish(Element& element);
  void record(const RegenNode& node, const Work& done);

  // Solids and graphics; see RegenSolids.cpp.
  std::vector<RegenNode*> solidsBehind(const RegenNode& node) const;
  void refreshGraphics(Element& element);
  void startSolid(Element& element, const RegenNode& node, GeomStep& step);
  void endSolid(Element& element, const RegenNode& node, bool failed);

  Regeneration& m_regeneration;
  RegenGraph& m_graph;
  const Passing m_passing;
  const int m_number;

  Queue m_ready;    // due, and not known to wait
  Queue m_waiting;  // due, with another due node upstream
  int m_numSearches = 0;
  Atom m_firing;

  RegenNode* m_running = nullptr;
  Arr<Atom> m_touches;
  bool m_hasActed = false, m_hasPostedError = false;
  GeomStep* m_solidStep = nullptr;  // the running one

  struct SolidRun {
    Owner<Geometry> before;             // the round
    const RegenNode* failed = nullptr;  // the first step that did
  };
  std::map<ElementId, SolidRun> m_solidRuns;
  std::set<ElementId> m_refreshed;  // have their representation of this round

  std::vector<Answer> m_answers;
  ElementIdSet m_finished;
};
