#pragma once
#include <span>

#include "Tarvek/ADDTable.h"
#include "Tarvek/Checks.h"
#include "Tarvek/ParameterValue.h"
#include "TolvaneDB/Atom.h"
#include "TolvaneDB/ParamTable.h"

class Element;

// One row of the property table of an element or an element type: a field, the parameter that shows it, and all
// that documents, setters and editors need to know about both. Rows are written with Property, below.
struct TypeProperty {
  // What a field that names an element means when that element dies.
  enum class Reference {
    None,
    Cleared,           // the field becomes invalid
    ClearedButCopied,  // the same; copying the type into another document takes the element along
    DiesWith,
  };
  using Condition = std::function<bool(const Element&)>;
  using Check = std::function<void(const Checks&, const Element&, const ParameterValue&)>;

  ElementId parameter;
  std::optional<ADDEntry> field;
  bool isKept = false;                    // in the type's store of parameters
  std::optional<ParameterValue> initial;  // there
  bool (ParameterValue::*isRightKind)() const = nullptr;
  std::function<std::optional<ParameterValue>(const Element&)> read;
  std::function<Err(Element&, const ParameterValue&)> store;
  std::function<ElementId&(Element&)> id;  // the field of a reference
  Reference reference = Reference::None;

  std::vector<Check> checks;         // of the public setter, in their order
  Condition isListed, isModifiable;  // none: always
  bool isAnswered = true;            // as a parameter
  std::function<Owner<ParamDef>(ElementId)> define;
};

namespace detail {

template <class V>
ParameterValue toParameterValue(V value) {
  if constexpr (std::is_same_v<V, double>)
    return DoubleParameterValue(value);
  else if constexpr (std::is_same_v<V, ElementId>)
    return ElementIdParameterValue(value);
  else if constexpr (std::is_same_v<V, AString>)
    return StringParameterValue(std::move(value));
  else
    return IntegerParameterValue(static_cast<int>(value));
}

template <class V>
std::optional<ParameterValue> toParameterValue(std::optional<V> value) {
  return value ? std::optional(toParameterValue(*value)) : std::nullopt;
}

template <class V>
V fromParameterValue(const ParameterValue& value) {
  if constexpr (std::is_same_v<V, double>)
    return value.asDouble();
  else if constexpr (std::is_same_v<V, ElementId>)
    return value.asElementId();
  else if constexpr (std::is_same_v<V, AString>)
    return value.asString();
  else if constexpr (std::is_same_v<V, bool>)
    return value.asInteger() != 0;
  else
    return static_cast<V>(value.asInteger());
}

template <class V>
constexpr auto kindTestOf = std::is_same_v<V, double>      ? &ParameterValue::isDouble
                            : std::is_same_v<V, ElementId> ? &ParameterValue::isElementId
                            : std::is_same_v<V, AString>   ? &ParameterValue::isString
                                                           : &ParameterValue::isInteger;

}  // namespace detail

// A member of a type with the name under which documents store it.
template <class T, class V>
struct TypeField {
  const char* name;
  V T::*member;
};
#define TYPE_FIELD(member) (TypeField<Self, decltype(Self::member)>{#member, &Self::member})

// Writes a row for a type of class T:
//   Property<Self>(-1152152, TYPE_FIELD(m_treadThickness))
//       .shownAs(&Self::getTreadThickness).modifiableIf(&Self::getHasTread).length(AllowedValues::NotNegative)
// Conditions and operations are member functions or functions that take the type.
template <class T>
class Property : public TypeProperty {
 public:
  // A parameter without a field.
  explicit Property(std::int64_t id) { parameter = ElementId(id); }

  // A field without a parameter.
  template <class V>
  explicit Property(TypeField<T, V> stored) {
    field = makeADDEntry(stored.name, stored.member);
    notAnswered();
  }

  template <class V>
  Property(std::int64_t id, TypeField<T, V> stored) : Property(id) {
    const auto member = stored.member;
    field = makeADDEntry(stored.name, member);
    shownAs(member);
    store = [member, id](Element& type, const ParameterValue& value) -> Err {
      T& self = static_cast<T&>(type);
      self.setField(self.*member, detail::fromParameterValue<V>(value), AtomKind::parameter, id);
      return ErrCode::ok;
    };
    isRightKind = detail::kindTestOf<V>;
    if constexpr (std::is_same_v<V, ElementId>) {
      this->id = [member](Element& type) -> ElementId& { return static_cast<T&>(type).*member; };
      reference = Reference::ClearedButCopied;
    }
  }

  // When the field holds no length.
  Property& measures(Measure measure) {
    field->measure = measure;
    return *this;
  }

  // In place of a field: the value lies in the store of parameters. The constructor enters it, or the row gives it.
  template <class V>
  Property& kept() {
    isKept = true;
    isRightKind = detail::kindTestOf<V>;
    return *this;
  }
  template <class V>
  Property& kept(V value) {
    initial = detail::toParameterValue(value);
    return kept<V>();
  }

  // -- Values: what the parameter shows in place of the field, and the setter with rules in place of the plain one
  template <class F>
  Property& shownAs(F get) {
    read = [get](const Element& type) {
      return detail::toParameterValue(std::decay_t<std::invoke_result_t<F, const T&>>(std::invoke(get, as(type))));
    };
    return *this;
  }
  template <class Result, class V>
  Property& storedBy(Result (T::*set)(V)) {
    return enteredBy<std::decay_t<V>>(set);
  }
  template <class V, class F>
  Property& enteredBy(F set) {
    store = [set](Element& type, const ParameterValue& value) -> Err {
      const auto call = [&] { return std::invoke(set, static_cast<T&>(type), detail::fromParameterValue<V>(value)); };
      if constexpr (std::is_void_v<decltype(call())>)
        return call(), ErrCode::ok;
      else
        return call();
    };
    isRightKind = detail::kindTestOf<V>;
    return *this;
  }

  // -- Checks of the public setter, in the order in which they run
  template <class F>
  Property& applicableIf(F condition, const char* message) {
    checks.push_back([=](const Checks& check, const Element& type, const ParameterValue&) {
      check.that<InvalidOperationException>(std::invoke(condition, as(type)), message);
    });
    return *this;
  }
  // One of the common checks: &Checks::positiveLength.
  template <class V>
  Property& within(const Checks& (Checks::*range)(V, const char*) const, const char* argument) {
    checks.push_back([=](const Checks& check, const Element&, const ParameterValue& value) {
      (check.*range)(detail::fromParameterValue<V>(value), argument);
    });
    return *this;
  }
  template <class F>
  Property& acceptsIf(F test, const char* argument, const char* message) {
    checks.push_back([=](const Checks& check, const Element& type, const ParameterValue& value) {
      check.that(std::invoke(test, as(type), value.asElementId()), argument, message);
    });
    return *this;
  }
  // A value of the enumeration; editors offer its texts.
  template <class E>
  Property& oneOf(const char* argument) {
    checks.push_back([=](const Checks& check, const Element&, const ParameterValue& value) {
      check.inEnum<E>(value.asInteger(), argument);
    });
    define = &makeEnumParamDef<E>;
    return *this;
  }

  // -- Editing
  template <class F>
  Property& listedIf(F condition) {
    isListed = bind(condition);
    return *this;
  }
  Property& notListed() {
    return listedIf([](const T&) { return false; });
  }
  template <class F>
  Property& modifiableIf(F condition) {
    isModifiable = bind(condition);
    return *this;
  }
  Property& notModifiable() {
    return modifiableIf([](const T&) { return false; });
  }
  // The parameter is neither listed nor answered; only its definition and its atom count.
  Property& notAnswered() {
    isAnswered = false;
    return notListed();
  }
  Property& refersTo(Reference kind) {
    reference = kind;
    return *this;
  }

  // -- Definition
  template <class Definition, class... Arguments>
  Property& definedAs(Arguments... arguments) {
    define = [=](ElementId id) -> Owner<ParamDef> { return makeOwner<Definition>(id, arguments...); };
    return *this;
  }
  Property& definedBy(std::function<Owner<ParamDef>(ElementId)> make) {
    define = std::move(make);
    return *this;
  }
  Property& length(AllowedValues::Enum allowed) { return definedAs<ParamDefValue>(SpecTypeId::Length, allowed); }
  Property& yesNo() { return definedAs<ParamDefYesNo>(); }

 private:
  static const T& as(const Element& type) { return static_cast<const T&>(type); }
  template <class F>
  static Condition bind(F condition) {
    return [condition](const Element& type) { return std::invoke(condition, as(type)); };
  }
};

// The rows of one type, in the order in which its parameters are listed (TypeWithProperties.cpp).
class TypeProperties {
 public:
  TypeProperties(std::initializer_list<TypeProperty> rows) : m_rows(rows) {}
  // Of a derived type: the rows of its base, then its own.
  TypeProperties(const TypeProperties& base, std::initializer_list<TypeProperty> rows);

  const std::vector<TypeProperty>& rows() const { return m_rows; }
  // Null for an unknown parameter; of two fields with one parameter the first row speaks for it.
  const TypeProperty* find(ElementId parameter) const;
  const TypeProperty& ofField(std::ptrdiff_t offset) const;

  // -- The parameters of an element with these rows. None: the table has no answer, and the element's base is asked.
  void list(const Element& element, Arr<ElementId>& ids) const;
  Owner<ParameterValue> read(const Element& element, ElementId id) const;
  std::optional<Err> write(Element& element, ElementId id, const ParameterValue& value) const;  // without the checks
  bool allowsChange(const Element& element, ElementId id) const;

  // -- What the class itself registers; the rows of a base are left to the base
  // For the field table, in the order of their declaration: RUNTIME_CLASS_IMPL(T, 1, propertyTable().storedFields())
  std::vector<ADDEntry> storedFields() const;
  void addDefinitions(ParamTable& table) const;

 private:
  std::span<const TypeProperty> ownRows() const { return std::span(m_rows).subspan(m_numInherited); }

  std::vector<TypeProperty> m_rows;
  std::size_t m_numInherited = 0;
};
