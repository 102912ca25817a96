#pragma once
#include "Tarvek/Err.h"
#include "Tarvek/Exceptions.h"
#include "Tarvek/Owner.h"
#include "Tarvek/ScopedValue.h"

class ADocument;
class FailureMessage;

enum class TransactionStatus { Uninitialized = 0, Started = 1, RolledBack = 2, Committed = 3, Error = 5 };

// What a preprocessor sees of the open failures of a transaction. The messages live as long as it does: the way out of
// one may settle others.
class FailuresAccessor {
 public:
  explicit FailuresAccessor(ADocument& document) : m_document(document) {}
  bool isActive() const;
  int getSeverity() const;  // the highest one, 0 without failures
  std::vector<const FailureMessage*> getFailureMessages() const;
  void deleteFailure(const FailureMessage* message);
  // Takes the way out of that type which the message offers, and drops the message. An error when there is none, or
  // when it fails; nothing is changed then. Nothing is to do for one that is settled already.
  Err resolveFailure(const FailureMessage* message, int type);
  void deleteAllWarnings();
  ADocument* getDocument() const { return &m_document; }

 private:
  ADocument& m_document;
  mutable std::vector<std::shared_ptr<const FailureMessage>> m_told;
};

// Answers for the user, whom the application asks what to do about failures: after each of his commands that leaves an
// error, and before the commit.
class IFailuresPreprocessor {
 public:
  virtual ~IFailuresPreprocessor() = default;
  virtual int preprocessFailures(FailuresAccessor& accessor) = 0;  // 0 = go on, else roll back
};

class FailureHandlingOptions {
 public:
  void setFailuresPreprocessor(Owner<IFailuresPreprocessor> preprocessor) { m_preprocessor = std::move(preprocessor); }
  IFailuresPreprocessor* getFailuresPreprocessor() { return m_preprocessor.get(); }

 private:
  Owner<IFailuresPreprocessor> m_preprocessor;
};

// The unit of undo. One at a time in a document: what may run inside another one uses a SubTransaction. With a name it
// is open at once, or throws InvalidOperationException. Destroyed while open, it rolls back.
// One that was rolled back from outside, as the cancel of an edit mode does, answers RolledBack from then on.
class Transaction {
 public:
  explicit Transaction(ADocument* document) : m_document(document) {}
  Transaction(ADocument* document, const AString& name);
  ~Transaction();
  Transaction(const Transaction&) = delete;

  TransactionStatus start(const AString& name);
  // Regenerates first. RolledBack when an error is left: nothing is kept, and ADocument::reportedFailures tells why.
  TransactionStatus commit();
  TransactionStatus rollBack();
  // Rolls back like a commit that may not stand: ADocument::reportedFailures tells why.
  TransactionStatus refuse();
  TransactionStatus getStatus() const;
  bool hasStarted() const { return getStatus() == TransactionStatus::Started; }

  FailureHandlingOptions& getFailureHandlingOptions() { return *m_options; }
  void setFailureHandlingOptions(FailureHandlingOptions options) { *m_options = std::move(options); }

 private:
  ADocument* m_document;
  TransactionStatus m_status = TransactionStatus::Uninitialized;
  std::weak_ptr<const void> m_ticket;  // of the undo stack
  std::shared_ptr<FailureHandlingOptions> m_options = std::make_shared<FailureHandlingOptions>();
};

// Nests in a transaction and in others of its kind. Destroyed while open, it rolls back, also when an exception passes.
// Operations within it do not let earlier changes take effect (see catchUp in Command.h): regenerate before it starts.
class SubTransaction {
 public:
  explicit SubTransaction(ADocument* document) : m_document(document) {}
  ~SubTransaction();
  SubTransaction(const SubTransaction&) = delete;

  TransactionStatus start();
  TransactionStatus commit();
  TransactionStatus rollBack();
  bool hasStarted() const { return !m_ticket.expired(); }

 private:
  bool isInnermost() const;

  ADocument* m_document;
  std::weak_ptr<const void> m_ticket;
  int m_depth = 0;  // number of open scopes, this one included
};

// While it lives, the document can be changed outside a transaction, and nothing takes that back. For the application's
// own code; a caller's edit is a transaction.
class UnrecordedWrites {
 public:
  explicit UnrecordedWrites(ADocument& document);

 private:
  ScopedValue<bool> m_allowed;
};
