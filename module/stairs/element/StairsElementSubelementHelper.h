#pragma once
#include "TolvaneDB/SubelementHelper.h"

class StairsElement;

// The instances of a member of a multistory stairs, each under its graphics tag: 0 for the one on its own base level. A
// stairs without further instances has none.
class StairsElementSubelementHelper : public SubelementHelper {
 public:
  using SubelementHelper::SubelementHelper;

  Arr<int> getSubelementKeys() const override;  // by ascending level id
  bool isSubelementKey(int key) const { return hasSubelement(key); }
  Owner<Pick> getPickForSubelementKey(int key) const override;
  int getSubelementKeyFromPick(const Pick* pick) const override;
  Arr<ElementId> getSubelementCategoryIds() const override;

  // -- Parameters: those of the stairs, but for the two levels and what an instance holds itself
  bool shouldHaveParameter(int key, ElementId parameter) const override;  // those that the project gives to stairs
  void listParams(int key, Arr<ElementId>& parameters) const override;
  void listAllParams(int key, Arr<ElementId>& parameters) const override;
  Owner<ParameterValue> getParameterValue(int key, ElementId parameter) const override;
  Err setParameterValue(int key, ElementId parameter, const ParameterValue& value) override;
  // The value on which all instances agree, else the special value 11.
  Owner<ParameterValue> getSubelementsParameterValue(ElementId parameter) const;
  bool shouldSubelementsHaveParameter(ElementId parameter) const;

  Err getIndependentTagRegenStepParents(Arr<Atom>& parents) const override;
  int getTagStrategy() const override { return 1; }

 private:
  StairsElement& stairs() const;
  void appendOwnParams(int key, Arr<ElementId>& parameters) const;
};
