#pragma once
#include "TolvaneDBCore/HostFailures.h"

// The failures that the sketched run layout reports.
namespace AscendraFailures {
inline constexpr FailureIdConstant UnexpectedCurveIntersectionFailure = "{F61EED32-827A-46E0-AAB3-61B865F53E84}";
inline constexpr FailureIdConstant PartOfRiserLiesOnBoundaryFailure = "{2BB7F639-60BA-4AD9-B395-B5BA1ACEAD91}";
inline constexpr FailureIdConstant StairsOtherThan2IntsByRiserAndBoundaryFailure =
    "{AF28B891-9C99-43F3-ABDD-42F5B55C288A}";
inline constexpr FailureIdConstant RiserIntWithBoundaryMoreThanOnceFailure = "{B19B31B8-295C-4E0C-859C-418FEFB6F29B}";
inline constexpr FailureIdConstant StairsOnlySingleBoundaryHasRiserWithBothEndsOnBoundaryFailure =
    "{4BDA1DE7-22E8-4705-9BD5-782204AEBDC5}";
inline constexpr FailureIdConstant StairsCrossingRisersDisallowedFailure = "{9B7B9603-D884-4B37-ACF0-C0386DFCE9DD}";
inline constexpr FailureIdConstant PathDoesntJoinToBorderRisersFailure = "{E4562A2A-66DB-4E32-A2AB-EBBBBFA8DBD3}";
inline constexpr FailureIdConstant InvalidStairsPathFailure = "{8449B8DC-2B66-4E6A-8C44-70AC945807B2}";
inline constexpr FailureIdConstant RisersAtSameLocation = "{A56878BE-D339-40E6-9A3C-3CD3977E2F71}";
}  // namespace AscendraFailures
namespace SketchFailures {
inline constexpr FailureIdConstant StairNotEnoughBoundaryCurvesError = "{D92D479F-8A43-437E-BC43-F285FA3B17D5}";
inline constexpr FailureIdConstant StairNotEnoughRiserCurvesError = "{8BFA6C91-85FF-49CF-BA53-D3D94A1EBA57}";
inline constexpr FailureIdConstant StairOnlyOneConnectedBoundaryError = "{0C55D84E-7413-4986-B4AF-A9EC54D444A9}";
inline constexpr FailureIdConstant StairTooManyConnectedBoundariesError = "{D0D83BEC-AB5E-440C-9958-0128E99AB6AE}";
inline constexpr FailureIdConstant StairClosedBoundariesError = "{0C909AF2-ABA5-4E83-9661-FC196C272FED}";
inline constexpr FailureIdConstant MutipleStairsPathInOneRunFailure = "{F7CB1504-16C0-4F27-B806-45F792FDA3D8}";
inline constexpr FailureIdConstant RunInvalidSketch = "{252BC504-B04A-4440-B79D-5D0F16694CC0}";
}  // namespace SketchFailures
