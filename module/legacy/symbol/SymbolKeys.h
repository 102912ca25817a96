#pragma once

// The types in the keys of what only sketched stairs and ramps generate, and what the indexes after them mean.
namespace SymbolKey {
inline constexpr int landingCarriageOutline = 40, landingCarriagePath = 47;  // curve, tread
inline constexpr int riserInPlan = 43;                                       // sketch line
inline constexpr int boundaryInPlan = 44;     // sketch line; -1, or -2 for the inner edge of a stringer
inline constexpr int runLine = 45;            // sketch line
inline constexpr int stringerInPlan = 46;     // sketch line
inline constexpr int stringerCapInPlan = 48;  // end, side
inline constexpr int middleStringerInPlan = 51, middleStringerCap = 52;
// Of faces.
inline constexpr int landingEnd = 15;  // run record; 1 where the record before cuts
inline constexpr int planFace = 52;    // tread
}  // namespace SymbolKey

// Flags of the warnings table, beside those of SolidWarning.
namespace SymbolWarning {
inline constexpr int stairsIncomplete = 0, rampIncomplete = 4, rampWithOffsetIncomplete = 5;
inline constexpr int sideStringer = 20, middleStringer = 21, landingCarriage = 22, stringers = 24;
inline constexpr int irregularStringer = 31, doubtfulRampTurn = 33;
}  // namespace SymbolWarning
