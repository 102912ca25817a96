#pragma once
#include "TolvaneDB/GroupHelper.h"

// Marks a run, landing, support or drawing aid as part of a stairs. It dies with the stairs.
class StairsElementMembership : public GroupMembership {
  RUNTIME_CLASS(StairsElementMembership, GroupMembership)
 public:
  using GroupMembership::GroupMembership;
  // The output is written only when the element is a member.
  static bool isAMember(const Element* element, ElementId* stairsId = nullptr);
};
