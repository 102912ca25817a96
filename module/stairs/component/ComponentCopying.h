#pragma once
#include "TolvaneDB/CommandHelpers.h"
#include "TolvaneDB/PartitionHelper.h"
#include "TolvaneDB/PasteHelper.h"
#include "TolvaneDB/RegenHelper.h"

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

// It looks as its stairs does.
class StairsRunAndLandingRegenHelper : public RegenHelper {
 public:
  using RegenHelper::RegenHelper;
  void addAppearanceParents(Arr<Atom>& atoms) const override;
};

// A run, landing or support is displaced with its stairs, and not while that is edited.
class StairsRunAndLandingDisplacementHelper : public DisplacementHelper {
 public:
  using DisplacementHelper::DisplacementHelper;
  bool isDisplacementBlocked() const override;
  ElementIdSet getReferringElements() const override { return {getStairsId()}; }

 private:
  virtual ElementId getStairsId() const;
};
