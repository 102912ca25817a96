#pragma once
#include "TolvaneDB/PostedWarning.h"

// Warnings in the order of class name and internalCompare. Equal ones, of the same class and without a difference
// there, are one record.
class KeptWarnings {
  RUNTIME_CLASS(KeptWarnings, NoBase)
 public:
  bool contains(const PostedWarning& warning) const;
  void keep(const PostedWarning& warning);  // a copy, also beside an equal one
  void withdraw(const PostedWarning& warning);

  // Positions of the warnings that died with a deleted element or are no longer valid, ascending.
  Arr<int> findOutdated(const ElementIdSet& deleted, const ControlledConstDocAccess& access) const;
  void removeAt(const Arr<int>& positions);

  const OwnerArr<PostedWarning>& getAll() const { return m_warnings; }

 private:
  // Position of the first warning that is not before the given one.
  std::size_t lowerBound(const PostedWarning& warning) const;

  OwnerArr<PostedWarning> m_warnings;
};
