#pragma once
#include <algorithm>
#include <numeric>
#include <vector>

// Numbers from 0 that fall into groups as they are united. A group is known by its lowest number.
class UnionFind {
 public:
  explicit UnionFind(std::size_t count) : m_lower(count) { std::iota(m_lower.begin(), m_lower.end(), 0); }
  std::size_t firstOf(std::size_t i) {
    while (m_lower[i] != i) i = m_lower[i] = m_lower[m_lower[i]];
    return i;
  }
  void unite(std::size_t i, std::size_t j) {
    const auto [low, high] = std::minmax({firstOf(i), firstOf(j)});
    m_lower[high] = low;
  }

 private:
  std::vector<std::size_t> m_lower;
};
