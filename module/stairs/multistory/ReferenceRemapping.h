#pragma once
#include <functional>

#include "Tarvek/Arr.h"
#include "Tarvek/Set.h"

class ADocument;

// A stored reference into an element, be it a geometry reference or a pick.
struct TagPath {
  ElementId elementId;
  Arr<int> tags;  // never empty when it is handed out
  bool isGeomRef = false;
};

// Lets the function rewrite each reference into the element that one of its dependents holds.
void rewriteReferencesInto(ADocument& document, ElementId id, const std::function<void(TagPath&)>& rewrite);
