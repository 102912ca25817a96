#pragma once
#include <cstdint>

// Kinds of atoms of landings that no other component has.
namespace LandingAtom {
inline constexpr int stringerOverrides = 201;  // slopes and heights of supports along the sketch
// An automatic landing becomes a sketched one: it is due, is done, has its sketch, whose curves are joined.
inline constexpr int beingConverted = 1111;
inline constexpr int conversion = 1022;
inline constexpr int converted = 1144;
inline constexpr int sketchJoining = 1134;
}  // namespace LandingAtom

// Built-in parameters of a landing and its type; third number of atoms of kind 4.
namespace LandingParameter {
inline constexpr std::int64_t baseElevation = -1151501;  // above the bottom of the stairs
inline constexpr std::int64_t thickness = -1151507;      // with the tread
}  // namespace LandingParameter
