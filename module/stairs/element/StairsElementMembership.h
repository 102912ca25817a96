#pragma once
#include "TolvaneDB/GroupHelper.h"

// Marks a run, landing, support or drawing aid as part of a stairs. It dies with the stairs.
class StairsElementMembership : public GroupMembership {
  RUNTIME_CLASS(StairsElementMembership, GroupMembership)
 public:
  using GroupMembership::GroupMembership;
  static ARuntimeClass* getUniqueCellClassStatic() { return s_GetARunTimeClass(); }
  int getRank() const override { return 19; }
  bool allowComponentPickAsElement() const override { return true; }
  void addAppearanceParents(Arr<Atom>& atoms) const override {
    if (getGroupId().isValid()) atoms.append(Atom(AtomKind::appearance, getGroupId()));
  }
  // The output is written only when the element is a member.
  static bool isAMember(const Element* element, ElementId* stairsId = nullptr);
};
