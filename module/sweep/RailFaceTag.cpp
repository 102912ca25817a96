/*
 * Packs three indexes into one integer by shifts, after checking that each fits its bit field, so
 * that none spills into its neighbour.
 */
#include "sweep/RailFaceTag.h"

#include "frame/Warn.h"

std::uint32_t StairsStringerRailUtil::makeRailFaceTag(RailFaceTagMode mode, std::uint32_t b, std::uint32_t c,
                                                      std::uint32_t a, std::uint32_t cWide) {
  constexpr std::uint32_t pieceBits = 7, narrowBits = 3, wideBits = 9;
  // The largest narrow tag is 2^17 - 1 = 131071, the smallest wide one 2 << 16 = 131072.
  constexpr std::uint32_t wideOffset = 2;  // keeps the wide tags above the narrow ones
  const bool wide = mode == RailFaceTagMode::Wide;
  const std::uint32_t third = wide ? cWide : c;
  const std::uint32_t bits = wide ? wideBits : narrowBits;
  const std::uint32_t offset = wide ? wideOffset : 0;
  if (a >> pieceBits || b >> pieceBits || third >> bits)
    return warnAnd("Can't handle that many rails", offset << pieceBits << bits);
  return ((((a + offset) << pieceBits) + b) << bits) + third;
}
