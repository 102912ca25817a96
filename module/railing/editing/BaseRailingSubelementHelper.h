#pragma once
#include "TolvaneDB/SubelementHelper.h"

class BaseRailing;

// Sub-elements whose picks carry the key + 1 as their tag, as those of railings and rails do.
class RailingSubelementHelperBase : public SubelementHelper {
 public:
  using SubelementHelper::SubelementHelper;
  Owner<Pick> getPickForSubelementKey(int key) const override;
  int getSubelementKeyFromPick(const Pick* pick) const override;
  bool hasSubelementWithTag(int tag) const { return tag > 0 && hasSubelement(tag - 1); }
};

// The instances of a multistory stairs on which the railing stands. One that gets a type or a sketch of its own becomes
// a railing of its own.
class BaseRailingSubelementHelper : public RailingSubelementHelperBase {
 public:
  using RailingSubelementHelperBase::RailingSubelementHelperBase;

  Arr<int> getSubelementKeys() const override;
  Arr<ElementId> getSubelementCategoryIds() const override;
  void listParams(int key, Arr<ElementId>& parameters) const override;
  void listAllParams(int key, Arr<ElementId>& parameters) const override;
  Owner<ParameterValue> getParameterValue(int key, ElementId parameter) const override;

  bool isValidTypeImpl(int key, const Element& type) const override;
  Err changeTypeIdImpl(int key, ElementId typeId, ElementId* newElementId) override;
  bool canDeleteSubelement(int) const override { return true; }
  bool deleteSubelement(int key) override;
  bool isSketchEditEnabled(int key) const override { return hasSubelement(key); }
  ElementId getOrCreateSketchId(int key) override;

 private:
  BaseRailing& railing() const;
  BaseRailing* splitOff(int key);  // the railing that then has this key alone; null when no copy can be made
};
