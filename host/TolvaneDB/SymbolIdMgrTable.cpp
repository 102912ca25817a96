/*
 * Finds a registered group of types by walking the list of registrations.
 */
#include "TolvaneDB/SymbolIdMgrTable.h"

REGISTERED_LIST(SymbolIdMgrTableInit)

const SymbolIdMgrTableInit* SymbolIdMgrTableInit::find(int group) {
  for (const SymbolIdMgrTableInit* table : all())
    if (table->m_group == group) return table;
  return nullptr;
}
