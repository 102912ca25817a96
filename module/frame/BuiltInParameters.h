#pragma once
#include <cstdint>

// The ids of the built-in parameters that code names outside the table which defines them. They are the third number of
// atoms of kind 4.

namespace ElementParameter {
inline constexpr std::int64_t phaseCreated = -1012100;
inline constexpr std::int64_t phaseDemolished = -1012101;
}  // namespace ElementParameter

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
}  // namespace StairsParameter

namespace StairsTypeParameter {
inline constexpr std::int64_t runType = -1151207;
inline constexpr std::int64_t landingType = -1151208;
inline constexpr std::int64_t rightSupportType = -1151209;
inline constexpr std::int64_t leftSupportType = -1151210;
inline constexpr std::int64_t numberOfIntermediateSupports = -1151217;
inline constexpr std::int64_t leftSupportStyle = -1151231;
inline constexpr std::int64_t rightSupportStyle = -1151232;
inline constexpr std::int64_t hasIntermediateSupport = -1151237;
inline constexpr std::int64_t winderStepFrontMeasurement = -1151215;
}  // namespace StairsTypeParameter

namespace RunParameter {
inline constexpr std::int64_t bottomElevation = -1151301;  // relative, as the top elevation
inline constexpr std::int64_t topElevation = -1151302;
inline constexpr std::int64_t extendBelowRiserBase = -1151304;
inline constexpr std::int64_t extendBelowTreadBase = -1151323;
inline constexpr std::int64_t actualNumberOfTreads = -1151306;
inline constexpr std::int64_t actualRiserHeight = -1151307;  // shown from the stairs, as the tread depth
inline constexpr std::int64_t actualTreadDepth = -1151308;
inline constexpr std::int64_t centerMarkVisible = -1151313;
inline constexpr std::int64_t actualRunWidth = -1151309;
inline constexpr std::int64_t beginWithRiser = -1151316;
inline constexpr std::int64_t endWithRiser = -1151317;
inline constexpr std::int64_t runHeight = -1151303;
inline constexpr std::int64_t locationPathJustification = -1151318;
}  // namespace RunParameter

namespace RunTypeParameter {
inline constexpr std::int64_t hasMonolithicSupport = -1151401;
inline constexpr std::int64_t structuralDepth = -1151404;
inline constexpr std::int64_t runMaterial = -1151406;
inline constexpr std::int64_t riserMaterial = -1152163;
inline constexpr std::int64_t hasRiser = -1152176;
inline constexpr std::int64_t riserProfile = -1152174;
}  // namespace RunTypeParameter

namespace WinderParameter {
inline constexpr std::int64_t style = -1151901;
inline constexpr std::int64_t minTreadWidthAtCorner = -1151902;
inline constexpr std::int64_t minWidthOnWalkLine = -1151903;
inline constexpr std::int64_t stairsPathOffset = -1151904;
inline constexpr std::int64_t hasFillet = -1151905;
inline constexpr std::int64_t filletRadius = -1151906;
inline constexpr std::int64_t straightStepsAtBegin = -1151907;
inline constexpr std::int64_t straightStepsAtEnd = -1151908;
}  // namespace WinderParameter

namespace LandingParameter {
inline constexpr std::int64_t baseElevation = -1151501;  // above the bottom of the stairs
inline constexpr std::int64_t thickness = -1151507;      // with the tread
}  // namespace LandingParameter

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
inline constexpr std::int64_t nosingProfile = -1152153;
inline constexpr std::int64_t treadProfile = -1152164;
}  // namespace TreadParameter

namespace SupportTypeParameter {
inline constexpr std::int64_t sectionProfile = -1151801;
inline constexpr std::int64_t width = -1151807;
}  // namespace SupportTypeParameter
