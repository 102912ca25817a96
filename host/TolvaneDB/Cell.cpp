#include "TolvaneDB/Cell.h"

#include "Tarvek/ADDTable.h"
#include "Tarvek/ParameterValue.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Element.h"

RUNTIME_CLASS_IMPL(CellInterface, 1)
RUNTIME_CLASS_IMPL(Cell, 1)

Owner<ParameterValue> CellInterface::getParameterValue_(ElementId) const { return {}; }

ADocument* Cell::getDocument_() const { return m_element ? m_element->getDocument() : nullptr; }

void Cell::preTouchElement() {
  if (m_element) m_element->preTouchElement();
}

void Cell::markAtomTouched(int kind, std::int64_t third) {
  if (m_element) m_element->markAtomTouched(kind, third);
}

void Cell::markAtomTouched(int kind, ElementId id, std::int64_t third) {
  if (ADocument* document = getDocument_()) document->markAtomTouched(kind, id, third);
}
