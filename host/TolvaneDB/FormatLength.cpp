/*
 * Writes a length as whole millimetres or as inches with a reduced fraction.
 */
#include "TolvaneDB/FormatLength.h"

#include <numeric>

AString formatLength(double feet, const AUnits& units) {
  if (units.getDisplayUnitSystem_() == DisplayUnitSystem::Metric)
    return AString::format("%d mm", std::llround(feet * metresPerFoot * 1000));
  constexpr long long parts = 128;
  // Rounded once, before the split: 0.625 feet are 960 parts, so 7 whole and 64 left, which the
  // divisor 64 turns into 7 1/2".
  const long long total = std::llround(std::abs(feet) * 12 * parts);
  const long long whole = total / parts, rest = total % parts, divisor = std::gcd(rest, parts);
  // A length that rounds to zero gets no minus.
  const char* sign = feet < 0 && total ? "-" : "";
  if (!rest) return AString::format("%s%d\"", sign, whole);
  const AString fraction = AString::format("%d/%d\"", rest / divisor, parts / divisor);
  return whole ? AString::format("%s%d %s", sign, whole, fraction) : sign + fraction;
}
