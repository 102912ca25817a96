#include "TolvaneDB/ParamTable.h"

REGISTERED_LIST(ParamTableInit)

namespace {

// Nothing while the table is to be built again.
std::optional<ParamTable>& hostTable() {
  static std::optional<ParamTable> table;
  return table;
}

}  // namespace

ParamTableInit::ParamTableInit(Builder builder) : m_builder(builder) { hostTable().reset(); }

// Definitions of classes of the library go while its code is still there.
ParamTableInit::~ParamTableInit() { hostTable().reset(); }

const ParamTable& ParamTable::get() {
  std::optional<ParamTable>& table = hostTable();
  if (!table) {
    table.emplace();
    for (const ParamTableInit* registration : ParamTableInit::all()) registration->getBuilder()(*table);
  }
  return *table;
}

Err ParamTable::addParam(Owner<ParamDef> definition) {
  if (!definition) return ErrCode::badArgument;
  if (!m_byId.emplace(definition->getId(), definition.get()).second) return ErrCode::failed;
  m_definitions.append(std::move(definition));
  return ErrCode::ok;
}

const ParamDef* ParamTable::find(ElementId id) const {
  const auto at = m_byId.find(id);
  return at == m_byId.end() ? nullptr : at->second;
}
