#pragma once
#include "frame/TypeKind.h"
#include "stairs/drawing/StairsCategories.h"

// The categories in which a plan draws rails.
namespace RailingCategory {
inline constexpr CategoryPair rails{ElementId(-2000128), ElementId(-2000132)};  // those that are not continuous
inline constexpr CategoryPair topRails{TypeKinds::topRail.category, ElementId(-2000950)};
inline constexpr CategoryPair handRails{TypeKinds::handRail.category, ElementId(-2000951)};
}  // namespace RailingCategory
