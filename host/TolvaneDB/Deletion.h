#pragma once
#include "TolvaneDB/Cell.h"

class ADocument;

// Deletes the elements with everything that cannot live without them, tells the survivors, and hands each dead id to
// `remove`, which takes the element out of the table.
void deleteElements(ADocument& document, const ElementIdSet& ids, const std::function<void(ElementId)>& remove);
