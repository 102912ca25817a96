#pragma once
#include "Tarvek/ElementId.h"
#include "TolvaneDB/ElementHelper.h"

// Collects whose partition of the shared work an element belongs to.
class PartitionMembershipOwner {
 public:
  void assignOwnerIfHigherPriority(ElementId id, int priority, int /*directive*/) {
    if (m_owner.isValid() && priority <= m_priority) return;
    m_owner = id;
    m_priority = priority;
  }
  ElementId getOwner() const { return m_owner; }

 private:
  ElementId m_owner;
  int m_priority = 0;
};

// In which partition of the shared work an element lies.
class PartitionHelper : public ElementHelper {
 public:
  static constexpr HelperKind kind = HelperKind::Partition;
  using ElementHelper::ElementHelper;

  virtual bool goesToPartitionOfOtherElement(PartitionMembershipOwner*) const { return false; }
  virtual bool goesToSystemPartition() const { return false; }
  virtual bool mayHaveSubordinates() const { return false; }
};
