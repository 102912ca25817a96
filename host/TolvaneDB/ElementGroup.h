#pragma once
#include "TolvaneDB/ElementType.h"

// Elements that the user has grouped; they die with the group and are copied with it. Here a group is its own type and
// stands in the building once or not at all, so no change of a member has to reach other instances.
// The group is being edited while `getIsEdited` says so.
class ElementGroup : public ElementType {
  RUNTIME_CLASS(ElementGroup, ElementType)
 public:
  ElementGroup() = default;
  ElementGroup(const ControlledDocAccess& access, bool isPlaced);
  // Throws when an element is missing or in a group already.
  static ElementGroup* create(ADocument* document, const ElementIdSet& memberIds, bool isPlaced = true);

  // The members of an unplaced group are in no view, and stand on levels that are members too.
  bool isPlaced() const { return m_isPlaced; }
  static bool areAllPlaced(const ADocument& document);

 private:
  bool m_isPlaced = true;
};

// What modules ask about groups.
class DLLAccess_ElementGroupDB {
 public:
  static const DLLAccess_ElementGroupDB& getInstance();
  bool isGroupType(const Element& element) const;
  // With the flag, a group that is being edited does not count.
  bool isHeldByGroup(const Element& element, bool unlessEdited) const;
};
