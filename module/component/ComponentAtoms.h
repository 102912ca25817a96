#pragma once

// Atoms of runs and landings, and what hangs on them.
namespace ComponentAtom {
inline constexpr int sketchMoved = 23;
inline constexpr int phases = 83;
inline constexpr int lostPeer = 577;  // a join went with its other component
inline constexpr int layoutInfo = 970;
inline constexpr int treadRunInfo = 971;
inline constexpr int runLayout = 976;
inline constexpr int runCell = 982;
inline constexpr int locationPathEnd = 983;  // third = 0 or 1
inline constexpr int basePath = 984;
inline constexpr int intermediateSupports = 988;
inline constexpr int automaticLanding = 990;
inline constexpr int joinCheck = 997;
inline constexpr int automaticSupports = 1005;
inline constexpr int joins = 1009;
inline constexpr int orphanedSupports = 1025;
}  // namespace ComponentAtom
