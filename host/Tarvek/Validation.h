#pragma once
#include "Tarvek/AString.h"

// Yes-or-no tests of plain arguments. Numbers that are not finite fail all of them. Lengths are in feet.
inline constexpr double largestLength = 30000;

namespace DoubleValidation {
bool isFinite_(double value);
bool isPositive_(double value);
bool isLength_(double value);
bool isPositiveLength_(double value);
// Has a slack of 1e-9 below zero, so that what lies a rounding error too low still passes.
bool isNonnegativeLength_(double value);
}  // namespace DoubleValidation

namespace IntegerValidation {
constexpr bool isNonNegative_(std::int64_t value) { return value >= 0; }
constexpr bool isPositive_(std::int64_t value) { return value > 0; }
constexpr bool isNonPositive_(std::int64_t value) { return value <= 0; }
}  // namespace IntegerValidation

namespace AStringValidation {
bool isNonEmpty_(const AString& text);
bool isNonEmptyTrimmed_(const AString& text);
// No character that names must not hold: { } [ ] | ; < > ? ` ~
bool isValidName_(const AString& text);
}  // namespace AStringValidation
