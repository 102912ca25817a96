/*
 * Answers and sets the default type of each group of types. Defaults lie in a map by group number;
 * a group without a usable one may fall back to a type found through SymbolIdMgrTableInit and the
 * document. Callers reach the manager through the two free functions, for reading or for writing.
 */
#include "TolvaneDB/SymbolIdMgr.h"

#include "Tarvek/ADDTable.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/ElementType.h"
#include "TolvaneDB/SymbolIdMgrTable.h"

RUNTIME_CLASS_IMPL(ParamSetKey, 1, makeADDEntry("kind", &Self::kind), makeADDEntry("categoryId", &Self::categoryId))
RUNTIME_CLASS_IMPL(SymbolIdMgr, 1, makeADDEntry("m_defaults", &Self::m_defaults),
                   makeADDEntry("m_paramSets", &Self::m_paramSets))

namespace {

constexpr int railingTypes = 30, handRailTypes = 131, topRailTypes = 132;

ElementId oldestTypeOfGroup(const ADocument& document, int group) {
  // A group that is not registered, or is registered without a type class, has no type to offer.
  const SymbolIdMgrTableInit* table = SymbolIdMgrTableInit::find(group);
  if (!table || !table->getTypeClass()) return invalidElementId;
  const std::vector<ElementId> ids = document.idsOf(table->getTypeClass());
  return ids.empty() ? invalidElementId : ids.front();
}

}  // namespace

ElementId SymbolIdMgr::getDefaultElementTypeId(int group) const {
  const ElementId* id = m_defaults.lookup(group);
  // A dead type is passed over and not removed, so that undoing its deletion makes it the default again.
  if (id && (!id->isValid() || getDocument()->getElement(*id))) return *id;
  // The other groups answer the invalid id here, and the fallback is not written to m_defaults.
  const bool needsOne = group == railingTypes || group == handRailTypes || group == topRailTypes;
  return needsOne ? oldestTypeOfGroup(*getDocument(), group) : invalidElementId;
}

void SymbolIdMgr::setDefaultElementTypeId(int group, ElementId id) {
  // Setting the same id again returns before preTouchAppInfo, so it does not count as a change.
  if (const ElementId* old = m_defaults.lookup(group); old && *old == id) return;
  preTouchAppInfo();
  m_defaults[group] = id;
}

const SymbolIdMgr* getSymbolIdMgr(const ADocument* document) {
  return AppInfo::get<SymbolIdMgr>(document, AppInfoType::symbolIdMgr);
}

SymbolIdMgr* getSymbolIdMgrForWrite(ADocument* document) {
  return AppInfo::getForWrite<SymbolIdMgr>(document, AppInfoType::symbolIdMgr);
}

void InstancePreparer::setSIMDef(SymbolIdMgr* defaults) const {
  if (defaults) defaults->setDefaultElementTypeId(m_group, m_typeId);
}
