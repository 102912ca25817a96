#include "TolvaneDB/Command.h"

#include "Tarvek/ADDTable.h"
#include "Tarvek/Checks.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Element.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/Transaction.h"
#include "TolvaneDB/UndoStack.h"
#include "TolvaneDBCore/HostFailures.h"

void catchUp(ADocument* document) {
  if (!document || !document->regeneration().hasPendingWork()) return;
  const UndoStack& undo = document->undoStack();
  const Regeneration& regeneration = document->regeneration();
  if (!undo.isTransactionOpen() || undo.isSubTransactionOpen() || document->isLoading() || regeneration.isRunning() ||
      regeneration.isNodeRunning())
    return;
  SubTransaction attempt(document);
  attempt.start();
  if (!document->regenerate("catchUp")) attempt.commit();
}

void catchUp(Element& element) {
  ADocument* document = element.getDocument();
  if (!document) return;  // not added yet
  const ElementId id = element.getId();
  catchUp(document);
  checks(FUNCTION_ID)
      .that<InvalidOperationException>(document->getElement(id) == &element,
                                       "The earlier changes of the transaction delete the element.");
}

GivenValue::GivenValue(Element& element) {
  ADocument* document = element.getDocument();
  if (!document) return;
  Regeneration& regeneration = document->regeneration();
  const ARuntimeClass* elementClass = element.getRuntimeClass_();
  if (!regeneration.hasOnlyValuesOf(elementClass) && !regeneration.isNew(element.getId())) catchUp(element);
  m_givingTo.emplace(regeneration.givingTo(), elementClass);
}

Err runCommand(ADocument& document, const std::function<Err()>& work) {
  document.undoStack().checkWritable();
  catchUp(&document);
  const std::size_t numReported = document.reportedFailures().size();
  SubTransaction command(&document);
  const Err err = command.start() == TransactionStatus::Started ? work() : ErrCode::failed;
  err ? explainRefusal(document, numReported) : void(command.commit());
  return err;
}

Err finishCommand(ADocument& document, const char* name) {
  const Err err = regenerateOrExplain(document, name);
  IFailuresPreprocessor* preprocessor = document.undoStack().failuresPreprocessor();
  if (!err || !preprocessor || document.regeneration().breakdown().hasHappened()) return err;
  FailuresAccessor accessor(document);
  return preprocessor->preprocessFailures(accessor) == 0 ? regenerateOrExplain(document, name) : err;
}

void explainRefusal(ADocument& document, std::size_t numReportedBefore) {
  FailureList& reported = document.reportedFailures();
  for (const auto& failure : document.undoStack().failuresOfInnermostScope())
    if (failure->isError()) reported.push_back(failure);
  if (reported.size() == numReportedBefore) reportRefusal(document);
}

void reportRefusal(ADocument& document, const AString& reason) {
  auto message = std::make_shared<FailureMessage>(CommandFailures::NotPossibleHere);
  if (!reason.isEmpty()) message->setDescriptionText(reason);
  document.reportedFailures().push_back(std::move(message));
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

void withdrawFailure(ADocument& document, const FailureMessage& message) {
  std::erase_if(document.undoStack().failures(), [&](const auto& failure) { return failure->isSameFailure(message); });
}

AString findStoringFault(const AObject& object) {
  const ADDEntry* fault = findFault(object);
  return fault ? AString::format("%s is out of range or incomplete.", fault->name.text()) : AString();
}
