#pragma once
#include <functional>

#include "Tarvek/Set.h"

class ADocument;
class ARuntimeClass;
class Element;

// Who depends on an element.
namespace ElemDepFunctions {
// Those that die with it: the railings of a stairs, the rails of a type, its tags.
ElementIdSet getChildren(const ADocument& document, ElementId id);
// All others that store its id anywhere. Walks the whole document.
ElementIdSet updateAndGetElementDependencies(const ADocument& document, ElementId id);
}  // namespace ElemDepFunctions

// Lets the function change every stored value of the class in the element, at any depth; it answers whether it did.
// The element is announced before the first change. Its cells and steps are new ones afterwards.
bool visitModelInMemory(Element& element, const ARuntimeClass* valueClass, const std::function<bool(void*)>& change);

template <class Value>
bool visitModelInMemory(Element& element, const std::function<bool(Value&)>& change) {
  return visitModelInMemory(element, Value::s_GetARunTimeClass(),
                            [&](void* value) { return change(*static_cast<Value*>(value)); });
}
