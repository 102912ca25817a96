#pragma once
#include <algorithm>
#include <functional>
#include <initializer_list>
#include <map>
#include <utility>
#include <vector>

#include "Tarvek/ElementId.h"

namespace crs {

// An ordered set with access by position. Of equivalent items the first one stays.
template <class T, class Less = std::less<T>>
class Set {
 public:
  using value_type = T;
  using const_iterator = typename std::vector<T>::const_iterator;

  Set() = default;
  Set(std::initializer_list<T> items) {
    for (const T& item : items) insert(item);
  }

  // Position of the item or of the equivalent one that was there, and whether it was inserted.
  std::pair<int, bool> insert(T item) {
    const auto at = m_items.begin() + lowerBound(item);
    const int position = static_cast<int>(at - m_items.begin());
    if (at != m_items.end() && !m_less(item, *at)) return {position, false};
    m_items.insert(at, std::move(item));
    return {position, true};
  }
  bool erase(const T& item) {
    const int position = find(item);
    if (position < 0) return false;
    m_items.erase(m_items.begin() + position);
    return true;
  }
  void removeAt(int position) { m_items.erase(m_items.begin() + position); }
  void clear() { m_items.clear(); }

  // Calls the function with every item, which it may change and then answers true. After a change the items are
  // inserted again in their old order. Answers whether anything changed and whether equivalent items were lost.
  template <class Change>
  std::pair<bool, bool> changeItems(const Change& change) {
    bool changed = false;
    for (T& item : m_items) changed |= change(item);
    if (!changed) return {false, false};
    std::vector<T> items;
    items.swap(m_items);
    for (T& item : items) insert(std::move(item));
    return {true, m_items.size() < items.size()};
  }

  // Position, or -1.
  int find(const T& item) const {
    const auto at = m_items.begin() + lowerBound(item);
    return at != m_items.end() && !m_less(item, *at) ? static_cast<int>(at - m_items.begin()) : -1;
  }
  bool contains(const T& item) const { return find(item) >= 0; }
  int count() const { return static_cast<int>(m_items.size()); }
  std::size_t size() const { return m_items.size(); }
  bool empty() const { return m_items.empty(); }
  const T& operator[](int position) const { return m_items.at(static_cast<std::size_t>(position)); }
  const_iterator begin() const { return m_items.begin(); }
  const_iterator end() const { return m_items.end(); }
  bool operator==(const Set& other) const { return m_items == other.m_items; }

 private:
  // With a caller's own order the items are walked from the front: such an order need not be strict over all items,
  // and a binary search would lose some.
  std::ptrdiff_t lowerBound(const T& item) const {
    const auto isLess = [&](const T& other) { return m_less(other, item); };
    const auto at = std::is_same_v<Less, std::less<T>> ? std::partition_point(m_items.begin(), m_items.end(), isLess)
                                                       : std::find_if_not(m_items.begin(), m_items.end(), isLess);
    return at - m_items.begin();
  }

  std::vector<T> m_items;
  [[no_unique_address]] Less m_less;
};

// An ordered map. Read with find or lookup: operator[] creates the entry.
template <class K, class V>
class Map : public std::map<K, V> {
 public:
  using std::map<K, V>::map;
  const V* lookup(const K& key) const {
    const auto at = this->find(key);
    return at == this->end() ? nullptr : &at->second;
  }
};

}  // namespace crs

using ElementIdSet = crs::Set<ElementId>;
