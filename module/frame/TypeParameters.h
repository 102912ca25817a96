#pragma once
#include <cstdint>

// Built-in parameters of types that steps read; third number of atoms of kind 4.
namespace StairsTypeParameter {
inline constexpr std::int64_t runType = -1151207;
inline constexpr std::int64_t landingType = -1151208;
inline constexpr std::int64_t rightSupportType = -1151209;
inline constexpr std::int64_t leftSupportType = -1151210;
inline constexpr std::int64_t numberOfIntermediateSupports = -1151217;
inline constexpr std::int64_t leftSupportStyle = -1151231;
inline constexpr std::int64_t rightSupportStyle = -1151232;
inline constexpr std::int64_t hasIntermediateSupport = -1151237;
}  // namespace StairsTypeParameter

namespace RunTypeParameter {
inline constexpr std::int64_t hasMonolithicSupport = -1151401;
inline constexpr std::int64_t structuralDepth = -1151404;
inline constexpr std::int64_t runMaterial = -1151406;
inline constexpr std::int64_t riserMaterial = -1152163;
inline constexpr std::int64_t hasRiser = -1152176;
}  // namespace RunTypeParameter

namespace LandingTypeParameter {
inline constexpr std::int64_t hasMonolithicSupport = -1151601;
inline constexpr std::int64_t thickness = -1151603;
inline constexpr std::int64_t sameTreadAsRun = -1151604;
inline constexpr std::int64_t landingMaterial = -1151606;
}  // namespace LandingTypeParameter

// Of the types of runs and of landings.
namespace TreadParameter {
inline constexpr std::int64_t hasTread = -1152151;
inline constexpr std::int64_t treadThickness = -1152152;
inline constexpr std::int64_t nosingLength = -1152154;
inline constexpr std::int64_t treadMaterial = -1152162;
}  // namespace TreadParameter
