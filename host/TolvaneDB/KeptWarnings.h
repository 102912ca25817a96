#pragma once
#include <optional>
#include <set>

#include "TolvaneDB/PostedWarning.h"

// Warnings in the order of class name and internalCompare. Equal ones, of the same class and without a difference
// there, are one record.
class KeptWarnings {
  RUNTIME_RECORD(KeptWarnings, NoBase)
 public:
  bool contains(const PostedWarning& warning) const;
  void keep(const PostedWarning& warning);  // a copy, also beside an equal one
  void withdraw(const PostedWarning& warning);

  std::set<const PostedWarning*> findNaming(const std::set<ElementId>& elements) const;
  // Positions of the warnings that died with a deleted element or are no longer valid, ascending. Asks those that name
  // one of the changed or deleted elements, and those that were never asked.
  Arr<int> findOutdated(const std::set<ElementId>& changed, const ControlledConstDocAccess& access) const;
  void removeAt(const Arr<int>& positions);
  void forgetIndex() { m_index.reset(); }  // after the warnings were replaced

  const OwnerArr<PostedWarning>& getAll() const { return m_warnings; }

 private:
  // Position of the first warning that is not before the given one.
  std::size_t lowerBound(const PostedWarning& warning) const;
  void erase(std::size_t position);

  struct Index {
    std::set<std::pair<ElementId, const PostedWarning*>> byElement;
    std::set<const PostedWarning*> unasked;

    void add(const PostedWarning& warning);
    void remove(const PostedWarning& warning);
  };

  Index& getIndex() const;

  OwnerArr<PostedWarning> m_warnings;
  mutable std::optional<Index> m_index;  // made at the first search
};
