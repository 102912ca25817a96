#pragma once
#include "TolvaneDB/CopyElements.h"

// Pastes copies as far above or below their originals as the one level lies from the other. Each level that a copy
// names gives way to the one nearest to its new height, and the copy's offsets make up for the rest. Needs an open
// transaction; on an error nothing is changed.
Err pasteElementsToLevel(ADocument* document, const ElementIdSet& ids, ElementId fromLevel, ElementId toLevel,
                         crs::Map<ElementId, ElementId>& newIds, ResourceId* refusal = nullptr);
