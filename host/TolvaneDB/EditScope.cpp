#include "TolvaneDB/EditScope.h"

#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Command.h"
#include "TolvaneDB/UndoStack.h"

RUNTIME_CLASS_TEST_ONLY(EditScope)

EditScope::~EditScope() { cancel(); }

bool EditScope::isPermittedToStart() const {
  return !m_document->isReadOnly() && !m_document->undoStack().isTransactionOpen() && !m_document->getOpenEditMode();
}

void EditScope::startInternal_(ElementId editedId) {
  if (editedId.isValid()) m_group = m_document->undoStack().openGroup();
}

Err EditScope::commit(Owner<IFailuresPreprocessor> preprocessor) {
  const auto* mode = isActive() ? AppInfo::get<EditModeMgr>(m_document, m_infoType) : nullptr;
  if (!mode || !mode->inEditMode() || !mode->getFinishMethod()) {
    reportRefusal(*m_document, "The edit mode has ended already.");
    return ErrCode::failed;
  }
  FinishEditingOptions options{true, m_transactionName, std::move(preprocessor)};
  return mode->getFinishMethod()(m_document, options);
}

Err EditScope::cancel() {
  auto* mode = isActive() ? as<EditModeMgr>(m_document->getAppInfo(m_infoType)) : nullptr;
  return mode ? mode->cancel(m_document) : ErrCode::failed;
}
