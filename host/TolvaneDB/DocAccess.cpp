/*
 * Passes lookups and posted steps from a handle on to its document; a step goes to the
 * regeneration, or is dropped when there is no document.
 */
#include "TolvaneDB/DocAccess.h"

#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Element.h"

Element* ControlledDocAccess::getElement(ElementId id) const {
  return m_document ? m_document->getElement(id) : nullptr;
}

void ControlledDocAccess::addStepIfConsistent(Owner<RegenStep> step) const {
  if (m_document) m_document->regeneration().offer(std::move(step));
}

const Element* ControlledConstDocAccess::getElement(ElementId id) const {
  return m_document ? m_document->getElement(id) : nullptr;
}
