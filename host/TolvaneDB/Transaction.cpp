/*
 * Opens, commits and rolls back scopes of undo, and handles the failures posted meanwhile. A
 * commit first settles the document: it regenerates, lets the preprocessor act, resolves some
 * errors by deletion and checks that what was written can be stored. Only then is the undo scope
 * committed; otherwise refuse rolls it back and reports the errors. Transactions and
 * sub-transactions share the document's undo stack, and their destructors roll back what was not
 * committed.
 */
#include "TolvaneDB/Transaction.h"

#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Command.h"
#include "TolvaneDB/Element.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/UndoStack.h"

// -- Failures

bool FailuresAccessor::isActive() const { return !m_document.undoStack().failures().empty(); }

// 0 when no failure is open.
int FailuresAccessor::getSeverity() const {
  int highest = 0;
  for (const auto& failure : m_document.undoStack().failures())
    highest = std::max<int>(highest, failure->getSeverity());
  return highest;
}

std::vector<const FailureMessage*> FailuresAccessor::getFailureMessages() const {
  std::vector<const FailureMessage*> messages;
  for (const auto& failure : m_document.undoStack().failures()) {
    messages.push_back(failure.get());
    // Sharing ownership keeps the returned pointers valid when a failure is deleted while the
    // accessor still lives.
    m_told.push_back(failure);
  }
  return messages;
}

void FailuresAccessor::deleteFailure(const FailureMessage* message) {
  std::erase_if(m_document.undoStack().failures(), [&](const auto& failure) { return failure.get() == message; });
}

// A message that is no longer open counts as resolved. When no resolution of the type is still
// necessary, the answer is notApplicable and the failure stays open.
Err FailuresAccessor::resolveFailure(const FailureMessage* message, int type) {
  const FailureList& open = m_document.undoStack().failures();
  const auto found = std::ranges::find(open, message, &std::shared_ptr<FailureMessage>::get);
  if (found == open.end()) return ErrCode::ok;
  const std::shared_ptr<FailureMessage> failure = *found;  // keeps it while its way out runs
  for (auto& resolution : failure->getResolutions()) {
    if (resolution.type != type || !resolution.object->isCallbackStillNecessary(&m_document)) continue;
    SubTransaction attempt(&m_document);
    attempt.start();
    // Returning here leaves the attempt uncommitted, so its destructor rolls back whatever the
    // resolution had written.
    if (const Err err = resolution.object->execute(&m_document)) return err;
    attempt.commit();
    deleteFailure(message);
    return ErrCode::ok;
  }
  return ErrCode::notApplicable;
}

void FailuresAccessor::deleteAllWarnings() {
  std::erase_if(m_document.undoStack().failures(), [](const auto& failure) { return !failure->isError(); });
}

namespace {

bool hasError(const FailureList& failures) {
  return std::any_of(failures.begin(), failures.end(), [](const auto& failure) { return failure->isError(); });
}

DeleteElements* deletionOffered(FailureMessage& failure) {
  for (auto& resolution : failure.getResolutions())
    if (auto* deletion = as<DeleteElements>(resolution.object.get())) return deletion;
  return nullptr;
}

// Errors that offer to delete what this very transaction made are resolved so. Answers whether one was.
bool resolveByDeletion(ADocument& document) {
  UndoStack& undo = document.undoStack();
  bool resolved = false;
  // A copy, because executing a deletion and deleting a failure change the open list during the
  // loop.
  const FailureList failures = undo.failures();
  for (const auto& failure : failures) {
    DeleteElements* deletion = failure->isError() ? deletionOffered(*failure) : nullptr;
    if (!deletion) continue;
    const ElementIdSet& ids = deletion->getIds();
    // Each id must be new in this transaction: if one of two elements is older, neither is
    // deleted. The empty list is tested apart because all_of is true for it.
    if (ids.empty() ||
        !std::all_of(ids.begin(), ids.end(), [&](ElementId id) { return undo.wasAddedInTransaction(id); }))
      continue;
    deletion->execute(&document);
    FailuresAccessor(document).deleteFailure(failure.get());
    resolved = true;
  }
  return resolved;
}

// True at once when no work is pending; otherwise true when the regeneration returns no error.
bool regenerates(ADocument& document) {
  return !document.regeneration().hasPendingWork() || !regenerateOrExplain(document, "commit");
}

// An edit that the document could not be saved with is refused, or the next save would lose it with all that follow.
bool isStorable(ADocument& document) {
  for (const AObject* object : document.undoStack().writtenObjects()) {
    const AString fault = findStoringFault(*object);
    if (fault.isEmpty()) continue;
    const auto* element = as<Element>(object);
    postGeneralError(document, element ? element->getId() : invalidElementId, fault);
    return false;
  }
  return true;
}

// Bounds the loop in settle, as each deletion and regeneration may bring new errors. Errors left
// after the third round make the commit fail.
constexpr int mostResolutionRounds = 3;

// Everything that a commit does before it may stand. False: it must be rolled back.
bool settle(ADocument& document, IFailuresPreprocessor* preprocessor) {
  // Regeneration comes first so that the preprocessor sees the failures it posts. It runs again
  // after the preprocessor, whose resolutions may have changed elements.
  if (!regenerates(document)) return false;
  if (preprocessor) {
    FailuresAccessor accessor(document);
    if (preprocessor->preprocessFailures(accessor) != 0) return false;
    if (!regenerates(document)) return false;
  }
  for (int round = 0; round < mostResolutionRounds && resolveByDeletion(document); ++round)
    if (!regenerates(document)) return false;
  return !hasError(document.undoStack().failures()) && isStorable(document);
}

}  // namespace

// -- Transaction

Transaction::Transaction(ADocument* document, const AString& name) : Transaction(document) {
  if (start(name) == TransactionStatus::Started) return;
  throw InvalidOperationException(FUNCTION_ID, !document                ? "There is no document to change."
                                               : document->isReadOnly() ? "The document is read-only."
                                                                        : "A transaction is open already.");
}

Transaction::~Transaction() { rollBack(); }

TransactionStatus Transaction::start(const AString& name) {
  // A transaction does not nest in another; SubTransaction serves for that.
  if (!m_document || m_document->isReadOnly() || m_document->undoStack().isTransactionOpen())
    return m_status = TransactionStatus::Error;
  m_ticket = m_document->undoStack().open(name, m_options);
  return m_status = TransactionStatus::Started;
}

TransactionStatus Transaction::getStatus() const {
  // The ticket expires when the undo scope is gone. If this object did not end it itself, the
  // scope was rolled back from elsewhere.
  return m_status == TransactionStatus::Started && m_ticket.expired() ? TransactionStatus::RolledBack : m_status;
}

TransactionStatus Transaction::commit() {
  if (!hasStarted()) return getStatus();
  bool settled = false;
  try {
    settled = settle(*m_document, m_options->getFailuresPreprocessor());
  } catch (...) {
    // Rolled back before the exception goes on, so the caller never meets a half-settled
    // transaction.
    rollBack();
    throw;
  }
  // The preprocessor or a callback may have ended the transaction during settle; then there is
  // nothing left to commit or refuse.
  if (!hasStarted()) return getStatus();
  if (!settled) return refuse();
  // Settle lets no error through, so what is reported here are warnings.
  for (const auto& failure : m_document->undoStack().failures()) m_document->reportedFailures().push_back(failure);
  m_document->undoStack().commitTransaction();
  return m_status = TransactionStatus::Committed;
}

TransactionStatus Transaction::refuse() {
  if (!hasStarted()) return getStatus();
  const Regeneration::Breakdown breakdown = m_document->regeneration().breakdown();
  // A refusal without an open error, as when the preprocessor asks for it, gets a general one from
  // the last regeneration's breakdown, so that the caller finds a reason.
  if (!hasError(m_document->undoStack().failures())) postGeneralError(*m_document, breakdown.element, breakdown.reason);
  // Copied before the rollback so that the errors outlast it. Warnings are dropped, as the changes
  // they speak of are gone.
  const FailureList failures = m_document->undoStack().failures();
  rollBack();
  for (const auto& failure : failures)
    if (failure->isError()) m_document->reportedFailures().push_back(failure);
  return m_status;
}

// Unwinds the whole stack, including sub-transactions still open inside. After a commit it does
// nothing, which lets the destructor call it regardless.
TransactionStatus Transaction::rollBack() {
  if (!hasStarted()) return getStatus();
  while (m_document->undoStack().isTransactionOpen()) m_document->undoStack().rollBack();
  return m_status = TransactionStatus::RolledBack;
}

// -- Sub-transaction

SubTransaction::~SubTransaction() { rollBack(); }

TransactionStatus SubTransaction::start() {
  UndoStack& undo = m_document->undoStack();
  // Needs an open transaction around it, and refuses a second start while its own scope is open.
  if (hasStarted() || !undo.isTransactionOpen()) return TransactionStatus::Error;
  m_ticket = undo.open({});
  // Taken after opening, so it counts this scope too. With m_depth 2 and the stack at 4, rollBack
  // closes 4, 3 and 2 and leaves 1.
  m_depth = undo.depth();
  return TransactionStatus::Started;
}

TransactionStatus SubTransaction::commit() {
  UndoStack& undo = m_document->undoStack();
  // Refused while a scope opened later is still open, since the stack would commit that one
  // instead.
  if (!isInnermost()) return TransactionStatus::Error;
  undo.commitSubTransaction();
  return TransactionStatus::Committed;
}

// Scopes left open inside this one are rolled back with it.
TransactionStatus SubTransaction::rollBack() {
  UndoStack& undo = m_document->undoStack();
  if (!hasStarted()) return TransactionStatus::Error;
  while (undo.depth() >= m_depth) undo.rollBack();
  return TransactionStatus::RolledBack;
}

bool SubTransaction::isInnermost() const { return hasStarted() && m_document->undoStack().depth() == m_depth; }

// -- Unrecorded writes

UnrecordedWrites::UnrecordedWrites(ADocument& document)
    : m_allowed(document.undoStack().m_allowsUnrecordedWrites, true) {}
