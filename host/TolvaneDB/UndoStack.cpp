/*
 * Keeps the earlier state of elements and AppInfo objects, one scope per open transaction or
 * sub-transaction, and puts it back on rollback or undo. Announcements fill the innermost scope.
 * Committing a sub-transaction merges its records outwards, while committing the transaction moves
 * the outermost scope to the entries. Rollback and undo share one restore, which also resets the
 * open failures and the pending regeneration work. A persistent group is no scope of its own, only
 * the index of its first entry.
 */
#include "TolvaneDB/UndoStack.h"

#include <ranges>

#include "Tarvek/Engine.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/AppInfo.h"
#include "TolvaneDB/Element.h"
#include "TolvaneDB/GeomStep.h"
#include "TolvaneDB/RegenNotes.h"
#include "TolvaneDB/Transaction.h"

UndoStack::UndoStack(ADocument& document) : m_document(document) {}
UndoStack::~UndoStack() = default;

bool UndoStack::isRecording() const { return !m_scopes.empty() && !m_document.isLoading(); }

const AString& UndoStack::entryName(std::size_t i) const { return m_entries.at(i)->name; }

// -- Records

void UndoStack::checkWritable() const {
  const Regeneration& regeneration = m_document.regeneration();
  if (isTransactionOpen() || m_allowsUnrecordedWrites || m_document.isLoading() || regeneration.isRunning() ||
      regeneration.isNodeRunning())
    return;
  throw ModificationOutsideTransactionException(FUNCTION_ID, "A document can be changed only in a transaction.");
}

// When the target has notes, the source must have them too, else the reference cast throws
// std::bad_cast.
static void takeNotes(AObject& to, const AObject& from) {
  if (auto* notes = dynamic_cast<RegenNotes*>(&to)) notes->takeNotes(dynamic_cast<const RegenNotes&>(from));
}

void UndoStack::recordChange(Element& element) {
  checkWritable();
  if (!isRecording()) return;
  Scope& scope = *m_scopes.back();
  // The first state in a scope wins, since later ones would already contain its changes. An
  // element added here needs none: restoring takes it out whole.
  if (scope.changed.contains(element.getId()) || scope.added.contains(element.getId())) return;
  ElementState state{cloneObject(element), element.m_baseGRep};
  auto& kept = static_cast<Element&>(*state.fields);
  takeNotes(kept, element);
  for (int i = 0; i < kept.m_cells.count(); ++i) takeNotes(*kept.m_cells[i], *element.m_cells[i]);
  // One pointer per step, in step order; restore assigns them back by index.
  for (const Owner<GeomStep>& step : element.getGeomSteps().all())
    state.solidsBeforeSteps.push_back(step->m_solidBefore);
  scope.changed.emplace(element.getId(), std::move(state));
}

void UndoStack::recordChange(AppInfo& info) {
  checkWritable();
  if (isRecording() && !m_scopes.back()->infos.contains(info.getInfoType()))
    m_scopes.back()->infos.emplace(info.getInfoType(), cloneObject(info));
}

void UndoStack::recordAddition(ElementId id) {
  if (isRecording()) m_scopes.back()->added.insert(id);
}

void UndoStack::recordAddition(int infoType) {
  if (isRecording()) m_scopes.back()->infos.emplace(infoType, nullptr);
}

void UndoStack::recordDeletion(Owner<Element> element) {
  if (!isRecording()) return;
  Scope& scope = *m_scopes.back();
  const ElementId id = element->getId();
  // An element both added and deleted in this scope leaves no trace. Otherwise the scope takes
  // ownership, and an earlier change record stays, so that restore can put the element back and
  // then return its older fields.
  if (scope.added.erase(id))
    scope.changed.erase(id);
  else
    scope.deleted.emplace(id, std::move(element));
}

// -- Scopes

UndoStack::Ticket UndoStack::open(const AString& name, std::weak_ptr<FailureHandlingOptions> handling) {
  freeUndoneSolids();
  auto scope = std::make_unique<Scope>();
  scope->name = name;
  scope->pendingAtOpen = m_document.regeneration().pendingWork();
  scope->failuresAtOpen = m_failures;
  scope->handling = std::move(handling);
  // The scope holds the owning pointer and callers get a weak one, so their ticket expires when
  // this is released.
  scope->whileOpen = std::make_shared<char>();
  return m_scopes.emplace_back(std::move(scope))->whileOpen;
}

// Where both know an element, the outer and older state stays. What was added in the outer scope needs no other record.
void UndoStack::join(Scope& outer, Scope& inner) {
  for (auto& [id, state] : inner.changed)
    if (!outer.added.contains(id)) outer.changed.emplace(id, std::move(state));
  outer.added.insert(inner.added.begin(), inner.added.end());
  // What the outer scope added and the inner one deleted cancels out. Other deleted elements pass
  // to the outer scope, which may still hold an older change record for them.
  for (auto& [id, element] : inner.deleted) {
    if (outer.added.erase(id))
      outer.changed.erase(id);
    else
      outer.deleted.emplace(id, std::move(element));
  }
  for (auto& [type, state] : inner.infos) outer.infos.emplace(type, std::move(state));
}

void UndoStack::commitSubTransaction() {
  if (!isSubTransactionOpen()) return;
  const std::unique_ptr<Scope> inner = std::move(m_scopes.back());
  m_scopes.pop_back();
  join(*m_scopes.back(), *inner);
}

void UndoStack::commitTransaction() {
  while (isSubTransactionOpen()) commitSubTransaction();
  if (m_scopes.empty()) return;
  // The scope may live on as an entry, so the ticket has to be released by hand; on a rollback it
  // goes with the scope.
  m_scopes.back()->whileOpen.reset();
  if (!m_scopes.back()->isEmpty()) m_entries.push_back(std::move(m_scopes.back()));
  m_scopes.clear();
  m_failures.clear();
  m_groupStartedInOpenTransaction = false;
}

void UndoStack::rollBack() {
  if (m_scopes.empty()) return;
  const std::unique_ptr<Scope> scope = std::move(m_scopes.back());
  // The scope leaves the stack before it is restored, so nothing can be recorded in it while its
  // maps are walked.
  m_scopes.pop_back();
  restore(*scope);
  if (m_scopes.empty() && m_groupStartedInOpenTransaction) {
    m_groupStart.reset();
    m_groupStartedInOpenTransaction = false;
  }
}

bool UndoStack::undo() {
  if (!m_scopes.empty() || m_entries.empty()) return false;
  const std::unique_ptr<Scope> scope = std::move(m_entries.back());
  m_entries.pop_back();
  const auto keepSolidsOf = [&](ElementId id) {
    if (const Element* element = m_document.getElement(id)) m_undoneSolids.push_back(element->m_baseGRep);
  };
  // Has to run before restore, which takes the added elements out and replaces the representation
  // of the changed ones.
  std::ranges::for_each(scope->added, keepSolidsOf);
  std::ranges::for_each(scope->changed | std::views::keys, keepSolidsOf);
  restore(*scope);
  // Undoing back to the group's start, or past it, closes the group. With a start of 3, going from
  // 5 to 4 entries leaves it open and going to 3 closes it.
  if (m_groupStart && m_entries.size() <= *m_groupStart) m_groupStart.reset();
  // Undoing the last entry of a committed group opens the group again if earlier entries of it
  // remain. For a group of entries 3 and 4, entry 4 holds 3; its undo leaves 4 entries, and 4 > 3
  // reopens it. A group of entry 3 alone leaves 3 entries and stays closed.
  if (scope->endedGroup && m_entries.size() > *scope->endedGroup)
    m_groupStart = std::make_shared<std::size_t>(*scope->endedGroup);
  return true;
}

// Elements keep their address; their cells, steps and data objects are new ones afterwards.
void UndoStack::restore(Scope& scope) {
  std::vector<Owner<Element>> undone;
  for (ElementId id : scope.added) undone.push_back(m_document.takeOut(id));
  // Deleted elements return before the changed ones are handled, because an element that was
  // changed and then deleted needs both.
  for (auto& [id, element] : scope.deleted) m_document.putBack(std::move(element));
  for (auto& [id, state] : scope.changed) {
    Element* element = m_document.getElement(id);
    if (!element) continue;
    takeFields(*element, *state.fields);
    takeNotes(*element, *state.fields);
    element->m_baseGRep = state.representation;
    for (std::size_t i = 0; i < state.solidsBeforeSteps.size(); ++i)
      element->m_geomSteps->all()[i]->m_solidBefore = std::move(state.solidsBeforeSteps[i]);
    // Told only once the fields, notes, representation and step solids of this element are all
    // back.
    m_document.onElementChanged(id);
  }
  for (auto& [type, state] : scope.infos) m_document.restoreAppInfo(type, state.get());
  m_failures = scope.failuresAtOpen;
  m_document.regeneration().setPendingWork(std::move(scope.pendingAtOpen));
}

// -- Failures

FailureList UndoStack::failuresOfInnermostScope() const {
  FailureList mine;
  if (m_scopes.empty()) return mine;
  const FailureList& before = m_scopes.back()->failuresAtOpen;
  // Compares pointers, not contents: a message posted anew counts as new even if it reads like an
  // older one.
  for (const auto& failure : m_failures)
    if (std::find(before.begin(), before.end(), failure) == before.end()) mine.push_back(failure);
  return mine;
}

IFailuresPreprocessor* UndoStack::failuresPreprocessor() const {
  // The outermost scope decides, whatever a sub-transaction was opened with. It holds the options
  // weakly, so the result is null once their owner is gone.
  const auto handling = m_scopes.empty() ? nullptr : m_scopes.front()->handling.lock();
  return handling ? handling->getFailuresPreprocessor() : nullptr;
}

bool UndoStack::wasAddedInTransaction(ElementId id) const {
  return std::any_of(m_scopes.begin(), m_scopes.end(), [&](const auto& scope) { return scope->added.contains(id); });
}

const Element* UndoStack::asBeforeTransaction(const Element& element) const {
  // Goes from the outermost scope inwards, so the first hit is the oldest state. If both the
  // transaction and a sub-transaction changed the element, the transaction's copy is returned; the
  // scope still owns it.
  for (const auto& scope : m_scopes) {
    if (scope->added.contains(element.getId())) return nullptr;
    const auto changed = scope->changed.find(element.getId());
    if (changed != scope->changed.end()) return as<Element>(changed->second.fields.get());
  }
  return &element;
}

std::vector<const AObject*> UndoStack::writtenObjects() const {
  std::set<ElementId> elements;
  std::set<int> infos;
  for (const auto& scope : m_scopes) {
    elements.insert(scope->added.begin(), scope->added.end());
    for (const auto& [id, state] : scope->changed) elements.insert(id);
    for (const auto& [type, state] : scope->infos) infos.insert(type);
  }
  std::vector<const AObject*> objects;
  for (const ElementId id : elements) objects.push_back(m_document.getElement(id));
  for (const int type : infos) objects.push_back(m_document.getAppInfo(type));
  // Ids recorded by several scopes were merged by the sets; those of elements deleted since gave
  // null and drop out here.
  std::erase(objects, nullptr);
  return objects;
}

// -- Persistent group

void UndoStack::startGroup() {
  if (m_groupStart) return;
  m_groupStart = std::make_shared<std::size_t>(m_entries.size());
  m_groupStartedInOpenTransaction = isTransactionOpen();
}

void UndoStack::commitGroup() {
  // Only a group that gained entries leaves a mark. Started at 3 and committed with 5 entries, it
  // writes 3 into entry 4, which undo reads.
  if (m_groupStart && m_entries.size() > *m_groupStart) m_entries.back()->endedGroup = *m_groupStart;
  m_groupStart.reset();
  m_groupStartedInOpenTransaction = false;
}

void UndoStack::assimilateGroup(const AString& name) {
  if (!m_groupStart) return;
  if (m_entries.size() > *m_groupStart) {
    Scope& first = *m_entries[*m_groupStart];
    // Merges from old to new, so that the oldest state of each element survives. With a start of 2
    // and 5 entries, entries 3 and 4 join entry 2 and the stack shrinks to 3. The first entry also
    // keeps its own failures and pending work from when it was opened.
    for (std::size_t i = *m_groupStart + 1; i < m_entries.size(); ++i) join(first, *m_entries[i]);
    m_entries.resize(*m_groupStart + 1);
    first.name = name;
  }
  commitGroup();
}

void UndoStack::rollBackGroup() {
  if (!m_groupStart) return;
  // Copied because both rollBack and undo may reset the group start. Open scopes have to go first:
  // undo refuses to work while one is open, and the second loop would then never end.
  const std::size_t start = *m_groupStart;
  while (!m_scopes.empty()) rollBack();
  while (m_entries.size() > start) undo();
  commitGroup();
}
