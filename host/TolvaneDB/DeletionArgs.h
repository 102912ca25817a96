#pragma once
#include "Tarvek/ElementId.h"

// Why elements are asked what they depend on.
class DeletionParentsArgs {
 public:
  explicit DeletionParentsArgs(bool forCopy = false) : m_forCopy(forCopy) {}
  // True when copying into another document: levels, materials and types then count as strong parents.
  bool getForCopy() const { return m_forCopy; }

 private:
  bool m_forCopy;
};
