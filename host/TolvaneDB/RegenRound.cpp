/*
 * Runs the nodes that are due in one round, each after the due nodes that it depends on, and
 * spreads what their runs change. wake makes a node due; next picks one that nothing blocks, or
 * breaks a cycle; runNode runs it and fires the changed atoms, which wakes readers and may bring
 * offered steps. A due node stands in m_ready or, parked behind a blocker, in m_waiting. The marks
 * live in the nodes themselves and count only under this round's number. Only do-nothing steps can
 * run more than once in a round.
 */
#include "TolvaneDB/RegenRound.h"

#include <algorithm>

#include "Tarvek/DebugLog.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Element.h"
#include "TolvaneDB/Islands.h"
#include "TolvaneDB/RegenHelper.h"

namespace {
constexpr int maxRunsOfDoNothingStep = 100;  // in one round
}

Regeneration::Round::Round(Regeneration& regeneration, Passing passing)
    : m_regeneration(regeneration),
      m_graph(*regeneration.m_graph),
      m_passing(passing),
      m_number(++regeneration.m_numRounds) {
  m_regeneration.m_round = this;
}

// What is still due after an exception stays to be done: otherwise a commit would take the work for finished.
Regeneration::Round::~Round() {
  // m_running is still set here only when an exception left the node's work.
  if (m_running) {
    m_regeneration.m_breakdown.element = m_running->element;
    leaveOver(*m_running);
  }
  for (const Atom& atom : m_touches) m_regeneration.m_pending.touch(atom);
  for (const Queue* queue : {&m_ready, &m_waiting})
    for (RegenNode* node : *queue) leaveOver(*node);
  if (m_passing != Passing::Nowhere) m_graph.dropOffered();  // else they are those of an outer round
  m_regeneration.m_round = nullptr;
}

void Regeneration::Round::run() {
  while (RegenNode* node = next()) runNode(*node);
}

// -- What is due

RegenNode::State& Regeneration::Round::stateOf(RegenNode& node) const {
  if (node.state.round != m_number) {
    node.state = {};
    node.state.round = m_number;
  }
  return node.state;
}

void Regeneration::Round::wake(RegenNode& node) {
  m_regeneration.m_document.islands().beforeChangeOf(node.element);  // its quiet pass would clear our marks
  RegenNode::State& state = stateOf(node);
  if (state.isDue) return;
  if (state.hasRun) {
    // A do-nothing step may run 100 times; the next wake finds numRuns at 100 and leaves it over.
    // Any other node that has run is left over at once.
    const bool runsTooOften = node.isDoNothing && state.numRuns >= maxRunsOfDoNothingStep;
    if (runsTooOften) dbgWarn(__FILE__, __LINE__, "A do-nothing step is woken without end");
    if (runsTooOften || !node.isDoNothing) return leaveOver(node);
  }
  state.isDue = true;
  state.hasRun = false;
  m_ready.insert(&node);
  markDownstream(node);
  if (node.kind == RegenNode::Kind::Finish)
    for (const auto& other : m_graph.nodesOf(node.element))
      if (other->isNecessaryForFinish && !stateOf(*other).hasRun) wake(*other);
  if (node.isSolid()) wakeWhereSolidIsKept(node);
}

void Regeneration::Round::leaveOver(RegenNode& node) {
  if (m_passing == Passing::Nowhere) return;
  PendingWork& pending = m_regeneration.m_pending;
  // A node that its element answers with can be found again by atom and class. An offered one is
  // gone after the round, so its step object itself is kept, and only once.
  if (node.kind != RegenNode::Kind::Offered)
    pending.leftOver.emplace(node.atom, node.stepClass);
  else if (!std::exchange(stateOf(node).isLeftOver, true))
    pending.offered.push_back(node.step);
}

void Regeneration::Round::fireAll(const Arr<Atom>& atoms, const RegenNode* by) {
  // If firing throws, the destructor hands all of these to the pending work, also those that have
  // already fired.
  m_touches = atoms;  // until all have fired
  std::set<Atom> fired;
  for (const Atom& atom : atoms)
    if (fired.insert(atom).second) fire(atom, by);
  m_touches.clear();
}

void Regeneration::Round::fire(const Atom& atom, const RegenNode* by) {
  m_regeneration.m_trace.entries.push_back({RegenTrace::Event::Fired, m_regeneration.m_trace.rounds, atom});
  m_graph.onChanged(atom.id);
  if (m_passing == Passing::Nowhere) return;
  if (m_passing == Passing::ToNextRegeneration) return m_regeneration.m_pending.touch(atom);

  const auto wakeOther = [&](RegenNode& node) {
    if (&node != by) wake(node);
  };
  m_graph.forEachReader(atom, wakeOther);
  // Without a node behind it the atom was not just computed by a run, so whatever computes it
  // becomes due too. Nodes that merely await the atom are not woken in either case.
  if (!by) m_graph.forEachComputing(atom, wakeOther);
  if (atom.kind != AtomKind::element)
    if (RegenNode* finish = m_graph.finishOf(atom.id)) wakeOther(*finish);
  passOn(atom);
}

// Elements answer a fired atom with further steps.
void Regeneration::Round::passOn(const Atom& atom) {
  m_firing = atom;
  ADocument& document = m_regeneration.m_document;
  RegenStepRepository& repository = m_regeneration.repository();
  if (Element* element = document.getElement(atom.id); element && !element->isMoribund())
    element->propagateStep(atom, repository, false, 0);
  for (ElementId id : m_graph.constrainedBy(atom.id))
    if (Element* element = document.getElement(id))
      if (RegenHelper* helper = element->getRegenHelper()) helper->getConstraintStepsForced(atom, repository);
  m_firing = {};
}

Err Regeneration::Round::addStep(std::shared_ptr<RegenStep> step) {
  if (m_passing == Passing::Nowhere) return ErrCode::failed;
  RegenNode* same = nullptr;
  m_graph.forEachComputing(step->getAtom(), [&](RegenNode& node) {
    if (node.stepClass == step->getRuntimeClass_()) same = &node;
  });
  if (!same) {
    wake(m_graph.addOffered(std::move(step), m_firing));
    return ErrCode::ok;
  }
  if (stateOf(*same).hasRun) return ErrCode::failed;
  // A listed node has a step of its own for the same work, so the given one is dropped. An offered
  // node must absorb the new step; a geometry node has no step object and so refuses.
  if (same->kind != RegenNode::Kind::Listed && !(same->step && same->step->absorb(*step))) return ErrCode::failed;
  wake(*same);
  return ErrCode::ok;
}

// -- Order

// Marks all that may have to wait for the node, once a round. Only marked nodes are searched for what blocks another.
void Regeneration::Round::markDownstream(RegenNode& from) {
  std::vector<RegenNode*> open{&from};
  while (!open.empty()) {
    RegenNode& node = *open.back();
    open.pop_back();
    RegenNode::State& state = stateOf(node);
    // A marked node was expanded before, and one that has run does not run again in this round;
    // only a do-nothing step can become due once more.
    if (state.isDownstream || (state.hasRun && !node.isDoNothing)) continue;
    state.isDownstream = true;
    m_graph.forEachNext(node, [&](RegenNode& next) { open.push_back(&next); });
  }
}

// Calls the function for the nodes for which this one waits directly, until it answers true. From the last one on:
// elements run by rising ids, so that the last one keeps this node waiting longest.
template <class F>
void Regeneration::Round::forEachUpstream(const RegenNode& node, Ignored ignored, F&& isLast) const {
  bool done = false;
  const auto look = [&](RegenNode& other) { done = done || isLast(other); };
  const auto lookAt = [&](const Arr<Atom>& atoms) {
    for (auto atom = atoms.rbegin(); atom != atoms.rend() && !done; ++atom) m_graph.forEachComputing(*atom, look);
  };
  if (node.kind == RegenNode::Kind::Finish) {
    const auto& nodes = m_graph.nodesOf(node.element);
    // The finish waits for all the rest of its element. With 3 nodes, i takes the values 2 and 1;
    // node 0 is the finish itself.
    for (std::size_t i = nodes.size(); i-- > 1 && !done;) look(*nodes[i]);
  }
  lookAt(node.parents);
  if (ignored == Ignored::Nothing || (ignored == Ignored::OrderOfOffered && node.kind != RegenNode::Kind::Offered))
    lookAt(node.orderOnlyParents);
}

// Another due node upstream, reached over nodes that have yet to run; null when the node is free.
RegenNode* Regeneration::Round::findBlocker(RegenNode& node, Ignored ignored) {
  const int search = ++m_numSearches;
  RegenNode* blocker = nullptr;
  std::vector<const RegenNode*> open{&node};
  while (!open.empty() && !blocker) {
    const RegenNode& at = *open.back();
    open.pop_back();
    forEachUpstream(at, ignored, [&](RegenNode& other) {
      RegenNode::State& state = stateOf(other);
      if (&other == &node || !state.isDownstream || state.search == search) return false;
      state.search = search;
      // Say C is due and reads B, which is not due but reads A, which is. The run of A may still
      // wake B, so C must wait for A. Had B run already, the path would end there.
      if (state.isDue)
        blocker = &other;
      else if (!state.hasRun || other.isDoNothing)
        open.push_back(&other);
      return blocker != nullptr;
    });
  }
  return blocker;
}

RegenNode* Regeneration::Round::next() {
  while (!m_ready.empty()) {
    RegenNode* node = *m_ready.begin();
    m_ready.erase(m_ready.begin());
    RegenNode* blocker = findBlocker(*node, Ignored::Nothing);
    if (!blocker) return node;
    node->state.waitsFor = blocker;
    blocker->state.waiting.push_back(node);
    m_waiting.insert(node);
  }
  // With m_ready empty, each waiting node is blocked by another waiting one, so there is a cycle
  // among them.
  return m_waiting.empty() ? nullptr : nextInCycle();
}

RegenNode* Regeneration::Round::nextInCycle() {
  const auto findFree = [&](Ignored ignored) {
    return std::find_if(m_waiting.begin(), m_waiting.end(),
                        [&](RegenNode* node) { return !findBlocker(*node, ignored); });
  };
  // Order is given up by degrees: first that of offered nodes, then all order-only parents, and
  // last even real parents, when the first waiting node runs regardless.
  auto found = findFree(Ignored::OrderOfOffered);
  if (found == m_waiting.end()) found = findFree(Ignored::AllOrderOnly);
  if (found == m_waiting.end()) {
    found = m_waiting.begin();
    dbgWarn(__FILE__, __LINE__, "Steps wait for each other in a cycle");
  }
  RegenNode* node = *found;
  // Otherwise its former blocker would put it back among the ready ones after its own run.
  node->state.waitsFor = nullptr;
  m_waiting.erase(found);
  // Its run may open the way for any of the others.
  for (RegenNode* other : m_waiting) other->state.waitsFor = nullptr;
  m_ready.merge(m_waiting);
  return node;
}

// -- Running a node

void Regeneration::Round::runNode(RegenNode& node) {
  RegenNode::State& state = stateOf(node);
  state.isDue = false;
  state.hasRun = true;
  ++state.numRuns;
  m_regeneration.withdrawFailures({node.atom, node.stepClass});
  m_hasActed = m_hasPostedError = false;
  m_running = &node;
  const Work done = work(node);
  m_running = nullptr;
  record(node, done);

  // addGeometryNodes links solid steps by order-only parents, which fire does not follow, so the
  // later ones are woken here, whether or not this run changed anything.
  if (node.isSolid())
    for (RegenNode* later : solidsBehind(node)) wake(*later);
  Arr<Atom> fired = std::exchange(m_touches, {});
  if (done.changed) fired.insertAt(0, node.atom);
  fireAll(fired, &node);

  for (RegenNode* waiting : std::exchange(state.waiting, {})) {
    // nextInCycle leaves outdated names in these lists; waitsFor tells whether the node is still
    // held by this one.
    if (waiting->state.waitsFor != &node) continue;
    waiting->state.waitsFor = nullptr;
    m_waiting.erase(waiting);
    m_ready.insert(waiting);
  }
}

void Regeneration::Round::record(const RegenNode& node, const Work& done) {
  RegenTrace& trace = m_regeneration.m_trace;
  const char* name = node.stepClass ? node.stepClass->getClassName() : "finish";
  trace.entries.push_back({RegenTrace::Event::Ran, trace.rounds, node.atom, name, done.changed, done.result});
  if (done.result != ErrCode::ok) m_answers.push_back({node.element, node.step != nullptr, done.result});
}

Regeneration::Round::Work Regeneration::Round::work(RegenNode& node) {
  if (node.step) {
    m_graph.askAnew(node.element);
    return runStep(*node.step);
  }
  Element* element = m_regeneration.m_document.getElement(node.element);
  if (!element) return {};
  refreshGraphics(*element);
  return node.isGeometry() ? runGeometryStep(*element, node) : runFinish(*element);
}

Regeneration::Round::Work Regeneration::Round::runStep(RegenStep& step) {
  const ControlledDocAccess access(&m_regeneration.m_document);
  if (step.isAboutToDoNothing(access)) return {};
  step.setDidNothing(false);
  const Err result = step.execute(access, nullptr);
  // A do-nothing step always passes as changed, so its readers wake. Any other must not have
  // reported that it did nothing, and one that goes by the pretouch criterion must also have
  // acted: with m_hasActed false its own atom does not fire.
  const bool changed =
      step.isDoNothingStep() || (!step.didNothing() && (m_hasActed || !step.usePretouchAsStepDidNothingCriterion()));
  return {changed, result};
}

Regeneration::Round::Work Regeneration::Round::runGeometryStep(Element& element, const RegenNode& node) {
  GeomStep* step = element.m_geomSteps ? element.m_geomSteps->findGStep(static_cast<int>(node.atom.third)) : nullptr;
  if (!step) return {};  // removed since the round began
  if (node.isSolid()) startSolid(element, node, *step);
  Work done;
  if (!step->isAboutToDoNothing()) {
    step->setDidNothing(false);
    // A geometry step that ran counts as changed even if it did nothing; only endSolid is told of
    // that.
    done = {true, step->regen(&element)};
  }
  if (node.isSolid()) endSolid(element, node, done.result != ErrCode::ok || step->didNothing() || m_hasPostedError);
  return done;
}

Regeneration::Round::Work Regeneration::Round::runFinish(Element& element) {
  // The element is noted before its finish runs, so it stays among the finished ones even if that
  // fails.
  m_finished.insert(element.getId());
  return {true, element.isAtomic() ? element.regenAtomic() : element.finishOrGetParents(nullptr)};
}
