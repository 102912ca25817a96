#include "TolvaneDB/EditModeMgr.h"

#include "Tarvek/ADDTable.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Element.h"
#include "TolvaneDB/UndoStack.h"

RUNTIME_CLASS_IMPL(EditModeMgr, 1, makeADDEntry("m_editedElemId", &Self::m_editedElemId))

Element* EditModeMgr::getEditedElem() const {
  return getDocument() ? getDocument()->getElement(m_editedElemId) : nullptr;
}

void EditModeMgr::setEditedElemId(ElementId id) {
  if (id == m_editedElemId) return;
  preTouchAppInfo();
  if (Element* old = getEditedElem()) old->setIsEdited(false);
  m_editedElemId = id;
  if (Element* edited = getEditedElem()) edited->setIsEdited(true);
}

void EditModeMgr::startPersistentTransactionGroup() { getDocument()->undoStack().startGroup(); }
void EditModeMgr::commitPersistentTransactionGroup() { getDocument()->undoStack().commitGroup(); }
void EditModeMgr::assimilatePersistentTransactionGroup(const AString& name) {
  getDocument()->undoStack().assimilateGroup(name);
}
void EditModeMgr::rollBackPersistentTransactionGroup() { getDocument()->undoStack().rollBackGroup(); }

void EditModeMgr::endOrCancelEditingCleanup(EndEditingMode) { setEditedElemId(invalidElementId); }

Err EditModeMgr::cancel(ADocument* document) {
  if (!inEditMode()) return ErrCode::failed;
  endOrCancelEditingCleanup(EndEditingMode::Cancel);
  document->undoStack().rollBackGroup();
  return ErrCode::ok;
}
