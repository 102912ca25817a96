#pragma once
#include "Tarvek/Set.h"

class ADocument;

// Who depends on an element.
namespace ElemDepFunctions {
// Those that die with it: the railings of a stairs, the rails of a type, its tags.
ElementIdSet getChildren(const ADocument& document, ElementId id);
// All others that store its id anywhere. Walks the whole document.
ElementIdSet updateAndGetElementDependencies(const ADocument& document, ElementId id);
}  // namespace ElemDepFunctions
