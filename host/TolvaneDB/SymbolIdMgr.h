#pragma once
#include "Tarvek/Set.h"
#include "TolvaneDB/AppInfo.h"

// The default type of each group of types: the one that new elements take. SymbolIdMgrTableInit announces the groups.
class SymbolIdMgr : public AppInfo {
  RUNTIME_CLASS(SymbolIdMgr, AppInfo)
 public:
  int getInfoType() const override { return AppInfoType::symbolIdMgr; }

  // Invalid while none is set, and after the type died. Railings and rails must find a type: their groups then answer
  // the oldest one.
  ElementId getDefaultElementTypeId(int group) const;
  // Ids below -1 are markers; they are kept as they are.
  void setDefaultElementTypeId(int group, ElementId id);

 private:
  crs::Map<int, ElementId> m_defaults;
};

// Every document has one.
const SymbolIdMgr* getSymbolIdMgr(const ADocument* document);
SymbolIdMgr* getSymbolIdMgrForWrite(ADocument* document);  // announces the change
