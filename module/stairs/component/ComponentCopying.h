#pragma once
#include "TolvaneDB/CommandHelpers.h"
#include "TolvaneDB/RegenHelper.h"

// A run or landing looks as its stairs does. It follows the others through those that it joins, and stays where it is
// when one of these goes.
class StairsRunAndLandingRegenHelper : public RegenHelper {
 public:
  using RegenHelper::RegenHelper;
  bool keepsShapeWithout(const ElementIdPredicate& isDeleted) const override;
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
