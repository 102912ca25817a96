#pragma once
#include "Tarvek/Arr.h"
#include "Tarvek/ElementId.h"

class ADocument;

// The family symbols of a document, in ascending order of their ids; none without a document.

Arr<ElementId> getAllFamSymsOfType(const ADocument* document, ElementId category);
// Profiles for this usage, and those for any.
Arr<ElementId> getProfileFamSymbolIds(const ADocument* document, int usage);
