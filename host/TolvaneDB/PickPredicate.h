#pragma once
#include "Tarvek/Set.h"

// The elements that are picked together. The default accepts nothing.
class PickPredicate {
 public:
  PickPredicate() = default;
  explicit PickPredicate(ElementIdSet ids) : m_ids(std::move(ids)) {}
  bool isPicked(ElementId id) const { return m_ids.contains(id); }

 private:
  ElementIdSet m_ids;
};
using MovePickPredicate = PickPredicate;
