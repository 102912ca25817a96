#pragma once
#include "Tarvek/ElementId.h"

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
inline constexpr TypeKind stairs{127, ElementId(-2000120), "stairs", "stairs"};
inline constexpr TypeKind legacyStairs{7, ElementId(-2000120), "", ""};
inline constexpr TypeKind landing{128, ElementId(-2000920), "CAT_StairsLandings", "StairsLanding", 50079};
inline constexpr TypeKind support{129, ElementId(-2000123), "CAT_StairsStringerCarriage", "StairsSupport", 50091};
inline constexpr TypeKind run{130, ElementId(-2000919), "CAT_StairsRuns", "StairsRun", 50078};
inline constexpr TypeKind cutMark{134, ElementId(-2000930), "CAT_StairsCutMarks", "StairsCutMark"};
inline constexpr TypeKind stairsPath{135, ElementId(-2000938), "CAT_StairsPaths", "StairsPath"};
inline constexpr TypeKind railing{30, ElementId(-2000126), "CAT_StairsRailing", "Railing"};
inline constexpr TypeKind handRail{131, ElementId(-2000947), "CAT_RailingHandRail", "HandRail"};
inline constexpr TypeKind topRail{132, ElementId(-2000946), "CAT_RailingTopRail", "TopRail"};
inline constexpr TypeKind ramp{28, ElementId(-2000180), "", ""};
inline constexpr TypeKind multistoryStairs{147, invalidElementId, "", ""};  // not tracked

// Without a group.
inline constexpr TypeKind continuousRail{-1, ElementId(-2000914), "", ""};
inline constexpr TypeKind baluster{-1, ElementId(-2000127), "", ""};
inline constexpr TypeKind railSupport{-1, ElementId(-2000948), "", ""};
inline constexpr TypeKind railTermination{-1, ElementId(-2000949), "", ""};
}  // namespace TypeKinds
