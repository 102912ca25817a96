#pragma once
#include <cstdint>

// Built-in parameters of a stairs, its type and its runs; third number of atoms of kind 4.
namespace StairsParameter {
inline constexpr std::int64_t baseLevel = -1007200;
inline constexpr std::int64_t topLevel = -1007201;
inline constexpr std::int64_t baseLevelOffset = -1007218;
inline constexpr std::int64_t topLevelOffset = -1007219;
inline constexpr std::int64_t multistoryUpToLevel = -1007235;
inline constexpr std::int64_t height = -1151105;
inline constexpr std::int64_t desiredNumberOfRisers = -1151110;
inline constexpr std::int64_t actualNumberOfRisers = -1007246;
inline constexpr std::int64_t actualRiserHeight = -1007206;
inline constexpr std::int64_t actualTreadDepth = -1007250;
inline constexpr std::int64_t triserNumberBaseIndex = -1151154;
// Of the type.
inline constexpr std::int64_t maxRiserHeight = -1007202;
inline constexpr std::int64_t minTreadDepth = -1007203;
inline constexpr std::int64_t minRunWidth = -1151216;
// Of a run.
inline constexpr std::int64_t actualRunWidth = -1151309;
inline constexpr std::int64_t beginWithRiser = -1151316;
inline constexpr std::int64_t endWithRiser = -1151317;
}  // namespace StairsParameter

// Kinds of atoms of a stairs that carry no parameter. The set of components is the host's kind 986.
namespace StairsAtom {
inline constexpr int typeLimits = 989;           // checked
inline constexpr int riserElevations = 996;      // where the risers lie in height
inline constexpr int editingFinished = 1013;     // the edit mode ended with the stairs
inline constexpr int integrity = 1015;           // checked
inline constexpr int fittedToTreadDepth = 1049;  // all components
inline constexpr int elevationSpan = 1115;       // levels and offsets
inline constexpr int memberElevations = 1289;    // a member of a multistory stairs follows its levels
inline constexpr int pinned = 1329;              // a member follows the standard stairs
}  // namespace StairsAtom

// Of runs, landings and supports.
namespace StairsComponentAtom {
inline constexpr int sketch = 23;
inline constexpr int phases = 83;         // follow those of the stairs
inline constexpr int runPath = 984;       // fitted to the tread depth
inline constexpr int landingShape = 991;  // the same for an automatic landing
}  // namespace StairsComponentAtom

// Of a multistory stairs.
namespace MultistoryStairsAtom {
inline constexpr int integrity = 1290;
inline constexpr int memberElevations = 1328;  // after which its members follow their levels
}  // namespace MultistoryStairsAtom
