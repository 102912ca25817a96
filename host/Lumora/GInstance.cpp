/*
 * Places a representation by a transform and finds what to draw when asked, so changes to the
 * symbol element show up without updating the instance.
 */
#include "Lumora/GInstance.h"

#include "Tarvek/ADDTable.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Element.h"

RUNTIME_CLASS_IMPL(GInstance, 1, makeADDEntry("m_document", &Self::m_document), makeADDEntry("m_trf", &Self::m_trf),
                   makeADDEntry("m_symbolId", &Self::m_symbolId), makeADDEntry("m_viewSpecific", &Self::m_viewSpecific))

GInstance::GInstance(const InstanceInfo& info) : m_document(info.document), m_trf(info.trf), m_symbolId(info.symbolId) {
  setElementId(info.elementId);
}

Owner<GInstance> GInstance::copy() const { return cloneAs(*this); }

Err GInstance::transform(const Trf& trf) {
  // The new transform is applied after the present placement, hence its place on the left.
  m_trf = Trf::concatTrf(trf, m_trf);
  return ErrCode::ok;
}

const GRep* GInstance::getSymbolGRep() const {
  // An embedded representation wins and needs no document.
  if (m_viewSpecific) return m_viewSpecific.get();
  const Element* symbol = m_document ? m_document->getElement(m_symbolId) : nullptr;
  return symbol ? symbol->getGRep() : nullptr;
}
