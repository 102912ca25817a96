#pragma once
#include <optional>

#include "Tarvek/ElementId.h"

class ADocument;
class Pick;

// One part of an element, by the key that its SubelementHelper gives it.
struct Subelement {
  ElementId elementId;
  int key = -1;

  // None when the pick names no part that exists.
  static std::optional<Subelement> create(const ADocument& document, const Pick& pick);
  auto operator<=>(const Subelement&) const = default;
};
