#pragma once
#include "Tarvek/Set.h"

class ADocument;

// What the user hid in a view, or gave another style there, stays so in copies that take over a part of it.
void showAsOriginals(ADocument& document, const crs::Map<ElementId, ElementId>& copiedIds);
