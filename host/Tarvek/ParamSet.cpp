/*
 * Keeps parameter values in a map by id, where set refuses an id that add has not entered.
 */
#include "Tarvek/ParamSet.h"

#include "Tarvek/ADDTable.h"

RUNTIME_CLASS_IMPL(ParamSet, 1, makeADDEntry("m_values", &Self::m_values))

Err ParamSet::set(ElementId id, const ParameterValue& value) {
  const auto at = m_values.find(id);
  if (at == m_values.end()) return ErrCode::missing;
  at->second = value;
  return ErrCode::ok;
}

Arr<ElementId> ParamSet::getIds() const {
  Arr<ElementId> ids;
  for (const auto& [id, value] : m_values) ids.append(id);
  return ids;
}

// Walks both maps in step, which works because equal sets list their ids in the same order; values
// compare by isEqual, so doubles get its tolerance.
bool ParamSet::isEqual(const ParamSet& other) const {
  return std::equal(m_values.begin(), m_values.end(), other.m_values.begin(), other.m_values.end(),
                    [](const auto& a, const auto& b) { return a.first == b.first && a.second.isEqual(b.second); });
}
