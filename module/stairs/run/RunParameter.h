#pragma once
#include "stairs/element/StairsAtoms.h"

// Built-in parameters of a run; third number of atoms of kind 4. Those that StairsParameter lists stand there.
namespace RunParameter {
inline constexpr std::int64_t bottomElevation = -1151301;  // relative, as the top elevation
inline constexpr std::int64_t topElevation = -1151302;
inline constexpr std::int64_t extendBelowRiserBase = -1151304;
inline constexpr std::int64_t extendBelowTreadBase = -1151323;
inline constexpr std::int64_t actualNumberOfTreads = -1151306;
inline constexpr std::int64_t actualRiserHeight = -1151307;  // shown from the stairs, as the tread depth
inline constexpr std::int64_t actualTreadDepth = -1151308;
inline constexpr std::int64_t centerMarkVisible = -1151313;
}  // namespace RunParameter
