/*
 * Looks up which workset an element belongs to by scanning the worksets of the element's document,
 * since membership is stored in the workset and not in the element.
 */
#include "TolvaneDB/Workset.h"

#include "Tarvek/ADDTable.h"
#include "TolvaneDB/ADocument.h"

RUNTIME_CLASS_IMPL(Workset, 1, makeADDEntry("m_name", &Self::m_name), makeADDEntry("m_memberIds", &Self::m_memberIds))

Workset::Workset(const ControlledDocAccess& access, const AString& name, const ElementIdSet& memberIds)
    : Element(access), m_name(name), m_memberIds(memberIds) {}

Workset* Workset::findWorksetOf(const Element& element) {
  // An element outside a document yields null. Should several worksets hold the id, the first one
  // scanned wins.
  if (const ADocument* document = element.getDocument())
    for (Workset* workset : document->all<Workset>())
      if (workset->m_memberIds.contains(element.getId())) return workset;
  return nullptr;
}
