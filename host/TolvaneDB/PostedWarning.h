#pragma once
#include "Tarvek/AObject.h"
#include "Tarvek/Err.h"
#include "Tarvek/Set.h"
#include "TolvaneDB/BasicWarningType.h"
#include "TolvaneDB/DocAccess.h"
#include "TolvaneDB/FailureMessage.h"

class DeletionParentsArgs;

// A condition of elements that the document keeps in view of the user while it lasts. Posters make a record, say
// whether the condition holds and drop the record; the document keeps a copy. A kept warning never starts or stops
// anything.
class PostedWarning : public AObject {
  RUNTIME_CLASS(PostedWarning, AObject)
 public:
  // Keeps one copy while the condition holds, else withdraws the equal one. Undone with the transaction; nothing is
  // recorded when nothing changes. Fine without a document.
  Err updateWarning(const ControlledDocAccess& access, bool condition) const;
  Err reallyUpdateWarning(const ControlledDocAccess& access, bool condition) const {
    return updateWarning(access, condition);
  }

  virtual int getWarningType() const { return 0; }
  // The elements with which the warning dies.
  virtual void addDeletionParents(const DeletionParentsArgs&, ElementIdSet&) const {}
  // The elements that it is about.
  virtual void elemsPosted(ElementIdSet&) const {}
  virtual bool isSilent(const ControlledConstDocAccess&) const { return false; }
  // Negative, 0 or positive; only records of one class are compared.
  virtual int internalCompare(const PostedWarning&) const { return 0; }
  virtual Owner<FailureMessage> createBasicFailureMessage(const ControlledConstDocAccess&, bool) const {
    return nullptr;
  }
  virtual Owner<PostedWarning> internalCopy() const;
  // True while all its elements exist.
  virtual bool isStillValid(const ControlledConstDocAccess& access) const;
};

// The host's plain record: a kind and one element.
class BasicWarning : public PostedWarning {
  RUNTIME_CLASS(BasicWarning, PostedWarning)
 public:
  BasicWarning() = default;
  BasicWarning(ElementId id, BasicWarningType::Enum type) : m_id(id), m_type(type) {}

  int getWarningType() const override { return m_type; }
  void addDeletionParents(const DeletionParentsArgs&, ElementIdSet& ids) const override { ids.insert(m_id); }
  void elemsPosted(ElementIdSet& ids) const override { ids.insert(m_id); }
  int internalCompare(const PostedWarning& other) const override;
  Owner<FailureMessage> createBasicFailureMessage(const ControlledConstDocAccess&, bool) const override;

 private:
  ElementId m_id;
  int m_type = 0;  // of BasicWarningType, or what a document holds
};
