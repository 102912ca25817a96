#pragma once
#include "Tarvek/Set.h"

// While it lives, a member of a multistory stairs may be copied by itself, whatever its instances.
class AllowStairToBeCopiedWithinMultistoryStairs {
 public:
  explicit AllowStairToBeCopiedWithinMultistoryStairs(ElementId stairsId)
      : m_added(s_stairsEnableToBeCopied.insert(stairsId).second ? stairsId : invalidElementId) {}
  ~AllowStairToBeCopiedWithinMultistoryStairs() { s_stairsEnableToBeCopied.erase(m_added); }
  AllowStairToBeCopiedWithinMultistoryStairs(const AllowStairToBeCopiedWithinMultistoryStairs&) = delete;

  static bool isStairEnableToBeCopied(ElementId stairsId) { return s_stairsEnableToBeCopied.contains(stairsId); }

 private:
  inline static ElementIdSet s_stairsEnableToBeCopied;
  ElementId m_added;
};
