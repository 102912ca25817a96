#pragma once
#include "TolvaneDB/Cell.h"

// Marks an element as member of a group element; the member knows its group by this cell alone.
class GroupMembership : public Cell {
  RUNTIME_CLASS(GroupMembership, Cell)
 public:
  GroupMembership() = default;
  explicit GroupMembership(ElementId groupId) : m_groupId(groupId) {}
  ElementId getGroupId() const { return m_groupId; }
  int getSortKey() const override { return 300; }
  // The member dies with the group element.
  virtual bool isTotalParent(const DeletionParentsArgs&) const { return true; }
  void addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                          ElementIdSet* weak) const override;
  // Of two groups of one element, that of the higher rank is the outer one.
  virtual int getRank() const { return 0; }
  virtual void addAppearanceParents(Arr<Atom>&) const {}
  // Whether a click picks the member itself, not its group.
  virtual bool allowComponentPickAsElement() const { return false; }
  virtual bool allowAtomToBeTouched(const Atom&) const { return true; }

 private:
  ElementId m_groupId;
};

// A member of a group with its index.
struct GroupMember {
  RUNTIME_RECORD(GroupMember, NoBase)
 public:
  ElementId id;
  int index = 0;
};

// The cell of a group element: member ids, each with an index from 1. Removing a member renumbers nothing, for the
// indexes sit in graphics and curve tags. These have room for three digits: so many are used once, then those that are
// free.
class GroupHelper : public Cell {
  RUNTIME_CLASS(GroupHelper, Cell)
 public:
  int getMemberIndex(ElementId id) const;           // -1
  ElementId getMemberIdFromIndex(int index) const;  // invalid
  bool isAMember(ElementId id, int = 0) const { return getMemberIndex(id) >= 0; }
  int getNumMembers() const { return m_members.count(); }
  void appendMemberIds(Arr<ElementId>& ids) const;  // ascending by index
  // Until the function answers false; whether it never did.
  bool forEachMember(const ElementIdPredicate& visit) const {
    return std::ranges::all_of(m_members, visit, &GroupMember::id);
  }

  // Enters each new id and attaches the membership to it; false when one is missing.
  bool addMembers(ADocument* document, const ElementIdSet& ids);
  // Whether each id was removed.
  crs::Map<ElementId, bool> removeMembers(ADocument* document, const ElementIdSet& ids);
  Err makeConsistent(ADocument* document);             // drops ids of deleted elements
  void dropMembers(const ElementIdPredicate& isGone);  // from the list alone

  virtual Owner<GroupMembership> createMembership(ElementId groupId) const;
  virtual void onMembersAddition(ADocument*, const ElementIdSet&) {}
  virtual void onMembersRemoval(ADocument*, const ElementIdSet&) {}

  // -- How commands treat the group
  enum class MoveType { Any = 0, ByUser = 1 };
  // Whether the members move when the group is moved, and whether this one does.
  virtual bool processMembersForMove(MoveType) const { return false; }
  virtual bool processMemberForMove(ElementId) const { return true; }
  virtual bool ungroupMemberCopy() const { return true; }
  virtual bool excludeGroupDuringExpansion() const { return true; }
  virtual bool useMembersForBBoxCalculationInUI() const { return false; }
  virtual bool allowExpandToMembersInTagAll() const { return false; }

 private:
  static constexpr int maxSingleIndex = 999;
  void append(ElementId id);

  Arr<GroupMember> m_members;  // ascending by index
  int m_nextIndex = 1;
};
