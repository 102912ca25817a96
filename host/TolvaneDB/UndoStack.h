#pragma once
#include <set>

#include "Tarvek/AString.h"
#include "TolvaneDB/Regeneration.h"

class AppInfo;
class Element;
class FailureMessage;
class GRep;

// Keeps the state of everything at its first announcement in each open scope, and puts it back.
// Persistent group > transaction > sub-transactions. Writes outside every transaction are not recorded.
class UndoStack {
 public:
  explicit UndoStack(ADocument& document);
  ~UndoStack();

  bool isTransactionOpen() const { return !m_scopes.empty(); }
  bool isSubTransactionOpen() const { return m_scopes.size() > 1; }

  void open(const AString& name);  // a transaction, or a sub-transaction in it
  void rollBack();                 // the innermost scope
  void commitSubTransaction();     // its records join the outer scope
  void commitTransaction();        // its records become an entry of the stack
  bool undo();                     // the last entry

  void recordChange(Element& element);
  void recordChange(AppInfo& info);
  void recordAddition(ElementId id);
  void recordAddition(int infoType);
  void recordDeletion(Owner<Element> element);

  // Failures of the innermost scope live in it; see ADocument::postFailure.
  std::vector<std::shared_ptr<FailureMessage>>& failures();
  const std::set<ElementId>& addedInTransaction() const;

  // A persistent group spans several committed transactions. Started inside one it includes it.
  bool isGroupOpen() const { return m_groupStart.has_value(); }
  void startGroup();
  void commitGroup();
  void assimilateGroup(const AString& name);
  void rollBackGroup();

  std::size_t numEntries() const { return m_entries.size(); }

 private:
  struct ElementState;
  struct Scope;
  void restore(Scope& scope);

  ADocument& m_document;
  std::vector<std::unique_ptr<Scope>> m_scopes;   // outermost first
  std::vector<std::unique_ptr<Scope>> m_entries;  // committed transactions, oldest first
  std::optional<std::size_t> m_groupStart;        // the group's first entry
};
