#pragma once
#include "TolvaneDB/Cell.h"

class ADocument;
class AString;
class Pick;

// Deletes the elements with everything that cannot live without them, tells the survivors, and hands each dead id to
// `remove`, which takes the element out of the table.
void deleteElements(ADocument& document, const ElementIdSet& ids, const std::function<void(ElementId)>& remove);

// Deletes elements, or parts of them, as the user does: the edit mode and each picked element are asked first. False,
// with nothing deleted, when one refuses. The message says why, or warns.
bool deletePicks(ADocument& document, const Arr<Pick>& picks, AString* message = nullptr);
