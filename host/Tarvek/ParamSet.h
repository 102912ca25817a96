#pragma once
#include "Tarvek/Arr.h"
#include "Tarvek/ParameterValue.h"
#include "Tarvek/Set.h"

// Values by parameter id, in ascending order of the ids.
class ParamSet {
  RUNTIME_RECORD(ParamSet, NoBase)
 public:
  // Enters the value, or replaces the one that is there.
  void add(ElementId id, const ParameterValue& value) { m_values.insert_or_assign(id, value); }
  // Replaces only: "missing", and no change, for an id that was never entered.
  Err set(ElementId id, const ParameterValue& value);
  void remove(ElementId id) { m_values.erase(id); }

  // Null when the id was never entered; valid until the set changes.
  const ParameterValue* get(ElementId id) const { return m_values.lookup(id); }
  Arr<ElementId> getIds() const;
  double getDouble(ElementId id) const { return get(id) ? get(id)->asDouble() : 0; }
  bool isEmpty() const { return m_values.empty(); }
  bool isEqual(const ParamSet& other) const;
  bool operator==(const ParamSet& other) const { return isEqual(other); }

 private:
  crs::Map<ElementId, ParameterValue> m_values;
};
