#pragma once
#include <cstdint>

// The parameters by which the oldest stairs and ramps described their railings: first on their types, then on
// themselves, until real railings took their place.
namespace OlderRailingValues {
inline constexpr std::int64_t height = -1007215, balusterSpacing = -1007227;
inline constexpr std::int64_t balusterSpacingType = -1007226, balustersPerTread = -1007228;
inline constexpr std::int64_t hasLeft = -1007220, hasRight = -1007221;

inline constexpr std::int64_t all[] = {
    balustersPerTread, -1007223, balusterSpacingType, hasLeft,  hasRight, -1007214, -1007222, height,
    -1007216,          -1007217, balusterSpacing,     -1007225, -1007224, -1007232, -1007231, -1007233,
    -1007229,          -1007230};
}  // namespace OlderRailingValues
