#include "frame/EditModeSession.h"

#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Command.h"
#include "TolvaneDB/EditModeEvents.h"
#include "TolvaneDB/UndoStack.h"

namespace {

void abandon(ADocument& document) {
  document.undoStack().rollBackGroup();
  // What was done without a transaction is not undone.
  if (EditModeMgr* mode = document.getOpenEditMode()) mode->setEditedElemId(invalidElementId);
}

}  // namespace

Err EditModeSession::enter(ADocument& document, const std::function<Err()>& work) {
  const std::size_t numReported = document.reportedFailures().size();
  document.undoStack().startGroup();
  try {
    if (const Err err = work()) {
      explainRefusal(document, numReported);
      abandon(document);
      return err;
    }
  } catch (...) {
    abandon(document);
    throw;
  }
  return ErrCode::ok;
}

Err EditModeSession::leave(ADocument& document, EditModeMgr& mode, const AString& transactionName,
                           FinishEditingOptions& options, const std::function<Err()>& work) {
  const ElementId editedId = mode.getEditedElemId();
  Transaction transaction(&document);
  if (transaction.start(transactionName) != TransactionStatus::Started) {
    reportRefusal(document, "The edit mode cannot end while a transaction is open.");
    return ErrCode::failed;
  }
  transaction.getFailureHandlingOptions().setFailuresPreprocessor(options.relinquishFailuresPreprocessor());

  bool isDone = work() == ErrCode::ok;
  if (isDone) {
    mode.endOrCancelEditingCleanup(EndEditingMode::End);
    const ElementId keptId = document.getElement(editedId) ? editedId : invalidElementId;
    OnEndOrCancelEditingEvent(&mode, &document, keptId, EndEditingMode::End).raise();
    isDone = transaction.commit() == TransactionStatus::Committed;
  }
  if (isDone) {
    if (options.assimilate)
      mode.assimilatePersistentTransactionGroup(options.name);
    else
      mode.commitPersistentTransactionGroup();
  } else {
    transaction.refuse();
  }
  FrameworkNotice(FrameworkNotice::refresh).raise();
  return isDone ? ErrCode::ok : ErrCode::failed;
}
