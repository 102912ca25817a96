#pragma once
#include "Tarvek/Err.h"
#include "Tarvek/Set.h"

class ADocument;

// Copies elements, with all that cannot live without them, to the same place in the same document. Every id inside the
// copies that names a copied element then names its copy. Not 0: an element refused, or a copy could not be finished;
// the caller rolls back.
Err copyElementsInPlace(ADocument* document, const ElementIdSet& ids, crs::Map<ElementId, ElementId>& newIds);
