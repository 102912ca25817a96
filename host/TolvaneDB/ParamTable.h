#pragma once
#include "Tarvek/Err.h"
#include "Tarvek/Registered.h"
#include "TolvaneDB/ParamDef.h"

// The definitions of all built-in parameters, in the order in which the builders added them.
class ParamTable {
 public:
  // The host's table. It is built at the first question after a library with builders was loaded or unloaded;
  // definitions stay valid until then.
  static const ParamTable& get();

  // An id that is defined already gives an error, and the first definition stays.
  Err addParam(Owner<ParamDef> definition);
  const ParamDef* find(ElementId id) const;
  const OwnerArr<ParamDef>& getDefinitions() const { return m_definitions; }

 private:
  OwnerArr<ParamDef> m_definitions;
  std::map<ElementId, const ParamDef*> m_byId;
};

// Hands a builder of definitions to the host; a static object beside the class that has the parameters.
class ParamTableInit : public Registered<ParamTableInit> {
 public:
  using Builder = void (*)(ParamTable&);
  explicit ParamTableInit(Builder builder);
  ~ParamTableInit();
  Builder getBuilder() const { return m_builder; }

 private:
  Builder m_builder;
};
