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
  if (!isBetweenOperations || !regeneration.hasPendingWork()) return ErrCode::ok;
  SubTransaction attempt(&document);
  attempt.start();
  if (!document.regenerate("catchUp")) attempt.commit();
  return ErrCode::ok;
}

Err catchUp(const Element& element) {
  ADocument* document = element.getDocAccess().getDocument();
  if (!document) return ErrCode::ok;
  const ElementId id = element.getId();  // none before it is added
  if (const Err err = catchUp(*document)) return err;
  return !id.isValid() || document->getElement(id) == &element ? ErrCode::ok : ErrCode::missing;
}

// A new element serves nobody yet.
static Err catchUpUnless(const Element& element, const AtomPredicate& belongsTogether) {
  const ADocument* document = element.getDocAccess().getDocument();
  if (!document || !element.getId().isValid()) return ErrCode::ok;
  const PendingWork& pending = document->regeneration().pendingWork();
  if (pending.queued.contains(element.getId())) return ErrCode::ok;
  return !pending.touched.empty() && belongsTogether(pending.touched.back()) ? ErrCode::ok : catchUp(element);
}

Err catchUpWithOthers(const Element& element) {
  return catchUpUnless(element, [&](const Atom& last) {
    const Element* other = element.getOtherElement(last.id);
    return other && other->getRuntimeClass_() == element.getRuntimeClass_();
  });
}

Err catchUpExceptFor(const Element& element, const Arr<std::int64_t>& parameters) {
  return catchUpUnless(element, [&](const Atom& last) {
    return last.id == element.getId() && last.kind == AtomKind::parameter && std::ranges::count(parameters, last.third);
  });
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
