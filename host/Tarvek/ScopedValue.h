#pragma once
#include <type_traits>
#include <utility>

// Gives a variable another value until the end of the scope.
template <class T>
class ScopedValue {
 public:
  ScopedValue(T& variable, std::type_identity_t<T> value)
      : m_variable(variable), m_before(std::exchange(variable, std::move(value))) {}
  ~ScopedValue() { m_variable = std::move(m_before); }
  ScopedValue(const ScopedValue&) = delete;

 private:
  T& m_variable;
  T m_before;
};
