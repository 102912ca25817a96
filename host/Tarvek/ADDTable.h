#pragma once
#include <array>
#include <bit>
#include <functional>
#include <initializer_list>
#include <memory>
#include <variant>

#include "Tarvek/AString.h"
#include "Tarvek/Arr.h"
#include "Tarvek/Engine.h"
#include "Tarvek/Set.h"
#include "Tarvek/Validation.h"

struct ADDEntry;

// Codes of a field's kind: value type (1 bool, 4 int, 5 long, 7 double, 8 text, 14 by record), pointer (1 owned, 2
// plain), collection (1 fixed array, 5 growable or ordered, 6 text).
struct FieldType {
  int data = 0, pointer = 0, collection = 0;
  bool operator==(const FieldType&) const = default;
};

// What the engine does with one field; chosen by the C++ type of the member.
struct FieldOperations {
  FieldType type;
  void (*assign)(void* to, const void* from);
  void (*take)(void* to, void* from);  // the same from a field that is given up
  StoredValue (*store)(const void* field);
  void (*load)(void* field, const StoredValue& value, LoadContext& context);
  bool (*visit)(void* field, const ARuntimeClass* valueClass, const ValueVisitor& visitor);
  const ADDEntry* (*findFault)(const void* field, const ADDEntry& entry);
};

// Which owners of a field may be empty. An object that breaks the rule is neither stored nor loaded.
enum class Slots {
  Usual,       // a single owner may be empty, one in a list or map may not
  MayBeEmpty,  // for lists in which the position means something
  Filled,      // not even a single owner
};

// What the numbers of a field measure, and so how far from zero they may lie: wide enough for every sound document. An
// object that breaks the rule is neither stored nor loaded, and the edit that brought it is refused.
enum class Measure {
  Length,    // also an angle or a factor
  Place,     // of a point, or along a curve
  Limit,     // a place; from 1e30 on it means "none"
  Quantity,  // a volume, a slope: any finite number
  Count,     // of things that are built one by one
  Key,       // ids, tags, flags and choices: any whole number
};
bool isInRange(Measure measure, double number);
bool isInRange(Measure measure, std::int64_t number);

struct ADDEntry {
  StoredName name;
  int offset = 0;
  const FieldOperations* operations = nullptr;
  Slots slots = Slots::Usual;
  Measure measure = Measure::Length;
};

// A field that older documents hold and the class no longer has; made by detached().
struct RetiredField {
  StoredName name;
  std::function<void(void* object, const StoredValue& value, LoadContext& context)> load;
};
// What mends an object of an older version of its class; made by step().
struct ClassStep {
  int version;
  std::function<void(void* object)> run;
};
// A check right after the fields of an object are read; made by afterLoad().
struct AfterLoadCheck {
  std::function<void(void* object)> run;
};

// The stored fields of a class, in the order of their declaration, and what older documents need.
class ADDTable {
 public:
  using Item = std::variant<ADDEntry, std::vector<ADDEntry>, RetiredField, ClassStep, AfterLoadCheck>;
  ADDTable(std::size_t alignment, int version, std::initializer_list<Item> items);

  std::size_t getAlignment() const { return m_alignment; }
  int getVersion() const { return m_version; }
  const std::vector<ADDEntry>& getEntries() const { return m_entries; }
  const std::vector<RetiredField>& getRetiredFields() const { return m_retiredFields; }
  // In ascending order of their versions.
  const std::vector<ClassStep>& getSteps() const { return m_steps; }
  const std::vector<AfterLoadCheck>& getAfterLoadChecks() const { return m_afterLoadChecks; }

 private:
  std::size_t m_alignment;
  int m_version;
  std::vector<ADDEntry> m_entries;
  std::vector<RetiredField> m_retiredFields;
  std::vector<ClassStep> m_steps;
  std::vector<AfterLoadCheck> m_afterLoadChecks;
};

namespace detail {

template <class T>
concept HasRecord = requires {
  { T::s_GetARunTimeClass() } -> std::same_as<ARuntimeClass*>;
};
// Plain structs of doubles say so with a member: static constexpr bool storedAsNumbers = true.
template <class T>
concept StoredAsNumbers = T::storedAsNumbers;

template <class T>
struct FieldTraits;

template <class T>
requires std::is_enum_v<T> || std::is_integral_v<T>
struct FieldTraits<T> {
  static constexpr FieldType type{std::is_same_v<T, bool> ? 1 : sizeof(T) == 8 ? 5 : 4, 0, 0};
  static void assign(T& to, const T& from) { to = from; }
  static StoredValue store(const T& v) { return {static_cast<std::int64_t>(v)}; }
  static void load(T& v, const StoredValue& s, LoadContext&) {
    const std::int64_t whole = s.whole();
    v = static_cast<T>(whole);
    if (static_cast<std::int64_t>(v) != whole) throwCorruptData("a whole number out of range");
  }
  static bool visit(T&, const ARuntimeClass*, const ValueVisitor&) { return false; }
};

template <>
struct FieldTraits<double> {
  static constexpr FieldType type{7, 0, 0};
  static void assign(double& to, const double& from) { to = from; }
  static StoredValue store(const double& v) { return {v}; }
  static void load(double& v, const StoredValue& s, LoadContext&) { v = s.real(); }
  static bool visit(double&, const ARuntimeClass*, const ValueVisitor&) { return false; }
};

template <>
struct FieldTraits<AString> {
  static constexpr FieldType type{8, 0, 6};
  static void assign(AString& to, const AString& from) { to = from; }
  static StoredValue store(const AString& v) { return {v.utf8()}; }
  static void load(AString& v, const StoredValue& s, LoadContext&) { v = AString(s.text()); }
  static bool visit(AString&, const ARuntimeClass*, const ValueVisitor&) { return false; }
};

template <>
struct FieldTraits<ElementId> {
  static constexpr FieldType type{14, 0, 0};
  static void assign(ElementId& to, const ElementId& from) { to = from; }
  static StoredValue store(const ElementId& v) { return {v.asInteger64()}; }
  static void load(ElementId& v, const StoredValue& s, LoadContext&) { v = ElementId(s.whole()); }
  static bool visit(ElementId& v, const ARuntimeClass* valueClass, const ValueVisitor& visitor) {
    return valueClass == ElementId::s_GetARunTimeClass() && visitor(&v);
  }
};

template <>
struct FieldTraits<ADocument*> {
  static constexpr FieldType type{14, 2, 0};
  static void assign(ADocument*& to, ADocument* const& from) { to = from; }
  static StoredValue store(ADocument* const&) { return {}; }
  static void load(ADocument*& v, const StoredValue&, LoadContext& context) { v = context.document; }
  static bool visit(ADocument*& v, const ARuntimeClass* valueClass, const ValueVisitor& visitor) {
    return valueClass == documentLinkClass() && visitor(&v);
  }
};

template <StoredAsNumbers T>
struct FieldTraits<T> {
  using Numbers = std::array<double, sizeof(T) / sizeof(double)>;
  static constexpr FieldType type{14, 0, 0};
  static void assign(T& to, const T& from) { to = from; }
  static StoredValue store(const T& v) {
    StoredValue::List list;
    list.reserve(std::tuple_size_v<Numbers>);
    for (double number : std::bit_cast<Numbers>(v)) list.push_back({number});
    return {std::move(list)};
  }
  static void load(T& v, const StoredValue& s, LoadContext&) {
    Numbers numbers;
    if (s.list().size() != numbers.size()) throwCorruptData("wrong count of numbers");
    for (std::size_t i = 0; i < numbers.size(); ++i) numbers[i] = s.list()[i].real();
    v = std::bit_cast<T>(numbers);
  }
  static bool visit(T& v, const ARuntimeClass* valueClass, const ValueVisitor& visitor) {
    if constexpr (HasRecord<T>) return valueClass == T::s_GetARunTimeClass() && visitor(&v);
    return false;
  }
};

// A value object, described by the record of its class, or of the base class that has one.
template <HasRecord T>
requires(!StoredAsNumbers<T>) struct FieldTraits<T> {
  using Described = typename T::RuntimeSelf;
  static constexpr FieldType type{14, 0, 0};
  static void assign(T& to, const T& from) {
    if constexpr (std::is_copy_assignable_v<T>)
      to = from;
    else
      engine::assignParts(T::s_GetARunTimeClass(), static_cast<Described*>(&to), static_cast<const Described*>(&from));
  }
  static StoredValue store(const T& v) {
    StoredObject object;
    engine::storeParts(T::s_GetARunTimeClass(), static_cast<const Described*>(&v), object);
    return {std::move(object)};
  }
  static void load(T& v, const StoredValue& s, LoadContext& context) {
    // The object may still move, so older data is mended at once.
    LoadContext own{context.document, context.outermost, context.upgradeKey, {}, {}};
    engine::loadParts(T::s_GetARunTimeClass(), static_cast<Described*>(&v), s.object(), own);
    own.runUpgrades();
  }
  static bool visit(T& v, const ARuntimeClass* valueClass, const ValueVisitor& visitor) {
    const ARuntimeClass* record = T::s_GetARunTimeClass();
    const bool changed = record->isKindOf(valueClass) && visitor(&v);
    return engine::visitParts(record, static_cast<Described*>(&v), valueClass, visitor) || changed;
  }
};

template <class T>
struct FieldTraits<Owner<T>> {
  static constexpr FieldType type{14, 1, 0};
  static constexpr bool isObject = std::is_convertible_v<T*, AObject*>;
  static void assign(Owner<T>& to, const Owner<T>& from) {
    if (!from) {
      to = nullptr;
    } else if constexpr (isObject) {
      to = cloneAs<T>(*from);
    } else {
      Owner<T> copy = makeEmpty();
      engine::assignParts(T::s_GetARunTimeClass(), copy.get(), from.get());
      to = std::move(copy);
    }
  }
  static StoredValue store(const Owner<T>& v) {
    if (!v) return {};
    if constexpr (isObject) {
      return {storeObject(*v)};
    } else {
      StoredObject object{T::s_GetARunTimeClass()->getClassPersistentName(), {}};
      engine::storeParts(T::s_GetARunTimeClass(), v.get(), object);
      return {std::move(object)};
    }
  }
  static void load(Owner<T>& v, const StoredValue& s, LoadContext& context) {
    if (s.isNone()) {
      v = nullptr;
      return;
    }
    const StoredObject& stored = s.object();
    if constexpr (isObject) {
      v = Owner<T>(static_cast<T*>(engine::loadNew(T::s_GetARunTimeClass(), stored, context).relinquish()));
    } else {
      if (stored.className.text() != T::s_GetARunTimeClass()->getClassPersistentName()) throwCorruptData("unfit class");
      Owner<T> object = makeEmpty();
      engine::loadParts(T::s_GetARunTimeClass(), object.get(), stored, context);
      v = std::move(object);
    }
  }
  static bool visit(Owner<T>& v, const ARuntimeClass* valueClass, const ValueVisitor& visitor) {
    if (!v) return false;
    if constexpr (isObject) {
      const bool changed = v->isKindOf(valueClass) && visitor(v.get());
      return visitValues(*v, valueClass, visitor) || changed;
    } else {
      return FieldTraits<T>::visit(*v, valueClass, visitor);
    }
  }

 private:
  // Outside of the AObject tree the declared class is the object's class.
  static Owner<T> makeEmpty() {
    static_assert(std::is_same_v<typename T::RuntimeSelf, T>, "the class needs a record of its own");
    return Owner<T>(static_cast<T*>(T::createObject()));
  }
};

template <class T>
FieldType listOf() {
  const FieldType item = FieldTraits<T>::type;
  return {item.data, item.pointer, 5};
}

template <class List, class T>
struct ListTraits {
  static inline const FieldType type = listOf<T>();
  static void assign(List& to, const List& from) {
    if constexpr (std::is_copy_assignable_v<List>) {
      to = from;
    } else {
      to.clear();
      to.resize(from.size());
      for (std::size_t i = 0; i < from.size(); ++i) FieldTraits<T>::assign(to[i], from[i]);
    }
  }
  static StoredValue store(const List& v) {
    StoredValue::List list;
    list.reserve(v.size());
    for (const auto& item : v) list.push_back(FieldTraits<T>::store(item));
    return {std::move(list)};
  }
  static void load(List& v, const StoredValue& s, LoadContext& context) {
    if constexpr (requires { List::maxCount; })
      if (s.list().size() > List::maxCount) throwCorruptData("a list that is too long");
    v.clear();
    v.reserve(s.list().size());
    for (const StoredValue& stored : s.list()) {
      T item{};
      FieldTraits<T>::load(item, stored, context);
      v.append(std::move(item));
    }
  }
  static bool visit(List& v, const ARuntimeClass* valueClass, const ValueVisitor& visitor) {
    bool changed = false;
    if constexpr (!std::is_same_v<T, bool>)
      for (T& item : v) changed |= FieldTraits<T>::visit(item, valueClass, visitor);
    return changed;
  }
};
template <class T>
struct FieldTraits<Arr<T>> : ListTraits<Arr<T>, T> {};
template <class T, std::size_t N>
struct FieldTraits<BoundedArr<T, N>> : ListTraits<BoundedArr<T, N>, T> {};

template <class T, std::size_t N>
struct FieldTraits<std::array<T, N>> {
  static constexpr FieldType type{FieldTraits<T>::type.data, FieldTraits<T>::type.pointer, 1};
  static void assign(std::array<T, N>& to, const std::array<T, N>& from) {
    for (std::size_t i = 0; i < N; ++i) FieldTraits<T>::assign(to[i], from[i]);
  }
  static StoredValue store(const std::array<T, N>& v) {
    StoredValue::List list;
    for (const T& item : v) list.push_back(FieldTraits<T>::store(item));
    return {std::move(list)};
  }
  static void load(std::array<T, N>& v, const StoredValue& s, LoadContext& context) {
    if (s.list().size() != N) throwCorruptData("wrong length of a fixed array");
    for (std::size_t i = 0; i < N; ++i) FieldTraits<T>::load(v[i], s.list()[i], context);
  }
  static bool visit(std::array<T, N>& v, const ARuntimeClass* valueClass, const ValueVisitor& visitor) {
    bool changed = false;
    for (T& item : v) changed |= FieldTraits<T>::visit(item, valueClass, visitor);
    return changed;
  }
};

template <class A, class B>
struct FieldTraits<std::pair<A, B>> {
  static constexpr FieldType type{14, 0, 0};
  static void assign(std::pair<A, B>& to, const std::pair<A, B>& from) {
    FieldTraits<A>::assign(to.first, from.first);
    FieldTraits<B>::assign(to.second, from.second);
  }
  static StoredValue store(const std::pair<A, B>& v) {
    return StoredValue::listOf(FieldTraits<A>::store(v.first), FieldTraits<B>::store(v.second));
  }
  static void load(std::pair<A, B>& v, const StoredValue& s, LoadContext& context) {
    if (s.list().size() != 2) throwCorruptData("wrong length of a pair");
    FieldTraits<A>::load(v.first, s.list()[0], context);
    FieldTraits<B>::load(v.second, s.list()[1], context);
  }
  static bool visit(std::pair<A, B>& v, const ARuntimeClass* valueClass, const ValueVisitor& visitor) {
    const bool changed = FieldTraits<A>::visit(v.first, valueClass, visitor);
    return FieldTraits<B>::visit(v.second, valueClass, visitor) || changed;
  }
};

template <class T, class Less>
struct FieldTraits<crs::Set<T, Less>> {
  using Set = crs::Set<T, Less>;
  static inline const FieldType type = listOf<T>();
  static void assign(Set& to, const Set& from) { to = from; }
  static StoredValue store(const Set& v) {
    StoredValue::List list;
    for (const T& item : v) list.push_back(FieldTraits<T>::store(item));
    return {std::move(list)};
  }
  static void load(Set& v, const StoredValue& s, LoadContext& context) {
    v.clear();
    for (const StoredValue& stored : s.list()) {
      T item{};
      FieldTraits<T>::load(item, stored, context);
      v.insert(std::move(item));
    }
  }
  static bool visit(Set& v, const ARuntimeClass* valueClass, const ValueVisitor& visitor) {
    const auto [changed, lost] =
        v.changeItems([&](T& item) { return FieldTraits<T>::visit(item, valueClass, visitor); });
    if (lost) engine::warnEqualKeys();
    return changed;
  }
};

template <class K, class V>
struct FieldTraits<crs::Map<K, V>> {
  using Map = crs::Map<K, V>;
  static constexpr FieldType type{14, 0, 5};
  static void assign(Map& to, const Map& from) {
    to.clear();
    for (const auto& [key, value] : from) FieldTraits<V>::assign(to[key], value);
  }
  static StoredValue store(const Map& v) {
    StoredValue::List list;
    for (const auto& [key, value] : v)
      list.push_back(StoredValue::listOf(FieldTraits<K>::store(key), FieldTraits<V>::store(value)));
    return {std::move(list)};
  }
  static void load(Map& v, const StoredValue& s, LoadContext& context) {
    v.clear();
    for (const StoredValue& stored : s.list()) {
      std::pair<K, V> pair{};
      FieldTraits<std::pair<K, V>>::load(pair, stored, context);
      v.emplace(std::move(pair.first), std::move(pair.second));
    }
  }
  static bool visit(Map& v, const ARuntimeClass* valueClass, const ValueVisitor& visitor) {
    bool changed = false;
    // From the first changed key on, the entries are taken out and inserted again in their old order.
    std::vector<typename Map::node_type> moved;
    for (auto at = v.begin(); at != v.end();) {
      changed |= FieldTraits<V>::visit(at->second, valueClass, visitor);
      K key = at->first;
      if (!FieldTraits<K>::visit(key, valueClass, visitor) && moved.empty()) {
        ++at;
        continue;
      }
      moved.push_back(v.extract(at++));
      moved.back().key() = std::move(key);
    }
    bool lost = false;
    for (auto& node : moved) lost |= !v.insert(std::move(node)).inserted;
    if (lost) engine::warnEqualKeys();
    return changed || !moved.empty();
  }
};

// One of several types: the position of the type, and the value.
template <class... T>
struct FieldTraits<std::variant<T...>> {
  using Variant = std::variant<T...>;
  static constexpr FieldType type{14, 0, 0};
  static void assign(Variant& to, const Variant& from) { to = from; }
  static StoredValue store(const Variant& v) {
    return StoredValue::listOf(
        static_cast<std::int64_t>(v.index()),
        std::visit([]<class Held>(const Held& held) { return FieldTraits<Held>::store(held); }, v));
  }
  static void load(Variant& v, const StoredValue& s, LoadContext& context) {
    if (s.list().size() != 2) throwCorruptData("wrong length of a value with its type");
    std::int64_t position = s.list()[0].whole();
    const bool known = ((position-- == 0 && (loadAs<T>(v, s.list()[1], context), true)) || ...);
    if (!known) throwCorruptData("unknown type of a value");
  }
  static bool visit(Variant& v, const ARuntimeClass* valueClass, const ValueVisitor& visitor) {
    return std::visit([&]<class Held>(Held& held) { return FieldTraits<Held>::visit(held, valueClass, visitor); }, v);
  }

 private:
  template <class Held>
  static void loadAs(Variant& v, const StoredValue& s, LoadContext& context) {
    FieldTraits<Held>::load(v.template emplace<Held>(), s, context);
  }
};

template <class T>
void takeField(T& to, T& from) {
  if constexpr (HasRecord<T> && !std::is_copy_assignable_v<T>)
    engine::takeParts(T::s_GetARunTimeClass(), static_cast<typename T::RuntimeSelf*>(&to),
                      static_cast<typename T::RuntimeSelf*>(&from));
  else
    to = std::move(from);
}

// The entry whose rule the value, or something inside it, breaks. Null when all is well.
template <class T>
const ADDEntry* findFault(const T& value, const ADDEntry& entry, bool isItem = false) {
  if constexpr (std::is_same_v<T, double>) {
    return isInRange(entry.measure, value) ? nullptr : &entry;
  } else if constexpr (std::is_integral_v<T>) {
    return isInRange(entry.measure, static_cast<std::int64_t>(value)) ? nullptr : &entry;
  } else if constexpr (StoredAsNumbers<T>) {
    return findFault(std::bit_cast<typename FieldTraits<T>::Numbers>(value), entry);
  } else if constexpr (std::is_same_v<T, AString> || std::is_same_v<T, ElementId>) {
    return nullptr;
  } else if constexpr (HasRecord<T>) {
    return engine::findFault(T::s_GetARunTimeClass(), static_cast<const typename T::RuntimeSelf*>(&value));
  } else if constexpr (requires {
                         requires HasRecord<std::remove_cvref_t<decltype(*value)>>;
                         value.get();
                       }) {
    using Held = std::remove_cvref_t<decltype(*value)>;
    if (!value) return entry.slots == Slots::MayBeEmpty || (!isItem && entry.slots == Slots::Usual) ? nullptr : &entry;
    if constexpr (std::is_convertible_v<const Held*, const AObject*>)
      return ::findFault(*value);
    else
      return engine::findFault(Held::s_GetARunTimeClass(), value.get());
  } else if constexpr (requires {
                         value.first;
                         value.second;
                       }) {
    const ADDEntry* fault = findFault(value.first, entry, true);
    return fault ? fault : findFault(value.second, entry, true);
  } else if constexpr (requires { value.valueless_by_exception(); }) {
    return std::visit([&](const auto& held) { return findFault(held, entry, true); }, value);
  } else if constexpr (requires { value.begin() != value.end(); }) {
    for (const auto& item : value)
      if (const ADDEntry* fault = findFault(item, entry, true)) return fault;
  }
  return nullptr;
}

// What the numbers of a member measure unless its entry says otherwise.
template <class T>
constexpr Measure usualMeasure() {
  if constexpr (std::is_integral_v<T> || std::is_enum_v<T>) return Measure::Key;
  if constexpr (std::is_same_v<T, double>) return Measure::Length;
  if constexpr (requires { requires std::is_arithmetic_v<typename T::value_type>; })
    return usualMeasure<typename T::value_type>();
  if constexpr (requires { &T::isEmpty; } && StoredAsNumbers<T>) return Measure::Limit;  // a box
  return Measure::Place;
}

// The operations of a member of type T.
template <class T>
inline const FieldOperations operationsOf = {
    FieldTraits<T>::type,
    [](void* to, const void* from) { FieldTraits<T>::assign(*static_cast<T*>(to), *static_cast<const T*>(from)); },
    [](void* to, void* from) { takeField(*static_cast<T*>(to), *static_cast<T*>(from)); },
    [](const void* field) { return FieldTraits<T>::store(*static_cast<const T*>(field)); },
    [](void* field, const StoredValue& value, LoadContext& context) {
      FieldTraits<T>::load(*static_cast<T*>(field), value, context);
    },
    [](void* field, const ARuntimeClass* valueClass, const ValueVisitor& visitor) {
      return FieldTraits<T>::visit(*static_cast<T*>(field), valueClass, visitor);
    },
    [](const void* field, const ADDEntry& entry) { return findFault(*static_cast<const T*>(field), entry); }};

}  // namespace detail

// Describes a field by its member pointer; kind and offset follow from it.
template <class Class, class T>
ADDEntry makeADDEntry(const char* name, T Class::*member, Slots slots = Slots::Usual,
                      Measure measure = detail::usualMeasure<T>()) {
  // The offset is taken from storage of the class that never holds an object; only addresses are formed.
  alignas(Class) static char storage[sizeof(Class)];
  auto* object = reinterpret_cast<Class*>(storage);
  const auto offset = reinterpret_cast<char*>(std::addressof(object->*member)) - storage;
  return {name, static_cast<int>(offset), &detail::operationsOf<T>, slots, measure};
}
template <class Class, class T>
ADDEntry makeADDEntry(const char* name, T Class::*member, Measure measure) {
  return makeADDEntry(name, member, Slots::Usual, measure);
}

// What a hook of a retired field may ask.
struct ClassUpgradeContext {
  ADocument* document;
  AObject* outermost;  // the object that was read, with all that it owns
  UpgradeKey upgradeKey = nullptr;
};

// A field that older documents hold: detached("m_old", &Self::upgrade_m_old_). The hook gets the stored value when all
// objects are read.
template <class Class, class Value>
RetiredField detached(const char* name, void (Class::*hook)(const Value&, const ClassUpgradeContext&)) {
  return {name, [hook](void* object, const StoredValue& stored, LoadContext& context) {
            const auto value = std::make_shared<Value>();
            detail::FieldTraits<Value>::load(*value, stored, context);
            context.retiredFields.push_back(
                [hook, value, object = static_cast<Class*>(object),
                 upgrade = ClassUpgradeContext{context.document, context.outermost, context.upgradeKey}] {
                  (object->*hook)(*value, upgrade);
                });
          }};
}

// Runs for objects that were stored with a lower version of the class: step(3, &Self::upgrade_3_).
template <class Class>
ClassStep step(int version, void (Class::*upgrade)()) {
  return {version, [upgrade](void* object) { (static_cast<Class*>(object)->*upgrade)(); }};
}

// Mends values right after the fields are read: afterLoad(&checkNumberAfterLoad).
template <class Class>
AfterLoadCheck afterLoad(void (*check)(Class&)) {
  return {[check](void* object) { check(*static_cast<Class*>(object)); }};
}
