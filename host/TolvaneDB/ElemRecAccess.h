#pragma once
#include "TolvaneDB/DocAccess.h"
#include "TolvaneDB/Element.h"

// What lists know of an element of a document: its kind, but nothing of its data.
class ElemRecAccess {
 public:
  ElemRecAccess(const ControlledConstDocAccess& access, ElementId id) : m_element(access.getElement(id)) {}
  bool isElementKindOf(const ARuntimeClass* kind) const { return m_element && m_element->isKindOf(kind); }

 private:
  const Element* m_element;
};
