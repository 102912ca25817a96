#pragma once
#include "Tarvek/Arr.h"
#include "frame/Warn.h"

// Walks the items of an array in the order that an array of indexes gives. Both may come from a file: an index without
// an item counts as no item. T is const for reading only.
template <class T>
class SortedArrayIteratorOf {
  using Items = std::conditional_t<std::is_const_v<T>, const Arr<std::remove_const_t<T>>, Arr<T>>;

 public:
  SortedArrayIteratorOf(Items* items, const Arr<int>* sorted, int position = 0)
      : m_items(items), m_sorted(sorted), m_position(position) {
    if (!items || !sorted)
      warn("Nothing to iterate.");
    else if (items->size() != sorted->size())
      warn("Bad sorted indexes provided.");
  }
  // For reading only.
  operator SortedArrayIteratorOf<const T>() const requires(!std::is_const_v<T>) {
    return {m_items, m_sorted, m_position};
  }

  int position() const { return m_position; }
  bool isDone() const { return !m_items || !m_sorted || !m_sorted->isValidIndex(m_position); }
  SortedArrayIteratorOf& operator++() { return ++m_position, *this; }
  SortedArrayIteratorOf& operator--() { return --m_position, *this; }

  // The current item's index in the array; -1 when done or without an item.
  int getIndex() const {
    if (isDone()) return warnAnd("An iterator is read without a test whether it is done.", -1, 10);
    const int index = (*m_sorted)[static_cast<std::size_t>(m_position)];
    return m_items->isValidIndex(index) ? index : -1;
  }
  // The current item, or null.
  T* get() const {
    const int index = isDone() ? -1 : getIndex();
    return index < 0 ? nullptr : &(*m_items)[static_cast<std::size_t>(index)];
  }

  // Iterators over different arrays count as equal, with a debug warning.
  bool operator==(const SortedArrayIteratorOf& other) const {
    if (m_items != other.m_items || m_sorted != other.m_sorted)
      return warnAnd("Trying to compare with iterator of other candidates.", true);
    return m_position == other.m_position;
  }

 private:
  Items* m_items;
  const Arr<int>* m_sorted;
  int m_position;
};

template <class T>
using SortedArrayIterator = SortedArrayIteratorOf<T>;
template <class T>
using SortedArrayConstIterator = SortedArrayIteratorOf<const T>;
