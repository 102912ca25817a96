#pragma once
#include "Tarvek/Arr.h"
#include "Tarvek/ElementId.h"

class ADocument;

// The parameters that a project gives to all elements of a category, in ascending order. Stored with the document.
Arr<ElementId> getParamBindings(const ADocument& document, ElementId category);
void addParamBinding(ADocument& document, ElementId category, ElementId parameter);
