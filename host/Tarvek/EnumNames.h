#pragma once
#include <string_view>

#include "Tarvek/AString.h"

struct EnumMember {
  int value;
  const char* name;
  bool hasText = true;
};

// Names, texts and validity of the enumerations that the public interface shares. Such an enumeration is a struct that
// carries its members, and the number of its first text or 0:
//   struct CutLineType {
//     enum Enum { SingleLine, DoubleLine };
//     static constexpr const char* enumName = "CutLineType";
//     static constexpr int firstText = 6105;
//     static constexpr EnumMember members[] = {{SingleLine, "SingleLine"}, {DoubleLine, "DoubleLine"}};
//   };
namespace Enum {

template <class E>
constexpr const EnumMember* findMember(int value) {
  for (const EnumMember& member : E::members)
    if (member.value == value) return &member;
  return nullptr;
}

// The identifier as declared; null for a value outside the enumeration.
template <class E>
constexpr const char* getNameAsConstChar(typename E::Enum value) {
  const EnumMember* member = findMember<E>(value);
  return member ? member->name : nullptr;
}

template <class E>
constexpr bool isValid(typename E::Enum value) {
  return findMember<E>(value) != nullptr;
}

template <class E>
std::string textName(const EnumMember& member) {
  return std::string("String_Generated_Enum_") + E::enumName + "_" + member.name;
}

// The texts of an enumeration are numbered in the byte order of the identifiers.
template <class E>
constexpr int textNumber(const EnumMember& member) {
  int number = E::firstText;
  for (const EnumMember& other : E::members)
    number += other.hasText && std::string_view(other.name) < std::string_view(member.name);
  return number;
}

// The text for the user; empty for a value without one.
template <class E>
AString getText(typename E::Enum value) {
  AString text;
  const EnumMember* member = findMember<E>(value);
  if (member && member->hasText && E::firstText)
    text.loadString(ResourceId{textName<E>(*member).c_str(), textNumber<E>(*member)});
  return text;
}

}  // namespace Enum
