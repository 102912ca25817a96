#pragma once
#include "TolvaneDB/GroupHelper.h"

// Marks an element as part of a multistory stairs. It dies with it.
class MultistoryStairsMembership : public GroupMembership {
  RUNTIME_CLASS(MultistoryStairsMembership, GroupMembership)
 public:
  using GroupMembership::GroupMembership;
  // The output is written only when the element is a member.
  static bool isAMember(const Element* element, ElementId* multistoryStairsId = nullptr);
  // What goes wrong is a debug warning; a refusal by the group has the given text.
  static void addMember(const Element& element, ElementId multistoryStairsId, const char* refusal);

  int getRank() const override { return 21; }
  bool allowComponentPickAsElement() const override { return true; }
  void addAppearanceParents(Arr<Atom>& atoms) const override;
  bool allowAtomToBeTouched(const Atom& atom) const override;
};
