#pragma once
#include <map>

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

  // For builders, one line a parameter: table.add<ParamDefInt>(-1151110, 1, 100);
  // table.addChoices<LineShape>(-1006624); An id that is defined already keeps its first definition.
  template <class Definition, class... Args>
  void add(std::int64_t id, Args&&... args) {
    addParam(makeOwner<Definition>(ElementId(id), std::forward<Args>(args)...));
  }
  template <class Definition, class... Args>
  void add(std::initializer_list<std::int64_t> ids, const Args&... args) {
    for (std::int64_t id : ids) add<Definition>(id, args...);
  }
  template <class Definition, class... Args>
  void addReadOnly(std::int64_t id, Args&&... args) {
    auto definition = makeOwner<Definition>(ElementId(id), std::forward<Args>(args)...);
    definition->setReadOnly(true);
    addParam(std::move(definition));
  }
  template <class Definition, class... Args>
  void addReadOnly(std::initializer_list<std::int64_t> ids, const Args&... args) {
    for (std::int64_t id : ids) addReadOnly<Definition>(id, args...);
  }
  template <class E>
  void addChoices(std::int64_t id) {
    addParam(makeEnumParamDef<E>(ElementId(id)));
  }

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
