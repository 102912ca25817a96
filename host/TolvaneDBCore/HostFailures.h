/*
 * Defines failure ids as compile-time constants, grouped in namespaces by subject. The constructor
 * of the constant parses each text during compilation, so a text with a wrong digit or a wrong
 * number of digits does not compile. Where a FailureDefinitionId is expected, a constant converts
 * implicitly by copying its bytes.
 */
#pragma once
#include "TolvaneDBCore/FailureDefinitionId.h"

// The failures that the host defines itself. Modules add ids of their own to these namespaces.
using FailureIdConstant = POD_DoNotUse_FailureDefinitionId;

namespace AscendraFailures {
// The first group is stored with its bytes reversed: 5966585D becomes 5D 58 66 59 at the start of
// the array. The last two groups keep the order of the text.
inline constexpr FailureIdConstant NotEnoughRisers = "{5966585D-0D87-4C3E-8285-0D439F870565}";
}
namespace SketchFailures {
// Has an id different from NoLoops below, so the two compare unequal and one can't stand in for
// the other.
inline constexpr FailureIdConstant NoLoopsError = "{2E4A960E-8AD9-45D3-B38D-4F827D109AEE}";
inline constexpr FailureIdConstant NoLoops = "{D00E7E58-78B9-48DC-A60E-3B946DD054C9}";
inline constexpr FailureIdConstant LoopIntersect = "{9D88DB88-0487-4321-AB08-A6731B4CEFB5}";
inline constexpr FailureIdConstant LinesOverlap = "{28D8851E-CCE5-4E86-BA84-D4867454F281}";
inline constexpr FailureIdConstant NotOneLoop = "{CC2C5F1E-D019-48AA-B0C6-75D52FCA93F1}";
inline constexpr FailureIdConstant OpenLoop = "{8D49294D-9599-4F68-AEC0-BF7899605AE7}";
inline constexpr FailureIdConstant InvalidSketch = "{BEF70778-8CE6-4796-8401-645AC4F4B8F8}";
inline constexpr FailureIdConstant TooLarge = "{A75EAB0F-8F3D-45B6-B80A-7E9A57C116E7}";
inline constexpr FailureIdConstant CannotTilt = "{BDD19A54-6C21-4C77-9DDD-EED0006638C2}";
}  // namespace SketchFailures
namespace CurveFailures {
inline constexpr FailureIdConstant TooShort = "{27A46F05-F5DE-4FCA-BCD2-60BD99B12087}";
}
namespace GeometryFailures {
inline constexpr FailureIdConstant ElementTooSmall = "{9B744D10-66A5-4779-8F81-9B41D6F1E70B}";
}
namespace ParameterFailures {
inline constexpr FailureIdConstant ValueNotAllowed = "{53621438-9ABF-4677-B718-6524B3BD5959}";
}
namespace CommandFailures {
inline constexpr FailureIdConstant NotPossibleHere = "{6C1F0E0B-5B0E-4C57-9C39-2E0A7B6E91D4}";
}
namespace RegenerationFailures {
inline constexpr FailureIdConstant CannotRegenerate = "{1D7BC21B-18E0-4B72-97ED-72FDEEC6E9A0}";
}
namespace CopyPasteFailures {
inline constexpr FailureIdConstant CantCopyStairsLevelHeightNotMatchInMS = "{CD484D31-8D56-4121-99E1-78133FF05FB4}";
}
namespace WarningFailures {
inline constexpr FailureIdConstant BasicWarning = "{EAE2B95E-CD15-425E-88FB-A2BEA23053FC}";
}
