#pragma once
#include "TolvaneDB/Element.h"

class StairsElement;

// A stairs that repeats itself on the connected levels. None can be made so far.
class MultistoryStairs : public Element {
 public:
  static MultistoryStairs* create(ADocument* /*document*/, ElementId /*standardStairs*/, bool, double) {
    return nullptr;
  }
  Err alignStairsToLevels(const ElementIdSet& /*levels*/, bool /*alignWithFirstRiser*/) { return ErrCode::ok; }
};

namespace MultistoryStairsUtils {

// Moves the ends of a member to its height. They stay as they are so far.
inline void adjustStairsOffset2MeetStairsHeight(ADocument*, StairsElement*, bool, double) {}

}  // namespace MultistoryStairsUtils
