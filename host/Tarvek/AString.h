#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "Tarvek/ElementId.h"

// The name is the key of the text; the number only travels along.
struct ResourceId {
  const char* name = "";
  int number = 0;
};

class AString;

namespace detail {
// One value handed to AString::format.
struct FormatValue {
  enum class Kind { Text, Whole, Real } kind;
  std::string text;
  std::int64_t whole = 0;
  double real = 0;

  FormatValue(const AString& value);
  FormatValue(const char* value) : kind(Kind::Text), text(value ? value : "") {}
  FormatValue(const std::string& value) : kind(Kind::Text), text(value) {}
  FormatValue(const wchar_t* value);
  FormatValue(ElementId value) : kind(Kind::Whole), whole(value.asInteger64()) {}
  template <class T, class = std::enable_if_t<std::is_arithmetic_v<T> || std::is_enum_v<T>>>
  FormatValue(T value) : kind(std::is_floating_point_v<T> ? Kind::Real : Kind::Whole) {
    if constexpr (std::is_floating_point_v<T>)
      real = value;
    else
      whole = static_cast<std::int64_t>(value);
  }
};
}  // namespace detail

// UTF-8 text. There is deliberately no conversion from numbers.
class AString {
 public:
  AString() = default;
  AString(const char* text) : m_text(text ? text : "") {}
  AString(std::string text) : m_text(std::move(text)) {}
  AString(std::string_view text) : m_text(text) {}
  AString(const wchar_t* text);
  AString(std::nullptr_t) = delete;

  const std::string& utf8() const { return m_text; }
  const char* c_str() const { return m_text.c_str(); }
  bool isEmpty() const { return m_text.empty(); }
  AString trimmed() const;

  AString& operator+=(const AString& other) {
    m_text += other.m_text;
    return *this;
  }
  friend AString operator+(AString a, const AString& b) { return a += b; }
  bool operator==(const AString& other) const = default;
  auto operator<=>(const AString& other) const = default;

  // 0 when equal; the second form folds the letters of all scripts.
  int compare(const AString& other) const { return m_text.compare(other.m_text); }
  int compareNoCase(const AString& other) const;

  // Codes: %s %hs %d %2d %I64d %x %f %lf %3f %.12g %%. %d takes any whole number, %s any text. Missing and surplus
  // values are dropped with a debug warning.
  template <class... Values>
  static AString format(const AString& format, const Values&... values) {
    return formatValues(format, {detail::FormatValue(values)...});
  }
  // The resource's text with its codes filled; to a text without codes the values are appended, so that names made with
  // a counter differ.
  template <class... Values>
  static AString formatRes(const ResourceId& resource, const Values&... values) {
    return formatResValues(resource, {detail::FormatValue(values)...});
  }
  // The text of a resource; without an entry the name itself. False for an empty name.
  bool loadString(const ResourceId& resource);

 private:
  static AString formatValues(const AString& format, const std::vector<detail::FormatValue>& values);
  static AString formatResValues(const ResourceId& resource, const std::vector<detail::FormatValue>& values);

  std::string m_text;
};
