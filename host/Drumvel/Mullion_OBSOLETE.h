#pragma once
#include "TolvaneDB/Element.h"

// A bar in the grid of a wall of the oldest documents. Only its category is kept.
class Mullion_OBSOLETE : public Element {
  RUNTIME_CLASS(Mullion_OBSOLETE, Element)
 public:
  Mullion_OBSOLETE() = default;
  Mullion_OBSOLETE(const ControlledDocAccess& access, ElementId category) : Element(access), m_categoryId(category) {}
  ElementId getCategoryId() const override { return m_categoryId; }

 private:
  ElementId m_categoryId;
};
