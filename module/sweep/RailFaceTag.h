#pragma once
#include <cstdint>

namespace StairsStringerRailUtil {
// Every narrow tag lies below every wide one. The wide mode has room for more faces of one piece.
enum class RailFaceTagMode { Narrow = 0, Wide = 1 };

// The tag of a rail's face, packed from three indexes of which `a` weighs most. The third one is `c` in the narrow mode
// and `cWide` in the wide one. Indexes that are too large share one tag.
std::uint32_t makeRailFaceTag(RailFaceTagMode mode, std::uint32_t b, std::uint32_t c, std::uint32_t a,
                              std::uint32_t cWide);
}  // namespace StairsStringerRailUtil
