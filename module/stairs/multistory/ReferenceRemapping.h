#pragma once
#include <functional>

#include "Tarvek/Arr.h"
#include "Tarvek/Set.h"

class ADocument;
class StairsElement;

// A stored reference into an element, be it a geometry reference or a pick.
struct TagPath {
  ElementId elementId;
  Arr<int> tags;  // never empty when it is handed out
  bool isGeomRef = false;
};

// Lets the function rewrite each reference into the element that one of its dependents holds.
void rewriteReferencesInto(ADocument& document, ElementId id, const std::function<void(TagPath&)>& rewrite);

// Those into a stairs without instances name that storey of the other one then, or all of it when that is negative.
void handOverReferences(const StairsElement& from, const StairsElement& to, int storey);
