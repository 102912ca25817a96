#pragma once
#include "Tarvek/ParamSet.h"
#include "Tarvek/Set.h"
#include "TolvaneDB/AppInfo.h"

// Names the values that new elements of one kind start with.
struct ParamSetKey {
  RUNTIME_RECORD(ParamSetKey, NoBase)
 public:
  int kind = 0;
  ElementId categoryId;
  auto operator<=>(const ParamSetKey&) const = default;
};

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
  const ParamSet* getParamSet(const ParamSetKey& key) const { return m_paramSets.lookup(key); }
  void setParamSet(const ParamSetKey& key, const ParamSet& values) { m_paramSets[key] = values; }

 private:
  crs::Map<int, ElementId> m_defaults;
  crs::Map<ParamSetKey, ParamSet> m_paramSets;
};

// Every document has one.
const SymbolIdMgr* getSymbolIdMgr(const ADocument* document);
SymbolIdMgr* getSymbolIdMgrForWrite(ADocument* document);  // announces the change
