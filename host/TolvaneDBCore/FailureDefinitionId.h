#pragma once
#include <array>
#include <compare>
#include <cstdint>

// The bytes of a GUID, filled at compile time from its text "{BEB4E891-877F-4D7A-91CA-8E9D97BED901}", so that
// constants of this type are usable while libraries still load.
struct POD_DoNotUse_FailureDefinitionId {
  // The first three groups are little-endian.
  std::array<std::uint8_t, 16> bytes{};

  constexpr POD_DoNotUse_FailureDefinitionId() = default;
  consteval POD_DoNotUse_FailureDefinitionId(const char* guid) {
    constexpr int order[] = {3, 2, 1, 0, 5, 4, 7, 6, 8, 9, 10, 11, 12, 13, 14, 15};
    int digits = 0;
    for (; *guid; ++guid) {
      if (*guid == '{' || *guid == '}' || *guid == '-') continue;
      std::uint8_t& byte = bytes[static_cast<std::size_t>(order[digits++ / 2])];
      byte = static_cast<std::uint8_t>(byte << 4 | digitValue(*guid));
    }
    if (digits != 32) throw "a GUID has 32 digits";
  }

 private:
  static consteval int digitValue(char c) {
    if (c >= '0' && c <= '9') return c - '0';
    if (c >= 'A' && c <= 'F') return c - 'A' + 10;
    if (c >= 'a' && c <= 'f') return c - 'a' + 10;
    throw "no hexadecimal digit";
  }
};

// Names a failure definition. The default means "no failure" and is never posted.
class FailureDefinitionId {
 public:
  constexpr FailureDefinitionId() = default;
  constexpr FailureDefinitionId(const POD_DoNotUse_FailureDefinitionId& constant) : m_bytes(constant.bytes) {}

  constexpr bool isValid() const { return *this != FailureDefinitionId(); }
  constexpr auto operator<=>(const FailureDefinitionId&) const = default;

 private:
  std::array<std::uint8_t, 16> m_bytes{};
};
