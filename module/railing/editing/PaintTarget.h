#pragma once
#include <optional>

#include "Tarvek/ElementId.h"

class Element;
class Pick;

// The symbol that holds the picked face of a sketched stairs or ramp; none for other elements. Theirs to implement.
std::optional<ElementId> findPaintedSymbolOfSketchedStairs(const Element& picked, const Pick& pick);
