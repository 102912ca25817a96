#pragma once
#include "TolvaneDB/Element.h"
#include "frame/NotBuiltYet.h"

class StairsElement;

// A stairs that repeats itself on the connected levels.
class MultistoryStairs : public Element {
  RUNTIME_CLASS(MultistoryStairs, Element)
 public:
  const StairsElement* getStairsOnLevel(ElementId /*level*/) const {
    notBuiltYet("getStairsOnLevel");
    return nullptr;
  }
  const StairsElement* findStairsOnLevel(ElementId level) const { return getStairsOnLevel(level); }
  ElementId getStandardStairsId() const {
    notBuiltYet("getStandardStairsId");
    return invalidElementId;
  }
  ElementIdSet getAllStairsIds() const {
    notBuiltYet("getAllStairsIds");
    return {};
  }
  Err attachStairs(ADocument*, ElementId /*stairsId*/) { return notBuiltYet("attachStairs"); }
  ElementIdSet& getExcludedBaseLevelIdsForWrite() {
    notBuiltYet("getExcludedBaseLevelIdsForWrite");
    return m_excludedBaseLevelIds;
  }
  ElementIdSet getAllConnectedLevels() const {
    notBuiltYet("getAllConnectedLevels");
    return {};
  }
  ElementIdSet getExcludedBaseLevelIds() const {
    notBuiltYet("getExcludedBaseLevelIds");
    return {};
  }
  ElementIdSet getStairsPlacementLevels(const StairsElement* /*member*/) const {
    notBuiltYet("getStairsPlacementLevels");
    return {};
  }
  static MultistoryStairs* create(ADocument* /*document*/, ElementId /*standardStairs*/, bool, double) {
    notBuiltYet("MultistoryStairs::create");
    return nullptr;
  }
  Err alignStairsToLevels(const ElementIdSet& /*levels*/, bool /*alignWithFirstRiser*/) {
    return notBuiltYet("alignStairsToLevels");
  }

 private:
  ElementIdSet m_excludedBaseLevelIds;
};

namespace MultistoryStairsUtils {

// Moves the ends of a member to its height.
inline void adjustStairsOffset2MeetStairsHeight(ADocument*, StairsElement*, bool, double) {
  notBuiltYet("adjustStairsOffset2MeetStairsHeight");
}

}  // namespace MultistoryStairsUtils
