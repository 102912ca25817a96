#pragma once
#include "Tarvek/Owner.h"

// The single owner of an object whose copy owns a copy of it, so that records with owned members copy as plain values.
template <class T>
class CopyingOwner : public Owner<T> {
 public:
  using Owner<T>::Owner;
  CopyingOwner() = default;
  CopyingOwner(Owner<T>&& other) noexcept : Owner<T>(std::move(other)) {}
  CopyingOwner(CopyingOwner&&) noexcept = default;
  CopyingOwner(const CopyingOwner& other) : Owner<T>(copyOf(other.get())) {}
  CopyingOwner& operator=(CopyingOwner&&) noexcept = default;
  CopyingOwner& operator=(const CopyingOwner& other) {
    if (this != &other) Owner<T>::operator=(copyOf(other.get()));
    return *this;
  }
  template <class U>
  CopyingOwner& operator=(Owner<U>&& other) {
    Owner<T>::operator=(Owner<T>(std::move(other)));
    return *this;
  }
  CopyingOwner& operator=(std::nullptr_t) {
    Owner<T>::operator=(nullptr);
    return *this;
  }

  // Null for null.
  static Owner<T> copyOf(const T* object) {
    if (!object) return {};
    if constexpr (requires { object->copy(); })
      return Owner<T>(static_cast<T*>(object->copy().relinquish()));
    else
      return Owner<T>(new T(*object));
  }
};

namespace detail {
template <class T>
struct FieldTraits;
// Stored like any owner.
template <class T>
struct FieldTraits<CopyingOwner<T>> : FieldTraits<Owner<T>> {
  static void assign(CopyingOwner<T>& to, const CopyingOwner<T>& from) { to = from; }
};
}  // namespace detail
