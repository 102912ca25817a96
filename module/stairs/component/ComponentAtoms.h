#pragma once
#include "stairs/element/StairsAtoms.h"

// Further atoms of runs and landings, and what hangs on them.
namespace StairsComponentAtom {
inline constexpr int lostPeer = 577;  // a join went with its other component
inline constexpr int layoutInfo = 970;
inline constexpr int treadRunInfo = 971;
inline constexpr int runLayout = 976;
inline constexpr int runCell = 982;
inline constexpr int locationPathEnd = 983;  // third = 0 or 1
inline constexpr int automaticLanding = 990;
inline constexpr int joinCheck = 997;
inline constexpr int automaticSupports = 1005;
inline constexpr int joins = 1009;
inline constexpr int orphanedSupports = 1025;
inline constexpr int minWidthOnWalkLine = 1054;
inline constexpr int baseLine = 1083;  // follows the widths of the stringers
}  // namespace StairsComponentAtom
