#include "TolvaneDB/Command.h"

#include "Tarvek/ADDTable.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Element.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/Transaction.h"
#include "TolvaneDB/UndoStack.h"
#include "TolvaneDBCore/HostFailures.h"

Err catchUp(ADocument& document) {
  const UndoStack& undo = document.undoStack();
  const Regeneration& regeneration = document.regeneration();
  const bool isBetweenOperations = undo.isTransactionOpen() && !undo.isSubTransactionOpen() && !document.isLoading() &&
                                   !regeneration.isRunning() && !regeneration.isNodeRunning();
  return isBetweenOperations && regeneration.hasPendingWork() ? document.regenerate("catchUp") : ErrCode::ok;
}

Err catchUp(const Element& element) {
  ADocument* document = element.getDocAccess().getDocument();
  if (!document) return ErrCode::ok;
  const ElementId id = element.getId();  // none before it is added
  if (const Err err = catchUp(*document)) return err;
  return !id.isValid() || document->getElement(id) == &element ? ErrCode::ok : ErrCode::missing;
}

Err catchUpWithOthers(const Element& element) {
  const ADocument* document = element.getDocAccess().getDocument();
  if (!document || !element.getId().isValid()) return ErrCode::ok;
  const PendingWork& pending = document->regeneration().pendingWork();
  if (pending.queued.contains(element.getId())) return ErrCode::ok;
  const Element* last = pending.touched.empty() ? nullptr : document->getElement(pending.touched.back().id);
  return last && last->getRuntimeClass_() == element.getRuntimeClass_() ? ErrCode::ok : catchUp(element);
}

Err runCommand(ADocument& document, const std::function<Err()>& work) {
  if (const Err err = catchUp(document)) return err;
  SubTransaction command(&document);
  if (command.start() != TransactionStatus::Started) return ErrCode::failed;
  const Err err = work();
  if (!err) return command.commit(), ErrCode::ok;
  for (const auto& failure : document.undoStack().failuresOfInnermostScope())
    if (failure->isError()) document.reportedFailures().push_back(failure);
  return err;
}

Err regenerateOrExplain(ADocument& document, const char* name) {
  const Err err = document.regenerate(name);
  const auto isError = [](const auto& failure) { return failure->isError(); };
  if (err && std::ranges::none_of(document.undoStack().failuresOfInnermostScope(), isError))
    postGeneralError(document, document.regeneration().breakdown().element, document.regeneration().breakdown().reason);
  return err;
}

void postGeneralError(ADocument& document, ElementId element, const AString& reason) {
  auto message = makeOwner<FailureMessage>(RegenerationFailures::CannotRegenerate);
  if (element.isValid()) message->setFailingElements({element});
  if (!reason.isEmpty()) message->setDescriptionText(message->getDescriptionText() + " " + reason);
  document.postError(std::move(message));
}

AString findStoringFault(const AObject& object) {
  const ADDEntry* fault = findFault(object);
  return fault ? AString::format("%s is out of range or incomplete.", fault->name.text()) : AString();
}
