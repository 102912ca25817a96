/*
 * Checks how elements are copied within a document when they belong to a group. The member's cell,
 * asked to update because its group is not part of the copy, hands over the group's id as extra
 * data, and the paste helper later writes that id into the copy. The Group struct sets up one
 * group with one member and keeps the map from old to new ids that copying fills. The tests copy
 * the member or the whole group and look at that map, the memberships and the number of elements.
 */
#include "TolvaneDB/CopyElements.h"

#include <gtest/gtest.h>

#include "Tarvek/ADDTable.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Element.h"
#include "TolvaneDB/GroupHelper.h"
#include "TolvaneDB/PasteHelper.h"
#include "TolvaneDB/Transaction.h"

namespace {

// Joins a group; a copy that loses its group hands over the group's id and finds it again.
class Member : public Element {
  RUNTIME_CLASS(Member, Element)
 public:
  using Element::Element;
  bool isCopyable = true;
  // Set by the paste helper alone, so an invalid id means that no group was lost.
  ElementId formerGroup;
  PasteHelper* getPasteHelper() override;
};
struct IdOfGroup : AObject {
  explicit IdOfGroup(ElementId id) : id(id) {}
  ElementId id;
};
class MemberCell : public GroupMembership {
  RUNTIME_CLASS(MemberCell, GroupMembership)
 public:
  using GroupMembership::GroupMembership;
  MemberCell() = default;
  void updateForDeletion(UpdateForDeletionArgs* args, const ElementIdPredicate& isLost, ADocument*) override {
    const Element* group = getElement_()->getOtherElement(getGroupId());  // a loose copy sees the document
    // Hands over data just when there are args to take it, the group can still be found and it is
    // among the lost elements.
    if (args && group && isLost(group->getId())) args->acquireExtraData(makeOwner<IdOfGroup>(getGroupId()));
  }
};
class MemberPasteHelper : public PasteHelper {
 public:
  using PasteHelper::PasteHelper;
  bool canCopyInternal(const PickPredicate&, ResourceId*, CanCopyArgs*) const override { return member().isCopyable; }
  Err updateAfterPasteInto(ADocument*, const ElementIdSet&, const ElementIdSet&,
                           const UpdateAfterPasteArgs& args) override {
    // The data is looked up by the id of the copy. A copy whose group came along has none and
    // keeps formerGroup invalid.
    if (const AObject* data = args.getExtraData(member().getId()))
      member().formerGroup = static_cast<const IdOfGroup*>(data)->id;
    return ErrCode::ok;
  }

 private:
  // Unchecked as well: this helper is created just by Member::getPasteHelper.
  Member& member() const { return static_cast<Member&>(*getElement()); }
};
PasteHelper* Member::getPasteHelper() { return keepHelper<MemberPasteHelper>(); }
RUNTIME_CLASS_IMPL(Member, 1, makeADDEntry("isCopyable", &Self::isCopyable))
RUNTIME_CLASS_IMPL(MemberCell, 1)

class MemberGroup : public GroupHelper {
  RUNTIME_CLASS(MemberGroup, GroupHelper)
 public:
  // Gives members a MemberCell instead of a plain membership, so that its updateForDeletion gets
  // called.
  Owner<GroupMembership> createMembership(ElementId id) const override { return makeOwner<MemberCell>(id); }
};
RUNTIME_CLASS_IMPL(MemberGroup, 1)

struct Group {
  ADocument document;
  // Must stay between document and the elements: members are initialized in this order, and the
  // elements are added without a transaction.
  const UnrecordedWrites setUp{document};
  ElementId group = document.addElement(makeOwner<Member>(&document));
  ElementId member = document.addElement(makeOwner<Member>(&document));
  crs::Map<ElementId, ElementId> newIds;
  Group() {
    document.getElement(group)->addCell(makeOwner<MemberGroup>());
    document.getElement(group)->getGroupHelperForWrite()->addMembers(&document, {member});
  }
  Err copy(ElementId id) { return copyElementsInPlace(&document, {id}, newIds); }
  // Needs a successful copy() that included id; otherwise there is no element to refer to.
  Member& copyOf(ElementId id) { return *document.get<Member>(newIds[id]); }
};

TEST(Copying, AMemberWithoutItsGroupRemembersIt) {
  Group g;
  ASSERT_EQ(g.copy(g.member), ErrCode::ok);
  EXPECT_EQ(g.copyOf(g.member).formerGroup, g.group);
  // The copy must drop its membership, and the original group must not gain a member.
  EXPECT_FALSE(g.copyOf(g.member).getCell<MemberCell>());
  EXPECT_EQ(g.document.getElement(g.group)->getGroupHelper()->getNumMembers(), 1);
}

TEST(Copying, AGroupTakesItsMembersAlong) {
  Group g;
  ASSERT_EQ(g.copy(g.group), ErrCode::ok);
  // The copied member has to point to the copied group, not to the original.
  EXPECT_EQ(g.copyOf(g.member).getCell<MemberCell>()->getGroupId(), g.newIds[g.group]);
  EXPECT_TRUE(g.copyOf(g.group).getGroupHelper()->isAMember(g.newIds[g.member]));
  EXPECT_EQ(g.copyOf(g.member).formerGroup, invalidElementId);
}

TEST(Groups, UseFreeIndexesOnceThreeDigitsAreUsedUp) {
  Group g;
  GroupHelper& group = *g.document.getElement(g.group)->getGroupHelperForWrite();
  const ElementId other = g.document.addElement(makeOwner<Member>(&g.document));
  // 1500 rounds with indexes below 1000 force some to be used again. None may be the one that
  // g.member still holds, which is why the lookup has to lead back to other.
  for (int time = 0; time < 1500; ++time) {
    group.addMembers(&g.document, {other});
    ASSERT_EQ(group.getMemberIdFromIndex(group.getMemberIndex(other)), other);
    ASSERT_LT(group.getMemberIndex(other), 1000);
    group.removeMembers(&g.document, {other});
  }
  EXPECT_EQ(group.getMemberIndex(g.member), 1);
}

TEST(Copying, ACopyOfWhatWaitsForItsDeletionGoesToo) {
  Group g;
  // The member is still there when the group is copied; its deletion waits for regenerate(), which
  // must take the copy too.
  g.document.deleteElementDeferred(g.member);
  ASSERT_EQ(g.copy(g.group), ErrCode::ok);
  g.document.regenerate();
  EXPECT_EQ(g.document.getElement(g.newIds[g.member]), nullptr);
}

TEST(Copying, OneRefusalStopsAll) {
  Group g;
  // The group itself can be copied; the refusal comes from the member that goes along.
  g.document.get<Member>(g.member)->isCopyable = false;
  EXPECT_NE(g.copy(g.group), ErrCode::ok);
  EXPECT_EQ(g.document.elements().size(), 2u);
}

TEST(Copying, LeavesTransientElementsBehind) {
  Group g;
  auto passing = makeOwner<Member>(&g.document);
  passing->setOwnerElemId(g.group);
  // Has to be set before addElement, which takes over the element.
  passing->setTransientBeforeAddingToDocument();
  const ElementId id = g.document.addElement(std::move(passing));
  ASSERT_EQ(g.copy(g.group), ErrCode::ok);
  EXPECT_FALSE(g.newIds.contains(id));
}

}  // namespace
