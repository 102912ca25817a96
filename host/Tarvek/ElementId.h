#pragma once
#include <compare>
#include <cstdint>

class ARuntimeClass;

// Names an element of a document. Values below -1 are built-in categories and parameters.
class ElementId {
 public:
  constexpr ElementId() = default;
  explicit constexpr ElementId(std::int64_t value) : m_value(value) {}

  constexpr std::int64_t asInteger64() const { return m_value; }
  constexpr bool isValid() const { return m_value >= 0; }

  constexpr auto operator<=>(const ElementId&) const = default;

  static ARuntimeClass* s_GetARunTimeClass();

 private:
  std::int64_t m_value = -1;
};

inline constexpr ElementId invalidElementId{};
