#pragma once
#include "TolvaneDB/DocAccess.h"
#include "TolvaneDB/Element.h"

// What lists know of an element of a document: above all its kind.
class ElemRecAccess {
 public:
  ElemRecAccess(const ControlledConstDocAccess& access, ElementId id) : m_element(access.getElement(id)) {}
  bool isElementValid() const { return m_element; }
  bool isElementKindOf(const ARuntimeClass* kind) const { return m_element && m_element->isKindOf(kind); }
  ElementId categoryId() const { return m_element ? m_element->getCategoryId() : invalidElementId; }
  const Element* getElement() const { return m_element; }
  // True for an ordinary sketch, whose curves no view shows; false while it is hidden on purpose.
  bool neverClippedElemNotVisible() const { return m_element && !m_element->isInvisible(); }
  ElementIdSet getChildren() const;  // see ElemDepFunctions

 private:
  const Element* m_element;
};
