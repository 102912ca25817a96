#pragma once
#include "Tarvek/Owner.h"
#include "Tarvek/RuntimeClass.h"

class ADumpContext;

// Root of all classes that are stored or asked for by their class.
class AObject {
 public:
  virtual ~AObject() = default;

  static ARuntimeClass* s_GetARunTimeClass();
  virtual ARuntimeClass* getRuntimeClass_() const { return s_GetARunTimeClass(); }
  bool isKindOf(const ARuntimeClass* record) const { return getRuntimeClass_()->isKindOf(record); }

  virtual void dump(ADumpContext&) const {}

  // Called after the stored fields were replaced as a whole (load, clone, rollback): drop caches here.
  virtual void fieldsReplaced() {}
};

// Second base of elements, application information and data objects.
class ReferenceableClass {
 public:
  virtual ~ReferenceableClass() = default;
};

// The object as T when its record says so, else null; null stays null.
template <class T>
T* as(AObject* object) {
  return object && object->isKindOf(T::s_GetARunTimeClass()) ? static_cast<T*>(object) : nullptr;
}
template <class T>
const T* as(const AObject* object) {
  return object && object->isKindOf(T::s_GetARunTimeClass()) ? static_cast<const T*>(object) : nullptr;
}
