#pragma once
#include "frame/Categories.h"

// A kind of element type as the host knows it: its group in the tables of type names and default types, and the
// category under which the document tracks its types.
struct TypeKind {
  int group;
  ElementId category;
  const char* categoryName;  // for diagnostics
  const char* word;
  int placementCommand = -1;  // makes an instance while a stairs is being edited
};

namespace TypeKinds {
inline constexpr TypeKind stairs{127, StairsCategory::stairs, "stairs", "stairs"};
inline constexpr TypeKind legacyStairs{7, StairsCategory::stairs, "", ""};
inline constexpr TypeKind landing{128, StairsCategory::landings, "CAT_StairsLandings", "StairsLanding", 50079};
inline constexpr TypeKind support{129, StairsCategory::supportElements, "CAT_StairsStringerCarriage", "StairsSupport",
                                  50091};
inline constexpr TypeKind run{130, StairsCategory::runs, "CAT_StairsRuns", "StairsRun", 50078};
inline constexpr TypeKind cutMark{134, StairsCategory::cutMarks.below, "CAT_StairsCutMarks", "StairsCutMark"};
inline constexpr TypeKind stairsPath{135, StairsCategory::paths.below, "CAT_StairsPaths", "StairsPath"};
inline constexpr TypeKind railing{30, RailingCategory::railings, "CAT_StairsRailing", "Railing"};
inline constexpr TypeKind handRail{131, RailingCategory::handRails.below, "CAT_RailingHandRail", "HandRail"};
inline constexpr TypeKind topRail{132, RailingCategory::topRails.below, "CAT_RailingTopRail", "TopRail"};
inline constexpr TypeKind ramp{28, RampCategory::ramps, "", ""};
inline constexpr TypeKind multistoryStairs{147, invalidElementId, "", ""};  // not tracked

// Without a group.
inline constexpr TypeKind continuousRail{-1, RailingCategory::continuousRails, "", ""};
inline constexpr TypeKind baluster{-1, RailingCategory::balusters, "", ""};
inline constexpr TypeKind railSupport{-1, RailingCategory::supports, "", ""};
inline constexpr TypeKind railTermination{-1, RailingCategory::terminations, "", ""};
}  // namespace TypeKinds
