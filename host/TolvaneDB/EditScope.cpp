#include "TolvaneDB/EditScope.h"

#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/UndoStack.h"

RUNTIME_CLASS_TEST_ONLY(EditScope)

bool EditScope::isPermittedToStart() const {
  return !m_document->isReadOnly() && !m_document->undoStack().isTransactionOpen() && !m_document->getOpenEditMode();
}

Err EditScope::commit(Owner<IFailuresPreprocessor> preprocessor) {
  const auto* mode = AppInfo::get<EditModeMgr>(m_document, m_infoType);
  if (!m_isActive || !mode || !mode->inEditMode() || !mode->getFinishMethod()) return ErrCode::failed;
  FinishEditingOptions options{true, m_transactionName, std::move(preprocessor)};
  if (const Err err = mode->getFinishMethod()(m_document, options)) return err;
  m_isActive = false;
  return ErrCode::ok;
}

Err EditScope::cancel() {
  auto* mode = AppInfo::getForWrite<EditModeMgr>(m_document, m_infoType);
  if (!m_isActive || !mode) return ErrCode::failed;
  const Err err = mode->cancel(m_document);
  m_isActive = mode->inEditMode();
  return err;
}
