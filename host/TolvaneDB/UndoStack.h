#pragma once
#include <map>
#include <memory>
#include <optional>
#include <set>

#include "Tarvek/AString.h"
#include "TolvaneDB/Regeneration.h"

class AppInfo;
class Element;
class FailureHandlingOptions;
class FailureMessage;
class GRep;
class Geometry;
class IFailuresPreprocessor;

using FailureList = std::vector<std::shared_ptr<FailureMessage>>;

// Keeps the state of everything at its first announcement in each open scope, and puts it back.
// Persistent group > transaction > sub-transactions. A write outside every transaction is refused; those of a load and
// those that `UnrecordedWrites` allows are not recorded.
class UndoStack {
 public:
  explicit UndoStack(ADocument& document);
  ~UndoStack();

  bool isTransactionOpen() const { return !m_scopes.empty(); }
  bool isSubTransactionOpen() const { return m_scopes.size() > 1; }
  int depth() const { return static_cast<int>(m_scopes.size()); }

  // Expires when the scope or group that it was given for is closed, by whomever.
  using Ticket = std::weak_ptr<const void>;

  // A transaction, which says how to handle its failures, or a sub-transaction in it.
  Ticket open(const AString& name, std::weak_ptr<FailureHandlingOptions> handling = {});
  void rollBack();              // the innermost scope
  void commitSubTransaction();  // its records join the outer scope
  void commitTransaction();     // its records, if any, become an entry of the stack
  bool undo();                  // takes the last entry back
  // Freeing them would be most of an undo, so the user does not wait for it: the application calls this when it is
  // idle, or the next transaction does.
  void freeUndoneSolids() { m_undoneSolids.clear(); }

  // Throws InvalidOperationException where a write would stand outside every transaction. Announcements ask it; what
  // changes something before it is recorded asks it first.
  void checkWritable() const;
  void recordChange(Element& element);
  void recordChange(AppInfo& info);
  void recordAddition(ElementId id);
  void recordAddition(int infoType);
  void recordDeletion(Owner<Element> element);

  // The open failures of the transaction, and those among them that the innermost scope brought.
  FailureList& failures() { return m_failures; }
  const FailureList& failures() const { return m_failures; }
  FailureList failuresOfInnermostScope() const;
  IFailuresPreprocessor* failuresPreprocessor() const;  // of the open transaction; may be null
  bool wasAddedInTransaction(ElementId id) const;
  // As it was when the transaction was opened; null when it was added since.
  const Element* asBeforeTransaction(const Element& element) const;
  // What exists and was added or changed in the transaction.
  std::vector<const AObject*> writtenObjects() const;

  // A persistent group spans several committed transactions. Started while one is open, it includes that one and closes
  // when that one is rolled back.
  bool isGroupOpen() const { return m_groupStart != nullptr; }
  Ticket openGroup() const { return m_groupStart; }
  void startGroup();
  void commitGroup();  // an undo of its last entry opens it again
  void assimilateGroup(const AString& name);
  void rollBackGroup();

  std::size_t numEntries() const { return m_entries.size(); }
  const AString& entryName(std::size_t i) const;

 private:
  // The stored fields, and the results of the geometry steps, which are shared.
  struct ElementState {
    Owner<AObject> fields;
    std::shared_ptr<GRep> representation;
    std::vector<std::shared_ptr<const Geometry>> solidsBeforeSteps;
  };
  struct Scope {
    AString name;
    std::shared_ptr<const void> whileOpen;
    PendingWork pendingAtOpen;
    FailureList failuresAtOpen;
    std::weak_ptr<FailureHandlingOptions> handling;
    std::map<ElementId, ElementState> changed;
    std::set<ElementId> added;
    std::map<ElementId, Owner<Element>> deleted;
    std::map<int, Owner<AObject>> infos;    // none for an added one
    std::optional<std::size_t> endedGroup;  // the first entry of the group that was committed after this one

    bool isEmpty() const { return changed.empty() && added.empty() && deleted.empty() && infos.empty(); }
  };
  friend class UnrecordedWrites;

  static void join(Scope& outer, Scope& inner);
  void restore(Scope& scope);
  bool isRecording() const;

  ADocument& m_document;
  bool m_allowsUnrecordedWrites = false;
  std::vector<std::unique_ptr<Scope>> m_scopes;   // open ones, outermost first
  std::vector<std::unique_ptr<Scope>> m_entries;  // committed transactions, oldest first
  std::vector<std::shared_ptr<GRep>> m_undoneSolids;
  FailureList m_failures;
  std::shared_ptr<const std::size_t> m_groupStart;  // the group's first entry
  bool m_groupStartedInOpenTransaction = false;
};
