#pragma once
#include <memory>
#include <type_traits>
#include <utility>

// Throws DualOwnership: an owner was handed the object that it already owns.
[[noreturn]] void throwDualOwnership();

// The single owner of an object. A const owner gives read access only.
template <class T>
class Owner {
 public:
  Owner() = default;
  Owner(std::nullptr_t) {}
  ~Owner() { destroy(); }
  explicit Owner(T* object) : m_object(object) {}
  template <class U, class = std::enable_if_t<std::is_convertible_v<U*, T*>>>
  Owner(Owner<U>&& other) noexcept : m_object(other.relinquish()) {}
  Owner(Owner&& other) noexcept : m_object(other.relinquish()) {}
  Owner& operator=(Owner&& other) noexcept {
    reset(other.relinquish());
    return *this;
  }
  Owner& operator=(std::nullptr_t) {
    reset(nullptr);
    return *this;
  }

  // Destroys the object that it holds and takes the new one over.
  void acquire(T* object) {
    if (object && object == m_object) throwDualOwnership();
    reset(object);
  }
  void acquire(Owner other) { reset(other.relinquish()); }
  T* relinquish() { return std::exchange(m_object, nullptr); }

  T* get() { return m_object; }
  const T* get() const { return m_object; }
  T* operator->() { return m_object; }
  const T* operator->() const { return m_object; }
  T& operator*() { return *m_object; }
  const T& operator*() const { return *m_object; }
  explicit operator bool() const { return m_object != nullptr; }
  bool operator==(std::nullptr_t) const { return m_object == nullptr; }

 private:
  void reset(T* object) {
    destroy();
    m_object = object;
  }
  // Written out, so that an owner of a forward-declared class can be named in headers.
  void destroy() {
    static_assert(sizeof(T) > 0);  // include the header of the class that is owned
    delete m_object;
  }

  T* m_object = nullptr;
};

template <class T, class... Args>
Owner<T> makeOwner(Args&&... args) {
  return Owner<T>(new T(std::forward<Args>(args)...));
}
