#pragma once
#include <functional>

#include "Tarvek/Set.h"

class ADocument;
class Element;

// The elements, those that they add, and so on; missing ones are left out. Each is asked once, and sees those found.
using ClosureStep = std::function<void(Element& element, const ElementIdSet& found, ElementIdSet& more)>;
ElementIdSet findClosure(const ADocument& document, const ElementIdSet& ids, const ClosureStep& addMore);
