#include "TolvaneDB/Command.h"

#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/Transaction.h"
#include "TolvaneDB/UndoStack.h"

Err runCommand(ADocument& document, const std::function<Err()>& work) {
  SubTransaction command(&document);
  if (command.start() != TransactionStatus::Started) return ErrCode::failed;
  const Err err = work();
  if (!err) return command.commit(), ErrCode::ok;
  for (const auto& failure : document.undoStack().failuresOfInnermostScope())
    if (failure->isError()) document.reportedFailures().push_back(failure);
  return err;
}
