#pragma once
#include "Tarvek/EnumNames.h"
#include "Tarvek/Exceptions.h"
#include "Tarvek/Owner.h"
#include "Tarvek/Validation.h"

// The frame of a public operation: a list of checks, then one call of the implementation.
//
//   Owner<Run> Run::create(ADocument* document, Justification::Enum justification, double width, ElementId* line) {
//     checks(FUNCTION_ID)
//         .notNull(document, "document")
//         .inEnum<Justification>(justification, "justification")
//         .by(DocumentValidation::validate_isDocumentModifiable_, document, "document")
//         .positiveLength(width, "width")
//         .that<InvalidOperationException>(isOpen_(document), "The stairs is not open.")
//         .reset(line);
//     return guarded(FUNCTION_ID, [&] { return create_(document, justification, width, line); });
//   }
//
// Null pointers come first, then enumerations, then the declared conditions. The first check that fails throws with the
// identity of the public operation. A condition is evaluated after the checks before it have passed, so it may use what
// they checked.
class Checks {
 public:
  explicit Checks(const FunctionId& operation) : m_operation(operation) {}

  const Checks& notNull(const void* pointer, const char* argument) const {
    if (!pointer) throw ArgumentNullException(m_operation, argument);
    return *this;
  }

  // Takes the number, since a value outside the enumeration must not be held in it.
  template <class E>
  const Checks& inEnum(int value, const char* argument) const {
    return that<ArgumentOutOfRangeException>(Enum::findMember<E>(value) != nullptr, argument,
                                             "Please refer to " + std::string(E::enumName) + ".");
  }

  // Any condition; the kind of exception fixes what follows: argument and message, or the message alone.
  template <class Exception = ArgumentException, class... What>
  const Checks& that(bool condition, const What&... what) const {
    if (!condition) throw Exception(m_operation, what...);
    return *this;
  }

  // A helper that gets the operation's identity and throws by itself.
  template <class Validator, class... Args>
  const Checks& by(Validator&& validator, Args&&... args) const {
    validator(m_operation, std::forward<Args>(args)...);
    return *this;
  }

  // The common checks; their messages follow from the argument's name.
  const Checks& length(double value, const char* argument) const;
  const Checks& positiveLength(double value, const char* argument) const;
  const Checks& nonnegativeLength(double value, const char* argument) const;
  const Checks& positiveNumber(double value, const char* argument) const;
  const Checks& finite(double value, const char* argument) const;
  const Checks& nonNegative(int value, const char* argument) const;
  const Checks& positive(int value, const char* argument) const;
  const Checks& index(std::int64_t value, std::int64_t count, const char* argument) const;
  const Checks& nonEmpty(const AString& value, const char* argument) const;
  const Checks& nonBlank(const AString& value, const char* argument) const;
  const Checks& validName(const AString& value, const char* argument) const;
  // An id must name an element of the right kind, such as "stairs element".
  const Checks& ofKind(bool condition, const char* argument, const char* kind) const;

  // Gives plain outputs their neutral value; null ones are skipped. Stands last.
  template <class... T>
  const Checks& reset(T*... outputs) const {
    static_assert(((std::is_arithmetic_v<T> || std::is_enum_v<T> || std::is_same_v<T, ElementId>)&&...));
    ((outputs ? void(*outputs = T{}) : void()), ...);
    return *this;
  }

 private:
  FunctionId m_operation;
};

inline Checks checks(const FunctionId& operation) { return Checks(operation); }

// Hands a value to an output that the caller may have left out.
template <class T>
void assignOutput(T* output, const std::type_identity_t<T>& value) {
  if (output) *output = value;
}

namespace detail {
[[noreturn]] void passOn(const FunctionId& operation, const ApplicationException& caught);
}

// Calls the implementation of a public operation. Argument and state failures that the implementation itself raised
// reach the caller; those from deeper become an InternalException with the place where they arose. All others pass.
template <class Call>
decltype(auto) guarded(const FunctionId& operation, Call&& call) {
  try {
    return std::forward<Call>(call)();
  } catch (const ApplicationException& caught) {
    detail::passOn(operation, caught);
  }
}

namespace detail {
[[noreturn]] void throwNotSet(const char* className, const char* member);
}

// After the construction of a public class: an owned member that is not optional must be set.
template <class T>
void requireOwned(const Owner<T>& owner, const char* className, const char* member) {
  if (!owner) detail::throwNotSet(className, member);
}
