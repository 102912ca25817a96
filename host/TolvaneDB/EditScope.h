#pragma once
#include "TolvaneDB/EditModeMgr.h"

// Lets a caller work in an edit mode: start, edit in transactions of his own, then commit or cancel.
class EditScope : public AObject, public ReferenceableClass {
  RUNTIME_CLASS(EditScope, AObject)
 public:
  EditScope(ADocument* document, AString transactionName, int infoType)
      : m_document(document), m_transactionName(std::move(transactionName)), m_infoType(infoType) {}

  ADocument* getADoc_() const { return m_document; }
  const AString& getTransactionName() const { return m_transactionName; }
  // Writable, without an open transaction and without an edit mode.
  bool isPermittedToStart() const;
  bool isActive() const { return m_isActive; }
  // Runs the mode's finish method. When that refuses, the mode and this scope stay open.
  Err commit(Owner<IFailuresPreprocessor> preprocessor = {});
  Err cancel();

 protected:
  void startInternal_(ElementId editedId) { m_isActive = editedId.isValid(); }

 private:
  ADocument* m_document;
  AString m_transactionName;
  int m_infoType;
  bool m_isActive = false;
};
