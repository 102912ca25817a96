#include "TolvaneDB/EditModeMgr.h"

#include "Tarvek/ADDTable.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/EditModeEvents.h"
#include "TolvaneDB/Element.h"
#include "TolvaneDB/UndoStack.h"

RUNTIME_CLASS_IMPL(EditModeMgr, 2, makeADDEntry("m_editedElemId", &Self::m_editedElemId),
                   makeADDEntry("m_movedLevelIds", &Self::m_movedLevelIds))

Element* EditModeMgr::getEditedElem() const {
  return getDocument() ? getDocument()->getElement(m_editedElemId) : nullptr;
}

void EditModeMgr::setEditedElemId(ElementId id) {
  if (id == m_editedElemId) return;
  preTouchAppInfo();
  if (Element* old = getEditedElem()) old->setIsEdited(false);
  m_editedElemId = id;
  if (Element* edited = getEditedElem()) edited->setIsEdited(true);
  if (inEditMode()) return;
  for (ElementId level : std::exchange(m_movedLevelIds, {}))
    getDocument()->markAtomTouched(AtomKind::levelHeightForStairs, level);
}

void EditModeMgr::rememberMovedLevel(ElementId levelId) {
  preTouchAppInfo();
  m_movedLevelIds.insert(levelId);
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
  const ElementId editedId = m_editedElemId;
  const UnrecordedWrites whatGoesBackWithTheGroup(*document);
  endOrCancelEditingCleanup(EndEditingMode::Cancel);
  OnEndOrCancelEditingEvent(this, document, editedId, EndEditingMode::Cancel).raise();
  rollBackPersistentTransactionGroup();  // may destroy this object
  FrameworkNotice(FrameworkNotice::refresh).raise();
  return ErrCode::ok;
}
