#pragma once
#include <cstddef>
#include <type_traits>
#include <vector>

#include "Tarvek/Owner.h"

// Reports a broken invariant: prints the place and throws AssertionFailure.
[[noreturn]] void fatalAssert(int line, const char* file);

// A growable array whose index is always checked.
template <class T>
class Arr : public std::vector<T> {
  using Base = std::vector<T>;

 public:
  using Base::Base;
  using typename Base::const_reference;
  using typename Base::reference;

  // Arrays of owners can be moved only.
  Arr() = default;
  Arr(const Arr&) requires std::is_copy_constructible_v<T>
  = default;
  Arr(Arr&&) noexcept = default;
  Arr& operator=(const Arr&) requires std::is_copy_constructible_v<T>
  = default;
  Arr& operator=(Arr&&) noexcept = default;

  reference operator[](std::size_t i) {
    check(i);
    return Base::operator[](i);
  }
  const_reference operator[](std::size_t i) const {
    check(i);
    return Base::operator[](i);
  }

  int count() const { return static_cast<int>(Base::size()); }
  bool isValidIndex(std::int64_t i) const { return i >= 0 && i < static_cast<std::int64_t>(Base::size()); }

  void append(T value) { Base::push_back(std::move(value)); }
  void insertAt(std::size_t i, T value) {
    if (i > Base::size()) fatalAssert(__LINE__, "Arr");
    Base::insert(Base::begin() + static_cast<std::ptrdiff_t>(i), std::move(value));
  }
  void removeAt(std::size_t i) {
    check(i);
    Base::erase(Base::begin() + static_cast<std::ptrdiff_t>(i));
  }

 private:
  void check(std::size_t i) const {
    if (i >= Base::size()) fatalAssert(__LINE__, "Arr");
  }
};

// Slots may be empty and keep their index.
template <class T>
using OwnerArr = Arr<Owner<T>>;

// At most N entries.
template <class T, std::size_t N>
class BoundedArr : public Arr<T> {
 public:
  static constexpr std::size_t maxCount = N;
  void append(T value) {
    if (this->size() >= N) fatalAssert(__LINE__, "BoundedArr");
    Arr<T>::append(std::move(value));
  }
};
