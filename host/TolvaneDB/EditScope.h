#pragma once
#include "TolvaneDB/EditModeMgr.h"

// Lets a caller work in an edit mode: start, edit in transactions of his own, then commit or cancel. Destroyed
// while active, it cancels.
class EditScope : public AObject, public ReferenceableClass {
  RUNTIME_CLASS(EditScope, AObject)
 public:
  EditScope(ADocument* document, AString transactionName, int infoType)
      : m_document(document), m_transactionName(std::move(transactionName)), m_infoType(infoType) {}
  EditScope(const EditScope&) = delete;
  ~EditScope() override;

  ADocument* getADoc_() const { return m_document; }
  const AString& getTransactionName() const { return m_transactionName; }
  // Writable, without an open transaction and without an edit mode.
  bool isPermittedToStart() const;
  // From its start until that mode ends, also by an undo of the start.
  bool isActive() const { return !m_group.expired(); }
  // Runs the mode's finish method. When that refuses, as it does while a transaction is open, the mode and this scope
  // stay open.
  Err commit(Owner<IFailuresPreprocessor> preprocessor = {});
  Err cancel();  // rolls an open transaction back, too

 protected:
  void startInternal_(ElementId editedId);

 private:
  ADocument* m_document;
  AString m_transactionName;
  int m_infoType;
  std::weak_ptr<const void> m_group;  // the ticket of the mode's persistent group
};
