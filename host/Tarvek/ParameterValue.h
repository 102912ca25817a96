#pragma once
#include <variant>

#include "Tarvek/AString.h"
#include "Tarvek/Err.h"
#include "Tarvek/Owner.h"
#include "Tarvek/RuntimeClass.h"

// The value of one parameter: a number, a whole number, a text, an element id, or a code that stands for none of them.
// Make one through the kinds below; handed out in an Owner.
class ParameterValue {
  RUNTIME_RECORD(ParameterValue, NoBase)
 public:
  enum class Special : Err {};
  using Data = std::variant<Special, double, int, AString, ElementId>;

  ParameterValue() = default;
  virtual ~ParameterValue() = default;

  bool isDouble() const { return std::holds_alternative<double>(m_data); }
  bool isInteger() const { return std::holds_alternative<int>(m_data); }
  bool isString() const { return std::holds_alternative<AString>(m_data); }
  bool isElementId() const { return std::holds_alternative<ElementId>(m_data); }
  bool isSpecial() const { return std::holds_alternative<Special>(m_data); }

  // Asked of another kind they answer 0, an empty text or the invalid id, with a debug warning. A whole number serves
  // as a double.
  double asDouble() const;
  int asInteger() const;
  AString asString() const;
  ElementId asElementId() const;

  // The same kind and value; doubles within the tolerance of doublesAlmostEqual.
  bool isEqual(const ParameterValue& other) const;

 protected:
  explicit ParameterValue(Data data) : m_data(std::move(data)) {}

 private:
  friend Err getErrFromParameterValue(const ParameterValue* value);

  Data m_data = Special{ErrCode::missing};
};

struct DoubleParameterValue : ParameterValue {
  explicit DoubleParameterValue(double value) : ParameterValue(Data(value)) {}
};
struct IntegerParameterValue : ParameterValue {
  explicit IntegerParameterValue(int value) : ParameterValue(Data(value)) {}
};
struct StringParameterValue : ParameterValue {
  explicit StringParameterValue(AString value) : ParameterValue(Data(std::move(value))) {}
};
struct ElementIdParameterValue : ParameterValue {
  explicit ElementIdParameterValue(ElementId value) : ParameterValue(Data(value)) {}
};
struct SpecialParameterValue : ParameterValue {
  explicit SpecialParameterValue(Err code) : ParameterValue(Data(Special{code})) {}
};

// The code of a special value, 0 for an ordinary one, "missing" for none.
Err getErrFromParameterValue(const ParameterValue* value);
inline Err getErrFromParameterValue(const Owner<ParameterValue>& value) {
  return getErrFromParameterValue(value.get());
}

// Two missing values are equal.
bool isParameterValueEqual(const ParameterValue* a, const ParameterValue* b);
