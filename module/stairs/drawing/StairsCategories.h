#pragma once
#include "Tarvek/ElementId.h"
#include "TolvaneDB/StyleSettings.h"

class Element;

// A plan draws each kind of line in one category below its cut and in another above it.
struct CategoryPair {
  ElementId below, above;
  constexpr ElementId of(bool isBelow) const { return isBelow ? below : above; }
};

namespace StairsCategory {
inline constexpr ElementId stairs{-2000120}, treadsAndRisers{-2000921}, modelPaths{-2000945}, upArrows{-2000057};
inline constexpr CategoryPair supports{ElementId(-2000952), ElementId(-2000124)};
inline constexpr CategoryPair cutMarks{ElementId(-2000930), ElementId(-2000931)};
inline constexpr CategoryPair nosingLines{ElementId(-2000932), ElementId(-2000933)};
inline constexpr CategoryPair outlines{ElementId(-2000934), ElementId(-2000935)};
inline constexpr CategoryPair riserLines{ElementId(-2000936), ElementId(-2000937)};
}  // namespace StairsCategory

// In the document of the element; invalid without one.
ElementId getStyleOfCategory(const Element& element, ElementId category, GStyleKind kind = GStyleKind::Projection);
