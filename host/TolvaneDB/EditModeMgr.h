#pragma once
#include "Tarvek/AString.h"
#include "Tarvek/ElementId.h"
#include "Tarvek/Err.h"
#include "Tarvek/Set.h"
#include "TolvaneDB/AppInfo.h"
#include "TolvaneDB/Transaction.h"

class ElemRecAccess;
class Element;

// How the end of an edit mode is wanted: as one entry of undo with that name, or as the entries that it made.
struct FinishEditingOptions {
  bool assimilate = true;
  AString name;
  Owner<IFailuresPreprocessor> preprocessor;
  Owner<IFailuresPreprocessor> relinquishFailuresPreprocessor() { return std::move(preprocessor); }
};

enum class EndEditingMode { End = 0, Cancel = 1 };

// An edit mode of the document: knows the element under edit and holds the persistent group of its transactions. The id
// is stored and undone with the document, so a rollback leaves the mode or enters it again.
class EditModeMgr : public AppInfo {
  RUNTIME_CLASS(EditModeMgr, AppInfo)
 public:
  using FinishMethod = Err (*)(ADocument*, FinishEditingOptions&);

  ElementId getEditedElemId() const { return m_editedElemId; }
  Element* getEditedElem() const;
  // Clears the edited flag of the old element and sets it on the new one.
  void setEditedElemId(ElementId id);
  bool inEditMode() const { return m_editedElemId.isValid(); }

  void startPersistentTransactionGroup();
  void commitPersistentTransactionGroup();
  void assimilatePersistentTransactionGroup(const AString& name);
  void rollBackPersistentTransactionGroup();
  void endOrCancelEditingCleanup(EndEditingMode mode);
  // Leaves the mode with everything undone that was done in it; 1 when not in the mode.
  virtual Err cancel(ADocument* document);
  // The document was saved in the mode: leaves it and keeps what was done. Overrides call it.
  virtual void leaveAfterLoad() { endOrCancelEditingCleanup(EndEditingMode::End); }
  // The level's atom `levelHeightForStairs` is touched when the mode is left.
  void rememberMovedLevel(ElementId levelId);
  const crs::Set<ElementId>& getMovedLevelIds() const { return m_movedLevelIds; }

  // -- What the host asks
  virtual FinishMethod getFinishMethod() const { return nullptr; }
  virtual void onElementAddition(ElementId, ADocument*) {}
  virtual void onElementSetTransient(ElementId, ADocument*) {}
  virtual bool isOutOfModeElement(const Element&) const { return false; }
  // Before the user moves or deletes an element while the mode is open.
  virtual bool isElementModifiable(const ElemRecAccess&, bool /*check*/) const { return true; }
  bool isElementModifiableGeneric(const ElemRecAccess&, bool) const { return false; }
  // True: no view draws the element. Closed modes are asked too.
  virtual bool quickRejectElementVisibilityByEditMode(const ElemRecAccess&) const { return false; }

 private:
  ElementId m_editedElemId;
  crs::Set<ElementId> m_movedLevelIds;
};
