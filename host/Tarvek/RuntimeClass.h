#pragma once
#include <cstddef>
#include <new>
#include <string_view>
#include <type_traits>
#include <vector>

class AObject;
class ADDTable;
class ARuntimeClass;

// How the engine climbs from an object to its base part and to its AObject.
struct ClassCasts {
  void* (*toBase)(void*) = nullptr;
  AObject* (*toAObject)(void*) = nullptr;
};

// The run-time record of a class: names it, makes its objects and lists its stored fields. There is one record a class,
// constant-initialised in one source file; class tests compare its address.
class ARuntimeClass {
 public:
  constexpr ARuntimeClass() = default;
  ARuntimeClass(const ARuntimeClass&) = delete;

  const char* getClassName() const { return m_name; }
  // The name under which documents store the class.
  const char* getClassPersistentName() const { return m_persistentName ? m_persistentName : m_name; }
  bool hasPersistentName() const { return m_persistentName != nullptr; }
  bool getClassInitFlag() const { return m_classInitFlag; }
  std::size_t getSize() const { return m_size; }
  bool isCreatable() const { return m_create != nullptr; }
  // Both throw for a class whose objects the engine cannot make.
  void* create() const;
  void destroy(void* object) const;
  ARuntimeClass* getBase() const { return m_base ? m_base() : nullptr; }
  const ADDTable* getFieldTable() const { return m_table ? &m_table() : nullptr; }
  const ClassCasts& casts() const { return m_casts; }
  bool isKindOf(const ARuntimeClass* other) const {
    for (const ARuntimeClass* c = this; c; c = c->getBase())
      if (c == other) return true;
    return false;
  }

  // By stored name: persistent names first, then class names.
  static ARuntimeClass* findByStoredName(std::string_view name);
  static const std::vector<ARuntimeClass*>& all();

 private:
  friend struct ARuntimeClassInit;
  friend struct ARuntimeClassMemberInit;

  const char* m_name = nullptr;
  const char* m_persistentName = nullptr;
  std::size_t m_size = 0;
  void* (*m_create)() = nullptr;
  void (*m_destroy)(void*) = nullptr;
  ARuntimeClass* (*m_base)() = nullptr;
  const ADDTable& (*m_table)() = nullptr;
  ClassCasts m_casts;
  bool m_classInitFlag = false;
};

// The two registrations fill a record in place, in any order, and may be repeated with the same values.
struct ARuntimeClassInit {
  ARuntimeClassInit(ARuntimeClass& record, bool flag, const char* name, const char* persistentName, const void* schema);
};
struct ARuntimeClassMemberInit {
  ARuntimeClassMemberInit(ARuntimeClass& record, const char* name, std::size_t size, int number, void* (*create)(),
                          ARuntimeClass* (*base)(), void (*destroy)(void*), const ADDTable& (*table)(), bool, bool,
                          ClassCasts casts = {});
};
// Takes the record out of the host's list when its library is unloaded.
class RuntimeClassRegistration {
 public:
  explicit RuntimeClassRegistration(ARuntimeClass* record) : m_record(record) {}
  ~RuntimeClassRegistration();

 private:
  ARuntimeClass* m_record;
};

struct NoBase {};  // the base of a class without a base record

namespace detail {
void* allocateObject(std::size_t size);
void freeObject(void* object);

template <class T>
constexpr bool isCreatable = std::is_default_constructible_v<T> && !std::is_abstract_v<T>;

// Null for a class that the engine cannot make.
template <class T>
void* createInstance() {
  static_assert(alignof(T) <= __STDCPP_DEFAULT_NEW_ALIGNMENT__);
  if constexpr (isCreatable<T>) {
    void* place = allocateObject(sizeof(T));
    try {
      return new (place) T;
    } catch (...) {
      freeObject(place);
      throw;
    }
  }
  return nullptr;
}
template <class T>
void destroyInstance(void* object) {
  if (!object) return;
  static_cast<T*>(object)->~T();
  freeObject(object);
}
template <class Base>
ARuntimeClass* baseRecord() {
  if constexpr (std::is_same_v<Base, NoBase>)
    return nullptr;
  else
    return Base::s_GetARunTimeClass();
}
template <class T, class Base>
ClassCasts castsOf() {
  ClassCasts casts;
  if constexpr (!std::is_same_v<Base, NoBase>)
    casts.toBase = [](void* object) -> void* { return static_cast<Base*>(static_cast<T*>(object)); };
  if constexpr (std::is_convertible_v<T*, AObject*>)
    casts.toAObject = [](void* object) -> AObject* { return static_cast<T*>(object); };
  return casts;
}
template <class T>
ARuntimeClass* fillRecord(ARuntimeClass& record, const char* name, const char* persistentName,
                          const ADDTable& (*table)()) {
  void* (*create)() = nullptr;
  void (*destroy)(void*) = nullptr;
  if constexpr (isCreatable<T>) {
    if (table) {
      create = &T::createObject;
      destroy = &T::destroyObject;
    }
  }
  ARuntimeClassMemberInit(record, name, sizeof(T), 0, create, &T::getBaseClass, destroy, table, false, false,
                          castsOf<T, typename T::RuntimeBase>());
  ARuntimeClassInit(record, false, name, persistentName, nullptr);
  return &record;
}
}  // namespace detail

// Stands first in the class body: RUNTIME_CLASS(StairsRun, StairsRunAndLanding) for what derives from AObject, and
// RUNTIME_RECORD(SegmentCurve, NoBase) for a plain value. The public part ends with "private:", like a class body
// begins.
#define RUNTIME_CLASS(Class, Base) RUNTIME_MEMBERS(Class, Base, override)
#define RUNTIME_RECORD(Class, Base) RUNTIME_MEMBERS(Class, Base, )
#define RUNTIME_MEMBERS(Class, Base, overriding)                                      \
 public:                                                                              \
  using RuntimeBase = Base;                                                           \
  using RuntimeSelf = Class;                                                          \
  static ARuntimeClass* s_GetARunTimeClass();                                         \
  static ARuntimeClass* getBaseClass() { return detail::baseRecord<Base>(); }         \
  static void* createObject() { return detail::createInstance<Class>(); }             \
  static void destroyObject(void* object) { detail::destroyInstance<Class>(object); } \
  [[maybe_unused]] static const char* hasPersistentName();                            \
  static const ADDTable& fieldTable();                                                \
  ARuntimeClass* getRuntimeClass_() const overriding { return s_GetARunTimeClass(); } \
                                                                                      \
 private:

// In the source file: the record of a class that is stored under another name than its own.
#define RUNTIME_CLASS_RECORD_AS(Class, persistentName, table)                                              \
  ARuntimeClass* Class::s_GetARunTimeClass() {                                                             \
    static constinit ARuntimeClass record;                                                                 \
    static ARuntimeClass* const filled = detail::fillRecord<Class>(record, #Class, persistentName, table); \
    return filled;                                                                                         \
  }                                                                                                        \
  const char* Class::hasPersistentName() { return persistentName; }                                        \
  static const RuntimeClassRegistration registrationOf##Class(Class::s_GetARunTimeClass());

// After the record of the few classes that carry the class-init flag.
#define RUNTIME_CLASS_INIT_FLAG(Class)                                                         \
  static const ARuntimeClassInit initFlagOf##Class(*Class::s_GetARunTimeClass(), true, #Class, \
                                                   Class::hasPersistentName(), nullptr);

// A record that serves class tests only; the engine makes no such object.
#define RUNTIME_CLASS_TEST_ONLY(Class) RUNTIME_CLASS_RECORD_AS(Class, nullptr, nullptr)

// A stored class with its version and its fields in the order of declaration:
// RUNTIME_CLASS_IMPL(Box, 1, makeADDEntry("m_height", &Self::m_height))
#define RUNTIME_CLASS_IMPL_AS(Class, persistentName, version, ...)       \
  RUNTIME_CLASS_RECORD_AS(Class, persistentName, &Class::fieldTable)     \
  const ADDTable& Class::fieldTable() {                                  \
    using Self [[maybe_unused]] = Class;                                 \
    static const ADDTable table(alignof(Class), version, {__VA_ARGS__}); \
    return table;                                                        \
  }
#define RUNTIME_CLASS_IMPL(Class, version, ...) \
  RUNTIME_CLASS_IMPL_AS(Class, nullptr, version __VA_OPT__(, ) __VA_ARGS__)
