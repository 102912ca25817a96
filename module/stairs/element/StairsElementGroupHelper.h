#pragma once
#include "TolvaneDB/GroupHelper.h"

// The cell of every stairs that holds its components. Drawing aids made for a stairs are members without being
// components.
class StairsElementGroupHelper : public GroupHelper {
  RUNTIME_CLASS(StairsElementGroupHelper, GroupHelper)
 public:
  const ElementIdSet& getRunsAndLandings() const { return m_runAndLandings; }
  const ElementIdSet& getSupports() const { return m_supports; }
  bool holdsComponentsOnly() const;  // a damaged document may have put others there

  bool ungroupMemberCopy() const override { return false; }
  bool excludeGroupDuringExpansion() const override { return false; }
  Owner<GroupMembership> createMembership(ElementId groupId) const override;
  void onMembersAddition(ADocument* document, const ElementIdSet& ids) override;
  void onMembersRemoval(ADocument* document, const ElementIdSet& ids) override;
  void addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                          ElementIdSet* weak) const override;
  void updateForDeletion(UpdateForDeletionArgs* args, const ElementIdPredicate& isDeleted,
                         ADocument* document) override;

 private:
  ElementIdSet* setFor(const Element* member);  // null for what is no component

  ElementIdSet m_runAndLandings, m_supports;
};
