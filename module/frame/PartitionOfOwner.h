#pragma once
#include "TolvaneDB/Element.h"
#include "TolvaneDB/PartitionHelper.h"

// Lets an element lie in the partition of the one that it belongs to, of which its class knows the id. For a symbol the
// host has the last word, as for all types.
template <class T, auto getOwnerId, bool isSymbol = false>
class PartitionOfOwner : public PartitionHelper {
 public:
  using PartitionHelper::PartitionHelper;
  bool goesToPartitionOfOtherElement(PartitionMembershipOwner* membership) const override {
    constexpr int priority = 8, reportDirective = 1;
    const ElementId owner = (static_cast<const T*>(getElement())->*getOwnerId)();
    if (membership && owner.isValid()) membership->assignOwnerIfHigherPriority(owner, priority, reportDirective);
    return (owner.isValid() && !isSymbol) || PartitionHelper::goesToPartitionOfOtherElement(membership);
  }
};
