/*
 * Reads and compares the variant behind a parameter value. The typed getters share one helper that
 * returns copies, so a result outlives the value it came from.
 */
#include "Tarvek/ParameterValue.h"

#include "Tarvek/ADDTable.h"
#include "Tarvek/DebugLog.h"
#include "Tarvek/Numbers.h"

RUNTIME_CLASS_IMPL(ParameterValue, 1, makeADDEntry("m_data", &Self::m_data))

namespace {
template <class T>
T heldOrWarn(const ParameterValue::Data& data) {
  if (const T* held = std::get_if<T>(&data)) return *held;
  return dbgWarnAnd(T{}, __FILE__, __LINE__, "A parameter value is of another kind.");
}
}  // namespace

// Integers are tested first, since the double branch would warn and answer 0 for them.
double ParameterValue::asDouble() const { return isInteger() ? asInteger() : heldOrWarn<double>(m_data); }
int ParameterValue::asInteger() const { return heldOrWarn<int>(m_data); }
AString ParameterValue::asString() const { return heldOrWarn<AString>(m_data); }
ElementId ParameterValue::asElementId() const { return heldOrWarn<ElementId>(m_data); }

bool ParameterValue::isEqual(const ParameterValue& other) const {
  if (isDouble() && other.isDouble()) return doublesAlmostEqual(asDouble(), other.asDouble());
  // Variants that hold different kinds are unequal, so integer 1 differs from double 1.0.
  return m_data == other.m_data;
}

Err getErrFromParameterValue(const ParameterValue* value) {
  if (!value) return ErrCode::missing;
  const auto* special = std::get_if<ParameterValue::Special>(&value->m_data);
  return special ? static_cast<Err>(*special) : ErrCode::ok;
}

bool isParameterValueEqual(const ParameterValue* a, const ParameterValue* b) {
  // With a null on either side, comparing the pointers is true just when both are null.
  return a && b ? a->isEqual(*b) : a == b;
}
