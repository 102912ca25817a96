#pragma once
#include "TolvaneDB/StyleSettings.h"
#include "frame/Categories.h"

class Element;

// In the document of the element; invalid without one.
ElementId getStyleOfCategory(const Element& element, ElementId category, GStyleKind kind = GStyleKind::Projection);
