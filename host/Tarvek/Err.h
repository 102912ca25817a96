#pragma once

// Result of an internal operation; 0 is success. A called operation's error is passed on unchanged.
using Err = int;

namespace ErrCode {
inline constexpr Err ok = 0;
inline constexpr Err failed = 1;
inline constexpr Err badArgument = 5;
inline constexpr Err curvesDoNotMeet = 6;  // or cannot be offset
inline constexpr Err notApplicable = 7;
inline constexpr Err missing = 11;  // from a cell: "not mine"
inline constexpr Err loopsCross = 14;
inline constexpr Err loopsOverlap = 15;
inline constexpr Err notOneLoop = 16;
inline constexpr Err noLoops = 17;
inline constexpr Err openLoop = 20;
inline constexpr Err chainCloses = 21;
inline constexpr Err noElevations = 27;
inline constexpr Err beyondCurveBounds = 83;
inline constexpr Err deleteElement = 85;  // generation asks to delete the element
inline constexpr Err noGeometry = 98;
inline constexpr Err ambiguous = 132;
}  // namespace ErrCode
