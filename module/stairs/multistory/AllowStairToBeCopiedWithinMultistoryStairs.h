#pragma once
#include "Tarvek/Set.h"

// While it lives, that member of a multistory stairs may be copied by itself, instances and all.
class AllowStairToBeCopiedWithinMultistoryStairs {
 public:
  explicit AllowStairToBeCopiedWithinMultistoryStairs(ElementId stairsId) : m_stairsId(stairsId) {
    s_stairsEnableToBeCopied.insert(stairsId);
  }
  ~AllowStairToBeCopiedWithinMultistoryStairs() { s_stairsEnableToBeCopied.erase(m_stairsId); }
  AllowStairToBeCopiedWithinMultistoryStairs(const AllowStairToBeCopiedWithinMultistoryStairs&) = delete;

  static bool isStairEnableToBeCopied(ElementId stairsId) { return s_stairsEnableToBeCopied.contains(stairsId); }

 private:
  inline static ElementIdSet s_stairsEnableToBeCopied;
  ElementId m_stairsId;
};
