#include "Tarvek/Checks.h"

void detail::passOn(const FunctionId& operation, const ApplicationException& caught) {
  const auto* state = dynamic_cast<const InvalidOperationException*>(&caught);
  const bool filtered = state || dynamic_cast<const ArgumentException*>(&caught);
  if (!filtered || (state && state->passesEveryGuard()) ||
      caught.getFunctionId().isImplementationOf(operation.getSignature()))
    throw;
  throw InternalException(caught.getFunctionId(), caught.getMessage());
}

void detail::throwNotSet(const char* className, const char* member) {
  throw InternalException(
      FUNCTION_ID,
      AString::format("%s's non-optional variable '%s' wasn't set during construction.", className, member));
}

namespace {

template <class Exception>
void require(bool condition, const FunctionId& operation, const char* argument, const char* format) {
  if (!condition) throw Exception(operation, argument, AString::format(format, argument));
}

}  // namespace

const Checks& Checks::length(double value, const char* argument) const {
  require<ArgumentOutOfRangeException>(DoubleValidation::isLength_(value), m_operation, argument,
                                       "The given value for %s must be no more than 30000 feet in absolute value.");
  return *this;
}

const Checks& Checks::positiveLength(double value, const char* argument) const {
  require<ArgumentOutOfRangeException>(DoubleValidation::isPositiveLength_(value), m_operation, argument,
                                       "The given value for %s must be greater than 0 and no more than 30000 feet.");
  return *this;
}

const Checks& Checks::nonnegativeLength(double value, const char* argument) const {
  require<ArgumentOutOfRangeException>(DoubleValidation::isNonnegativeLength_(value), m_operation, argument,
                                       "The given value for %s must be between 0 and 30000 feet.");
  return *this;
}

const Checks& Checks::positiveNumber(double value, const char* argument) const {
  require<ArgumentOutOfRangeException>(DoubleValidation::isPositive_(value), m_operation, argument,
                                       "The given value for %s must be positive.");
  return *this;
}

const Checks& Checks::finite(double value, const char* argument) const {
  require<ArgumentException>(DoubleValidation::isFinite_(value), m_operation, argument,
                             "The given value for %s is not finite");
  return *this;
}

const Checks& Checks::nonNegative(int value, const char* argument) const {
  require<ArgumentOutOfRangeException>(IntegerValidation::isNonNegative_(value), m_operation, argument,
                                       "The given value for %s is negative.");
  return *this;
}

const Checks& Checks::positive(int value, const char* argument) const {
  require<ArgumentOutOfRangeException>(IntegerValidation::isPositive_(value), m_operation, argument,
                                       "The given value for %s is not positive.");
  return *this;
}

const Checks& Checks::index(std::int64_t value, std::int64_t count, const char* argument) const {
  require<ArgumentOutOfRangeException>(value >= 0 && value < count, m_operation, argument,
                                       "The index %s is out of range.");
  return *this;
}

const Checks& Checks::nonEmpty(const AString& value, const char* argument) const {
  require<ArgumentException>(AStringValidation::isNonEmpty_(value), m_operation, argument, "%s is an empty string.");
  return *this;
}

const Checks& Checks::nonBlank(const AString& value, const char* argument) const {
  require<ArgumentException>(AStringValidation::isNonEmptyTrimmed_(value), m_operation, argument,
                             "%s is an empty string or contains only whitespace.");
  return *this;
}

const Checks& Checks::validName(const AString& value, const char* argument) const {
  require<ArgumentException>(AStringValidation::isValidName_(value), m_operation, argument,
                             "%s cannot include prohibited characters, such as \"{, }, [, ], |, ;, less-than sign, "
                             "greater-than sign, ?, `, ~\".");
  return *this;
}

const Checks& Checks::ofKind(bool condition, const char* argument, const char* kind) const {
  if (!condition)
    throw ArgumentException(m_operation, argument, AString::format("The %s is not a valid %s.", argument, kind));
  return *this;
}
