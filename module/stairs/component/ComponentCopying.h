#pragma once
#include "TolvaneDB/PartitionHelper.h"
#include "TolvaneDB/PasteHelper.h"

class StairsRunAndLanding;

// A run or landing is copied with its stairs. While a stairs is edited one may be copied alone, and the copy joins that
// stairs.
class StairsRunAndLandingPasteHelper : public PasteHelper {
 public:
  using PasteHelper::PasteHelper;
  bool canCopyInternal(const PickPredicate& copied, ResourceId* reason, CanCopyArgs* args) const override;
  Err updateAfterPasteInto(ADocument* document, const ElementIdSet& copies, const ElementIdSet& originals,
                           const UpdateAfterPasteArgs& args) override;
  void addDummyParents(ElementIdSet* parents) const override;
  Err replaceDummyParents(ADocument* document, const ElementIdSet& dummies, const FindNewHostArgs* args) override;

 private:
  StairsRunAndLanding& component() const;
};

// It lies in the partition of its stairs.
class StairsRunAndLandingPartitionHelper : public PartitionHelper {
 public:
  using PartitionHelper::PartitionHelper;
  bool goesToPartitionOfOtherElement(PartitionMembershipOwner* owner) const override;
};
