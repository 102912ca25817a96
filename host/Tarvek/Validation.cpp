/*
 * Answers yes or no about one number or text at a time and changes nothing. The upper bounds on
 * lengths reject infinity, and NaN fails because its comparisons are false.
 */
#include "Tarvek/Validation.h"

#include "Tarvek/Numbers.h"

namespace DoubleValidation {
bool isFinite_(double value) { return std::isfinite(value); }
bool isPositive_(double value) { return std::isfinite(value) && value > 0; }
bool isLength_(double value) { return std::abs(value) <= largestLength; }
bool isPositiveLength_(double value) { return value > 0 && value <= largestLength; }
bool isNonnegativeLength_(double value) { return value >= -almostZero && value <= largestLength; }
}  // namespace DoubleValidation

namespace AStringValidation {
bool isNonEmpty_(const AString& text) { return !text.isEmpty(); }
// A text of blanks passes isNonEmpty_ but fails here.
bool isNonEmptyTrimmed_(const AString& text) { return !text.trimmed().isEmpty(); }
// An empty text passes, since no character is found in it.
bool isValidName_(const AString& text) { return text.utf8().find_first_of("{}[]|;<>?`~") == std::string::npos; }
}  // namespace AStringValidation
