// How the host's commands treat a multistory stairs: as a group, between levels, and under the pointer.
#include "Tarvek/ADDTable.h"
#include "TolvaneDB/HeightHelper.h"
#include "TolvaneDB/NamingHelper.h"
#include "stairs/multistory/MultistoryStairs.h"
#include "stairs/multistory/MultistoryStairsMembership.h"
#include "stairs/multistory/Storeys.h"

class MultistoryStairsGroupHelper : public GroupHelper {
  RUNTIME_CLASS(MultistoryStairsGroupHelper, GroupHelper)
 public:
  Owner<GroupMembership> createMembership(ElementId groupId) const override {
    return makeOwner<MultistoryStairsMembership>(groupId);
  }
  bool processMembersForMove(MoveType type) const override {
    return type != MoveType::ByUser || !getElement_()->isLocked();
  }
  // A stairs moves its components itself.
  bool processMemberForMove(ElementId member) const override {
    return static_cast<const MultistoryStairs*>(getElement_())->getAllStairsIds().contains(member);
  }
  bool useMembersForBBoxCalculationInUI() const override { return true; }
  bool allowExpandToMembersInTagAll() const override { return true; }
};
RUNTIME_CLASS_IMPL(MultistoryStairsGroupHelper, 1)

GroupHelper* MultistoryStairs::getOrCreateGroupHelper() {
  if (!getGroupHelper()) addCell(makeOwner<MultistoryStairsGroupHelper>());
  return getGroupHelperForWrite();
}

namespace {

// Slot 0 is the reference level; the excluded levels follow from the lowest up.
class MultistoryStairsHeightHelper : public HeightHelper {
 public:
  using HeightHelper::HeightHelper;
  HeightParamInfo getHeightParamInfo() const override { return {}; }
  int getInstanceLevelCount() const override { return 1 + multistory().getExcludedBaseLevelIds().count(); }

  ElementId getInstanceLevelId(int slot) const override {
    if (slot == 0) return multistory().getRefLevelId();
    if (slot < 0 || slot >= getInstanceLevelCount() || !multistory().getDocument()) return invalidElementId;
    return Storeys::sorted(*multistory().getDocument(), multistory().getExcludedBaseLevelIds())[slot - 1];
  }

  void setInstanceLevelId(ADocument*, int slot, ElementId level) override {
    if (slot == 0) return multistory().setRefLevelId(level);
    const ElementId old = getInstanceLevelId(slot);
    if (!old.isValid() || old == level) return;
    ElementIdSet& excluded = multistory().getExcludedBaseLevelIdsForWrite();
    excluded.erase(old);
    excluded.insert(level);
  }

 private:
  MultistoryStairs& multistory() const { return static_cast<MultistoryStairs&>(*getElement()); }
};

class MultistoryStairsNamingHelper : public NamingHelper {
 public:
  explicit MultistoryStairsNamingHelper(const Element& element) : m_element(element) {}
  bool isNameUnique(const AString&) const override { return true; }
  AString getNameForPick_(const Pick& pick) const override {
    AString name = NamingHelper::getNameForPick_(pick);
    if (m_element.isElemPick(pick)) name.loadString({"IDS_TAB_TO_SELECT_STAIRS", 57316});
    return name;
  }

 private:
  const Element& m_element;
};

const HelperImpl::HelperFactory<MultistoryStairsHeightHelper, HeightHelper::FactorySlot> multistoryHeights(
    MultistoryStairs::s_GetARunTimeClass());
const HelperImpl::HelperFactory<MultistoryStairsNamingHelper, NamingHelper::FactorySlot> multistoryNames(
    MultistoryStairs::s_GetARunTimeClass());

}  // namespace
