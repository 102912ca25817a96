#pragma once
#include <exception>
#include <stdexcept>

#include "Tarvek/AString.h"

// The place that raises an exception: source file, line and full signature.
class FunctionId {
 public:
  FunctionId(const char* file, int line, const char* signature) : m_file(file), m_line(line), m_signature(signature) {}

  const char* getFile() const { return m_file; }
  int getLine() const { return m_line; }
  const char* getSignature() const { return m_signature; }

  // Whether this place lies in the implementation of the public operation: the same qualified name with one more
  // underscore, and the same parameters but for const, & and blanks.
  bool isImplementationOf(const char* publicSignature) const;

 private:
  const char* m_file;
  int m_line;
  const char* m_signature;
};

#define FUNCTION_ID FunctionId(__FILE__, __LINE__, __PRETTY_FUNCTION__)

class ApplicationException : public std::exception {
 public:
  ApplicationException(const FunctionId& id, AString message) : m_id(id), m_message(std::move(message)) {}
  const FunctionId& getFunctionId() const { return m_id; }
  const AString& getMessage() const { return m_message; }
  const char* what() const noexcept override { return m_message.c_str(); }

 private:
  FunctionId m_id;
  AString m_message;
};

class ArgumentException : public ApplicationException {
 public:
  ArgumentException(const FunctionId& id, AString argument, AString message)
      : ApplicationException(id, std::move(message)), m_argument(std::move(argument)) {}
  const AString& getArgument() const { return m_argument; }

 private:
  AString m_argument;
};
class ArgumentNullException : public ArgumentException {
 public:
  ArgumentNullException(const FunctionId& id, const AString& argument)
      : ArgumentException(id, argument, AString("The argument ") + argument + " is null.") {}
};
class ArgumentOutOfRangeException : public ArgumentException {
  using ArgumentException::ArgumentException;
};
class ArgumentsInconsistentException : public ArgumentException {
  using ArgumentException::ArgumentException;
};

class InvalidOperationException : public ApplicationException {
 public:
  using ApplicationException::ApplicationException;
  // True for a kind that reaches the caller from any depth.
  virtual bool passesEveryGuard() const { return false; }
};
// Who writes outside a transaction learns it however deep the write is.
class ModificationOutsideTransactionException : public InvalidOperationException {
 public:
  using InvalidOperationException::InvalidOperationException;
  bool passesEveryGuard() const override { return true; }
};
class InapplicableDataException : public InvalidOperationException {
  using InvalidOperationException::InvalidOperationException;
};
class RegenerationFailedException : public InvalidOperationException {
  using InvalidOperationException::InvalidOperationException;
};

class InternalException : public ApplicationException {
 public:
  explicit InternalException(const FunctionId& id, AString message = {})
      : ApplicationException(id, std::move(message)) {}
};
class DualOwnership : public ApplicationException {
  using ApplicationException::ApplicationException;
};
class CorruptDataException : public ApplicationException {
  using ApplicationException::ApplicationException;
};

// A broken invariant of the program; stands outside the tree above.
class AssertionFailure : public std::logic_error {
  using std::logic_error::logic_error;
};
